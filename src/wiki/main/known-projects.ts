// The wikis that this installation knows. The list lives in the application state, never in a wiki,
// and forgetting a wiki never touches its folder.
import { statSync } from "node:fs";
import { basename, resolve } from "node:path";
import { isRecord } from "../../basics/common/objects";
import { tMain } from "../../i18n/main/i18n-main";
import type { KnownWiki, KnownWikiStatus, KnownWikiView } from "../common/known-wiki-records";
import type { ProjectConfig } from "../common/records";
import { readProjectConfig } from "./project";

/**
 * Applied after sorting, so the wikis opened longest ago drop out, and those without a date before
 * them.
 */
export const MAX_KNOWN_PROJECTS = 20;

export interface InspectedWiki {
  status: KnownWikiStatus;
  config: ProjectConfig | null;
}

/**
 * Makes paths comparable as texts: "/wikis/24/./" becomes "/wikis/24". Blank or non-text input
 * gives null. Links are not followed, so two links to one folder stay two entries.
 */
export function normalizeProjectPath(path: unknown): string | null {
  return typeof path === "string" && path.trim() !== "" ? resolve(path) : null;
}

/** Cleans a stored list: one entry a wiki, the last opened first. */
export function normalizeKnownProjects(list: unknown): KnownWiki[] {
  const wikis = new Map<string, KnownWiki>();
  for (const item of Array.isArray(list) ? list : []) {
    const path = isRecord(item) ? normalizeProjectPath(item.path) : null;
    if (!path) continue;
    const name = cleanName(item.name) || nameOfFolder(path);
    const lastOpened = typeof item.lastOpened === "string" ? item.lastOpened : null;
    const known = wikis.get(path);
    // ISO dates compare correctly as texts, and a missing date counts as older than any other. On
    // a tie the entry met first stays.
    if (!known || (lastOpened ?? "") > (known.lastOpened ?? "")) {
      wikis.set(path, { name, path, lastOpened });
    }
  }
  return [...wikis.values()]
    .sort((a, b) => compareTexts(b.lastOpened ?? "", a.lastOpened ?? ""))
    .slice(0, MAX_KNOWN_PROJECTS);
}

export function rememberKnownProject(
  list: unknown,
  wiki: { path: unknown; name?: unknown },
  now = new Date(),
): KnownWiki[] {
  const path = normalizeProjectPath(wiki.path);
  if (!path) return normalizeKnownProjects(list);
  const name = cleanName(wiki.name) || nameOfFolder(path);
  const opened = { name, path, lastOpened: now.toISOString() };
  // The old entry is removed first, so the new name and date hold even if the stored date lies
  // later than now. With 20 other wikis stored, the list briefly has 21 and the last one is cut.
  return normalizeKnownProjects([opened, ...forgetKnownProject(list, path)]);
}

/**
 * An unusable path becomes null, which equals no stored path, so the list comes back cleaned but
 * otherwise whole.
 */
export function forgetKnownProject(list: unknown, path: unknown): KnownWiki[] {
  const forgotten = normalizeProjectPath(path);
  return normalizeKnownProjects(list).filter((wiki) => wiki.path !== forgotten);
}

export function inspectKnownProject(path: string): InspectedWiki {
  // Checked before the settings are read, since a failed read alone would not tell a missing
  // folder from a broken wiki.
  if (!isFolder(path)) return { status: "missing", config: null };
  try {
    const config = readProjectConfig(path);
    return { status: config ? "ok" : "invalid", config };
  } catch {
    return { status: "invalid", config: null };
  }
}

/** Names come from the wikis themselves, so one changed in a wiki's settings shows at once. */
export function describeKnownProjects(
  list: unknown,
  currentPath: unknown,
  inspect: (path: string) => InspectedWiki = inspectKnownProject,
): KnownWikiView[] {
  // Null when no wiki is open; then no entry is marked as current.
  const current = normalizeProjectPath(currentPath);
  return normalizeKnownProjects(list).map(({ name, path, lastOpened }) => {
    const { status, config } = inspect(path);
    const isCurrent = path === current;
    return { name: cleanName(config?.wikiName) || name, path, lastOpened, isCurrent, status };
  });
}

export function missingProjectMessage(path: string): string {
  return tMain("dialog.wikiMissingDetail", { path });
}

export function invalidProjectMessage(path: string): string {
  return tMain("dialog.wikiInvalidDetail", { path });
}

/** For a wiki that could be opened before. */
export function lostProjectMessage(path: string): string {
  return isFolder(path) ? invalidProjectMessage(path) : missingProjectMessage(path);
}

export function isFolder(path: string): boolean {
  try {
    // Follows links, so a link to a folder counts as one. A path that does not exist raises an
    // error and gives false.
    return statSync(path).isDirectory();
  } catch {
    return false;
  }
}

function cleanName(name: unknown): string {
  return typeof name === "string" ? name.trim() : "";
}

function nameOfFolder(path: string): string {
  // The root folder has an empty base name, so its path serves as the name.
  return basename(path) || path;
}

/**
 * Compares by code units, independent of locale, and gives 0 for equal texts. The caller swaps the
 * arguments to get the latest first.
 */
function compareTexts(a: string, b: string): number {
  return a < b ? -1 : Number(a > b);
}
