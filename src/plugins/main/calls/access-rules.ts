// Notes that the user hides from every plugin, by folder, tag or path. A hidden note does not exist
// for a plugin; what can't be checked counts as hidden.

import { isRecord } from "../../../basics/common/objects";
import { nameOf } from "../../../basics/common/paths";
import type { SearchDocument } from "../../../wiki/common/records";
import { hasUnreadableFrontMatter } from "../../../wiki/main/search-documents";
import type { PluginAccessOverview, PluginAccessRules } from "../../common/records";

/** Of each kind, as far as the user adds them. Those that follow an entry never drop out. */
const MOST_ENTRIES = 100;
const MAX_PATH = 300;
const MAX_TAG = 100;
// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is refused
const CONTROL = /[\x00-\x1f]/;

export type AccessDocument = Pick<SearchDocument, "relPath"> & {
  tags?: unknown;
  category?: unknown;
  mainCategory?: unknown;
  subCategory?: unknown;
};

export function emptyRules(): PluginAccessRules {
  return { folders: [], tags: [], notes: [] };
}

/** Null for what is no path inside a wiki. */
export function normalizePath(value: unknown): string | null {
  if (typeof value !== "string" || value.length > MAX_PATH || CONTROL.test(value)) return null;
  const segments = value
    .normalize("NFC")
    .split(/[\\/]/)
    .filter((segment) => segment !== "" && segment !== ".");
  return segments.length === 0 || segments.includes("..") ? null : segments.join("/");
}

export function normalizeTag(value: unknown): string | null {
  if (typeof value !== "string") return null;
  const tag = value.normalize("NFC").trim().replace(/^#+/, "").trim();
  return tag === "" || tag.length > MAX_TAG || CONTROL.test(tag) ? null : tag;
}

/** Whatever is stored or sent, as clean lists without repeats. */
export function normalizeRules(raw: unknown): PluginAccessRules {
  if (!isRecord(raw)) return emptyRules();
  const clean = (list: unknown, normalize: (value: unknown) => string | null) => {
    const entries = new Map<string, string>();
    for (const value of Array.isArray(list) ? list : []) {
      const entry = normalize(value);
      if (entry !== null && !entries.has(fold(entry))) entries.set(fold(entry), entry);
    }
    return [...entries.values()];
  };
  const folders = clean(raw.folders, normalizeFolder);
  const names = new Set(folders.map(fold));
  return {
    folders: folders.filter((path) => !path.startsWith("/") || !names.has(fold(path.slice(1)))),
    tags: clean(raw.tags, normalizeTag),
    notes: clean(raw.notes, normalizePath),
  };
}

/**
 * With a slash before its name, one main category alone. Only `rulesAfterMove` makes such a rule: the user's
 * own name every folder so called.
 */
function normalizeFolder(value: unknown): string | null {
  const path = normalizePath(value);
  const isMainAlone = path !== null && !path.includes("/") && String(value).startsWith("/");
  return isMainAlone ? `/${path}` : path;
}

/**
 * The `stored` rules after the user has changed those that were `shown`: others may have come in between.
 * Nothing when that makes too many.
 */
export function changeRules(
  stored: PluginAccessRules,
  shown: PluginAccessRules,
  wanted: unknown,
): PluginAccessRules | undefined {
  const sent = normalizeRules(wanted);
  const change = (kind: keyof PluginAccessRules, asTyped = (entry: string) => entry) => {
    const isKept = (entry: string) => sent[kind].includes(entry) || !shown[kind].includes(entry);
    const added = sent[kind].filter((entry) => !shown[kind].includes(entry)).map(asTyped);
    const all = [...stored[kind].filter(isKept), ...added];
    return added.length > 0 && all.length > MOST_ENTRIES ? undefined : all;
  };
  const folders = change("folders", (path) => path.replace(/^\//, ""));
  const [tags, notes] = [change("tags"), change("notes")];
  return folders && tags && notes && normalizeRules({ folders, tags, notes });
}

/**
 * For an entry that gets another path: what hides it, or anything in it, hides it there as well. A simple name
 * stays, for the other folders that have it.
 */
export function rulesAfterMove(
  rules: PluginAccessRules,
  from: string,
  to: string,
  { keepsFormer }: { keepsFormer: boolean },
): PluginAccessRules {
  const [former, formerName] = [`${fold(from)}/`, fold(nameOf(from))];
  const losesName = (rule: string) => rule === formerName && formerName !== fold(nameOf(to));
  const isAffected = (rule: string) =>
    `${rule.replace(/^\//, "")}/`.startsWith(former) || losesName(rule);
  // Of ten thousand moves in a sync, few are about hidden notes.
  if (![...rules.folders, ...rules.notes].some((rule) => isAffected(fold(rule)))) return rules;

  const depth = from.split("/").length;
  const follow = (rule: string, asRule = (place: string) => place): string[] => {
    const path = rule.replace(/^\//, "");
    const place = [to, ...path.split("/").slice(depth)].join("/");
    const isMoved = `${fold(path)}/`.startsWith(former) && normalizePath(place) !== null;
    if (!isMoved) return [rule];
    return keepsFormer ? [rule, asRule(place)] : [asRule(place)];
  };
  const folderAlone = (path: string) => (path.includes("/") ? path : `/${path}`);
  const followFolder = (rule: string): string[] => {
    if (rule.includes("/")) return follow(rule, folderAlone);
    return losesName(fold(rule)) ? [rule, folderAlone(to)] : [rule];
  };
  return normalizeRules({
    ...rules,
    folders: rules.folders.flatMap(followFolder),
    notes: rules.notes.flatMap((rule) => follow(rule)),
  });
}

/** The former tag stays, for notes that keep it. */
export function rulesAfterRetagging(
  rules: PluginAccessRules,
  from: string,
  to: string,
): PluginAccessRules {
  const former = fold(normalizeTag(from) ?? "");
  const isHidden = rules.tags.some((tag) => fold(tag) === former);
  return isHidden ? normalizeRules({ ...rules, tags: [...rules.tags, to] }) : rules;
}

export function tagsOf({ tags }: { tags?: unknown }): unknown[] {
  if (Array.isArray(tags)) return tags;
  return typeof tags === "string" ? [tags, ...tags.split(",")] : [];
}

/** Folds the rules once; the answer then serves for as many notes as needed. */
export function createBlocker(rules: PluginAccessRules): (note: AccessDocument) => boolean {
  const notes = new Set(rules.notes.map(fold));
  const tags = new Set(rules.tags.map(fold));
  const folders = foldFolders(rules);
  return (note) => {
    const place = placeOf(note);
    if (!place) return true;
    if (notes.has(place.folded) || folders.blocks(place.folded, place.folders)) return true;
    // Tags and categories of such a note are unknown.
    if (folders.names.size + tags.size > 0 && hasUnreadableFrontMatter(note)) return true;
    const { mainCategory, category, subCategory } = note;
    if (folders.names.size > 0) {
      const fields = [mainCategory, category, subCategory];
      if (fields.some((name) => typeof name === "string" && folders.names.has(fold(name)))) {
        return true;
      }
    }
    return tags.size > 0 && tagsOf(note).some((tag) => tags.has(fold(normalizeTag(tag) ?? "")));
  };
}

export function isBlocked(
  note: AccessDocument | null | undefined,
  rules: PluginAccessRules | null | undefined,
): boolean {
  return !!note && !!rules && createBlocker(rules)(note);
}

export function filterVisible<Document extends AccessDocument>(
  documents: readonly Document[],
  rules: PluginAccessRules,
): Document[] {
  const isHidden = createBlocker(rules);
  return documents.filter((document) => !isHidden(document));
}

export function isFolderBlocked(
  path: unknown,
  rules: PluginAccessRules | null | undefined,
): boolean {
  const normalized = normalizePath(path);
  if (normalized === null) return true;
  const folded = fold(normalized);
  return !!rules?.folders && foldFolders(rules).blocks(folded, folded.split("/"));
}

/** A category with one hidden note in it can't be shown, moved or deleted by a plugin. */
export function isCategoryBlockedOrContainsBlocked(
  path: unknown,
  allNotes: readonly AccessDocument[],
  rules: PluginAccessRules,
): boolean {
  if (isFolderBlocked(path, rules)) return true;
  const inside = `${fold(normalizePath(path) ?? "")}/`;
  const isHidden = createBlocker(rules);
  return allNotes.some((note) => {
    return placeOf(note)?.folded.startsWith(inside) && isHidden(note);
  });
}

export interface PathIndex<Document> {
  get(path: unknown): Document | null;
}

/**
 * Finds a note by the path that a plugin gives. Letter case counts only where two notes differ in
 * nothing else, and then nothing is guessed.
 */
export function createPathIndex<Document extends AccessDocument>(
  documents: readonly Document[],
): PathIndex<Document> {
  const exact = new Map<string, Document>();
  const folded = new Map<string, Document | null>();
  for (const document of documents) {
    const place = placeOf(document);
    if (!place) continue;
    if (!exact.has(place.path)) exact.set(place.path, document);
    folded.set(place.folded, folded.has(place.folded) ? null : document);
  }
  return {
    get(wanted) {
      const path = normalizePath(wanted);
      return path === null ? null : (exact.get(path) ?? folded.get(fold(path)) ?? null);
    },
  };
}

export function findByPath<Document extends AccessDocument>(
  documents: readonly Document[],
  path: unknown,
): Document | null {
  return createPathIndex(documents).get(path);
}

/** Whether rules have come to those `before` that hide no note: the user may have misspelt them. */
export function isNewRuleIdle(
  documents: readonly AccessDocument[],
  rules: PluginAccessRules,
  before: PluginAccessRules,
): boolean {
  const added = {
    folders: rules.folders.filter((value) => !before.folders.includes(value)),
    tags: rules.tags.filter((value) => !before.tags.includes(value)),
    notes: rules.notes.filter((value) => !before.notes.includes(value)),
  };
  if (Object.values(added).flat().length === 0) return false;
  const isHidden = createBlocker(added);
  // As copies, so that none is hidden only because too little is known of it.
  return !documents.some(({ relPath, tags, category, mainCategory, subCategory }) =>
    isHidden({ relPath, tags, category, mainCategory, subCategory }),
  );
}

/** What the user can choose from, and how much the rules hide. */
export function summarize(
  documents: readonly AccessDocument[],
  rules: PluginAccessRules,
): Omit<PluginAccessOverview, "hasProject" | "rules"> {
  const folders = new Set<string>();
  const tags = new Map<string, string>();
  for (const document of documents) {
    const segments = document.relPath.split(/[\\/]/).filter(Boolean).slice(0, -1);
    for (const depth of segments.keys()) folders.add(segments.slice(0, depth + 1).join("/"));
    const own = typeof document.tags === "string" ? document.tags.split(",") : tagsOf(document);
    for (const value of own) {
      const tag = normalizeTag(value);
      if (tag !== null && !tags.has(fold(tag))) tags.set(fold(tag), tag);
    }
  }
  const { compare } = new Intl.Collator("de");
  return {
    folders: [...folders].sort(compare),
    tags: [...tags.values()].sort(compare),
    totalCount: documents.length,
    blockedCount: documents.length - filterVisible(documents, rules).length,
  };
}

/** A rule with a slash is one folder; a simple name is every folder and category of that name. */
function foldFolders(rules: PluginAccessRules) {
  const folded = rules.folders.map(fold);
  const names = new Set(folded.filter((rule) => !rule.includes("/")));
  const paths = folded.map((rule) => rule.replace(/^\//, ""));
  return {
    names,
    blocks: (path: string, segments: string[]) =>
      paths.some((rule) => path === rule || path.startsWith(`${rule}/`)) ||
      segments.some((segment) => names.has(segment)),
  };
}

interface Place {
  path: string;
  folded: string;
  /** Folded too. */
  folders: string[];
}

/** Documents are the same objects as before while their notes are unchanged. */
const places = new WeakMap<AccessDocument, Place | null>();

/** Null for a note whose path can't be checked. */
function placeOf(note: AccessDocument): Place | null {
  const known = places.get(note);
  if (known !== undefined) return known;
  const path = normalizePath(note.relPath);
  const folded = fold(path ?? "");
  const place = path === null ? null : { path, folded, folders: folded.split("/").slice(0, -1) };
  places.set(note, place);
  return place;
}

function fold(text: string): string {
  return text.normalize("NFC").toLowerCase();
}
