// Reads the directory of a ZIP archive and the header of every entry, but not the packed data. What it
// accepts, every program reads in the same way.
import type { FileHandle } from "node:fs/promises";
import { getFileNameLowLevel } from "yauzl";
import type { MessageParameters } from "../../i18n/common/messages";
import { type MainMessageKey, tMain } from "../../i18n/main/i18n-main";
import { takeTurns } from "./turns";
import { type ZipError, zipError } from "./zip-error";
import { openZipSource, type ZipSource } from "./zip-source";

export interface ZipEntry {
  /** As the archive has it. */
  name: string;
  isFolder: boolean;
  /** Of the unpacked data, as declared. */
  size: number;
  compressedSize: number;
  /** CRC-32 of the unpacked data. */
  checksum: number;
  packing: "stored" | "deflated" | "unknown";
  /** Only when both of its headers say so: a damaged one must not lock up the rest. */
  isEncrypted: boolean;
  /** False when the header of the entry has other sizes than the directory. */
  sizesAgree: boolean;
  /** On Unix the upper half is the mode of the file. */
  externalFileAttributes: number;
  /** Where its own header begins, and where its data does. */
  start: number;
  dataStart: number;
}

interface Directory {
  count: number;
  size: number;
  offset: number;
  /** Where the record lies that says all this, right behind the directory. */
  recordStart: number;
}

const END_LENGTH = 22;
const LONGEST_COMMENT = 0xffff;
const END_64_LENGTH = 56;
const LOCATOR_LENGTH = 20;
const ENTRY_LENGTH = 46;
export const ENTRY_SIGNATURE = 0x02014b50;
const LOCAL_LENGTH = 30;
export const LOCAL_SIGNATURE = 0x04034b50;
const LIMIT_16 = 0xffff;
const LIMIT_32 = 0xffffffff;
const ENCRYPTED = 1;

/** Refuses an archive as soon as anything in it is wrong. */
export async function readZipDirectory(archive: FileHandle | Uint8Array): Promise<ZipEntry[]> {
  const parts = await openZipDirectory(archive);
  const entries: ZipEntry[] = [];
  const nextTurn = takeTurns();
  let position = parts.start;
  while (position < parts.end) {
    await nextTurn();
    const { entry, next } = await readZipEntry(parts, position);
    entries.push(entry);
    position = next;
  }
  if (position !== parts.end || entries.length !== parts.count) throw invalid("err.zip.wrongCount");
  return entries;
}

export interface DirectoryParts {
  source: ZipSource;
  /** The headers of the entries lie elsewhere; one source would go to and fro between both places. */
  headers: ZipSource;
  /** Where the directory begins, behind the packed data, and where it ends. */
  start: number;
  end: number;
  count: number;
}

export async function openZipDirectory(
  archive: FileHandle | Uint8Array,
  { rescue = false } = {},
): Promise<DirectoryParts> {
  const source = await openZipSource(archive);
  const directory = await findDirectory(source);
  const start = rescue ? await findStart(source, directory) : directory.offset;
  const end = rescue ? directory.recordStart : start + directory.size;
  if (Math.max(start, end) > source.size) throw invalid("err.zip.directoryOutside");
  return { source, headers: await openZipSource(archive), start, end, count: directory.count };
}

/** Its place and its size both lead there, should one of them be damaged. */
async function findStart(source: ZipSource, directory: Directory): Promise<number> {
  const { offset, size, recordStart } = directory;
  const starts: number[] = [];
  for (const start of [offset, recordStart - size]) {
    if (start < 0 || start >= recordStart) continue;
    const bytes = await readExactly(source, start, 4);
    if (bytes.readUInt32LE(0) === ENTRY_SIGNATURE) starts.push(start);
  }
  return starts.length > 0 ? Math.min(...starts) : offset;
}

/** `next` is where the directory goes on. */
export async function readZipEntry(
  parts: DirectoryParts,
  position: number,
): Promise<{ entry: ZipEntry; next: number }> {
  const { header, rawName, extra, next } = await readDirectoryHeader(parts, position);
  const { uncompressedSize: size, compressedSize, ...place } = parseZip64Extra(header, extra);
  if (place.disk !== 0) throw unsupported("err.zip.severalPartsEntry");

  const start = place.localHeaderOffset;
  const local = await readLocalHeader(parts.headers, start);
  if (!local.rawName.equals(rawName)) throw invalid("err.zip.otherName");
  const dataStart = start + local.length;
  if (dataStart + compressedSize > parts.start) throw invalid("err.zip.dataOutside");
  const flags = header.readUInt16LE(8);
  // Damage to one of the two would give the file a name in strange letters.
  const name = decodeName(rawName, flags | local.flags, extra);
  const isPlain = (flags & ENCRYPTED) === 0;
  const entry = {
    name,
    isFolder: /[\\/]$/.test(name),
    size,
    compressedSize,
    checksum: header.readUInt32LE(16),
    packing: isPlain ? packingOf(header.readUInt16LE(10)) : "unknown",
    isEncrypted: !isPlain && (local.flags & ENCRYPTED) !== 0,
    sizesAgree: !local.sizes || local.sizes.equals(header.subarray(20, 28)),
    externalFileAttributes: header.readUInt32LE(38),
    start,
    dataStart,
  };
  return { entry, next };
}

/** The name that the directory has for an entry, be the rest of it right or wrong. */
export async function readNameInDirectory(
  parts: DirectoryParts,
  position: number,
): Promise<string> {
  const { header, rawName, extra } = await readDirectoryHeader(parts, position);
  return decodeName(rawName, header.readUInt16LE(8), extra);
}

/** The name that stands at the data itself, and where that data ends as far as its header knows. */
export async function readNameAtData(
  { headers }: DirectoryParts,
  start: number,
): Promise<{ name: string; end: number }> {
  const { rawName, flags, extra, length, sizes } = await readLocalHeader(headers, start);
  const end = start + length + (sizes?.readUInt32LE(0) ?? 0);
  return { name: decodeName(rawName, flags, extra), end };
}

async function readDirectoryHeader({ source, end }: DirectoryParts, position: number) {
  const header = await readExactly(source, position, ENTRY_LENGTH);
  if (header.readUInt32LE(0) !== ENTRY_SIGNATURE) throw invalid("err.zip.directoryDamaged");
  const nameLength = header.readUInt16LE(28);
  const extraLength = header.readUInt16LE(30);
  const next = position + ENTRY_LENGTH + nameLength + extraLength + header.readUInt16LE(32);
  if (next > end) throw invalid("err.zip.entryIncomplete");
  const variable = await readExactly(source, position + ENTRY_LENGTH, nameLength + extraLength);
  const rawName = variable.subarray(0, nameLength);
  return { header, rawName, extra: variable.subarray(nameLength), next };
}

/** Programs that know no Unicode names put one into the extra field. */
function decodeName(name: Buffer, flags: number, extra: Buffer): string {
  const id = 0x7075;
  const data = findExtraBlock(extra, id);
  return getFileNameLowLevel(flags, name, data ? [{ id, data }] : [], true);
}

function packingOf(method: number): ZipEntry["packing"] {
  return method === 0 ? "stored" : method === 8 ? "deflated" : "unknown";
}

async function findDirectory(source: ZipSource): Promise<Directory> {
  const { size } = source;
  if (size < END_LENGTH) throw incomplete();
  const tailStart = Math.max(0, size - END_LENGTH - LONGEST_COMMENT);
  const tail = await readExactly(source, tailStart, size - tailStart);
  let start = tail.length - END_LENGTH;
  const isEnd = () =>
    tail.readUInt32LE(start) === 0x06054b50 &&
    start + END_LENGTH + tail.readUInt16LE(start + 20) === tail.length;
  while (start >= 0 && !isEnd()) start -= 1;
  if (start < 0) throw invalid("err.zip.noEnd");

  const end = tail.subarray(start);
  if (end.readUInt16LE(4) !== 0 || end.readUInt16LE(6) !== 0) {
    throw unsupported("err.zip.severalParts");
  }
  const directory = {
    count: end.readUInt16LE(10),
    size: end.readUInt32LE(12),
    offset: end.readUInt32LE(16),
    recordStart: tailStart + start,
  };
  const isSaturated =
    directory.count === LIMIT_16 || directory.size === LIMIT_32 || directory.offset === LIMIT_32;
  return isSaturated ? readZip64Directory(source, tailStart + start) : directory;
}

async function readZip64Directory(source: ZipSource, endPosition: number): Promise<Directory> {
  if (endPosition < LOCATOR_LENGTH) throw invalid("err.zip.incomplete64");
  const locator = await readExactly(source, endPosition - LOCATOR_LENGTH, LOCATOR_LENGTH);
  if (locator.readUInt32LE(0) !== 0x07064b50) throw invalid("err.zip.noLocator");
  const position = readNumber(locator, 8, tMain("err.zip.directory64"));
  const end = await readExactly(source, position, END_64_LENGTH);
  if (end.readUInt32LE(0) !== 0x06064b50) throw invalid("err.zip.badEnd64");
  if (end.readUInt32LE(16) !== 0 || end.readUInt32LE(20) !== 0) {
    throw unsupported("err.zip.severalParts64");
  }
  return {
    count: readNumber(end, 32, tMain("err.zip.entryCount")),
    size: readNumber(end, 40, tMain("err.zip.directorySize")),
    offset: readNumber(end, 48, tMain("err.zip.directoryOffset")),
    recordStart: position,
  };
}

interface EntryPlace {
  uncompressedSize: number;
  compressedSize: number;
  localHeaderOffset: number;
  disk: number;
}

/** Numbers that don't fit into the header of the directory follow in the extra field. */
function parseZip64Extra(header: Buffer, extra: Buffer): EntryPlace {
  const entry = {
    uncompressedSize: header.readUInt32LE(24),
    compressedSize: header.readUInt32LE(20),
    localHeaderOffset: header.readUInt32LE(42),
    disk: header.readUInt16LE(34),
  };
  const longFields = (["uncompressedSize", "compressedSize", "localHeaderOffset"] as const).filter(
    (field) => entry[field] === LIMIT_32,
  );
  const hasLongDisk = entry.disk === LIMIT_16;
  if (longFields.length === 0 && !hasLongDisk) return entry;

  const block = findExtraBlock(extra, 0x0001);
  if (!block) throw invalid("err.zip.extraMissing");
  const diskPosition = longFields.length * 8;
  if (diskPosition + (hasLongDisk ? 4 : 0) > block.length) {
    throw invalid("err.zip.extraIncomplete");
  }
  for (const [index, field] of longFields.entries()) {
    entry[field] = readNumber(block, index * 8, field);
  }
  if (hasLongDisk) entry.disk = block.readUInt32LE(diskPosition);
  return entry;
}

function findExtraBlock(extra: Buffer, id: number): Buffer | undefined {
  let position = 0;
  while (position + 4 <= extra.length) {
    const start = position + 4;
    const end = start + extra.readUInt16LE(position + 2);
    if (end > extra.length) return undefined;
    if (extra.readUInt16LE(position) === id) return extra.subarray(start, end);
    position = end;
  }
  return undefined;
}

/** `sizes` are the packed and the unpacked one, in the form of the directory. */
async function readLocalHeader(headers: ZipSource, start: number) {
  const header = await readExactly(headers, start, LOCAL_LENGTH);
  if (header.readUInt32LE(0) !== LOCAL_SIGNATURE) throw invalid("err.zip.noFileHeader");
  const nameLength = header.readUInt16LE(26);
  const extraLength = header.readUInt16LE(28);
  const variable = await readExactly(headers, start + LOCAL_LENGTH, nameLength + extraLength);
  const sizes = header.subarray(18, 26);
  const standElsewhere = [0, LIMIT_32].includes(sizes.readUInt32LE(0));
  return {
    rawName: variable.subarray(0, nameLength),
    extra: variable.subarray(nameLength),
    flags: header.readUInt16LE(6),
    length: LOCAL_LENGTH + nameLength + extraLength,
    sizes: standElsewhere ? null : sizes,
  };
}

async function readExactly(source: ZipSource, offset: number, length: number): Promise<Buffer> {
  const bytes = await source.readAt(offset, length);
  if (bytes.length < length) throw incomplete();
  return bytes;
}

function readNumber(bytes: Buffer, offset: number, label: string): number {
  const value = bytes.readBigUInt64LE(offset);
  if (value > Number.MAX_SAFE_INTEGER) throw unsupported("err.zip.tooLarge", { label });
  return Number(value);
}

function incomplete(): ZipError {
  return invalid("err.zip.incomplete");
}

function invalid(key: MainMessageKey): ZipError {
  return zipError("INVALID", tMain(key));
}

function unsupported(key: MainMessageKey, parameters?: MessageParameters): ZipError {
  return zipError("UNSUPPORTED", tMain(key, parameters));
}
