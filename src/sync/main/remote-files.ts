// What the sync asks of a WebDAV server. Nothing there is replaced or removed that another program
// has changed meanwhile, also where the server itself doesn't watch over that.
import { setTimeout as delay } from "node:timers/promises";
import type { FileStat, WebDAVClient } from "webdav";
import { messageOf } from "../../basics/common/errors";
import { parentOf } from "../../basics/common/paths";
import { tMain } from "../../i18n/main/i18n-main";
import { listRemoteFolder } from "./remote-listing";
import { explainFailure } from "./server-failures";
import type { ManifestEntry } from "./sync-manifest";
import { MAX_SYNC_FILE_BYTES } from "./webdav-client";

/** Answers of the server to one file that say nothing about the others. */
export const FILE_REFUSALS = [400, 403, 404, 405, 409, 410, 413, 414, 415, 422, 423];
/** To a login that may read the same file. */
const WRITE_REFUSALS = [401, 403, 405];
/** No wiki has so many, but a server can go on inventing them. */
const MOST_FOLDERS = 20_000;
const LOCK_TIME = "Second-60";
/** Servers tell the times of files in whole seconds. */
const TIME_STEP = 1000;
const LOCK_REQUEST =
  '<?xml version="1.0"?><lockinfo xmlns="DAV:"><lockscope><exclusive/></lockscope><locktype><write/></locktype></lockinfo>';
/** Their servers list one level at a time. */
const withoutDepth = new WeakSet<WebDAVClient>();
const withoutLocks = new WeakSet<WebDAVClient>();
/** Their servers heed conditions. */
const withTags = new WeakSet<WebDAVClient>();

interface RemoteLock {
  token: string;
  /** The server has made an empty file to lock it. */
  madeFile: boolean;
}

export interface RemoteState {
  etag: string | null;
  size: number;
  lastmod: string | null;
  isFolder?: boolean;
}

/** The login may read there and change nothing. */
export class WriteRefusal extends Error {}

export class FileTooBig extends Error {
  constructor() {
    super(tMain("err.sync.fileTooBig", { mb: MAX_SYNC_FILE_BYTES / 1024 / 1024 }));
  }
}

export interface RemoteFile extends RemoteState {
  /** As the listing names it. */
  filename: string;
}

/** Some servers refuse to list all levels at once, others answer with the first one. */
export async function listRemoteFiles(client: WebDAVClient, top = "/"): Promise<RemoteFile[]> {
  const files: RemoteFile[] = [];
  const folders = [top];
  let deep = !withoutDepth.has(client);
  for (const folder of folders) {
    if (folders.length > MOST_FOLDERS) throw new Error(tMain("err.sync.tooManyFolders"));
    const entries = await listRemoteFolder(client, folder, deep).catch((error) => {
      if (!deep || ![400, 403, 501].includes(statusOf(error) ?? 0)) throw explainFailure(error);
      deep = false;
      withoutDepth.add(client);
      return listRemoteFolder(client, folder, deep).catch((refusal) => {
        throw explainFailure(refusal);
      });
    });
    const opened = new Set(entries.map(({ filename }) => parentOf(filename)));
    opened.delete(folder === "/" ? "" : folder);
    for (const entry of entries) {
      if (entry.type === "file") files.push({ filename: entry.filename, ...stateOf(entry) });
      // One opened folder shows that the server lists all levels, so that the others are empty.
      else if (opened.size === 0) folders.push(entry.filename);
    }
  }
  if (files.some(({ etag }) => etag)) withTags.add(client);
  return files;
}

/** Null when the server has no such file. */
export async function readRemoteState(
  client: WebDAVClient,
  path: string,
): Promise<RemoteState | null> {
  try {
    return stateOf((await client.stat(path)) as FileStat);
  } catch (error) {
    if (statusOf(error) === 404) return null;
    throw explainFileFailure(error);
  }
}

export async function readRemoteFile(client: WebDAVClient, path: string): Promise<Buffer> {
  try {
    return (await client.getFileContents(path)) as Buffer;
  } catch (error) {
    if ((error as { type?: string }).type === "max-size") throw new FileTooBig();
    throw explainFileFailure(error);
  }
}

/**
 * Answers what the server then holds, or null when its file was no longer the known one, which then
 * stays. Where no tag can serve as a condition, a lock keeps others from writing meanwhile.
 */
export async function writeRemoteFile(
  client: WebDAVClient,
  path: string,
  content: Buffer,
  known: RemoteState | null,
): Promise<RemoteState | null> {
  const isGuarded = known ? hasStrongTag(known) : withTags.has(client);
  const lock = isGuarded ? null : await lockRemoteFile(client, path);
  let isWritten = false;
  try {
    const current = lock?.madeFile ? null : await readRemoteState(client, path);
    if (!isSameState(isPlaceholder(current) ? null : current, known)) return null;
    const overwrite = known !== null || lock?.madeFile === true;
    const headers = { ...onlyWhile(known), ...(lock ? { If: `(<${lock.token}>)` } : {}) };
    const send = async () => {
      isWritten = await client
        .putFileContents(path, content, { overwrite, headers })
        .catch((error) => {
          if (statusOf(error) === 412) return false;
          throw explainWriteFailure(error);
        });
      return isWritten ? readRemoteState(client, path) : null;
    };
    let written = await send();
    if (written && lock && passesFor(written, known)) {
      await delay(TIME_STEP);
      written = await send();
    }
    if (written?.etag) withTags.add(client);
    // Another size is another program's text, which the next sync compares with ours.
    return written?.size === content.length ? written : null;
  } finally {
    if (lock) await releaseLock(client, path, lock, isWritten);
  }
}

/** Answers false, and removes nothing, when the server's file is no longer the known one. */
export async function removeRemoteFile(
  client: WebDAVClient,
  path: string,
  known: RemoteState,
): Promise<boolean> {
  const current = await readRemoteState(client, path);
  if (!current) return true;
  if (!isSameState(current, known)) return false;
  try {
    await client.deleteFile(path, { headers: onlyWhile(known) });
    return true;
  } catch (error) {
    const status = statusOf(error);
    if (status === 404) return true;
    if (status === 412) return false;
    throw explainWriteFailure(error);
  }
}

/** `made` remembers folders that exist, so that each is asked for once. */
export async function makeRemoteFolders(
  client: WebDAVClient,
  filePath: string,
  made: Set<string> = new Set(),
): Promise<void> {
  const names = filePath.split("/").slice(0, -1);
  for (let depth = 1; depth <= names.length; depth += 1) {
    const folder = names.slice(0, depth).join("/");
    if (made.has(folder)) continue;
    try {
      await client.createDirectory(folder);
    } catch (error) {
      // Writing the file tells what is wrong with its folder.
      if (statusOf(error) !== 405) continue;
    }
    made.add(folder);
  }
}

/** The whole file, or an error before anything local has changed. */
export async function downloadVerified(
  client: WebDAVClient,
  relPath: string,
  remoteStat: Pick<RemoteState, "size"> | null,
): Promise<Buffer> {
  const content = await readRemoteFile(client, relPath);
  const expected = Number(remoteStat?.size);
  if (expected > 0 && expected !== content.length) {
    const values = { path: relPath, expected, actual: content.length };
    throw new Error(tMain("err.sync.downloadSizeMismatch", values));
  }
  return content;
}

export async function assertRemoteWithinLimit(client: WebDAVClient, path: string): Promise<void> {
  const remote = await readRemoteState(client, path).catch(() => null);
  if (isOversizedRemote(remote)) throw new FileTooBig();
}

export function isOversizedRemote(remote: Pick<RemoteState, "size"> | null | undefined): boolean {
  return Number(remote?.size) > MAX_SYNC_FILE_BYTES;
}

/** A time counts only where a tag is missing: servers renew it without a change. */
export function isSameState(one: RemoteState | null, other: RemoteState | null): boolean {
  if (!one || !other) return one === other;
  if (one.isFolder || other.isFolder) return false;
  const sameVersion =
    one.etag && other.etag
      ? withoutWeakness(one.etag) === withoutWeakness(other.etag)
      : (one.lastmod || null) === (other.lastmod || null);
  return sameVersion && one.size === other.size;
}

/** Without one, a server can't tell two changes of one moment apart. */
export function hasStrongTag({ etag }: RemoteState): boolean {
  return Boolean(etag && !etag.startsWith("W/"));
}

export function recordedState(entry: ManifestEntry): RemoteState {
  const { remoteEtag = null, remoteSize, remoteLastmod = null } = entry;
  return { etag: remoteEtag, size: remoteSize, lastmod: remoteLastmod };
}

export function statusOf(error: unknown): number | undefined {
  const { status, response, cause } = error as {
    status?: number;
    response?: { status?: number };
    cause?: unknown;
  };
  return status ?? response?.status ?? (cause ? statusOf(cause) : undefined);
}

function stateOf({ etag, size, lastmod, type }: FileStat): RemoteState {
  return {
    ...(type === "directory" ? { isFolder: true } : {}),
    etag: etag || null,
    size: Number.isFinite(size) ? size : 0,
    lastmod: lastmod ? String(lastmod) : null,
  };
}

async function lockRemoteFile(client: WebDAVClient, path: string): Promise<RemoteLock | null> {
  if (withoutLocks.has(client)) return null;
  try {
    const headers = { Timeout: LOCK_TIME, Depth: "0", "Content-Type": "application/xml" };
    const request = { method: "LOCK", headers, data: LOCK_REQUEST };
    const answer = await client.customRequest(path, request);
    const token = answer.headers.get("lock-token")?.replace(/^<|>$/g, "");
    return token ? { token, madeFile: answer.status === 201 } : null;
  } catch (error) {
    const status = statusOf(error);
    if (status === undefined || status === 423) throw explainFileFailure(error);
    if ([400, 405, 501].includes(status)) withoutLocks.add(client);
    // Writing the file tells what is wrong with it.
    return null;
  }
}

/** Never fails: the server itself ends a lock that stays behind, though only after a while. */
async function releaseLock(
  client: WebDAVClient,
  path: string,
  { token, madeFile }: RemoteLock,
  isWritten: boolean,
): Promise<void> {
  const release = () =>
    madeFile && !isWritten
      ? client.deleteFile(path, { headers: { If: `(<${token}>)` } })
      : client.unlock(path, `<${token}>`);
  await release()
    .catch(release)
    .catch(() => {});
}

/** Other devices would take the new text for the one that it replaces, which is as long and as old. */
function passesFor(written: RemoteState, replaced: RemoteState | null): boolean {
  return !written.etag && written.lastmod !== null && isSameState(written, replaced);
}

/** Some servers name what is locked before it exists. */
function isPlaceholder(state: RemoteState | null): boolean {
  return state !== null && !state.etag && !state.lastmod && !state.size;
}

/** Some servers call a tag weak as long as the file is new. */
function withoutWeakness(etag: string): string {
  return etag.replace(/^W\//, "");
}

/** A weak tag can't serve as a condition. */
function onlyWhile(known: RemoteState | null): Record<string, string> {
  if (!known || !hasStrongTag(known)) return {};
  const etag = String(known.etag);
  return { "If-Match": etag.startsWith('"') ? etag : `"${etag}"` };
}

function explainFileFailure(error: unknown): unknown {
  return FILE_REFUSALS.includes(statusOf(error) ?? 0) ? error : explainFailure(error);
}

/** For what was asked right after the file's state. */
function explainWriteFailure(error: unknown): unknown {
  if (!WRITE_REFUSALS.includes(statusOf(error) ?? 0)) return explainFileFailure(error);
  return new WriteRefusal(messageOf(error), { cause: error });
}
