// What the start page of every design shows of the wiki: which notes its areas list, in which order,
// and its figures.
import { isArchived } from "../../wiki/common/notes";
import type { NoteNode, ProjectConfig } from "../../wiki/common/records";

export interface DashboardSection {
  key: "stats" | "pinned" | "recent" | "all";
  /** A hidden area keeps its place in the order. */
  enabled: boolean;
}

/** All lists hold the tree's own records. */
export interface DashboardViewModel {
  /** Without the archived ones, which take part in nothing here. */
  notes: NoteNode[];
  sections: DashboardSection[];
  recentCount: number;
  allCount: number;
  pinnedCount: number;
  recent: NoteNode[];
  recentRest: NoteNode[];
  pinnedAll: NoteNode[];
  pinned: NoteNode[];
  /** By title. */
  all: NoteNode[];
  stats: { editedThisWeek: number; tagCount: number };
}

export const DEFAULT_DASHBOARD_SECTIONS: readonly DashboardSection[] = [
  { key: "stats", enabled: true },
  { key: "pinned", enabled: true },
  { key: "recent", enabled: true },
  { key: "all", enabled: true },
];
export const RECENT_SIZE_OPTIONS: readonly number[] = [4, 10, 20];
export const DASHBOARD_SIZE_OPTIONS: readonly number[] = [5, 10, 20];
export const D2_QUICK_ACCESS_MAX = 4;

const SAVED_LAYOUT_KEYS = [
  "dashboardSections",
  "dashboardRecentCount",
  "dashboardAllCount",
  "dashboardPinnedCount",
  "dashboardTipsIconEnabled",
];
const WEEK = 7 * 24 * 60 * 60_000;
const EXCERPT_LENGTH = 60;
/** Of a long text only the beginning is worth the work. */
const EXCERPT_SOURCE_LENGTH = 20_000;

const byTitle = new Intl.Collator("de", { sensitivity: "base", numeric: true }).compare;

export function buildDashboardViewModel({
  notes: given = [],
  config = {},
  defaultSections = DEFAULT_DASHBOARD_SECTIONS,
  recentSizeOptions = RECENT_SIZE_OPTIONS,
  allSizeOptions = DASHBOARD_SIZE_OPTIONS,
  pinnedSizeOptions = DASHBOARD_SIZE_OPTIONS,
  now = Date.now(),
}: {
  notes?: NoteNode[] | undefined;
  config?: ProjectConfig | undefined;
  defaultSections?: readonly DashboardSection[];
  recentSizeOptions?: readonly number[];
  allSizeOptions?: readonly number[];
  pinnedSizeOptions?: readonly number[];
  now?: number;
}): DashboardViewModel {
  const notes = activeNotes(given);
  const recentCount = chosenSize(config.dashboardRecentCount, recentSizeOptions, 4);
  const pinnedCount = chosenSize(config.dashboardPinnedCount, pinnedSizeOptions, 5);
  const byDate = newestFirst(notes);
  const pinnedAll = byDate.filter(isPinned);
  return {
    notes,
    sections: chosenSections(config.dashboardSections, defaultSections),
    recentCount,
    allCount: chosenSize(config.dashboardAllCount, allSizeOptions, 10),
    pinnedCount,
    recent: byDate.slice(0, recentCount),
    recentRest: byDate.slice(recentCount),
    pinnedAll,
    pinned: pinnedAll.slice(0, pinnedCount),
    all: sortedBy(notes, (note) => dashboardNoteTitle(note).replace(/\.md$/i, ""), byTitle),
    stats: {
      editedThisWeek: notes.filter((note) => timeOf(note) >= now - WEEK).length,
      tagCount: new Set(notes.flatMap(noteTags)).size,
    },
  };
}

/** In this version no design lets the user arrange the areas. */
export const isDashboardLayoutFixed = (): boolean => true;

/** What can't be changed anywhere must not act either. */
export function dashboardConfigForDesign(config: ProjectConfig): ProjectConfig {
  if (!isDashboardLayoutFixed()) return config;
  return Object.fromEntries(
    Object.entries(config).filter(([key]) => !SAVED_LAYOUT_KEYS.includes(key)),
  );
}

export function dashboardExcerptFor(
  note: Pick<NoteNode, "relPath">,
  bodyByRelPath: ReadonlyMap<string, string>,
  stripMarkdown: (markdown: string) => string,
): string {
  const source = (bodyByRelPath.get(note.relPath) ?? "").slice(0, EXCERPT_SOURCE_LENGTH);
  const excerpt = stripMarkdown(source).slice(0, EXCERPT_LENGTH);
  // An emoji cut in half would show as a box.
  return excerpt.replace(/[\uD800-\uDBFF]$/, "");
}

/** A note without a title goes by its file's name. */
export function dashboardNoteTitle({ name, frontmatter: { title } }: NoteNode): string {
  const text = typeof title === "string" || typeof title === "number" ? String(title).trim() : "";
  return text || name;
}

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

export function newestFirst(notes: NoteNode[]): NoteNode[] {
  return sortedBy(notes, dashboardNoteDate, (one, other) =>
    one === other ? 0 : one < other ? 1 : -1,
  );
}

export const isPinned = ({ frontmatter }: NoteNode): boolean => Boolean(frontmatter.pinned);

function timeOf({ frontmatter }: NoteNode): number {
  const date = frontmatter.modified || frontmatter.created;
  return typeof date === "number" ? date : Date.parse(String(date));
}

/** Works out each key once, not at every comparison. Equal keys keep their order. */
function sortedBy(
  notes: NoteNode[],
  keyOf: (note: NoteNode) => string,
  compare: (one: string, other: string) => number,
): NoteNode[] {
  return notes
    .map((note) => ({ note, key: keyOf(note) }))
    .sort((one, other) => compare(one.key, other.key))
    .map(({ note }) => note);
}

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
