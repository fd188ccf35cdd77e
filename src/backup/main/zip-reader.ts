// Reads the entries of a ZIP archive and their data, and refuses whatever is not exactly as declared.
import type { FileHandle } from "node:fs/promises";
import { pipeline } from "node:stream";
import { crc32, createInflateRaw, inflateRawSync } from "node:zlib";
import {
  type Entry,
  fromRandomAccessReaderPromise,
  getFileNameLowLevel,
  RandomAccessReader,
  type ZipFile,
} from "yauzl";
import { takeTurns } from "../../wiki/main/turns";
import { type BackupError, backupError, codeOf } from "./backup-error";

export interface ZipEntry {
  /** As the archive has it. */
  name: string;
  isFolder: boolean;
  size: number;
  raw: Entry;
}

export interface ZipArchive {
  entries: ZipEntry[];
  /** Raises an error as soon as the data is found to differ from its size or checksum. */
  read(entry: ZipEntry): AsyncGenerator<Uint8Array>;
}

/** Most reads follow on each other, and each call of the system costs more than the bytes. */
const WINDOW = 64 * 1024;
/** Unpacked within a few milliseconds. */
const SMALL = 64 * 1024;
const CHUNK = 256 * 1024;

/** Random access to an open file, which its opener closes. */
export class FileHandleZipReader extends RandomAccessReader {
  readonly size: number;
  readonly #file: FileHandle;
  #window: Buffer = Buffer.alloc(0);
  #windowStart = 0;

  constructor(file: FileHandle, size: number) {
    super();
    this.#file = file;
    this.size = size;
  }

  /** Fewer bytes than asked for at the end of the file, and none beyond it. */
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

  override read(
    target: Buffer,
    targetStart: number,
    length: number,
    position: number,
    callback: (error: Error | null, bytesRead?: number) => void,
  ): void {
    this.readAt(position, length).then(
      (bytes) => callback(null, bytes.copy(target, targetStart)),
      callback,
    );
  }

  /** A stream of Node's own would close the file when it is left early. */
  async *chunks(start: number, end: number): AsyncGenerator<Buffer> {
    for (let position = start; position < end; position += CHUNK) {
      yield await this.#fill(position, Math.min(CHUNK, end - position));
    }
  }
}

export async function openZip(file: FileHandle): Promise<ZipArchive> {
  const reader = new FileHandleZipReader(file, (await file.stat()).size);
  // Names are decoded here: the library would refuse an archive for a name that we only leave out.
  const zip = await fromRandomAccessReaderPromise(reader, reader.size, {
    decodeStrings: false,
    validateEntrySizes: false,
    autoClose: false,
  });
  const entries: ZipEntry[] = [];
  const nextTurn = takeTurns();
  for await (const raw of zip.eachEntry()) {
    await nextTurn();
    const name = getFileNameLowLevel(
      raw.generalPurposeBitFlag,
      raw.fileNameRaw,
      raw.extraFields,
      true,
    );
    entries.push({ name, isFolder: /[\\/]$/.test(name), size: raw.uncompressedSize, raw });
  }
  refuseOverlaps(entries);
  return { entries, read: (entry) => readChecked(zip, reader, entry) };
}

/** Entries that share data are how a small archive becomes endless files. */
function refuseOverlaps(entries: ZipEntry[]): void {
  const inOrder = entries
    .map(({ name, raw }) => ({ name, raw, start: raw.relativeOffsetOfLocalHeader }))
    .sort((left, right) => left.start - right.start);
  let end = 0;
  for (const { name, raw, start } of inOrder) {
    if (start < end) throw new Error(`Überlappender Eintrag: ${name}`);
    end = start + 30 + raw.fileNameLength + raw.compressedSize;
  }
}

async function* readChecked(
  zip: ZipFile,
  reader: FileHandleZipReader,
  entry: ZipEntry,
): AsyncGenerator<Uint8Array> {
  let unpacked = 0;
  let checksum = 0;
  for await (const chunk of await unpack(zip, reader, entry)) {
    unpacked += chunk.length;
    if (unpacked > entry.size) break;
    checksum = crc32(chunk, checksum);
    yield chunk;
  }
  if (unpacked !== entry.size) throw wrongSize(entry);
  if (checksum !== entry.raw.crc32) {
    throw new Error(`Die Prüfsumme von ${entry.name} stimmt nicht.`);
  }
}

async function unpack(
  zip: ZipFile,
  reader: FileHandleZipReader,
  entry: ZipEntry,
): Promise<AsyncIterable<Uint8Array> | Uint8Array[]> {
  const { raw, size } = entry;
  if (!raw.canDecodeFileData()) {
    throw new Error(`${entry.name} ist verschlüsselt oder auf unbekannte Weise gepackt.`);
  }
  const { fileDataStart } = await zip.readLocalFileHeaderPromise(raw, { minimal: true });
  const isSmall = Math.max(raw.compressedSize, size) <= SMALL;
  if (!isSmall) {
    const data = reader.chunks(fileDataStart, fileDataStart + raw.compressedSize);
    if (!raw.isCompressed()) return data;
    // Whoever reads the stream hears of its failure.
    return pipeline(data, createInflateRaw({ chunkSize: CHUNK }), () => {});
  }
  // A stream for each of thousands of notes takes ten times as long.
  const data = await reader.readAt(fileDataStart, raw.compressedSize);
  if (!raw.isCompressed()) return [data];
  try {
    return [inflateRawSync(data, { maxOutputLength: Math.max(size, 1) })];
  } catch (error) {
    throw codeOf(error) === "ERR_BUFFER_TOO_LARGE" ? wrongSize(entry) : error;
  }
}

function wrongSize({ name }: ZipEntry): BackupError {
  return backupError("BACKUP_ZIP_INTEGRITY", `Die entpackte Größe von ${name} ist inkonsistent.`);
}
