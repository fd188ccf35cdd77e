// Keeps the configuration's entries that name a place in the wiki in step when that place changes.
// Both functions only change the record and answer whether they did.
import type { ProjectConfig } from "../common/records";
import { isRecord, ownValue } from "./object-utils";

const RECORDS_BY_PATH = ["categoryIcons", "noteScrollPositions"];

/** For a note or category that got a new name or place. */
export function migrateConfigPaths(
  config: ProjectConfig,
  oldRelPath: string,
  newRelPath: string,
): boolean {
  const oldPlace = placeOf(oldRelPath);
  const newPlace = placeOf(newRelPath);
  const renamed = oldPlace.parent === newPlace.parent ? newPlace.name : undefined;
  return rewritePaths(config, oldRelPath, (path) => newRelPath + path.slice(oldRelPath.length), {
    ...oldPlace,
    renamed,
  });
}

/** For an entry that went to the trash. */
export function removeConfigPaths(config: ProjectConfig, relPath: string): boolean {
  return rewritePaths(config, relPath, () => undefined, {
    ...placeOf(relPath),
    renamed: undefined,
  });
}

interface ListedChild {
  parent: string;
  name: string;
  /** The name that takes its place in the parent's order; absent when the entry left the folder. */
  renamed: string | undefined;
}

function rewritePaths(
  config: ProjectConfig,
  relPath: string,
  move: (path: string) => string | undefined,
  child: ListedChild,
): boolean {
  if (!isRecord(config)) return false;
  let changed = false;
  const isAffected = (path: unknown): path is string =>
    typeof path === "string" && (path === relPath || path.startsWith(`${relPath}/`));

  const rekey = (record: Record<string, unknown>) => {
    const result = new Map<string, unknown>();
    for (const [path, value] of Object.entries(record)) {
      // An entry that moved replaces what was left over from an earlier one at its new place.
      if (!isAffected(path)) {
        if (!result.has(path)) result.set(path, value);
        continue;
      }
      changed = true;
      const newPath = move(path);
      if (newPath !== undefined) result.set(newPath, value);
    }
    return Object.fromEntries(result);
  };

  for (const key of RECORDS_BY_PATH) {
    const record = ownValue(config, key);
    if (isRecord(record)) config[key] = rekey(record);
  }
  const childOrder = ownValue(config, "childOrder");
  if (isRecord(childOrder)) {
    const siblings = ownValue(childOrder, child.parent);
    if (Array.isArray(siblings) && siblings.includes(child.name)) {
      changed = true;
      childOrder[child.parent] = siblings.flatMap((name) =>
        name !== child.name ? [name] : child.renamed === undefined ? [] : [child.renamed],
      );
    }
    config.childOrder = rekey(childOrder);
  }
  const groups = ownValue(config, "savedCollapsedGroups");
  if (Array.isArray(groups)) {
    config.savedCollapsedGroups = groups.flatMap((path) => {
      if (!isAffected(path)) return [path];
      changed = true;
      return move(path) ?? [];
    });
  }
  return changed;
}

function placeOf(relPath: string): { parent: string; name: string } {
  const end = relPath.lastIndexOf("/");
  return { parent: relPath.slice(0, Math.max(0, end)), name: relPath.slice(end + 1) };
}
