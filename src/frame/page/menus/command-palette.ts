// The command palette: what it offers, how it finds that, and its window, where the focus stays in the
// field and the list follows the arrow keys.
import { firstOf } from "../../../basics/common/sorting";
import { afterNextFrame, type Steps, type Work, workInTurns } from "../../../basics/common/steps";
import { t } from "../../../i18n/page/i18n";
import { openSmallDialog, type SmallDialog } from "../dialogs/dialog";
import { element } from "../element";
import { isComposing } from "../focus";

/** A command, or a note to jump to. */
export interface PaletteEntry {
  id: string;
  title: string;
  /** Where the entry comes from. */
  source: string;
  description: string;
  shortcut?: string;
  isFromPlugin?: boolean;
  run: () => unknown;
}

interface PaletteState {
  readonly results: readonly PaletteEntry[];
  /** −1 without results. */
  readonly selectedIndex: number;
  /** Selects the first one. */
  show(results: readonly PaletteEntry[]): void;
  /** Wraps around at both ends. */
  move(delta: number): void;
  select(index: number): void;
  selected(): PaletteEntry | null;
}

const PALETTE_RESULT_LIMIT = 50;
/** The others follow a frame later: all at once would be felt. */
const VISIBLE_RESULTS = 12;
/** Entries between two places to rest. */
const STEP = 200;

let openPalette: SmallDialog<PaletteEntry | null> | null = null;

export function isCommandPaletteOpen(): boolean {
  return openPalette?.dialog.isConnected ?? false;
}

export function closeCommandPalette(): void {
  openPalette?.answer(null);
}

/**
 * The chosen entry runs once the palette is gone, so that it finds the page as it was before. `others`
 * may be ten thousand: they are asked for once the palette is there.
 */
export async function openCommandPalette(
  entries: readonly PaletteEntry[],
  others: () => readonly PaletteEntry[],
): Promise<void> {
  const palette = buildPalette(entries, others);
  openPalette = palette;
  const entry = await palette.answered;
  if (openPalette === palette) openPalette = null;
  await entry?.run();
}

function buildPalette(
  entries: readonly PaletteEntry[],
  others: () => readonly PaletteEntry[],
): SmallDialog<PaletteEntry | null> {
  let all: readonly PaletteEntry[] | null = null;
  const allEntries = () => {
    all ??= [...entries, ...others()];
    return all;
  };
  const state = createPaletteState();
  /** None while the list shows what the field asks for. */
  let search: Work | null = null;
  const input = element("input", {
    type: "text",
    class: "prompt-input command-palette-input",
    placeholder: t("palette.placeholder"),
    autocomplete: "off",
    spellcheck: "false",
    role: "combobox",
    "aria-label": t("palette.searchAria"),
    "aria-controls": "commandPaletteList",
    "aria-autocomplete": "list",
  });
  const list = element("div", {
    class: "command-palette-list",
    id: "commandPaletteList",
    role: "listbox",
    "aria-label": t("palette.listAria"),
  });
  const status = element("div", {
    class: "command-palette-status",
    role: "status",
    "aria-live": "polite",
  });
  const palette = openSmallDialog<PaletteEntry | null>({
    content: [
      element("div", { class: "prompt-title command-palette-title" }, t("palette.title")),
      input,
      list,
      status,
    ],
    dismissed: null,
    className: "command-palette-overlay",
    surfaceClass: "command-palette",
    initialFocus: input,
    closeOnBackdrop: true,
  });

  const showSelection = () => {
    for (const [index, option] of [...list.children].entries()) {
      const isSelected = index === state.selectedIndex;
      option.classList.toggle("is-active", isSelected);
      option.setAttribute("aria-selected", String(isSelected));
      if (!isSelected) continue;
      input.setAttribute("aria-activedescendant", option.id);
      option.scrollIntoView({ block: "nearest" });
    }
  };
  const showResults = () => {
    const { results } = state;
    const { length } = results;
    const optionsFrom = (start: number, end?: number) =>
      results.slice(start, end).map((entry, index) => option(entry, start + index));
    list.replaceChildren(...optionsFrom(0, VISIBLE_RESULTS));
    if (length > VISIBLE_RESULTS) {
      afterNextFrame(() => {
        if (state.results !== results) return;
        list.append(...optionsFrom(VISIBLE_RESULTS));
        showSelection();
      });
    }
    input.setAttribute("aria-expanded", String(length > 0));
    input.removeAttribute("aria-activedescendant");
    status.textContent = resultCount(length);
    showSelection();
  };
  const showFound = () => {
    search?.stop();
    const sought = input.value.trim();
    search = workInTurns(findEntries(sought ? allEntries() : entries, sought), (found) => {
      search = null;
      state.show(found);
      showResults();
    });
  };
  const runSelected = () => {
    const entry = state.selected();
    if (entry) palette.answer(entry);
  };
  const selectAt = ({ target }: Event): boolean => {
    const found = (target as Element).closest<HTMLElement>("[data-index]");
    if (!found) return false;
    const index = Number(found.dataset.index);
    if (index === state.selectedIndex) return true;
    state.select(index);
    showSelection();
    return true;
  };

  input.addEventListener("input", showFound);
  input.addEventListener("keydown", (event) => {
    if (isComposing(event)) return;
    // The keys mean what was typed, not what was found before.
    if (["ArrowDown", "ArrowUp", "Enter"].includes(event.key)) search?.finish();
    if (event.key === "ArrowDown") state.move(1);
    else if (event.key === "ArrowUp") state.move(-1);
    else if (event.key === "Enter") runSelected();
    else return;
    event.preventDefault();
    showSelection();
  });
  list.addEventListener("pointermove", selectAt);
  // The field keeps the focus.
  list.addEventListener("mousedown", (event) => event.preventDefault());
  list.addEventListener("click", (event) => {
    if (selectAt(event)) runSelected();
  });
  showFound();
  // Nobody types before the dialog is there.
  workInTurns(foldAll(allEntries), () => {}, 0);
  return palette;
}

function option(entry: PaletteEntry, index: number): HTMLElement {
  const { title, description, source, shortcut } = entry;
  const text = element(
    "div",
    { class: "command-palette-item-text" },
    element("div", { class: "command-palette-item-title" }, title),
  );
  if (description) {
    text.append(element("div", { class: "command-palette-item-description" }, description));
  }
  const origin = entry.isFromPlugin ? " is-plugin" : "";
  const item = element(
    "div",
    {
      class: "command-palette-item",
      id: `commandPaletteOption${index}`,
      role: "option",
      "data-index": index,
    },
    text,
    element("span", { class: `command-palette-item-source${origin}` }, source),
  );
  if (shortcut) item.append(element("kbd", { class: "command-palette-item-shortcut" }, shortcut));
  return item;
}

function resultCount(count: number): string {
  if (count === 0) return t("palette.noMatches");
  return count === 1 ? t("palette.matchSingle") : t("palette.matchPlural", { count });
}

/** German order, in which case and accents don't count, for every language. */
const { compare } = new Intl.Collator("de", { sensitivity: "base" });

const byTitle = (one: PaletteEntry, other: PaletteEntry): number =>
  compare(one.title, other.title) ||
  originOrder(one) - originOrder(other) ||
  compare(one.source, other.source) ||
  one.id.localeCompare(other.id);

/** Each word of the query must be found somewhere in an entry; the best finds come first. */
export function* findEntries(
  entries: readonly PaletteEntry[],
  query: string,
  limit = PALETTE_RESULT_LIMIT,
): Steps<PaletteEntry[]> {
  const words = normalizeSearch(query).split(/\s+/).filter(Boolean);
  if (words.length === 0) {
    return firstOf(entries, limit, byTitle);
  }
  const found: { entry: PaletteEntry; score: number }[] = [];
  for (const [index, entry] of entries.entries()) {
    if (index % STEP === STEP - 1) yield;
    const score = scoreEntry(entry, words);
    if (score !== null) found.push({ entry, score });
  }
  const best = firstOf(
    found,
    limit,
    (one, other) =>
      one.score - other.score ||
      originOrder(one.entry) - originOrder(other.entry) ||
      // The less else a title says, the more the search is what it means.
      one.entry.title.length - other.entry.title.length ||
      byTitle(one.entry, other.entry),
  );
  return best.map(({ entry }) => entry);
}

export function createPaletteState(): PaletteState {
  let results: readonly PaletteEntry[] = [];
  let selectedIndex = -1;
  return {
    get results() {
      return results;
    },
    get selectedIndex() {
      return selectedIndex;
    },
    show(found) {
      results = found;
      selectedIndex = results.length > 0 ? 0 : -1;
    },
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
function normalizeSearch(text: string): string {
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

function* foldAll(entries: () => readonly PaletteEntry[]): Steps<void> {
  for (const [index, entry] of entries().entries()) {
    if (index % STEP === STEP - 1) yield;
    fold(entry);
  }
}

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

/** At equal finds the application comes before plugins. */
const originOrder = ({ isFromPlugin }: PaletteEntry): number => (isFromPlugin ? 1 : 0);
