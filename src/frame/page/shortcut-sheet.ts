// The searchable sheet of all shortcuts.
import { Keyboard, Search } from "lucide-static";
import { type MessageKey, t } from "../../i18n/page/i18n";
import { closeManagedDialogs, dialogCloseX, openSmallDialog, type SmallDialog } from "./dialog";
import { focusElement } from "./dialog-focus";
import { element } from "./element";
import { localizeKeyCombo } from "./key-names";
import { activeUiDesign } from "./render";
import { svgIcon } from "./svg-icon";

interface ShortcutRow {
  /** With the German names of the keys. */
  keys: string;
  /** Where the keys work, when the section doesn't say it. */
  where?: MessageKey;
  desc: MessageKey;
  /**
   * Rows with this flag are left out under any other design.
   */
  design2Only?: true;
}

interface ShortcutSection {
  title: MessageKey;
  /**
   * Index into the two column elements of the sheet. Sections of one column stand below each other
   * in the order of the list.
   */
  column: 0 | 1;
  rows: ShortcutRow[];
}

/**
 * The list only describes keys and binds none, so a change in the key handling has to be repeated
 * here. Plus signs separate the caps in rowElement; a key can't have one in its name.
 */
const SHORTCUT_SECTIONS: ShortcutSection[] = [
  {
    title: "shortcuts.section_general",
    column: 0,
    rows: [
      { keys: "Strg + K", desc: "shortcuts.item_search" },
      { keys: "?", desc: "shortcuts.item_help" },
      { keys: "Strg + Umschalt + P", desc: "shortcuts.item_palette" },
      { keys: "Esc", desc: "shortcuts.item_esc" },
      { keys: "Strg + 1–4", desc: "shortcuts.item_quickAccess", design2Only: true },
    ],
  },
  {
    title: "shortcuts.section_editor",
    column: 1,
    rows: [
      { keys: "Strg + S", desc: "shortcuts.item_save" },
      { keys: "Strg + E", desc: "shortcuts.item_view" },
      { keys: "Strg + B", desc: "shortcuts.item_bold" },
      { keys: "Strg + I", desc: "shortcuts.item_italic" },
      { keys: "Strg + N", desc: "shortcuts.item_newNote" },
      { keys: "Alt + ← / →", desc: "shortcuts.item_nav" },
      { keys: "Strg + F", desc: "shortcuts.item_find" },
      { keys: "F3", desc: "shortcuts.item_findNext" },
      { keys: "Umschalt + F3", desc: "shortcuts.item_findPrev" },
      { keys: "Enter", where: "shortcuts.inReplaceField", desc: "shortcuts.item_replaceOne" },
      { keys: "Strg + D", desc: "shortcuts.item_selectNext" },
      { keys: "Strg + Umschalt + L", desc: "shortcuts.item_selectAll" },
      { keys: "Strg + Umschalt + F", desc: "shortcuts.item_focusMode" },
      { keys: "Strg + Alt + Z", desc: "shortcuts.item_undoToast" },
    ],
  },
  {
    title: "shortcuts.section_inSearch",
    column: 0,
    rows: [
      { keys: "↑ / ↓", desc: "shortcuts.item_searchNav" },
      { keys: "Enter", desc: "shortcuts.item_searchOpen" },
    ],
  },
];

/**
 * Not reset when the sheet closes. Whether it is open is read from isConnected, so a closed sheet
 * left here does no harm.
 */
let shortcutsDialogInstance: SmallDialog<void> | null = null;

/**
 * Asks for the design at each call, so a changed design counts from the next opening. The sections
 * are copied, and the full list stays as it is.
 */
export function shortcutSectionsForActiveDesign(): ShortcutSection[] {
  const isShown = ({ design2Only }: ShortcutRow) => !design2Only || activeUiDesign() === "design2";
  return SHORTCUT_SECTIONS.map((section) => ({ ...section, rows: section.rows.filter(isShown) }));
}

export function showShortcutsCheatsheet(): void {
  // A second call while the sheet is open builds no other one and keeps the typed query.
  if (shortcutsDialogInstance?.dialog.isConnected) {
    focusElement(shortcutsDialogInstance.dialog);
    return;
  }
  // The focus isn't given back here, because the sheet takes it right afterwards for its search
  // field.
  closeManagedDialogs(".prompt-overlay", { restoreFocus: false });

  const closeX = dialogCloseX();
  const search = element("input", {
    type: "text",
    class: "shortcuts-search-input",
    id: "shortcutsSearchInput",
    placeholder: t("shortcuts.searchPlaceholder"),
    "aria-label": t("shortcuts.searchPlaceholder"),
    autocomplete: "off",
    spellcheck: "false",
  });
  const columns = [
    element("div", { class: "shortcuts-col" }),
    element("div", { class: "shortcuts-col" }),
  ];
  for (const section of shortcutSectionsForActiveDesign()) {
    columns[section.column]?.append(sectionElement(section));
  }
  const content = element(
    "div",
    { class: "shortcuts-columns-wrap", id: "shortcutsColumnsWrap" },
    ...columns,
  );
  const close = element(
    "button",
    { type: "button", class: "btn ghost shortcuts-close-btn", "data-action": "close-btn" },
    t("dialog.close"),
  );
  // Lower case matches what rowElement stores in data-search. A query of nothing but spaces
  // becomes empty and shows all rows.
  const filter = () => filterRows(content, search.value.trim().toLowerCase());

  const sheet = openSmallDialog<void>({
    content: [
      element(
        "div",
        { class: "shortcuts-header" },
        element(
          "div",
          { class: "shortcuts-title prompt-title" },
          svgIcon(Keyboard),
          t("shortcuts.title"),
        ),
        closeX,
      ),
      element(
        "div",
        { class: "shortcuts-search-wrap" },
        svgIcon(Search),
        search,
        element("kbd", { class: "shortcuts-search-kbd", "aria-hidden": "true" }, "ESC"),
      ),
      content,
      element("div", { class: "shortcuts-footer" }, tips(), close),
    ],
    dismissed: undefined,
    className: "shortcuts-overlay",
    surfaceClass: "shortcuts-modal",
    initialFocus: search,
    // Escape works in two steps. With "undo" typed and the focus in the field, the dialog must
    // stay open while the listener below empties the field; the next press finds it empty and may
    // close the sheet.
    canCloseOnEscape: () => document.activeElement !== search || search.value === "",
  });
  shortcutsDialogInstance = sheet;
  search.addEventListener("input", filter);
  search.addEventListener("keydown", (event) => {
    if (event.key !== "Escape" || search.value === "") return;
    event.preventDefault();
    // The field is about to be empty, and canCloseOnEscape would then answer true. Without this,
    // the same press could also close the sheet further out.
    event.stopPropagation();
    search.value = "";
    // Setting the value by code fires no input event, so the hidden rows have to be brought back
    // here.
    filter();
  });
  for (const button of [closeX, close]) button.addEventListener("click", () => sheet.answer());
}

/**
 * The translated title is also passed to each row, so that typing the name of a section finds its
 * rows.
 */
function sectionElement({ title, rows }: ShortcutSection): HTMLElement {
  const label = t(title);
  return element(
    "div",
    { class: "shortcuts-section", "data-section": label },
    element("div", { class: "shortcut-section-label" }, label),
    element(
      "div",
      { class: "shortcuts-section-items" },
      ...rows.map((row) => rowElement(row, label)),
    ),
  );
}

function rowElement({ keys, where, desc }: ShortcutRow, section: string): HTMLElement {
  // The place is joined on before the split, so it shows inside the last cap and can be searched
  // for as well.
  const combination = localizeKeyCombo(where ? `${keys} (${t(where)})` : keys);
  const text = t(desc);
  // The first key gets no separator: "Strg + Umschalt + P" has three parts and becomes five
  // elements, a cap, a plus, a cap, a plus and a cap. A range such as "1–4" stays one cap.
  const caps = combination.split(/\s*\+\s*/).flatMap((key, index) => {
    const cap = element("kbd", {}, key);
    return index === 0 ? [cap] : [element("span", { class: "shortcut-key-sep" }, "+"), cap];
  });
  return element(
    "div",
    {
      class: "shortcut-card-item",
      "data-search": `${combination} ${text} ${section}`.toLowerCase(),
    },
    element("span", { class: "shortcut-item-desc" }, text),
    element("div", { class: "shortcut-keys-wrap" }, ...caps),
  );
}

/**
 * Looks for the query as one piece, not word by word: "strg k" doesn't match a stored "strg + k".
 * Each run sets every row anew, so a shorter query brings rows back, and the empty one, contained
 * in any text, brings back all.
 */
function filterRows(content: HTMLElement, query: string): void {
  for (const section of content.querySelectorAll<HTMLElement>(".shortcuts-section")) {
    const rows = [...section.querySelectorAll<HTMLElement>(".shortcut-card-item")];
    for (const row of rows) row.hidden = !row.dataset.search?.includes(query);
    // A section without a visible row disappears with its label, so no heading stands alone.
    section.hidden = rows.every(({ hidden }) => hidden);
  }
}

function tips(): HTMLElement {
  // The text is cut at its marker to put a real key cap there. In a translation without the marker
  // the second part is empty, and the cap follows the whole text.
  const [before = "", after = ""] = t("app.ui.shortcutsTip").split("{key}");
  return element(
    "span",
    { class: "shortcuts-tip" },
    before,
    element("kbd", {}, "?"),
    after,
    element("br"),
    t("shortcuts.tabEscapeTip"),
  );
}
