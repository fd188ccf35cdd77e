// Writes a ZIP archive, one entry after the other. Notes are packed in the calling turn: handing each
// of thousands of small files to another thread takes ten times as long, and the wiki may not change
// until the archive is written.
import type { FileHandle } from "node:fs/promises";
import { pipeline } from "node:stream/promises";
import { constants, crc32, createDeflateRaw, deflateRawSync } from "node:zlib";
import { tMain } from "../../i18n/main/i18n-main";

/** Up to this size a file is packed within a few milliseconds, and so at once. */
export const SMALL_FILE = 64 * 1024;

/** An entry that is added a second time takes the place of the first. */
export interface ZipWriter {
  /** The name ends in "/". */
  addFolder(name: string, modified: Date): Promise<void>;
  addFile(
    name: string,
    modified: Date,
    content: Uint8Array | SizedStream,
    signal?: AbortSignal,
  ): Promise<void>;
  /**
   * Writes the directory, without which the archive can't be read. It lists the given names in their
   * order, or else everything that was added.
   */
  finish(names?: Iterable<string>): Promise<void>;
}

export interface SizedStream {
  /** The expected one; the archive holds what really comes. */
  size: number;
  chunks: AsyncIterable<Uint8Array> | Iterable<Uint8Array>;
}

interface Entry {
  name: Buffer;
  modified: Date;
  offset: number;
  crc: number;
  size: number;
  compressedSize: number;
  /** The sizes may need eight bytes. */
  large: boolean;
}

const LIMIT_16 = 0xffff;
const LIMIT_32 = 0xffffffff;
/** Packed data can be a little longer than the original. */
const LARGE_SIZE = 0xf0000000;
const FLUSH_SIZE = 256 * 1024;

const VERSION = 20;
const VERSION_ZIP64 = 45;
const MADE_ON_UNIX = (3 << 8) | VERSION_ZIP64;
const UTF8_NAME = 1 << 11;
const STORED = 0;
const DEFLATED = 8;
/** Unpacked by hand, a wiki is as private as its archive. */
const FILE_ATTRIBUTES = (0o100600 << 16) >>> 0;
const FOLDER_ATTRIBUTES = ((0o040700 << 16) | 0x10) >>> 0;

/** The file must be empty, and its opener closes it. */
export function createZipWriter(file: FileHandle): ZipWriter {
  const directory = new Map<string, Buffer>();
  let pending: Uint8Array[] = [];
  let pendingSize = 0;
  let position = 0;

  async function write(...parts: Uint8Array[]): Promise<void> {
    for (const part of parts) {
      pending.push(part);
      pendingSize += part.length;
      position += part.length;
    }
    if (pendingSize >= FLUSH_SIZE) await flush();
  }

  async function flush(): Promise<void> {
    const bytes = Buffer.concat(pending);
    pending = [];
    pendingSize = 0;
    await file.writeFile(bytes);
  }

  function start(name: string, modified: Date, large = false): Entry {
    const empty = { crc: 0, size: 0, compressedSize: 0 };
    return { name: Buffer.from(name), modified, offset: position, large, ...empty };
  }

  /** The header is written again when the sizes are known. */
  async function addStream(
    name: string,
    modified: Date,
    { size, chunks }: SizedStream,
    signal?: AbortSignal,
  ): Promise<void> {
    const entry = start(name, modified, size >= LARGE_SIZE);
    await write(localHeader(entry));
    await flush();
    await pipeline(
      async function* () {
        for await (const chunk of chunks) {
          entry.crc = crc32(chunk, entry.crc);
          entry.size += chunk.length;
          yield chunk;
        }
      },
      createDeflateRaw({ level: constants.Z_BEST_COMPRESSION, chunkSize: FLUSH_SIZE }),
      async (packed: AsyncIterable<Uint8Array>) => {
        for await (const chunk of packed) {
          entry.compressedSize += chunk.length;
          await write(chunk);
        }
      },
      { signal },
    );
    if (!entry.large && Math.max(entry.size, entry.compressedSize) >= LIMIT_32) {
      throw new Error(tMain("err.zip.grewTooLarge", { name }));
    }
    directory.set(name, directoryHeader(entry));
    const header = localHeader(entry);
    await file.write(header, 0, header.length, entry.offset);
  }

  return {
    async addFolder(name, modified) {
      const entry = start(name, modified);
      directory.set(name, directoryHeader(entry));
      await write(localHeader(entry));
    },

    async addFile(name, modified, content, signal) {
      if (!(content instanceof Uint8Array)) {
        await addStream(name, modified, content, signal);
      } else if (content.length > SMALL_FILE) {
        await addStream(name, modified, { size: content.length, chunks: [content] }, signal);
      } else {
        const packed = deflateRawSync(content, { level: constants.Z_BEST_COMPRESSION });
        const entry = start(name, modified);
        entry.crc = crc32(content);
        entry.size = content.length;
        entry.compressedSize = packed.length;
        directory.set(name, directoryHeader(entry));
        await write(localHeader(entry), packed);
      }
    },

    async finish(names = directory.keys()) {
      const offset = position;
      let count = 0;
      for (const name of names) {
        const header = directory.get(name);
        if (!header) continue;
        await write(header);
        count += 1;
      }
      await write(endOfDirectory(count, position - offset, offset));
      await flush();
    },
  };
}

function localHeader(entry: Entry): Buffer {
  const extra = entry.large ? zip64Extra([entry.size, entry.compressedSize]) : Buffer.alloc(0);
  const signature = Buffer.from("PK\x03\x04", "latin1");
  return Buffer.concat([signature, commonFields(entry, extra), entry.name, extra]);
}

function directoryHeader(entry: Entry): Buffer {
  const isFar = entry.offset >= LIMIT_32;
  const sizes = entry.large ? [entry.size, entry.compressedSize] : [];
  const values = isFar ? [...sizes, entry.offset] : sizes;
  const extra = values.length > 0 ? zip64Extra(values) : Buffer.alloc(0);
  const start = Buffer.from("PK\x01\x02\0\0", "latin1");
  start.writeUInt16LE(MADE_ON_UNIX, 4);
  // Comment, disk and internal attributes stay empty.
  const end = Buffer.alloc(14);
  end.writeUInt32LE(isFolder(entry) ? FOLDER_ATTRIBUTES : FILE_ATTRIBUTES, 6);
  end.writeUInt32LE(isFar ? LIMIT_32 : entry.offset, 10);
  return Buffer.concat([start, commonFields(entry, extra), end, entry.name, extra]);
}

/** The fields that stand alike in both headers of an entry. */
function commonFields(entry: Entry, extra: Buffer): Buffer {
  const fields = Buffer.alloc(26);
  fields.writeUInt16LE(extra.length > 0 ? VERSION_ZIP64 : VERSION, 0);
  fields.writeUInt16LE(UTF8_NAME, 2);
  fields.writeUInt16LE(isFolder(entry) ? STORED : DEFLATED, 4);
  fields.writeUInt32LE(dosTime(entry.modified), 6);
  fields.writeUInt32LE(entry.crc, 10);
  fields.writeUInt32LE(entry.large ? LIMIT_32 : entry.compressedSize, 14);
  fields.writeUInt32LE(entry.large ? LIMIT_32 : entry.size, 18);
  fields.writeUInt16LE(entry.name.length, 22);
  fields.writeUInt16LE(extra.length, 24);
  return fields;
}

function isFolder(entry: Entry): boolean {
  return entry.name.at(-1) === "/".charCodeAt(0);
}

function zip64Extra(values: number[]): Buffer {
  const extra = Buffer.alloc(4 + 8 * values.length);
  extra.writeUInt16LE(0x0001, 0);
  extra.writeUInt16LE(8 * values.length, 2);
  for (const [index, value] of values.entries()) {
    extra.writeBigUInt64LE(BigInt(value), 4 + 8 * index);
  }
  return extra;
}

function endOfDirectory(count: number, size: number, offset: number): Buffer {
  const end = Buffer.alloc(22);
  end.write("PK\x05\x06", "latin1");
  end.writeUInt16LE(Math.min(count, LIMIT_16), 8);
  end.writeUInt16LE(Math.min(count, LIMIT_16), 10);
  end.writeUInt32LE(Math.min(size, LIMIT_32), 12);
  end.writeUInt32LE(Math.min(offset, LIMIT_32), 16);
  if (count < LIMIT_16 && size < LIMIT_32 && offset < LIMIT_32) return end;

  const end64 = Buffer.alloc(56);
  end64.write("PK\x06\x06", "latin1");
  end64.writeBigUInt64LE(BigInt(end64.length - 12), 4);
  end64.writeUInt16LE(MADE_ON_UNIX, 12);
  end64.writeUInt16LE(VERSION_ZIP64, 14);
  end64.writeBigUInt64LE(BigInt(count), 24);
  end64.writeBigUInt64LE(BigInt(count), 32);
  end64.writeBigUInt64LE(BigInt(size), 40);
  end64.writeBigUInt64LE(BigInt(offset), 48);
  const locator = Buffer.alloc(20);
  locator.write("PK\x06\x07", "latin1");
  locator.writeBigUInt64LE(BigInt(offset + size), 8);
  locator.writeUInt32LE(1, 16);
  return Buffer.concat([end64, locator, end]);
}

/** Local time in steps of two seconds; the format knows the years 1980 to 2107. */
function dosTime(date: Date): number {
  const year = Math.min(Math.max(date.getFullYear(), 1980), 2107);
  const day = ((year - 1980) << 9) | ((date.getMonth() + 1) << 5) | date.getDate();
  const time = (date.getHours() << 11) | (date.getMinutes() << 5) | (date.getSeconds() >> 1);
  return ((day << 16) | time) >>> 0;
}
