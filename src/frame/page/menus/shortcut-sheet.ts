// The searchable sheet of all shortcuts.
import { Keyboard, Search } from "lucide-static";
import { type MessageKey, t } from "../../../i18n/page/i18n";
import {
  closeManagedDialogs,
  dialogCloseX,
  openSmallDialog,
  type SmallDialog,
} from "../dialogs/dialog";
import { element } from "../element";
import { focusElement } from "../focus";
import { svgIcon } from "../icons";
import { allCommands, type SheetRow, type SheetSection } from "./commands";
import { keyNames } from "./key-names";

/**
 * Sections in the same column stand below each other in the order of this list: "general" comes
 * above "inSearch" on the left, and "editor" has the right column.
 */
const SECTIONS: { id: SheetSection; title: MessageKey; column: 0 | 1 }[] = [
  { id: "general", title: "shortcuts.section_general", column: 0 },
  { id: "editor", title: "shortcuts.section_editor", column: 1 },
  { id: "inSearch", title: "shortcuts.section_inSearch", column: 0 },
];

/**
 * The last sheet opened. It is not reset on closing, so whether a sheet is open shows only in
 * `isConnected`.
 */
let shortcutsDialogInstance: SmallDialog<void> | null = null;

/**
 * A second call while the sheet is open only moves the focus to it. Otherwise everything is built
 * anew, so the texts and the rows follow the present language and state.
 */
export function showShortcutsCheatsheet(): void {
  if (shortcutsDialogInstance?.dialog.isConnected) {
    focusElement(shortcutsDialogInstance.dialog);
    return;
  }
  // Focus is not handed back here, because the new sheet takes it right away.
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
  for (const { id, title, column } of SECTIONS) {
    columns[column]?.append(sectionElement(t(title), rowsOf(id)));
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
  const none = element(
    "p",
    { class: "shortcuts-none", role: "status", hidden: true },
    t("dialog.noneFound"),
  );
  // The query is trimmed and put in lower case because `data-search` holds lower case text. The
  // message for no results hides as long as one section is left.
  const filter = () => {
    none.hidden = filterRows(content, search.value.trim().toLowerCase());
  };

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
      none,
      element("div", { class: "shortcuts-footer" }, tips(), close),
    ],
    dismissed: undefined,
    className: "shortcuts-overlay",
    surfaceClass: "shortcuts-modal",
    initialFocus: search,
    // Works together with the key listener on the search field: Escape there first empties the
    // field, and only the next press closes the sheet. With the focus elsewhere, the first press
    // closes it.
    canCloseOnEscape: () => document.activeElement !== search || search.value === "",
  });
  shortcutsDialogInstance = sheet;
  search.addEventListener("input", filter);
  search.addEventListener("keydown", (event) => {
    // An empty field lets Escape through to the dialog. The test is on the untrimmed value, so a
    // field with only spaces is emptied first too.
    if (event.key !== "Escape" || search.value === "") return;
    event.preventDefault();
    event.stopPropagation();
    search.value = "";
    // Setting `value` from code fires no "input" event, so the rows have to be filtered by hand.
    filter();
  });
  for (const button of [closeX, close]) button.addEventListener("click", () => sheet.answer());
}

/**
 * Commands without keys or from another section yield an empty list, which `flatMap` drops. A row
 * without `isShown` counts as shown.
 */
function rowsOf(section: SheetSection): [keys: string, row: SheetRow][] {
  return allCommands().flatMap(({ keys, sheet }) =>
    keys && sheet?.section === section && (sheet.isShown?.() ?? true) ? [[keys, sheet]] : [],
  );
}

function sectionElement(label: string, rows: [keys: string, row: SheetRow][]): HTMLElement {
  return element(
    "div",
    { class: "shortcuts-section", "data-section": label },
    element("div", { class: "shortcut-section-label" }, label),
    element(
      "div",
      { class: "shortcuts-section-items" },
      ...rows.map(([keys, row]) => rowElement(keys, row, label)),
    ),
  );
}

/**
 * The search text joins keys, description and section label, so typing the name of a section keeps
 * all of its rows.
 */
function rowElement(keys: string, { where, ...row }: SheetRow, section: string): HTMLElement {
  const combination = where ? `${keyNames(keys)} (${t(where)})` : keyNames(keys);
  const text = row.text();
  // Cuts the finished text at its plus signs: "Strg + 1–3" becomes the cap "Strg", a separator and
  // the cap "1–3". Alternatives such as "A / B" share one cap, and the place in brackets stays in
  // the last one.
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

/** Answers whether anything is left. */
function filterRows(content: HTMLElement, query: string): boolean {
  const sections = [...content.querySelectorAll<HTMLElement>(".shortcuts-section")];
  for (const section of sections) {
    const rows = [...section.querySelectorAll<HTMLElement>(".shortcut-card-item")];
    // An empty query is contained in every text, so clearing the search brings all rows back.
    for (const row of rows) row.hidden = !row.dataset.search?.includes(query);
    // A section without a matching row hides as a whole, so its label doesn't stand alone.
    section.hidden = rows.every(({ hidden }) => hidden);
  }
  return sections.some(({ hidden }) => !hidden);
}

function tips(): HTMLElement {
  // The text is cut at its placeholder to let a real `kbd` element stand there. In a translation
  // without "{key}" the whole text comes before the key, as `after` falls back to an empty string.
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
