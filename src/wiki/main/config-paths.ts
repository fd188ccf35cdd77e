// Keeps the configuration's entries that name a place in the wiki in step when that place changes.
// Both functions only change the record and answer whether they did.

import { isRecord, ownValue, withOwnValue } from "../../basics/common/objects";
import { nameOf, parentOf } from "../../basics/common/paths";
import type { ProjectConfig } from "../common/records";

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
  return putInOrder(config, parent, name, place) || changed;
}

function putInOrder(
  config: ProjectConfig,
  parent: string,
  name: string,
  place: number | undefined,
): boolean {
  const order = isRecord(config) && ownValue(config.childOrder, parent);
  if (place === undefined || !Array.isArray(order) || order.includes(name)) return false;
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

/** What the user gave an entry, and what `removeConfigPaths` takes away. */
export interface EntrySettings {
  /** Where the user's order of its folder holds it. */
  place?: number;
  /** All by the path below the entry; its own is empty. */
  icons?: Record<string, unknown>;
  orders?: Record<string, unknown>;
  scrolled?: Record<string, unknown>;
  collapsed?: string[];
}

/** To be asked before the entry goes. */
export function settingsOf(config: ProjectConfig, relPath: string): EntrySettings {
  const isOwn = (path: unknown) => `${path}/`.startsWith(`${relPath}/`);
  const below = (path: string) => path.slice(relPath.length);
  const ownPart = (record: unknown) => {
    const entries = Object.entries(isRecord(record) ? record : {});
    const own = entries.filter(([path]) => isOwn(path));
    return Object.fromEntries(own.map(([path, value]) => [below(path), value]));
  };
  const place = placesInOrder(config, [relPath]).get(relPath);
  return {
    ...(place !== undefined && { place }),
    icons: ownPart(config.categoryIcons),
    orders: ownPart(config.childOrder),
    scrolled: ownPart(config.noteScrollPositions),
    collapsed: collapsedIn(config).filter(isOwn).map(below),
  };
}

/** For an entry that came back, perhaps under another name. */
export function returnSettings(
  config: ProjectConfig,
  relPath: string,
  { place, icons = {}, orders = {}, scrolled = {}, collapsed = [] }: EntrySettings,
): void {
  const { parent, name } = placeOf(relPath);
  putInOrder(config, parent, name, place);
  const records = { categoryIcons: icons, childOrder: orders, noteScrollPositions: scrolled };
  for (const [key, own] of Object.entries(records)) {
    for (const [path, value] of Object.entries(own)) {
      const record = ownValue(config, key);
      config[key] = withOwnValue(isRecord(record) ? record : {}, relPath + path, value);
    }
  }
  if (collapsed.length === 0) return;
  const paths = collapsed.map((path) => relPath + path);
  config.savedCollapsedGroups = [...new Set([...collapsedIn(config), ...paths])];
}

function collapsedIn({ savedCollapsedGroups }: ProjectConfig): string[] {
  return Array.isArray(savedCollapsedGroups) ? savedCollapsedGroups.map(String) : [];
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

const placeOf = (relPath: string) => ({ parent: parentOf(relPath), name: nameOf(relPath) });
