// The bytes of a ZIP archive, which lie in an open file or in memory.
import type { FileHandle } from "node:fs/promises";

export interface ZipSource {
  readonly size: number;
  /** Fewer bytes than asked for at the end of the archive, and none beyond it. */
  readAt(offset: number, length: number): Promise<Buffer>;
  chunks(start: number, end: number): AsyncIterable<Buffer>;
}

/** Most reads follow on each other, and each call of the system costs more than the bytes. */
const WINDOW = 64 * 1024;
const CHUNK = 256 * 1024;

/** Each source reads ahead from one place: take a second one for a second place. */
export async function openZipSource(archive: FileHandle | Uint8Array): Promise<ZipSource> {
  if (!(archive instanceof Uint8Array)) {
    return new FileHandleZipReader(archive, (await archive.stat()).size);
  }
  const bytes = Buffer.from(archive.buffer, archive.byteOffset, archive.byteLength);
  return {
    size: bytes.length,
    readAt: async (offset, length) => bytes.subarray(offset, offset + length),
    async *chunks(start, end) {
      for (let position = start; position < end; position += CHUNK) {
        yield bytes.subarray(position, Math.min(position + CHUNK, end));
      }
    },
  };
}

/** Random access to an open file, which its opener closes. */
class FileHandleZipReader implements ZipSource {
  readonly size: number;
  readonly #file: FileHandle;
  #window: Buffer = Buffer.alloc(0);
  #windowStart = 0;

  constructor(file: FileHandle, size: number) {
    this.#file = file;
    this.size = size;
  }

  async readAt(offset: number, length: number): Promise<Buffer> {
    const isInWindow =
      offset >= this.#windowStart && offset + length <= this.#windowStart + this.#window.length;
    if (!isInWindow) {
      this.#window = await this.#fill(offset, Math.max(length, WINDOW));
      this.#windowStart = offset;
    }
    const start = offset - this.#windowStart;
    return this.#window.subarray(start, start + length);
  }

  /** A stream of Node's own would close the file when it is left early. */
  async *chunks(start: number, end: number): AsyncGenerator<Buffer> {
    for (let position = start; position < end; position += CHUNK) {
      yield await this.#fill(position, Math.min(CHUNK, end - position));
    }
  }

  async #fill(offset: number, length: number): Promise<Buffer> {
    const bytes = Buffer.alloc(Math.max(0, Math.min(length, this.size - offset)));
    let filled = 0;
    while (filled < bytes.length) {
      const rest = bytes.length - filled;
      const { bytesRead } = await this.#file.read(bytes, filled, rest, offset + filled);
      if (bytesRead === 0) break;
      filled += bytesRead;
    }
    return bytes.subarray(0, filled);
  }
}
