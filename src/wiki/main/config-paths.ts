// Keeps the configuration's entries that name a place in the wiki in step when that place changes.
// Both functions only change the record and answer whether they did.
import type { ProjectConfig } from "../common/records";
import { isRecord, ownValue } from "./object-utils";

const RECORDS_BY_PATH = ["categoryIcons", "noteScrollPositions"];

/** For a note or category that got a new name or folder; `place` puts it into that folder's order. */
export function migrateConfigPaths(
  config: ProjectConfig,
  oldRelPath: string,
  newRelPath: string,
  place?: number,
): boolean {
  const { name, parent } = placeOf(newRelPath);
  const former = placeOf(oldRelPath);
  const renamed = former.parent === parent ? name : undefined;
  const move = (path: string) => newRelPath + path.slice(oldRelPath.length);
  const changed = rewritePaths(config, oldRelPath, move, { ...former, renamed });
  const order = isRecord(config) && ownValue(config.childOrder, parent);
  if (place === undefined || !Array.isArray(order) || order.includes(name)) return changed;
  order.splice(place, 0, name);
  return true;
}

/** Where the user's order of their folders holds these entries. */
export function placesInOrder(config: ProjectConfig, relPaths: string[]): Map<string, number> {
  const wanted = new Set(relPaths);
  const places = new Map<string, number>();
  for (const [parent, order] of Object.entries(config.childOrder ?? {})) {
    if (!Array.isArray(order)) continue;
    for (const [place, name] of order.entries()) {
      const relPath = parent === "" ? name : `${parent}/${name}`;
      if (wanted.has(relPath)) places.set(relPath, place);
    }
  }
  return places;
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
