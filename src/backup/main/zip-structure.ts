// Checks how a ZIP archive is built: its end, its directory and the header of every entry, but not the
// packed data. What it accepts, every program reads in the same way.
import type { FileHandle } from "node:fs/promises";
import { takeTurns } from "../../wiki/main/turns";
import { type BackupError, backupError } from "./backup-error";
import { FileHandleZipReader } from "./zip-reader";

/**
 * What the end record claims about the central directory. The walk in checkZipStructure holds it
 * to that: offset and size bound the walk, and count must equal the entries found.
 */
interface Directory {
  count: number;
  size: number;
  offset: number;
}

const END_LENGTH = 22;
/**
 * The comment's length is a 16-bit field, so the end record starts at most 22 + 65535 bytes before
 * the end of the file.
 */
const LONGEST_COMMENT = 0xffff;
const END_64_LENGTH = 56;
const LOCATOR_LENGTH = 20;
const ENTRY_LENGTH = 46;
const LOCAL_LENGTH = 30;
/**
 * A field filled with ones, here or in 32 bits, means that the real number stands in a ZIP64
 * structure.
 */
const LIMIT_16 = 0xffff;
const LIMIT_32 = 0xffffffff;

/** Answers the names of all entries, folders included, in the order of the directory. */
export async function checkZipStructure(file: FileHandle): Promise<Buffer[]> {
  const { size } = await file.stat();
  const reader = new FileHandleZipReader(file, size);
  const directory = await findDirectory(reader);
  const end = directory.offset + directory.size;
  if (end > size) throw invalid("Das zentrale ZIP-Verzeichnis liegt außerhalb der Datei.");

  const names: Buffer[] = [];
  // The headers of the entries lie elsewhere; one reader would go to and fro between both places.
  const entryReader = new FileHandleZipReader(file, size);
  const nextTurn = takeTurns();
  let position = directory.offset;
  while (position < end) {
    await nextTurn();
    const header = await readExactly(reader, position, ENTRY_LENGTH);
    if (header.readUInt32LE(0) !== 0x02014b50) {
      throw invalid("Das zentrale ZIP-Verzeichnis ist beschädigt.");
    }
    const nameLength = header.readUInt16LE(28);
    const extraLength = header.readUInt16LE(30);
    // Three variable parts follow the fixed header: name, extra field and comment. With a name of
    // 8 bytes and nothing else, an entry at 1000 is followed by one at 1054. The sum is checked
    // against the directory's end before the variable part is read.
    const next = position + ENTRY_LENGTH + nameLength + extraLength + header.readUInt16LE(32);
    if (next > end) {
      throw invalid("Ein Eintrag im zentralen ZIP-Verzeichnis ist unvollständig.");
    }
    const variable = await readExactly(reader, position + ENTRY_LENGTH, nameLength + extraLength);
    // A copy, because the slice is a view into the reader's window, and a kept name would hold
    // that whole window in memory.
    const name = Buffer.from(variable.subarray(0, nameLength));
    const entry = parseZip64Extra(header, variable.subarray(nameLength));
    if (entry.disk !== 0) throw unsupported("Mehrteilige ZIP-Einträge werden nicht unterstützt.");
    // Packed data must end where the directory begins, so the directory's offset is the limit for
    // every entry.
    await checkEntry(entryReader, entry, name, directory.offset);
    names.push(name);
    position = next;
  }
  // An entry that would run past the end was refused above, so here it is mainly the count that
  // can still differ. An empty directory with a count of 0 passes and gives an empty list.
  if (position !== end || names.length !== directory.count) {
    throw invalid("Die Anzahl oder Länge der ZIP-Einträge ist inkonsistent.");
  }
  return names;
}

async function findDirectory(reader: FileHandleZipReader): Promise<Directory> {
  const { size } = reader;
  if (size < END_LENGTH) throw incomplete();
  // The last stretch that can hold the end record: for a file of 100000 bytes it starts at 34443,
  // for one below 65557 bytes at 0.
  const tailStart = Math.max(0, size - END_LENGTH - LONGEST_COMMENT);
  const tail = await readExactly(reader, tailStart, size - tailStart);
  let start = tail.length - END_LENGTH;
  // The signature alone could also occur inside a comment. The record counts only if its own
  // comment ends exactly with the file, which also refuses bytes appended after it.
  const isEnd = () =>
    tail.readUInt32LE(start) === 0x06054b50 &&
    start + END_LENGTH + tail.readUInt16LE(start + 20) === tail.length;
  // Goes backwards from the last place where a whole record fits. The size check above keeps the
  // first position from being negative.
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
  // One saturated field is enough to turn to ZIP64, and all three numbers are then taken from
  // there. The position within the tail becomes one within the file by adding tailStart.
  const isSaturated =
    directory.count === LIMIT_16 || directory.size === LIMIT_32 || directory.offset === LIMIT_32;
  return isSaturated ? readZip64Directory(reader, tailStart + start) : directory;
}

async function readZip64Directory(
  reader: FileHandleZipReader,
  endPosition: number,
): Promise<Directory> {
  // The locator lies directly before the ordinary end record and points to the ZIP64 end record,
  // which holds the numbers in 64 bits.
  if (endPosition < LOCATOR_LENGTH) throw invalid("Die ZIP64-Struktur ist unvollständig.");
  const locator = await readExactly(reader, endPosition - LOCATOR_LENGTH, LOCATOR_LENGTH);
  if (locator.readUInt32LE(0) !== 0x07064b50) throw invalid("Der ZIP64-Locator fehlt.");
  const position = readNumber(locator, 8, "ZIP64-Verzeichnis");
  // A position beyond the file yields too few bytes, which readExactly reports as an incomplete
  // archive.
  const end = await readExactly(reader, position, END_64_LENGTH);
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

/**
 * Where an entry's header lies, how long its packed data is and on which disk it starts, with
 * ZIP64 values already put in.
 */
interface EntryPlace {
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
  // The order of this list matters: the ZIP64 block holds only the saturated fields, one after the
  // other in this order. The uncompressed size is not checked later, but when present it shifts
  // the others.
  const longFields = (["uncompressedSize", "compressedSize", "localHeaderOffset"] as const).filter(
    (field) => entry[field] === LIMIT_32,
  );
  const hasLongDisk = entry.disk === LIMIT_16;
  if (longFields.length === 0 && !hasLongDisk) return entry;

  const block = findExtraBlock(extra, 0x0001);
  if (!block) throw invalid("Erforderliche ZIP64-Zusatzdaten fehlen.");
  // The disk number follows the 8-byte fields. If only the compressed size and the offset are
  // saturated, they stand at 0 and 8 and the disk at 16.
  const diskPosition = longFields.length * 8;
  // Checked before reading, since a read past the end of a Buffer would throw a RangeError instead
  // of a backup error.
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
 * The extra field is a chain of blocks, each with 2 bytes of id, 2 bytes of length and its data. A
 * block of 8 bytes at 0 spans 4 to 12, and the next begins at 12. The first block with the id
 * wins; one that overruns the field ends the search without a result.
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

async function checkEntry(
  reader: FileHandleZipReader,
  { localHeaderOffset, compressedSize }: EntryPlace,
  name: Buffer,
  dataLimit: number,
): Promise<void> {
  const header = await readExactly(reader, localHeaderOffset, LOCAL_LENGTH);
  if (header.readUInt32LE(0) !== 0x04034b50) {
    throw invalid("Ein lokaler ZIP-Dateikopf fehlt oder ist beschädigt.");
  }
  const nameLength = header.readUInt16LE(26);
  // The local header has its own lengths, and its extra field may differ from the directory's, so
  // the start of the data must be worked out from here.
  const dataStart = localHeaderOffset + LOCAL_LENGTH + nameLength + header.readUInt16LE(28);
  const localName = await readExactly(reader, localHeaderOffset + LOCAL_LENGTH, nameLength);
  // Raw bytes are compared, without decoding, so a program that goes by the local header finds the
  // same name as one that goes by the directory.
  if (!localName.equals(name)) {
    throw invalid("Dateiname im ZIP-Verzeichnis und Dateikopf stimmen nicht überein.");
  }
  // Data that ends exactly at the limit is accepted.
  if (dataStart + compressedSize > dataLimit) {
    throw invalid("Ein ZIP-Dateieintrag liegt außerhalb des gültigen Datenbereichs.");
  }
}

async function readExactly(
  reader: FileHandleZipReader,
  offset: number,
  length: number,
): Promise<Buffer> {
  // readAt answers fewer bytes at the end of the file. Turning that into an error here lets
  // callers read fixed fields without checking lengths themselves.
  const bytes = await reader.readAt(offset, length);
  if (bytes.length < length) throw incomplete();
  return bytes;
}

function readNumber(bytes: Buffer, offset: number, label: string): number {
  const value = bytes.readBigUInt64LE(offset);
  // Above 2^53 - 1 a number is no longer exact, and sums of positions could be wrong. The
  // comparison is made while the value is still a bigint.
  if (value > Number.MAX_SAFE_INTEGER) throw unsupported(`ZIP-Struktur ist für ${label} zu groß.`);
  return Number(value);
}

function incomplete(): BackupError {
  return invalid("Das Backup-Archiv ist unvollständig.");
}

function invalid(message: string): BackupError {
  return backupError("BACKUP_ZIP_INVALID", message);
}

function unsupported(message: string): BackupError {
  return backupError("BACKUP_ZIP_UNSUPPORTED", message);
}
