// What both sides of a sync looked like when each file was last the same on them. Without it, or with
// one of another server, a sync deletes nothing.
import { readFileSync } from "node:fs";
import { atomicWriteFileSync } from "../../wiki/main/atomic-write";
import { isRecord, ownValue } from "../../wiki/main/object-utils";
import { resolveSyncLocalPath } from "./sync-paths";

export const MANIFEST_FILENAME = ".wiki-sync-manifest.json";
/** Its leading slash makes it impossible as a path of the wiki. */
export const MANIFEST_META_KEY = "/__vrelkaWikiSyncTarget__";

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
} {
  const stored = readStored(resolveSyncLocalPath(projectPath, MANIFEST_FILENAME));
  const target = ownValue(ownValue(stored, MANIFEST_META_KEY), "target");
  const entries: SyncManifest = new Map(Object.entries(stored) as [string, ManifestEntry][]);
  entries.delete(MANIFEST_META_KEY);
  return { entries, target: typeof target === "string" ? target : null };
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
}

function readStored(path: string): Record<string, unknown> {
  try {
    const value: unknown = JSON.parse(readFileSync(path, "utf8"));
    return isRecord(value) ? value : {};
  } catch {
    return {};
  }
}
