// The inbox folder of a wiki: one JSON file an entry, and the files that belong to entries.
import { existsSync, lstatSync, readdirSync, readFileSync, rmSync, unlinkSync } from "node:fs";
import { basename, extname, join, resolve } from "node:path";
import { messageOf } from "../../basics/common/errors";
import { isRecord } from "../../basics/common/objects";
import { atomicWriteFileSync } from "../../basics/main/atomic-write";
import { makeFolder } from "../../basics/main/make-folder";
import type { AddressHandler } from "../../desktop/desktop";
import { tMain } from "../../i18n/main/i18n-main";
import { type FileState, isUnchanged, readWithState } from "../../wiki/main/file-snapshot";
import { INCOMING_DIRNAME, INCOMING_MARKER_FILENAME } from "../../wiki/main/project";
import { resolveSafe } from "../../wiki/main/wiki-paths";
import type { IncomingDeleteResult, IncomingEntry, IncomingImagePreview } from "../common/records";

const FILES_DIRNAME = "files";
const MARKER_TEXT = "Vrelka-Wiki Eingang\n";
/** Ids name files and folders: nothing else may get through. */
const ENTRY_ID_PATTERN =
  /^[0-9a-f]{8}-[0-9a-f]{4}-[1-5][0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/i;

const NOT_FOUND = { status: 404, contentType: "text/plain", body: "" };

const IMAGE_MIME_TYPES: Record<string, string | undefined> = {
  ".png": "image/png",
  ".jpg": "image/jpeg",
  ".jpeg": "image/jpeg",
  ".gif": "image/gif",
  ".webp": "image/webp",
  ".bmp": "image/bmp",
  ".avif": "image/avif",
};

/** Answers the inbox folder. One that the user made for notes is never taken over. */
export function ensureIncomingStorage(projectPath: string): string {
  const folder = join(resolve(projectPath), INCOMING_DIRNAME);
  const existing = lstatSync(folder, { throwIfNoEntry: false });
  if (existing) {
    if (!existing.isDirectory()) throw new Error(tMain("err.inbox.noFolder"));
    if (!existsSync(join(folder, INCOMING_MARKER_FILENAME))) {
      throw new Error(tMain("err.inbox.folderTaken"));
    }
    return folder;
  }
  makeFolder(folder);
  atomicWriteFileSync(join(folder, INCOMING_MARKER_FILENAME), MARKER_TEXT);
  return folder;
}

/** What the last listing has read: an entry that did not change need not travel to the page again. */
let listed = new Map<string, { state: FileState; entry: IncomingEntry }>();

/** More than a list shows of any text. A hundred megabytes of clips would take the page a quarter of a minute. */
const LISTED_TEXT_LENGTH = 1000;

/**
 * Newest first, with only the beginning of long texts. A file that can't be read never hides the others.
 * Callers must not change entries.
 */
export function loadIncoming(projectPath: string): IncomingEntry[] {
  const folder = ensureIncomingStorage(projectPath);
  const read: typeof listed = new Map();
  for (const file of readdirSync(folder, { withFileTypes: true })) {
    if (!file.isFile() || !file.name.endsWith(".json")) continue;
    try {
      const path = join(folder, file.name);
      const known = listed.get(path);
      read.set(path, known && isUnchanged(path, known.state) ? known : readForList(path));
    } catch (error) {
      console.warn(
        `[Vrelka Wiki] Eingang konnte nicht geladen werden (${file.name}): ${messageOf(error)}`,
      );
    }
  }
  listed = read;
  const time = ({ updatedAt, createdAt }: IncomingEntry) => String(updatedAt || createdAt || "");
  const entries = Array.from(read.values(), ({ entry }) => entry);
  return entries.sort((one, other) => compareTexts(time(other), time(one)));
}

export function getIncoming(projectPath: string, id: unknown): IncomingEntry {
  const entryFile = entryFileOf(projectPath, id);
  if (!existsSync(entryFile)) throw new Error(tMain("err.inbox.entryGone"));
  return readEntryFile(entryFile);
}

export function writeIncoming(projectPath: string, id: string, entry: IncomingEntry): void {
  atomicWriteFileSync(entryFileOf(projectPath, id), JSON.stringify(entry, null, 2));
}

/** The whole image of an entry. */
export function getIncomingImagePreview(projectPath: string, id: unknown): IncomingImagePreview {
  const { fileName, mimeType, file } = findImage(projectPath, id);
  const dataUrl = `data:${mimeType};base64,${readFileSync(file).toString("base64")}`;
  return { fileName, mimeType, dataUrl };
}

/** Answers the addresses under which pages show images that are too large for them as they are. */
export function serveIncomingImages(
  getProjectPath: () => string | null | undefined,
): AddressHandler {
  return async ({ path }) => {
    const projectPath = getProjectPath();
    try {
      if (!projectPath) return NOT_FOUND;
      const { mimeType, file } = findImage(projectPath, path.split("/").at(-1));
      return { status: 200, contentType: mimeType, file };
    } catch {
      return NOT_FOUND;
    }
  };
}

function findImage(projectPath: string, id: unknown) {
  const entry = getIncoming(projectPath, id);
  const attachment = isRecord(entry.attachment) ? entry.attachment : {};
  if (String(entry.type).toLowerCase() !== "image" || attachment.kind !== "managed-file") {
    throw new Error(tMain("err.inbox.noManagedImage"));
  }
  const fileName = basename(String(attachment.fileName || entry.fileName || ""));
  const mimeType = String(
    attachment.mimeType || IMAGE_MIME_TYPES[extname(fileName).toLowerCase()] || "",
  );
  if (!fileName || !mimeType) throw new Error(tMain("err.inbox.imageFormat"));
  const file = join(filesFolderOf(projectPath, id), fileName);
  if (!lstatSync(file, { throwIfNoEntry: false })?.isFile()) {
    throw new Error(tMain("err.inbox.imageGone"));
  }
  return { fileName, mimeType, file };
}

/** For good. The entry goes before its files, so that no entry ever lacks them. */
export function deleteIncoming(projectPath: string, id: unknown): IncomingDeleteResult {
  const entryFile = entryFileOf(projectPath, id);
  if (!existsSync(entryFile)) return { deleted: false };
  unlinkSync(entryFile);
  try {
    rmSync(draftFileOf(projectPath, id), { force: true });
    rmSync(filesFolderOf(projectPath, id), { recursive: true, force: true });
    return { deleted: true, attachmentCleanupFailed: false };
  } catch (error) {
    console.warn(
      `[Vrelka Wiki] Eingang-Dateianhang konnte nicht entfernt werden (${id}): ${messageOf(error)}`,
    );
    return { deleted: true, attachmentCleanupFailed: true };
  }
}

/** Where an entry lies, whether it exists or not. */
export function entryFileOf(projectPath: string, id: unknown): string {
  return join(ensureIncomingStorage(projectPath), `${requireEntryId(id)}.json`);
}

/** No ".json": it is no entry of its own. */
export function draftFileOf(projectPath: string, id: unknown): string {
  return join(ensureIncomingStorage(projectPath), `${requireEntryId(id)}.draft`);
}

/** Behind a link the files would lie, and be deleted, outside the wiki. */
export function filesFolderOf(projectPath: string, id: unknown): string {
  ensureIncomingStorage(projectPath);
  return resolveSafe(projectPath, join(INCOMING_DIRNAME, FILES_DIRNAME, requireEntryId(id)));
}

function requireEntryId(id: unknown): string {
  const name = String(id ?? "").trim();
  if (ENTRY_ID_PATTERN.test(name)) return name;
  throw new Error(tMain("err.inbox.invalidId"));
}

function readForList(path: string): { state: FileState; entry: IncomingEntry } {
  const { state, content } = readWithState(path, (file) => readFileSync(file, "utf8"));
  const shorten = (_key: string, value: unknown) =>
    typeof value === "string" ? value.trimStart().slice(0, LISTED_TEXT_LENGTH) : value;
  return { state, entry: parseEntry(content, shorten) };
}

const readEntryFile = (path: string): IncomingEntry => parseEntry(readFileSync(path, "utf8"));

function parseEntry(
  text: string,
  change?: (key: string, value: unknown) => unknown,
): IncomingEntry {
  const entry: unknown = JSON.parse(text, change);
  if (!isRecord(entry)) throw new Error(tMain("err.inbox.invalidFile"));
  return entry;
}

const compareTexts = (one: string, other: string): number =>
  one === other ? 0 : one < other ? -1 : 1;
