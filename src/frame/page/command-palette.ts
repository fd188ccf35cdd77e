// What the command palette offers and how it finds it. Touches no page element.
import { t } from "../../i18n/page/i18n";
import type { PluginCommand, PluginPanel } from "./features";

export const PALETTE_RESULT_LIMIT = 50;

/** A command of the application, or a note to jump to. */
export interface PaletteBuiltin {
  id: string;
  title: string;
  description?: string;
  shortcut?: string;
  /** Where the entry comes from; "App" when missing. */
  source?: string;
  /** Appears only once the user types. */
  searchOnly?: boolean;
  available?: () => unknown;
  run: () => unknown;
}

interface EntryTexts {
  id: string;
  title: string;
  source: string;
  description: string;
  shortcut: string;
  searchOnly: boolean;
}

export type PaletteEntry = EntryTexts &
  (
    | { kind: "builtin"; run: () => unknown }
    | { kind: "plugin"; command: PluginCommand }
    | { kind: "panel"; panel: PluginPanel }
  );

export interface PaletteState {
  readonly query: string;
  readonly results: readonly PaletteEntry[];
  /** −1 without results. */
  readonly selectedIndex: number;
  setQuery(text: string): void;
  /** Wraps around at both ends. */
  move(delta: number): void;
  select(index: number): void;
  selected(): PaletteEntry | null;
}

/** German order, in which case and accents don't count, for every language. */
const { compare } = new Intl.Collator("de", { sensitivity: "base" });

/** All entries that are available now, by title. */
export function buildPaletteEntries({
  pluginCommands = [],
  pluginPanels = [],
  builtins = [],
}: {
  pluginCommands?: readonly PluginCommand[];
  pluginPanels?: readonly PluginPanel[];
  builtins?: readonly PaletteBuiltin[];
}): PaletteEntry[] {
  const entries = [
    ...builtins.filter(({ available }) => !available || available()).map(builtinEntry),
    ...pluginCommands.map(commandEntry),
    ...pluginPanels.map(panelEntry),
  ];
  return entries.sort(
    (one, other) =>
      compare(one.title, other.title) ||
      kindOrder(one) - kindOrder(other) ||
      compare(one.source, other.source) ||
      one.id.localeCompare(other.id),
  );
}

/** Each word of the query must be found somewhere in an entry; the best finds come first. */
export function matchEntries(
  entries: readonly PaletteEntry[],
  query: string,
  limit = PALETTE_RESULT_LIMIT,
): PaletteEntry[] {
  const words = normalizeSearch(query).split(/\s+/).filter(Boolean);
  if (words.length === 0) return entries.filter(({ searchOnly }) => !searchOnly).slice(0, limit);
  const found: { entry: PaletteEntry; score: number }[] = [];
  for (const entry of entries) {
    const score = scoreEntry(entry, words);
    if (score !== null) found.push({ entry, score });
  }
  found.sort(
    (one, other) => one.score - other.score || kindOrder(one.entry) - kindOrder(other.entry),
  );
  return found.slice(0, limit).map(({ entry }) => entry);
}

export function createPaletteState(
  entries: readonly PaletteEntry[],
  { limit = PALETTE_RESULT_LIMIT } = {},
): PaletteState {
  let query = "";
  let results: PaletteEntry[] = [];
  let selectedIndex = -1;
  const setQuery = (text: string) => {
    query = text;
    results = matchEntries(entries, query, limit);
    selectedIndex = results.length > 0 ? 0 : -1;
  };
  setQuery("");
  return {
    get query() {
      return query;
    },
    get results() {
      return results;
    },
    get selectedIndex() {
      return selectedIndex;
    },
    setQuery,
    move(delta) {
      const { length } = results;
      if (length > 0) selectedIndex = (((selectedIndex + delta) % length) + length) % length;
    },
    select(index) {
      if (index in results) selectedIndex = index;
    },
    selected: () => results[selectedIndex] ?? null,
  };
}

/** A text without case, accents and "ß", as it is compared with what the user types. */
export function normalizeSearch(text: string): string {
  return text
    .toLowerCase()
    .replaceAll("ß", "ss")
    .normalize("NFD")
    .replace(/[\u0300-\u036f]/g, "")
    .trim();
}

interface FoldedTexts {
  title: string;
  titleWords: string[];
  source: string;
  description: string;
}

/** Entries stay the same while the palette is open, and there may be many thousands. */
const foldedTexts = new WeakMap<PaletteEntry, FoldedTexts>();

function fold(entry: PaletteEntry): FoldedTexts {
  const known = foldedTexts.get(entry);
  if (known) return known;
  const title = normalizeSearch(entry.title);
  const folded = {
    title,
    titleWords: title.split(/[^a-z0-9]+/).filter(Boolean),
    source: normalizeSearch(entry.source),
    description: normalizeSearch(entry.description),
  };
  foldedTexts.set(entry, folded);
  return folded;
}

/** Lower is better; null when a word is found nowhere. */
function scoreEntry(entry: PaletteEntry, words: readonly string[]): number | null {
  const { title, titleWords, source, description } = fold(entry);
  let score = 0;
  for (const word of words) {
    if (title.startsWith(word)) continue;
    if (titleWords.some((titleWord) => titleWord.startsWith(word))) score += 1;
    else if (title.includes(word)) score += 2;
    else if (source.includes(word)) score += 3;
    else if (description.includes(word)) score += 4;
    else return null;
  }
  return score;
}

const kindOrder = ({ kind }: PaletteEntry): number => (kind === "builtin" ? 0 : 1);

function builtinEntry(builtin: PaletteBuiltin): PaletteEntry {
  const { id, title, source = "App", description = "", shortcut = "", run } = builtin;
  const searchOnly = builtin.searchOnly ?? false;
  return {
    kind: "builtin",
    id: `app:${id}`,
    title,
    source,
    description,
    shortcut,
    searchOnly,
    run,
  };
}

function commandEntry(command: PluginCommand): PaletteEntry {
  return {
    kind: "plugin",
    id: `plugin:${command.pluginId}:${command.id}`,
    title: command.title,
    ...pluginTexts(command),
    command,
  };
}

function panelEntry(panel: PluginPanel): PaletteEntry {
  return {
    kind: "panel",
    id: `panel:${panel.pluginId}:${panel.id}`,
    title: t("app.palette.openPanel", { title: panel.title }),
    ...pluginTexts(panel),
    panel,
  };
}

function pluginTexts({ pluginName, description = "" }: PluginCommand | PluginPanel) {
  return { source: pluginName, description, shortcut: "", searchOnly: false };
}
