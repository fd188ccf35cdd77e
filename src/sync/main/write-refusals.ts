// Tells a login that may only read from one folder there that takes nothing: as long as the server has
// accepted nothing, what lies beside a refused file is offered last.
import type { SyncConflict } from "../common/records";
import { describeReadOnly } from "./sync-actions";

/** So many, and nothing accepted, mean that the login may only read. */
const REFUSALS_OF_READ_ONLY = 10;

export interface WriteRefusals {
  add(path: string, conflict: SyncConflict): void;
  isReadOnly(): boolean;
  /** Answers true at most once for each folder that holds the file. */
  comesLater(path: string): boolean;
  describe(): SyncConflict[];
}

export function watchRefusals(hasAccepted: () => boolean): WriteRefusals {
  const refused: SyncConflict[] = [];
  const folders = new Set<string>();
  /** How many folders of a file have been looked at, from the outermost. */
  const levels = new Map<string, number>();
  const isReadOnly = () => refused.length >= REFUSALS_OF_READ_ONLY && !hasAccepted();
  return {
    add(path, conflict) {
      refused.push(conflict);
      for (const folder of foldersAround(path)) folders.add(folder);
    },
    isReadOnly,
    comesLater(path) {
      if (folders.size === 0 || isReadOnly() || hasAccepted()) return false;
      const level = levels.get(path) ?? 0;
      levels.set(path, level + 1);
      const folder = foldersAround(path)[level];
      return folder !== undefined && folders.has(folder);
    },
    describe: () => (isReadOnly() ? [describeReadOnly(refused.length)] : refused),
  };
}

/** The outermost first; the top level where there is none. */
function foldersAround(path: string): string[] {
  const names = path.split("/").slice(0, -1);
  if (names.length === 0) return [""];
  return names.map((_name, index) => names.slice(0, index + 1).join("/"));
}
