// What both sides of a sync looked like when each file was last the same on them. Without it, or with
// one of another server, a sync deletes nothing.
import { createHash } from "node:crypto";
import {
  appendFileSync,
  existsSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { dirname, join } from "node:path";
import { isRecord, ownValue } from "../../basics/common/objects";
import { atomicWriteFileSync } from "../../basics/main/atomic-write";
import { makeFolder } from "../../basics/main/make-folder";
import { getAppStatePath } from "../../wiki/main/app-state";
import { resolveSyncLocalPath } from "./sync-paths";

export const MANIFEST_FILENAME = ".wiki-sync-manifest.json";
/** Its leading slash makes it impossible as a path of the wiki. */
export const MANIFEST_META_KEY = "/__vrelkaWikiSyncTarget__";
/** What is finished, and what was sent. */
const PROGRESS = ["done", "sent"] as const;

export interface ManifestEntry {
  localMtime: string;
  localSize: number;
  remoteEtag?: string | null;
  remoteSize: number;
  remoteLastmod: string | null;
}

export type SyncManifest = Map<string, ManifestEntry>;

/** The server folder and account that a manifest belongs to. */
export function syncTargetId(url: string, username: string): string {
  return `${url.trim().replace(/\/+$/, "")}|${username.trim()}`;
}

export function loadManifestWithTarget(projectPath: string): {
  entries: SyncManifest;
  target: string | null;
  /** Some entries come from a sync that was killed, and are not in the wiki's own file yet. */
  isAhead: boolean;
} {
  const text = readText(resolveSyncLocalPath(projectPath, MANIFEST_FILENAME));
  const stored = parseRecord(text);
  const target = ownValue(ownValue(stored, MANIFEST_META_KEY), "target");
  const entries: SyncManifest = new Map(Object.entries(stored) as [string, ManifestEntry][]);
  entries.delete(MANIFEST_META_KEY);
  const progress = readProgress(projectPath, text);
  for (const [key, entry] of progress) setEntry(entries, key, entry);
  const isAhead = progress.length > 0;
  return { entries, target: typeof target === "string" ? target : null, isAhead };
}

export function loadManifest(projectPath: string): SyncManifest {
  return loadManifestWithTarget(projectPath).entries;
}

/** Without `target` the manifest stays bound to the one it has. */
export function saveManifest(
  projectPath: string,
  entries: SyncManifest,
  target: string | null = loadManifestWithTarget(projectPath).target,
): void {
  const written: [string, unknown][] = [...entries].filter(([key]) => key !== MANIFEST_META_KEY);
  if (target) written.push([MANIFEST_META_KEY, { target }]);
  const text = JSON.stringify(Object.fromEntries(written), null, 2);
  atomicWriteFileSync(resolveSyncLocalPath(projectPath, MANIFEST_FILENAME), text);
  rmSync(progressPath(projectPath), { force: true });
}

/**
 * Answers what records a finished file at once, also when the application is killed right after it.
 * A null entry removes the file. The manifest must be saved in the end.
 */
export function recordProgress(
  projectPath: string,
  entries: SyncManifest,
  target: string,
): (key: string, entry: ManifestEntry | null) => void {
  const path = progressPath(projectPath);
  let isBegun = false;
  return (key, entry) => {
    setEntry(entries, key, entry);
    if (isBegun) return appendFileSync(path, `${JSON.stringify([key, entry])}\n`);
    saveManifest(projectPath, entries, target);
    const text = readText(resolveSyncLocalPath(projectPath, MANIFEST_FILENAME));
    makeFolder(dirname(path), { mode: 0o700 });
    writeFileSync(path, `${JSON.stringify(digestOf(text))}\n`, { mode: 0o600 });
    isBegun = true;
  };
}

/** Only what continues this very manifest counts: the wiki may be another one by now. */
function readProgress(projectPath: string, manifest: string): [string, ManifestEntry | null][] {
  const [first = "", ...lines] = readText(progressPath(projectPath)).split("\n");
  if (!manifest || !first || first !== JSON.stringify(digestOf(manifest))) return [];
  const finished: [string, ManifestEntry | null][] = [];
  for (const line of lines) {
    try {
      finished.push(JSON.parse(line));
    } catch {
      // The last one may be cut off.
      break;
    }
  }
  return finished;
}

function progressPath(projectPath: string): string {
  return profilePathOf(projectPath, "done");
}

/** For a wiki that has got another folder, so that a sync that broke off before goes on there. */
export function moveProgress(oldPath: string, newPath: string): void {
  for (const kind of PROGRESS) {
    const [from, to] = [profilePathOf(oldPath, kind), profilePathOf(newPath, kind)];
    rmSync(to, { force: true });
    if (existsSync(from)) renameSync(from, to);
  }
}

/** In the profile, since every change in the wiki would concern backups and other programs. */
export function profilePathOf(projectPath: string, kind: (typeof PROGRESS)[number]): string {
  const name = `${digestOf(projectPath).slice(0, 16)}.${kind}.jsonl`;
  return join(dirname(getAppStatePath()), "sync-progress", name);
}

function setEntry(entries: SyncManifest, key: string, entry: ManifestEntry | null): void {
  if (entry) entries.set(key, entry);
  else entries.delete(key);
}

export function digestOf(content: string | Buffer): string {
  return createHash("sha256").update(content).digest("hex");
}

function readText(path: string): string {
  try {
    return readFileSync(path, "utf8");
  } catch {
    return "";
  }
}

function parseRecord(text: string): Record<string, unknown> {
  try {
    const value: unknown = JSON.parse(text);
    return isRecord(value) ? value : {};
  } catch {
    return {};
  }
}
