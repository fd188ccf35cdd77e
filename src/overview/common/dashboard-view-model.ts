// What the start page of every design shows of the wiki: which notes its areas list, in which order,
// and its figures.

import { firstOf, sortedInSteps } from "../../basics/common/sorting";
import type { Steps } from "../../basics/common/steps";
import { isArchived, noteTitle } from "../../wiki/common/notes";
import type { NoteNode, ProjectConfig } from "../../wiki/common/records";

interface DashboardSection {
  key: "stats" | "pinned" | "recent" | "all";
  /** A hidden area keeps its place in the order. */
  enabled: boolean;
}

/**
 * All lists hold the tree's own records. What looks at every note is worked out when it is read first:
 * the status bar wants one note of it, between two pages.
 */
export interface DashboardViewModel {
  /** Without the archived ones, which take part in nothing here. */
  notes: NoteNode[];
  sections: DashboardSection[];
  recentCount: number;
  allCount: number;
  pinnedCount: number;
  recent: NoteNode[];
  recentRest(): Steps<NoteNode[]>;
  pinnedAll: NoteNode[];
  pinned: NoteNode[];
  /** By title. */
  allFirst: NoteNode[];
  allRest(): Steps<NoteNode[]>;
  stats: { readonly editedThisWeek: number; tagCount: number };
}

export interface NoteEntry {
  /** The tree's own record. */
  note: NoteNode;
  relPath: string;
  title: string;
  /** Worked out when it is read; a list may hold ten thousand notes. */
  readonly excerpt: string;
}

/** Answers an empty text as long as it is not known. */
export type ExcerptOf = (note: Pick<NoteNode, "relPath">) => string;

const DEFAULT_DASHBOARD_SECTIONS: readonly DashboardSection[] = [
  { key: "stats", enabled: true },
  { key: "pinned", enabled: true },
  { key: "recent", enabled: true },
  { key: "all", enabled: true },
];
const RECENT_SIZE_OPTIONS: readonly number[] = [4, 10, 20];
const DASHBOARD_SIZE_OPTIONS: readonly number[] = [5, 10, 20];
export const D2_QUICK_ACCESS_MAX = 4;

/** All that the model reads of the configuration. */
export const SAVED_LAYOUT_KEYS = [
  "dashboardSections",
  "dashboardRecentCount",
  "dashboardAllCount",
  "dashboardPinnedCount",
  "dashboardTipsIconEnabled",
];
const WEEK = 7 * 24 * 60 * 60_000;

interface NoteOrder {
  keyOf: (note: NoteNode) => string;
  compare: (one: string, other: string) => number;
}

const BY_TITLE: NoteOrder = {
  keyOf: (note) => noteTitle(note, { bare: true }),
  compare: new Intl.Collator("de", { sensitivity: "base", numeric: true }).compare,
};
const NEWEST_FIRST: NoteOrder = { keyOf: dashboardNoteDate, compare: latestFirst };

export function buildDashboardViewModel({
  notes: given = [],
  config = {},
  defaultSections = DEFAULT_DASHBOARD_SECTIONS,
  recentSizeOptions = RECENT_SIZE_OPTIONS,
  allSizeOptions = DASHBOARD_SIZE_OPTIONS,
  pinnedSizeOptions = DASHBOARD_SIZE_OPTIONS,
  now = Date.now,
}: {
  notes?: NoteNode[] | undefined;
  config?: ProjectConfig | undefined;
  defaultSections?: readonly DashboardSection[];
  recentSizeOptions?: readonly number[];
  allSizeOptions?: readonly number[];
  pinnedSizeOptions?: readonly number[];
  now?: () => number;
}): DashboardViewModel {
  const notes = activeNotes(given);
  const recentCount = chosenSize(config.dashboardRecentCount, recentSizeOptions, 4);
  const allCount = chosenSize(config.dashboardAllCount, allSizeOptions, 10);
  const pinnedCount = chosenSize(config.dashboardPinnedCount, pinnedSizeOptions, 5);
  const pinnedAll = newestFirst(notes.filter(isPinned));
  return {
    notes,
    sections: chosenSections(config.dashboardSections, defaultSections),
    recentCount,
    allCount,
    pinnedCount,
    get recent() {
      return keep(this, "recent", firstNotes(notes, recentCount, NEWEST_FIRST));
    },
    recentRest: () => restOf(notes, recentCount, NEWEST_FIRST),
    pinnedAll,
    pinned: pinnedAll.slice(0, pinnedCount),
    get allFirst() {
      return keep(this, "allFirst", firstNotes(notes, allCount, BY_TITLE));
    },
    allRest: () => restOf(notes, allCount, BY_TITLE),
    get stats() {
      const times = notes.map(timeOf);
      return keep(this, "stats", {
        // Notes grow older while nothing changes in the wiki.
        get editedThisWeek() {
          const since = now() - WEEK;
          return times.filter((time) => time >= since).length;
        },
        tagCount: countTags(notes),
      });
    },
  };
}

/** Takes the place of the getter that has worked it out. */
function keep<Value>(owner: object, name: string, value: Value): Value {
  Object.defineProperty(owner, name, { value, enumerable: true });
  return value;
}

/** In this version no design lets the user arrange the areas. */
const isDashboardLayoutFixed = (): boolean => true;

/** What can't be changed anywhere must not act either. */
export function dashboardConfigForDesign(config: ProjectConfig): ProjectConfig {
  if (!isDashboardLayoutFixed()) return config;
  return Object.fromEntries(
    Object.entries(config).filter(([key]) => !SAVED_LAYOUT_KEYS.includes(key)),
  );
}

export const noteEntry = (note: NoteNode, excerptOf: ExcerptOf): NoteEntry => ({
  note,
  relPath: note.relPath,
  title: noteTitle(note),
  get excerpt() {
    return excerptOf(note);
  },
});

/** When the note was changed last: a time as the store writes it, or what someone else wrote. */
export function dashboardNoteDate({ frontmatter }: NoteNode): string {
  return String(frontmatter.modified || frontmatter.created || "");
}

/** The tree brings tags as a list of texts, or none. */
export function noteTags({ frontmatter: { tags } }: NoteNode): string[] {
  return Array.isArray(tags) ? tags : [];
}

export const activeNotes = (notes: NoteNode[]): NoteNode[] =>
  notes.filter(({ frontmatter }) => !isArchived(frontmatter));

export const newestFirst = (notes: NoteNode[]): NoteNode[] => sorted(notes, NEWEST_FIRST);

export const isPinned = ({ frontmatter }: NoteNode): boolean => Boolean(frontmatter.pinned);

function timeOf({ frontmatter }: NoteNode): number {
  const date = frontmatter.modified || frontmatter.created;
  return typeof date === "number" ? date : Date.parse(String(date));
}

function countTags(notes: NoteNode[]): number {
  const tags = new Set<string>();
  for (const note of notes) for (const tag of noteTags(note)) tags.add(tag);
  return tags.size;
}

/** For times as the store writes them. */
export function latestFirst(one: string, other: string): number {
  if (one === other) return 0;
  return one < other ? 1 : -1;
}

/** Works out each key once, not at every comparison. Equal keys keep their order. */
export function sorted(notes: NoteNode[], order: NoteOrder): NoteNode[] {
  return withKeys(notes, order)
    .sort((one, other) => order.compare(one.key, other.key))
    .map(({ note }) => note);
}

function firstNotes(notes: NoteNode[], count: number, order: NoteOrder): NoteNode[] {
  const first = firstOf(withKeys(notes, order), count, (one, other) =>
    order.compare(one.key, other.key),
  );
  return first.map(({ note }) => note);
}

function* restOf(notes: NoteNode[], count: number, order: NoteOrder): Steps<NoteNode[]> {
  const all = yield* sortedInSteps(withKeys(notes, order), (one, other) =>
    order.compare(one.key, other.key),
  );
  return all.slice(count).map(({ note }) => note);
}

const withKeys = (notes: NoteNode[], { keyOf }: NoteOrder) =>
  notes.map((note) => ({ note, key: keyOf(note) }));

function chosenSize(saved: unknown, options: readonly number[], standard: number): number {
  return options.find((size) => size === saved) ?? standard;
}

function chosenSections(saved: unknown, defaults: readonly DashboardSection[]): DashboardSection[] {
  const known = (Array.isArray(saved) ? saved : []).flatMap((entry): DashboardSection[] => {
    const standard = defaults.find(({ key }) => key === entry?.key);
    return standard ? [{ key: standard.key, enabled: Boolean(entry.enabled) }] : [];
  });
  const missing = defaults.filter(({ key }) => !known.some((section) => section.key === key));
  return [...known, ...missing.map((section) => ({ ...section }))];
}
