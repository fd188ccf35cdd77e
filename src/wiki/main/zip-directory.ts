// Reads the directory of a ZIP archive and the header of every entry, but not the packed data. What it
// accepts, every program reads in the same way.
import type { FileHandle } from "node:fs/promises";
import { getFileNameLowLevel } from "yauzl";
import { takeTurns } from "./turns";
import { type ZipError, zipError } from "./zip-error";
import { openZipSource, type ZipSource } from "./zip-source";

export interface ZipEntry {
  /** As the archive has it. */
  name: string;
  /**
   * Judged by a slash or backslash at the end of the name, not by the attributes.
   */
  isFolder: boolean;
  /** Of the unpacked data, as declared. */
  size: number;
  compressedSize: number;
  /** CRC-32 of the unpacked data. */
  checksum: number;
  /**
   * An encrypted entry is "unknown" whatever its method; it is listed, not refused.
   */
  packing: "stored" | "deflated" | "unknown";
  /** False when the header of the entry has other sizes than the directory. */
  sizesAgree: boolean;
  /** On Unix the upper half is the mode of the file. */
  externalFileAttributes: number;
  /** Where its own header begins, and where its data does. */
  start: number;
  /**
   * Comes from the entry's own header, whose extra field may have another length than the one in
   * the directory.
   */
  dataStart: number;
}

/**
 * `offset` is also the limit for the entries: their headers and data must end before the directory
 * begins.
 */
interface Directory {
  count: number;
  size: number;
  offset: number;
}

/**
 * The lengths here are those of the fixed parts; names, extra fields and comments come on top.
 */
const END_LENGTH = 22;
/**
 * The length of the comment is a 16-bit number, which bounds how far from the end of the file the
 * end record can begin.
 */
const LONGEST_COMMENT = 0xffff;
const END_64_LENGTH = 56;
const LOCATOR_LENGTH = 20;
const ENTRY_LENGTH = 46;
const ENTRY_SIGNATURE = 0x02014b50;
const LOCAL_LENGTH = 30;
/**
 * A field filled with ones says that the real number stands in a ZIP64 structure.
 */
const LIMIT_16 = 0xffff;
const LIMIT_32 = 0xffffffff;
const ENCRYPTED = 1;
const SEARCH_LENGTH = 64 * 1024;

/** With `rescue` each entry counts for itself: one that is damaged does not take the others with it. */
export async function readZipDirectory(
  archive: FileHandle | Uint8Array,
  { rescue = false } = {},
): Promise<ZipEntry[]> {
  const source = await openZipSource(archive);
  const directory = await findDirectory(source);
  const end = directory.offset + directory.size;
  // Holds with `rescue` too: without a believable directory there is no range to search for
  // entries.
  if (end > source.size) throw invalid("Das zentrale ZIP-Verzeichnis liegt außerhalb der Datei.");
  const parts = { source, headers: await openZipSource(archive), directory };

  const entries: ZipEntry[] = [];
  const nextTurn = takeTurns();
  let position = directory.offset;
  while (position < end) {
    await nextTurn();
    if (rescue) {
      const found = await readEntry(parts, position).catch(() => undefined);
      if (found) entries.push(found.entry);
      // Goes on one byte after the beginning of this entry even if it was read well, since its
      // `next` rests on lengths that may be damaged. The step of one also keeps the loop from
      // finding the same entry again.
      position = await findSignature(source, position + 1, end);
    } else {
      const { entry, next } = await readEntry(parts, position);
      entries.push(entry);
      position = next;
    }
  }
  // `readEntry` refuses an entry that reaches beyond the end, so here the count is what can still
  // differ. An empty directory with count 0 gives an empty list.
  if (!rescue && (position !== end || entries.length !== directory.count)) {
    throw invalid("Die Anzahl oder Länge der ZIP-Einträge ist inkonsistent.");
  }
  return entries;
}

/** Lengths that are damaged lead astray, the beginning of an entry does not. */
async function findSignature(source: ZipSource, from: number, end: number): Promise<number> {
  const signature = Buffer.alloc(4);
  signature.writeUInt32LE(ENTRY_SIGNATURE);
  for (let position = from; position < end; ) {
    const bytes = await source.readAt(position, Math.min(SEARCH_LENGTH, end - position));
    const found = bytes.indexOf(signature);
    if (found >= 0) return position + found;
    if (bytes.length < SEARCH_LENGTH) break;
    // Blocks overlap by three bytes, so that a signature cut by the border is found. A full block
    // moves on by 65533: a signature at 65534 is missed in the first block and found at index 1 of
    // the second.
    position += bytes.length - signature.length + 1;
  }
  return end;
}

interface DirectoryParts {
  source: ZipSource;
  /** The headers of the entries lie elsewhere; one source would go to and fro between both places. */
  headers: ZipSource;
  directory: Directory;
}

/** `next` is where the directory goes on. */
async function readEntry(
  { source, headers, directory }: DirectoryParts,
  position: number,
): Promise<{ entry: ZipEntry; next: number }> {
  const header = await readExactly(source, position, ENTRY_LENGTH);
  if (header.readUInt32LE(0) !== ENTRY_SIGNATURE) {
    throw invalid("Das zentrale ZIP-Verzeichnis ist beschädigt.");
  }
  const nameLength = header.readUInt16LE(28);
  const extraLength = header.readUInt16LE(30);
  // The comment of the entry is skipped but counted. A name of 5 bytes with neither extra field
  // nor comment puts the next entry 51 bytes further.
  const next = position + ENTRY_LENGTH + nameLength + extraLength + header.readUInt16LE(32);
  if (next > directory.offset + directory.size) {
    throw invalid("Ein Eintrag im zentralen ZIP-Verzeichnis ist unvollständig.");
  }
  const variable = await readExactly(source, position + ENTRY_LENGTH, nameLength + extraLength);
  const rawName = variable.subarray(0, nameLength);
  const extra = variable.subarray(nameLength);
  const { uncompressedSize: size, compressedSize, ...place } = parseZip64Extra(header, extra);
  if (place.disk !== 0) throw unsupported("Mehrteilige ZIP-Einträge werden nicht unterstützt.");

  const start = place.localHeaderOffset;
  // Compares the raw bytes of both names, before any decoding, so a difference can't hide behind
  // the character set.
  const local = await readLocalHeader(headers, start, rawName);
  const dataStart = start + local.length;
  // With a header at 0, a name of 5 bytes and no extra field, the data begins at 35; 10 packed
  // bytes then need a directory at 45 or later.
  if (dataStart + compressedSize > directory.offset) {
    throw invalid("Ein ZIP-Dateieintrag liegt außerhalb des gültigen Datenbereichs.");
  }
  const flags = header.readUInt16LE(8);
  const name = decodeName(rawName, flags, extra);
  const entry = {
    name,
    isFolder: /[\\/]$/.test(name),
    size,
    compressedSize,
    checksum: header.readUInt32LE(16),
    packing: packingOf(flags, header.readUInt16LE(10)),
    sizesAgree: !local.sizes || local.sizes.equals(header.subarray(20, 28)),
    externalFileAttributes: header.readUInt32LE(38),
    start,
    dataStart,
  };
  return { entry, next };
}

/** Programs that know no Unicode names put one into the extra field. */
function decodeName(name: Buffer, flags: number, extra: Buffer): string {
  const id = 0x7075;
  const data = findExtraBlock(extra, id);
  // The last argument makes yauzl leave backslashes in the name as they are, which is why
  // `isFolder` looks for both kinds of slash.
  return getFileNameLowLevel(flags, name, data ? [{ id, data }] : [], true);
}

function packingOf(flags: number, method: number): ZipEntry["packing"] {
  if (flags & ENCRYPTED) return "unknown";
  return method === 0 ? "stored" : method === 8 ? "deflated" : "unknown";
}

async function findDirectory(source: ZipSource): Promise<Directory> {
  const { size } = source;
  if (size < END_LENGTH) throw incomplete();
  // At most 65557 bytes are read: an archive of 100000 bytes is searched from 34443 on.
  const tailStart = Math.max(0, size - END_LENGTH - LONGEST_COMMENT);
  const tail = await readExactly(source, tailStart, size - tailStart);
  let start = tail.length - END_LENGTH;
  // The signature alone could also stand in a comment. The record must reach exactly to the end of
  // the file with its comment, so bytes appended after it make the archive invalid.
  const isEnd = () =>
    tail.readUInt32LE(start) === 0x06054b50 &&
    start + END_LENGTH + tail.readUInt16LE(start + 20) === tail.length;
  while (start >= 0 && !isEnd()) start -= 1;
  if (start < 0) throw invalid("Das Backup-Archiv besitzt keinen gültigen ZIP-Abschluss.");

  const end = tail.subarray(start);
  if (end.readUInt16LE(4) !== 0 || end.readUInt16LE(6) !== 0) {
    throw unsupported("Mehrteilige ZIP-Archive werden für Backups nicht unterstützt.");
  }
  const directory = {
    count: end.readUInt16LE(10),
    size: end.readUInt32LE(12),
    offset: end.readUInt32LE(16),
  };
  // One full field is enough: all three numbers are then taken from the ZIP64 record.
  const isSaturated =
    directory.count === LIMIT_16 || directory.size === LIMIT_32 || directory.offset === LIMIT_32;
  return isSaturated ? readZip64Directory(source, tailStart + start) : directory;
}

async function readZip64Directory(source: ZipSource, endPosition: number): Promise<Directory> {
  if (endPosition < LOCATOR_LENGTH) throw invalid("Die ZIP64-Struktur ist unvollständig.");
  // The locator lies directly before the end record and holds the position of the ZIP64 record,
  // counted from the beginning of the file.
  const locator = await readExactly(source, endPosition - LOCATOR_LENGTH, LOCATOR_LENGTH);
  if (locator.readUInt32LE(0) !== 0x07064b50) throw invalid("Der ZIP64-Locator fehlt.");
  const position = readNumber(locator, 8, "ZIP64-Verzeichnis");
  const end = await readExactly(source, position, END_64_LENGTH);
  if (end.readUInt32LE(0) !== 0x06064b50) throw invalid("Der ZIP64-Abschluss ist ungültig.");
  if (end.readUInt32LE(16) !== 0 || end.readUInt32LE(20) !== 0) {
    throw unsupported("Mehrteilige ZIP64-Archive werden nicht unterstützt.");
  }
  return {
    count: readNumber(end, 32, "Eintragszahl"),
    size: readNumber(end, 40, "Größe des zentralen Verzeichnisses"),
    offset: readNumber(end, 48, "Position des zentralen Verzeichnisses"),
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
  // The order of these names is the order in the ZIP64 block, which holds only the fields that are
  // full in the header. If just `localHeaderOffset` is full, it stands at byte 0; if all three
  // are, it stands at 16 and a long disk number at 24.
  const longFields = (["uncompressedSize", "compressedSize", "localHeaderOffset"] as const).filter(
    (field) => entry[field] === LIMIT_32,
  );
  const hasLongDisk = entry.disk === LIMIT_16;
  if (longFields.length === 0 && !hasLongDisk) return entry;

  const block = findExtraBlock(extra, 0x0001);
  if (!block) throw invalid("Erforderliche ZIP64-Zusatzdaten fehlen.");
  const diskPosition = longFields.length * 8;
  if (diskPosition + (hasLongDisk ? 4 : 0) > block.length) {
    throw invalid("Die ZIP64-Zusatzdaten sind unvollständig.");
  }
  for (const [index, field] of longFields.entries()) {
    entry[field] = readNumber(block, index * 8, field);
  }
  if (hasLongDisk) entry.disk = block.readUInt32LE(diskPosition);
  return entry;
}

/**
 * Each block has two bytes of id, two of length and then its data. The first match counts, and a
 * block that reaches beyond the field ends the search as if there were none.
 */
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
async function readLocalHeader(
  headers: ZipSource,
  start: number,
  name: Buffer,
): Promise<{ length: number; sizes: Buffer | null }> {
  const header = await readExactly(headers, start, LOCAL_LENGTH);
  if (header.readUInt32LE(0) !== 0x04034b50) {
    throw invalid("Ein lokaler ZIP-Dateikopf fehlt oder ist beschädigt.");
  }
  const nameLength = header.readUInt16LE(26);
  const localName = await readExactly(headers, start + LOCAL_LENGTH, nameLength);
  if (!localName.equals(name)) {
    throw invalid("Dateiname im ZIP-Verzeichnis und Dateikopf stimmen nicht überein.");
  }
  // Both sizes lie here side by side as in bytes 20 to 28 of the directory's header, so the caller
  // can compare bytes without reading numbers.
  const sizes = header.subarray(18, 26);
  // A packed size of 0 may mean that the sizes follow the data, a full one that they are in the
  // ZIP64 block. Neither can be compared, so `sizesAgree` stays true.
  const standElsewhere = [0, LIMIT_32].includes(sizes.readUInt32LE(0));
  return {
    length: LOCAL_LENGTH + nameLength + header.readUInt16LE(28),
    sizes: standElsewhere ? null : sizes,
  };
}

/**
 * A short read becomes an error here, so callers can read fields at fixed positions without
 * checking the length.
 */
async function readExactly(source: ZipSource, offset: number, length: number): Promise<Buffer> {
  const bytes = await source.readAt(offset, length);
  if (bytes.length < length) throw incomplete();
  return bytes;
}

function readNumber(bytes: Buffer, offset: number, label: string): number {
  const value = bytes.readBigUInt64LE(offset);
  // Above 2^53 - 1 a number would be rounded and positions would be wrong without notice.
  if (value > Number.MAX_SAFE_INTEGER) throw unsupported(`ZIP-Struktur ist für ${label} zu groß.`);
  return Number(value);
}

function incomplete(): ZipError {
  return invalid("Das Backup-Archiv ist unvollständig.");
}

function invalid(message: string): ZipError {
  return zipError("INVALID", message);
}

function unsupported(message: string): ZipError {
  return zipError("UNSUPPORTED", message);
}
