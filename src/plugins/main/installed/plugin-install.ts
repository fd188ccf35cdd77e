// Installs a plugin from an archive or a folder. Everything is checked before anything is written, and
// the plugins folder only ever sees a whole plugin.
import {
  copyFileSync,
  lstatSync,
  readdirSync,
  readFileSync,
  statSync,
  writeFileSync,
} from "node:fs";
import { dirname, join } from "node:path";
import { messageOf } from "../../../basics/common/errors";
import { makeFolder } from "../../../basics/main/make-folder";
import { readZipDirectory, type ZipEntry } from "../../../basics/main/zip-directory";
import { openZip, type ZipArchive } from "../../../basics/main/zip-reader";
import { type MainMessageKey, tMain } from "../../../i18n/main/i18n-main";
import type { PluginInstallResult, PluginManifest } from "../../common/records";
import { isDefaultPlugin } from "./default-plugins";
import { MANIFEST_FILENAME, MANIFEST_MAX_BYTES, validateManifest } from "./manifest";
import { replacePlugin, stagePlugin } from "./plugin-replacement";

const MB = 1024 * 1024;
/**
 * The limits are inclusive: a file of exactly 20 MiB passes, one byte more doesn't. The first
 * applies to the packed archive, the others to the files inside, and for folders only those others
 * count.
 */
export const MAX_ZIP_BYTES = 25 * MB;
export const MAX_UNCOMPRESSED_BYTES = 60 * MB;
export const MAX_SINGLE_FILE_BYTES = 20 * MB;
export const MAX_FILE_COUNT = 600;

/**
 * The upper 16 bits of an entry's external attributes hold the Unix mode, and this mask keeps its
 * file type: 0o120777 & 0o170000 = 0o120000, a link.
 */
const UNIX_TYPE = 0o170000;
const UNIX_LINK = 0o120000;

export interface InstallOptions {
  /** Without it an installed plugin is never replaced. */
  confirmOverwrite?(plugin: {
    /**
     * Id, name and version are those of the new plugin, not of the installed one; `targetDir` is
     * the folder that would be replaced.
     */
    id: string;
    name: string;
    version: string;
    targetDir: string;
  }): unknown;
  /** Right before the files are put in place; an error then installs nothing. */
  beforeReplace?(id: string): unknown;
}

/** Carries the message for the user. */
class InstallError extends Error {}

/**
 * Exists only once the manifest is valid and the listed files are within the limits. `copyTo` is
 * called later, with the staging folder.
 */
interface Source {
  manifest: PluginManifest;
  copyTo(folder: string): void | Promise<void>;
}

export function installPluginArchive(
  source: string | Uint8Array,
  pluginsDir: string,
  options: InstallOptions = {},
): Promise<PluginInstallResult> {
  // Handed over as a function, so that whatever opening raises is caught in runInstall and becomes
  // a result.
  return runInstall(pluginsDir, options, () => openArchive(source));
}

export function installPluginDirectory(
  folder: string,
  pluginsDir: string,
  options: InstallOptions = {},
): Promise<PluginInstallResult> {
  return runInstall(pluginsDir, options, async () => openFolder(folder));
}

export async function installPluginFromPath(
  path: unknown,
  pluginsDir: string,
  options: InstallOptions = {},
): Promise<PluginInstallResult> {
  const refuse = (message: string) => ({ ok: false as const, message });
  if (typeof path !== "string" || path === "") return refuse(tMain("err.pl.instNoPath"));
  // Follows links, so a link to an archive works. A link to a folder gets past here, but
  // openFolder looks at the link itself and refuses it.
  const status = statSync(path, { throwIfNoEntry: false });
  if (!status) return refuse(tMain("err.pl.instSourceNotFound"));
  if (status.isDirectory()) return installPluginDirectory(path, pluginsDir, options);
  return status.isFile()
    ? installPluginArchive(path, pluginsDir, options)
    : refuse(tMain("err.pl.instNeither"));
}

export async function installPluginFlow({
  sourcePath,
  pickSource,
  pluginsDir,
  onInstalled,
  ...options
}: InstallOptions & {
  sourcePath?: string;
  pickSource?(): Promise<string | undefined>;
  pluginsDir: string;
  onInstalled?(result: Extract<PluginInstallResult, { ok: true }>): unknown;
}): Promise<PluginInstallResult> {
  // An empty path counts as none and leads to the question. No choice is a cancellation without a
  // message.
  const path = sourcePath || (await pickSource?.());
  if (!path) return { ok: false, canceled: true };
  const result = await installPluginFromPath(path, pluginsDir, options);
  if (!result.ok) return result;
  // Runs after the files are in place and only on success; the result waits for it.
  await onInstalled?.(result);
  const { ok, id, name, version } = result;
  return { ok, id, name, version };
}

/**
 * The order matters: open and check the source, refuse default plugins, ask for consent, fill a
 * staging folder, and only then swap it in. Until the last step an installed plugin stays as it
 * was.
 */
async function runInstall(
  pluginsDir: string,
  { confirmOverwrite, beforeReplace }: InstallOptions,
  open: () => Promise<Source>,
): Promise<PluginInstallResult> {
  try {
    const { manifest, copyTo } = await open();
    const { id, name, version } = manifest;
    if (isDefaultPlugin(id)) throw new InstallError(tMain("err.plugin.builtinProtected"));
    const targetDir = join(pluginsDir, id);
    // Looks at the entry itself, so even a link that leads nowhere counts as something to be
    // replaced and needs consent.
    const replaced = lstatSync(targetDir, { throwIfNoEntry: false }) !== undefined;
    if (replaced) {
      if (!confirmOverwrite) throw new InstallError(tMain("err.pl.instAlready", { name }));
      if (!(await confirmOverwrite({ id, name, version, targetDir }))) {
        return { ok: false, canceled: true, message: tMain("err.pl.instCancelled") };
      }
    }
    const staged = await stagePlugin(pluginsDir, id, async (folder) => {
      await copyTo(folder);
      // Comes after copying, so a plugin whose files can't be unpacked causes no side effects
      // here, and inside the staging step, so an error stops everything before replacePlugin is
      // reached.
      await beforeReplace?.(id);
    });
    replacePlugin(pluginsDir, id, staged);
    return { ok: true, id, name, version, replaced };
  } catch (error) {
    // Only messages meant for the user are passed on. Anything else is logged, and the user gets a
    // general text.
    if (error instanceof InstallError) return { ok: false, message: error.message };
    console.error("[Vrelka Wiki] Plugin-Installation fehlgeschlagen:", error);
    return { ok: false, message: tMain("err.pl.instFailed") };
  }
}

async function openArchive(source: string | Uint8Array): Promise<Source> {
  const bytes = typeof source === "string" ? readArchive(source) : source;
  const tooBig = tMain("err.inst.zipTooBig", { mb: MAX_ZIP_BYTES / MB });
  // Repeated for bytes that are handed over directly and never went through readArchive.
  if (bytes.length > MAX_ZIP_BYTES) throw new InstallError(tooBig);
  let listed: ZipEntry[];
  try {
    listed = await readZipDirectory(bytes);
  } catch {
    throw new InstallError(tMain("err.inst.notZip"));
  }
  // Names, links, counts and stated sizes are checked on the directory alone, before anything is
  // unpacked.
  const files = listArchiveFiles(listed);
  const description = files.find(({ rel }) => rel === MANIFEST_FILENAME);
  if (!description) {
    throw new InstallError(tMain("err.pl.instArchiveNoManifest", { file: MANIFEST_FILENAME }));
  }
  if (description.entry.size > MANIFEST_MAX_BYTES) throw manifestTooBig();
  let archive: ZipArchive;
  try {
    // The manifest is read twice, once to check it and once to copy it, so its largest size is
    // added: 60 MiB + 64 KiB.
    archive = await openZip(bytes, { maxBytes: MAX_UNCOMPRESSED_BYTES + MANIFEST_MAX_BYTES });
  } catch {
    throw new InstallError(tMain("err.inst.notZip"));
  }
  const read = async ({ name, entry }: ArchiveFile) => {
    // The archive has its own list of entries; the two are matched by where an entry starts, not
    // by its name, which may have been rewritten.
    const opened = archive.entries.find(({ start }) => start === entry.start) ?? entry;
    try {
      // The `await` is needed: without it a failed read would leave this function without passing
      // through the catch.
      return await archive.readWhole(opened);
    } catch (error) {
      // An archive that holds more than it says.
      throw new InstallError(
        error instanceof Error && "code" in error && String(error.code).startsWith("BACKUP_ZIP")
          ? tMain("err.inst.unpackedTooBigShort")
          : tMain("err.inst.fileBroken", { name: JSON.stringify(name) }),
      );
    }
  };
  const manifest = parseManifest((await read(description)).toString("utf8"));
  return {
    manifest,
    async copyTo(folder) {
      for (const file of files) {
        const path = join(folder, file.rel);
        makeFolder(dirname(path));
        // "wx" refuses to write over a file. Names that differ only in case fall together on some
        // file systems, and the installation then fails instead of mixing them.
        writeFileSync(path, await read(file), { flag: "wx" });
      }
    },
  };
}

function readArchive(path: string): Uint8Array {
  const status = statSync(path, { throwIfNoEntry: false });
  if (!status) throw new InstallError(tMain("err.pl.instFileNotFound"));
  if (!status.isFile()) throw new InstallError(tMain("err.pl.instNotFile"));
  // Checked before reading, so an oversized file is never loaded into memory.
  if (status.size > MAX_ZIP_BYTES) {
    throw new InstallError(tMain("err.inst.zipTooBig", { mb: MAX_ZIP_BYTES / MB }));
  }
  return readFileSync(path);
}

interface ArchiveFile {
  name: string;
  /** Inside the plugin: without a folder that holds everything. */
  rel: string;
  entry: ZipEntry;
}

/**
 * Returns the files to install in the order of the archive and raises at the first entry that
 * breaks a rule.
 */
function listArchiveFiles(entries: readonly ZipEntry[]): ArchiveFile[] {
  const files = new Map<string, ZipEntry>();
  const checkLimits = limitFiles({
    fileTooBig: "err.inst.fileTooBig",
    allTooBig: "err.inst.unpackedTooBig",
    tooMany: "err.inst.tooManyFiles",
  });
  for (const entry of entries) {
    // Cleaned first, so that the test for duplicates sees "a//b" and "a/b" as the same file.
    const name = sanitizeEntryName(entry.name);
    const quoted = { name: JSON.stringify(name) };
    // Also where the entry would be left out.
    if (((entry.externalFileAttributes >>> 16) & UNIX_TYPE) === UNIX_LINK) {
      throw new InstallError(tMain("err.inst.symlink", { name: JSON.stringify(entry.name) }));
    }
    // Entries left out here don't count towards the limits, and it doesn't matter how they are
    // packed.
    if (entry.isFolder || name === "" || isJunk(name)) continue;
    if (entry.packing === "unknown") throw new InstallError(tMain("err.inst.encrypted"));
    if (files.has(name)) throw new InstallError(tMain("err.inst.duplicate", quoted));
    checkLimits(name, entry.size);
    files.set(name, entry);
  }
  const names = [...files.keys()];
  const [first] = names;
  if (first === undefined) throw new InstallError(tMain("err.pl.instEmpty"));
  // For "x/plugin.json" this is "x/". Without a slash indexOf gives -1, so the slice is empty and
  // nothing is taken off. The folder is removed only if every name begins with it.
  const top = first.slice(0, first.indexOf("/") + 1);
  const isWrapped = top !== "" && names.every((name) => name.startsWith(top));
  return [...files].map(([name, entry]) => ({
    name,
    rel: isWrapped ? name.slice(top.length) : name,
    entry,
  }));
}

function sanitizeEntryName(name: string): string {
  if (!name) throw new InstallError(tMain("err.inst.noName"));
  if (name.includes("\0")) throw new InstallError(tMain("err.inst.nullByte"));
  const quoted = { name: JSON.stringify(name) };
  if (/^(?:[\\/]|[A-Za-z]:)/.test(name)) throw new InstallError(tMain("err.inst.absolute", quoted));
  // Both kinds of slash separate: "./a\b//c" becomes "a/b/c". Only a whole segment ".." is
  // refused, so "a..b" is a valid name. A name such as "./" ends up empty, and the caller skips
  // it.
  const segments = name.split(/[\\/]+/).filter((segment) => segment !== "" && segment !== ".");
  if (segments.includes("..")) throw new InstallError(tMain("err.inst.dotdot", quoted));
  return segments.join("/");
}

/** What other systems add to archives and folders. */
function isJunk(name: string): boolean {
  // The first name counts only at the top, the second at any depth.
  return /^__MACOSX(?:\/|$)|(?:^|\/)\.DS_Store$/.test(name);
}

function openFolder(folder: string): Source {
  const status = lstatSync(folder, { throwIfNoEntry: false });
  if (!status) throw new InstallError(tMain("err.pl.instFolderNotFound"));
  if (!status.isDirectory()) throw new InstallError(tMain("err.pl.instNotFolder"));
  const files = listFolderFiles(folder);
  // The list holds regular files only, so a folder named plugin.json counts as missing.
  const size = files.get(MANIFEST_FILENAME);
  if (size === undefined) {
    throw new InstallError(tMain("err.pl.instFolderNoManifest", { file: MANIFEST_FILENAME }));
  }
  if (size > MANIFEST_MAX_BYTES) throw manifestTooBig();
  return {
    manifest: parseManifest(readFileSync(join(folder, MANIFEST_FILENAME), "utf8")),
    copyTo(target) {
      // Copies just the listed files: what was left out as junk stays behind, and so do empty
      // folders.
      for (const name of files.keys()) {
        makeFolder(dirname(join(target, name)));
        copyFileSync(join(folder, name), join(target, name));
      }
    },
  };
}

/** To be asked about one file after the other; raises the text for the first limit that is passed. */
function limitFiles(texts: Record<"fileTooBig" | "allTooBig" | "tooMany", MainMessageKey>) {
  // The sums belong to the returned function, so each installation needs its own. Three files of
  // 20 MiB make exactly 60 MiB and pass; one more byte is refused.
  let total = 0;
  let count = 0;
  return (name: string, size: number): void => {
    if (size > MAX_SINGLE_FILE_BYTES) {
      const mb = MAX_SINGLE_FILE_BYTES / MB;
      throw new InstallError(tMain(texts.fileTooBig, { name: JSON.stringify(name), mb }));
    }
    total += size;
    if (total > MAX_UNCOMPRESSED_BYTES) {
      throw new InstallError(tMain(texts.allTooBig, { mb: MAX_UNCOMPRESSED_BYTES / MB }));
    }
    count += 1;
    if (count > MAX_FILE_COUNT) {
      throw new InstallError(tMain(texts.tooMany, { count: MAX_FILE_COUNT }));
    }
  };
}

/** Names and sizes. */
function listFolderFiles(folder: string): Map<string, number> {
  const files = new Map<string, number>();
  const checkLimits = limitFiles({
    fileTooBig: "err.inst.folderFileTooBig",
    allTooBig: "err.inst.folderTooBig",
    tooMany: "err.inst.folderTooManyFiles",
  });
  const list = (inside: string) => {
    for (const entry of readdirSync(join(folder, inside))) {
      // Joined with "/" on every platform, so the names match the manifest's name and the junk
      // pattern.
      const name = inside ? `${inside}/${entry}` : entry;
      const quoted = { name: JSON.stringify(name) };
      // Looks at the link and not at its target, which keeps files from outside the folder from
      // being copied in. A link is refused even under a junk name.
      const status = lstatSync(join(folder, name));
      if (status.isSymbolicLink()) throw new InstallError(tMain("err.inst.folderSymlink", quoted));
      if (status.isDirectory()) list(name);
      // A folder arrives here too after its content was listed, and is skipped, as are sockets and
      // other special files.
      if (!status.isFile() || isJunk(name)) continue;
      checkLimits(name, status.size);
      files.set(name, status.size);
    }
  };
  list("");
  return files;
}

function parseManifest(text: string): PluginManifest {
  const file = MANIFEST_FILENAME;
  let value: unknown;
  try {
    // JSON.parse refuses a leading byte order mark, which some editors write.
    value = JSON.parse(text.replace(/^\ufeff/, ""));
  } catch (error) {
    const reason = messageOf(error);
    throw new InstallError(tMain("err.inst.notJson", { file, error: reason }));
  }
  // No folder is given, because the source needn't be named after the id; the target folder takes
  // its name from the id anyway.
  const { manifest, errors } = validateManifest(value);
  if (manifest) return manifest;
  throw new InstallError(tMain("err.inst.invalidManifest", { file, errors: errors.join(" ") }));
}

function manifestTooBig(): InstallError {
  const kb = MANIFEST_MAX_BYTES / 1024;
  return new InstallError(tMain("err.inst.manifestTooBig", { file: MANIFEST_FILENAME, kb }));
}
