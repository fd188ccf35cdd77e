// Finds what a damaged ZIP archive still holds. Each entry counts for itself: one that is damaged does not
// take the others with it, and is at least named.
import type { FileHandle } from "node:fs/promises";
import { takeTurns } from "./turns";
import {
  type DirectoryParts,
  ENTRY_SIGNATURE,
  LOCAL_SIGNATURE,
  openZipDirectory,
  readNameAtData,
  readNameInDirectory,
  readZipEntry,
  type ZipEntry,
} from "./zip-directory";
import type { ZipSource } from "./zip-source";

const SEARCH_LENGTH = 64 * 1024;
/** What damaged lengths make of a name. */
const NO_NAME = /^$|\p{Cc}|\ufffd/u;

/**
 * `names` are those of all entries that are damaged, and some more. Each entry has its name twice; where
 * the two differ nobody can tell which one is right, and both are in the list.
 */
export async function rescueZipDirectory(
  archive: FileHandle | Uint8Array,
): Promise<{ entries: ZipEntry[]; names: string[] }> {
  const parts = await openZipDirectory(archive, { rescue: true });
  const { source, start, end } = parts;
  const entries: ZipEntry[] = [];
  const names: string[] = [];
  const nextTurn = takeTurns();
  let position = start;
  while (position < end) {
    await nextTurn();
    try {
      entries.push((await readZipEntry(parts, position)).entry);
    } catch {
      names.push(await readNameInDirectory(parts, position).catch(() => ""));
    }
    // Lengths that are damaged lead astray, the beginning of an entry does not.
    position = await findSignature(source, ENTRY_SIGNATURE, position + 1, end);
  }
  names.push(...(await findNamesBetween(entries, parts)));
  return { entries, names: names.filter((name) => !NO_NAME.test(name)) };
}

/** Of the files to which no entry of the directory leads any more. */
async function findNamesBetween(entries: ZipEntry[], parts: DirectoryParts): Promise<string[]> {
  const names: string[] = [];
  const nextTurn = takeTurns();
  const inOrder = [...entries].sort((left, right) => left.start - right.start);
  let position = 0;
  for (const known of [...inOrder, { start: parts.start, dataStart: 0, compressedSize: 0 }]) {
    while (position < known.start) {
      await nextTurn();
      position = await findSignature(parts.headers, LOCAL_SIGNATURE, position, known.start);
      if (position === known.start) break;
      const found = await readNameAtData(parts, position).catch(() => undefined);
      if (found) names.push(found.name);
      position = found?.end ?? position + 1;
    }
    position = Math.max(position, known.dataStart + known.compressedSize);
  }
  return names;
}

/** Answers `end` when there is none. */
async function findSignature(
  source: ZipSource,
  value: number,
  from: number,
  end: number,
): Promise<number> {
  const signature = Buffer.alloc(4);
  signature.writeUInt32LE(value);
  for (let position = from; position < end; ) {
    const bytes = await source.readAt(position, Math.min(SEARCH_LENGTH, end - position));
    const found = bytes.indexOf(signature);
    if (found >= 0) return position + found;
    if (bytes.length < SEARCH_LENGTH) break;
    position += bytes.length - signature.length + 1;
  }
  return end;
}
