// Reads the entries of a ZIP archive and their data, and refuses whatever is not exactly as declared.
import type { FileHandle } from "node:fs/promises";
import { pipeline } from "node:stream";
import { crc32, createInflateRaw, inflateRawSync } from "node:zlib";
import { tMain } from "../../i18n/main/i18n-main";
import { readZipDirectory, type ZipEntry } from "./zip-directory";
import { type ZipError, zipError } from "./zip-error";
import { normalizeZipEntryPath } from "./zip-paths";
import { rescueZipDirectory } from "./zip-rescue";
import { openZipSource, type ZipSource } from "./zip-source";

export type { ZipEntry };

export interface ZipOptions {
  /** The most that may be unpacked, all reads together. What the archive declares is no bound. */
  maxBytes?: number;
  /** Lists what can still be found in a damaged archive, and leaves out the entries in doubt. */
  rescue?: boolean;
}

export interface ZipArchive {
  /** In the order of the directory. No two of them would become the same file. */
  entries: ZipEntry[];
  /** Normalised paths of the damaged files that `rescue` has left out. */
  lost: string[];
  /** Raises an error as soon as the data is found to differ from its size or checksum. */
  read(entry: ZipEntry): AsyncGenerator<Uint8Array>;
  readWhole(entry: ZipEntry): Promise<Buffer>;
}

/** Unpacked within a few milliseconds. */
const SMALL = 64 * 1024;
const CHUNK = 256 * 1024;

/** A file stays open: its opener closes it once everything is read. */
export async function openZip(
  archive: FileHandle | Uint8Array,
  { maxBytes = Number.POSITIVE_INFINITY, rescue = false }: ZipOptions = {},
): Promise<ZipArchive> {
  const listed = rescue
    ? await rescueZipDirectory(archive)
    : { entries: await readZipDirectory(archive), names: [] };
  const doubts = findDoubts(listed.entries);
  const [firstDoubt] = doubts.values();
  if (firstDoubt && !rescue) throw firstDoubt;
  const entries = listed.entries.filter((entry) => !doubts.has(entry));
  const paths = refuseDuplicates(entries);
  const damaged = [...listed.names, ...[...doubts.keys()].map(({ name }) => name)]
    .filter((name) => !name.endsWith("/"))
    .map(normalizeZipEntryPath);

  const source = await openZipSource(archive);
  let unpacked = 0;
  async function* read(entry: ZipEntry): AsyncGenerator<Uint8Array> {
    for await (const chunk of readChecked(source, entry)) {
      unpacked += chunk.length;
      if (unpacked > maxBytes) {
        throw zipError("TOO_LARGE", tMain("err.zip.moreThanAllowed", { bytes: maxBytes }));
      }
      yield chunk;
    }
  }
  return {
    entries,
    lost: [...new Set(damaged)].filter((path) => !paths.has(path)),
    read,
    async readWhole(entry) {
      const chunks: Uint8Array[] = [];
      for await (const chunk of read(entry)) chunks.push(chunk);
      return Buffer.concat(chunks);
    },
  };
}

/** Answers the normalised paths. */
function refuseDuplicates(entries: ZipEntry[]): Set<string> {
  const paths = new Set<string>();
  for (const { name } of entries) {
    const path = normalizeZipEntryPath(name);
    if (path === "" || paths.has(path)) {
      const error = zipError("INTEGRITY", tMain("err.zip.duplicates"));
      throw Object.assign(error, { duplicatePath: true });
    }
    paths.add(path);
  }
  return paths;
}

/** Entries that share data are how a small archive becomes endless files. */
function findDoubts(entries: ZipEntry[]): Map<ZipEntry, ZipError> {
  const doubts = new Map<ZipEntry, ZipError>();
  const inOrder = [...entries].sort((left, right) => left.start - right.start);
  for (const [index, entry] of inOrder.entries()) {
    const next = inOrder[index + 1];
    if (next && next.start < entry.dataStart + entry.compressedSize) {
      doubts.set(entry, zipError("INTEGRITY", tMain("err.zip.overlap", { name: entry.name })));
    } else if (!entry.sizesAgree) {
      doubts.set(entry, wrongSize(entry));
    }
  }
  return doubts;
}

async function* readChecked(source: ZipSource, entry: ZipEntry): AsyncGenerator<Uint8Array> {
  let unpacked = 0;
  let checksum = 0;
  for await (const chunk of await unpack(source, entry)) {
    unpacked += chunk.length;
    if (unpacked > entry.size) break;
    checksum = crc32(chunk, checksum);
    yield chunk;
  }
  if (unpacked !== entry.size) throw wrongSize(entry);
  if (checksum !== entry.checksum) {
    throw new Error(tMain("err.zip.wrongChecksum", { name: entry.name }));
  }
}

async function unpack(
  source: ZipSource,
  entry: ZipEntry,
): Promise<AsyncIterable<Uint8Array> | Uint8Array[]> {
  const { packing, dataStart, compressedSize, size } = entry;
  if (packing === "unknown") {
    throw new Error(tMain("err.zip.unknownPacking", { name: entry.name }));
  }
  const isSmall = Math.max(compressedSize, size) <= SMALL;
  if (!isSmall) {
    const data = source.chunks(dataStart, dataStart + compressedSize);
    if (packing === "stored") return data;
    // Whoever reads the stream hears of its failure.
    return pipeline(data, createInflateRaw({ chunkSize: CHUNK }), () => {});
  }
  // A stream for each of thousands of notes takes ten times as long.
  const data = await source.readAt(dataStart, compressedSize);
  if (packing === "stored") return [data];
  try {
    return [inflateRawSync(data, { maxOutputLength: Math.max(size, 1) })];
  } catch (error) {
    const isTooLong = (error as NodeJS.ErrnoException).code === "ERR_BUFFER_TOO_LARGE";
    throw isTooLong ? wrongSize(entry) : error;
  }
}

function wrongSize({ name }: ZipEntry): ZipError {
  return zipError("INTEGRITY", tMain("err.zip.wrongSize", { name }));
}
