// Edits one table of the open note as a grid of fields. The note changes only when it is applied.
import { Table } from "lucide-static";
import {
  type MarkdownTable,
  parseMarkdownTables,
  replaceNthTableInMarkdown,
  serializeMarkdownTable,
} from "../../editor/common/markdown-tables";
import { getEditorContent, setEditorContent } from "../../editor/page/open-text";
import {
  closeManagedDialogs,
  dialogButton,
  dialogCloseX,
  manageModalDialog,
  showChoiceDialog,
} from "../../frame/page/dialogs/dialog";
import { showQuickFeedback } from "../../frame/page/dialogs/toast";
import { element } from "../../frame/page/element";
import { svgIcon } from "../../frame/page/icons";
import { guardDialogWork } from "../../frame/page/routes/leave-guard";
import { t } from "../../i18n/page/i18n";
import { createTableGrid, type EditedTable } from "./table-grid";

/** The index is that of the preview. A table that is written as HTML can't be edited. */
export function showTableEditorModal(tableIndex: number): void {
  // Nothing opens for an index without a table or for a table written as HTML.
  const original = readTable(tableIndex);
  if (!original) return;
  closeManagedDialogs(".table-editor-overlay", { restoreFocus: false });

  const size = element("span", { id: "teSizeBadge", class: "table-editor-size" });
  // The grid edits a copy. The original has to stay as it was read, because writeTable looks for
  // it in the note by its content.
  const edited = withHeaderForEveryCell(original);
  // The grid calls this once while it is being created, which fills the badge for the first time.
  // The header line isn't counted as a row.
  const grid = createTableGrid(edited, () => {
    size.textContent = `${edited.headers.length} × ${edited.rows.length}`;
  });
  const cancel = dialogButton("cancel", t("common.cancel"));
  const apply = dialogButton("apply", t("common.apply"), "primary");
  const addColumn = dialogButton("add-col", t("editor.tableAddCol"));
  const addRow = dialogButton("add-row", t("editor.tableAddRow"));
  const addRowBelow = dialogButton("add-row", t("editor.tableAddRow"));
  const closeX = dialogCloseX();
  const dialog = element(
    "div",
    { class: "table-editor-modal prompt-modal" },
    element(
      "div",
      { class: "table-editor-header" },
      svgIcon(Table),
      element("span", { class: "prompt-title" }, t("editor.tableEditTitle")),
      size,
      addColumn,
      addRow,
    ),
    closeX,
    element("div", { class: "table-editor-grid-wrap" }, grid.element, addRowBelow),
    element("div", { class: "table-editor-actions" }, tip(), cancel, apply),
  );
  const overlay = element("div", { class: "table-editor-overlay" }, dialog);
  document.body.append(overlay);

  // Uses two constants that are set further down, so it may run only after both exist.
  const close = () => {
    endGuard();
    controller.destroy();
  };
  const write = () => {
    writeTable(original, tableIndex, edited);
    close();
  };
  // Taken from the widened copy, so headers added for surplus cells don't count as a change. Text
  // that is typed and then taken back doesn't either.
  const unchanged = JSON.stringify(edited);
  const hasChanges = () => JSON.stringify(edited) !== unchanged;
  // Without changes it closes and doesn't ask. The result is false for "stay", which tells the
  // guard that the dialog is still in use.
  const settle = async () => {
    const answer = hasChanges() ? await askAboutChanges() : "discard";
    if (answer === "apply") write();
    else if (answer === "discard") close();
    return answer !== "stay";
  };
  // Holds the question that is still open. A second click or the guard then gets the same promise
  // and no second question. It is cleared at the end, so that leaving can be tried again after
  // "stay".
  let leaving: Promise<boolean> | null = null;
  const leave = () => {
    leaving ??= settle().finally(() => {
      leaving = null;
    });
    return leaving;
  };
  const endGuard = guardDialogWork({ hasChanges, leave });
  const controller = manageModalDialog({
    overlay,
    initialFocus: grid.element.querySelector("input"),
    primaryAction: apply,
    // A replaced dialog closes at once and drops its edits. The other reasons go through the
    // question.
    onRequestClose: (reason) => (reason === "replaced" ? close() : void leave()),
  });
  for (const button of [closeX, cancel]) button.addEventListener("click", () => void leave());
  addColumn.addEventListener("click", grid.addColumn);
  for (const button of [addRow, addRowBelow]) button.addEventListener("click", grid.addRow);
  apply.addEventListener("click", write);
}

/**
 * The values are those that settle compares.
 */
const askAboutChanges = () =>
  showChoiceDialog({
    title: t("app.ed.tableLeaveTitle"),
    message: t("app.ed.tableLeaveBody"),
    choices: [
      { value: "stay", label: t("app.ed.stayHere") },
      { value: "discard", label: t("app.ed.discardChanges"), look: "danger" },
      { value: "apply", label: t("common.apply"), look: "primary" },
    ],
  });

function writeTable(original: EditedTable, tableIndex: number, edited: EditedTable): void {
  const text = getEditorContent();
  // Searches for the original, since the note doesn't hold the edited table yet.
  const place = findTable(original, tableIndex);
  if (place >= 0) {
    setEditorContent(replaceNthTableInMarkdown(text, place, edited));
  } else {
    // The original is no longer in the note. Appending the table after an empty line keeps the
    // user's work and overwrites no other table.
    setEditorContent(`${text.trimEnd()}\n\n${serializeMarkdownTable(edited)}\n`);
    showQuickFeedback(t("app.ed.tableAtEnd"));
  }
}

/** Another program may have changed the note, and another table may have this index now. */
function findTable(table: EditedTable, index: number): number {
  // The given index comes first, so it decides between two equal tables. Otherwise the first table
  // with the same content is taken, or -1 when there is none.
  if (isSameTable(readTable(index), table)) return index;
  const tables = parseMarkdownTables(getEditorContent());
  return tables.findIndex((other) => !other.html && isSameTable(other, table));
}

function readTable(index: number): MarkdownTable | undefined {
  const table = parseMarkdownTables(getEditorContent())[index];
  return table?.html ? undefined : table;
}

/**
 * Alignments are left out: a table that was only aligned differently in the meantime still counts
 * as the same. An undefined table gives [null,null], which equals no real one.
 */
function isSameTable(one: EditedTable | undefined, other: EditedTable): boolean {
  const content = (table?: EditedTable) => JSON.stringify([table?.headers, table?.rows]);
  return content(one) === content(other);
}

/** The preview leaves out what stands beyond the last header. Here it would be lost. */
function withHeaderForEveryCell({ headers, alignments, rows }: EditedTable): EditedTable {
  // With two headers and rows of two and four cells this is max(0, 0, 2), so two empty headers are
  // added. The leading 0 covers a table without rows and rows shorter than the headers.
  const missing = Math.max(0, ...rows.map((row) => row.length - headers.length));
  // The arrays are copied down to each row, because the grid changes them in place.
  return {
    headers: [...headers, ...Array<string>(missing).fill("")],
    alignments: [...alignments],
    rows: rows.map((row) => [...row]),
  };
}

function tip(): HTMLElement {
  // The line break stands in for the key's name and marks where the translation puts it. The text
  // is split there, and the kbd element goes between the halves.
  const [before = "", after = ""] = t("app.ui.tableTip", { key: "\n" }).split("\n");
  return element("span", { class: "table-editor-tip" }, before, element("kbd", {}, "Enter"), after);
}
