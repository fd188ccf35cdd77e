// The window of the command palette. The focus stays in its field; the list follows the arrow keys.
import { t } from "../../i18n/page/i18n";
import { createPaletteState, type PaletteEntry } from "./command-palette";
import { openSmallDialog, type SmallDialog } from "./dialog";
import { isComposing } from "./dialog-focus";
import { element } from "./element";

/**
 * Builds the palette's dialog and keeps it in step with a palette state. Typing sets the query and
 * redraws the list, while the arrow keys and the pointer only move the selection. Enter or a click
 * answers the dialog with the selected entry, for which `openCommandPalette` waits before it runs
 * it. This variable holds the palette opened last, so that it can be asked for and closed from
 * outside.
 */
let openPalette: SmallDialog<PaletteEntry | null> | null = null;

export function isCommandPaletteOpen(): boolean {
  // The variable is cleared only after the answer has arrived, so the dialog's presence in the
  // document decides.
  return openPalette?.dialog.isConnected ?? false;
}

export function closeCommandPalette(): void {
  // Null counts as a dismissal, so no entry runs.
  openPalette?.answer(null);
}

/** The chosen entry runs once the palette is gone, so that it finds the page as it was before. */
export async function openCommandPalette(entries: readonly PaletteEntry[]): Promise<void> {
  const palette = buildPalette(entries);
  openPalette = palette;
  const entry = await palette.answered;
  // Another palette may have been opened while this one waited. Clearing without the comparison
  // would lose track of the newer one.
  if (openPalette === palette) openPalette = null;
  await entry?.run();
}

function buildPalette(entries: readonly PaletteEntry[]): SmallDialog<PaletteEntry | null> {
  const state = createPaletteState(entries);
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

  // Marks the option at `selectedIndex` and unmarks the others. The options must stand in the
  // order of `state.results`; at −1 none is marked.
  const showSelection = () => {
    for (const [index, option] of [...list.children].entries()) {
      const isSelected = index === state.selectedIndex;
      option.classList.toggle("is-active", isSelected);
      option.setAttribute("aria-selected", String(isSelected));
      if (!isSelected) continue;
      // Tells screen readers which option is active, since the focus itself never moves into the
      // list.
      input.setAttribute("aria-activedescendant", option.id);
      option.scrollIntoView({ block: "nearest" });
    }
  };
  const showResults = () => {
    const { length } = state.results;
    list.replaceChildren(...state.results.map(option));
    input.setAttribute("aria-expanded", String(length > 0));
    // The ids are made from positions, so the old one could now name another entry or none.
    // `showSelection` sets it again if something is selected.
    input.removeAttribute("aria-activedescendant");
    status.textContent = resultCount(length);
    showSelection();
  };
  const runSelected = () => {
    const entry = state.selected();
    if (entry) palette.answer(entry);
  };
  // Selects the entry under the pointer and answers whether there was one; false means the event
  // hit the list between or beside the entries.
  const selectAt = ({ target }: Event): boolean => {
    // The event usually hits a title or description inside the option, so the search climbs to the
    // element that carries the index.
    const found = (target as Element).closest<HTMLElement>("[data-index]");
    if (!found) return false;
    const index = Number(found.dataset.index);
    // "pointermove" fires again and again over the same entry; this spares the redrawing and
    // scrolling.
    if (index === state.selectedIndex) return true;
    state.select(index);
    showSelection();
    return true;
  };

  input.addEventListener("input", () => {
    state.setQuery(input.value);
    showResults();
  });
  input.addEventListener("keydown", (event) => {
    // While an input method composes a character, Enter and the arrows belong to it and must not
    // run or move anything.
    if (isComposing(event)) return;
    if (event.key === "ArrowDown") state.move(1);
    else if (event.key === "ArrowUp") state.move(-1);
    else if (event.key === "Enter") runSelected();
    else return;
    // Reached only by the three keys handled above. Without it the arrows would also move the text
    // cursor in the field.
    event.preventDefault();
    showSelection();
  });
  list.addEventListener("pointermove", selectAt);
  // The field keeps the focus.
  list.addEventListener("mousedown", (event) => event.preventDefault());
  // Selects first, because a tap may come without a pointer movement before it, and Enter's path
  // runs whatever is selected.
  list.addEventListener("click", (event) => {
    if (selectAt(event)) runSelected();
  });
  // The state already holds the results of the empty query; this draws them before the first key.
  showResults();
  return palette;
}

/**
 * The index serves twice: in the id for "aria-activedescendant", and in "data-index", from which
 * `selectAt` finds the way back to the state.
 */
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
