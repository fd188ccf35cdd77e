// The fields of a table that is being edited, with the buttons for its columns and rows.
import { TextAlignCenter, TextAlignEnd, TextAlignStart } from "lucide-static";
import type { ColumnAlignment, MarkdownTable } from "../../editor/common/markdown-tables";
import { element } from "../../frame/page/element";
import { isComposing } from "../../frame/page/focus";
import { svgIcon } from "../../frame/page/icons";
import { type MessageKey, t } from "../../i18n/page/i18n";

export type EditedTable = Pick<MarkdownTable, "headers" | "alignments" | "rows">;

export interface TableGrid {
  element: HTMLElement;
  addColumn(): void;
  addRow(): void;
}

const ALIGNMENTS: [alignment: ColumnAlignment, icon: string, name: MessageKey][] = [
  ["", TextAlignStart, "editor.alignLeft"],
  ["center", TextAlignCenter, "editor.alignCenter"],
  ["right", TextAlignEnd, "editor.alignRight"],
];
/** The number of the line of headers. */
const HEADERS = -1;

/** Writes what the user does into the given table. `onResized` hears of every new size. */
export function createTableGrid(table: EditedTable, onResized: () => void): TableGrid {
  const { headers, alignments, rows } = table;
  const grid = element("table", { class: "table-editor-grid" });
  const fields = (place: string) => grid.querySelectorAll<HTMLInputElement>(`input${place}`);
  const draw = (row: number, column: number) => {
    const lines = rows.map((cells, index) => element("tr", {}, ...rowCells(cells, index)));
    const head = element("thead", {}, element("tr", {}, ...headerCells()));
    grid.replaceChildren(head, element("tbody", {}, ...lines));
    onResized();
    focusField(row, column);
  };
  const focusField = (row: number, column: number) =>
    fields(`[data-row="${row}"][data-column="${column}"]`)[0]?.focus();

  const addRow = (column = 0) => {
    rows.push(headers.map(() => ""));
    draw(rows.length - 1, column);
  };
  const addColumn = () => {
    headers.push(t("editor.tableColHeader", { n: headers.length + 1 }));
    alignments.push("");
    for (const cells of rows) cells.push("");
    draw(HEADERS, headers.length - 1);
    // The name is only a suggestion.
    fields(`[data-row="${HEADERS}"]`)[headers.length - 1]?.select();
  };
  const deleteRow = (row: number) => {
    rows.splice(row, 1);
    draw(Math.min(row, rows.length - 1), 0);
  };
  const deleteColumn = (column: number) => {
    for (const cells of [headers, alignments, ...rows]) cells.splice(column, 1);
    draw(HEADERS, Math.min(column, headers.length - 1));
  };

  const field = (cells: string[], row: number, column: number) => {
    const name = t("editor.tableColHeader", { n: column + 1 });
    const input = element("input", {
      type: "text",
      class: alignmentClass(alignments[column]),
      "data-row": row,
      "data-column": column,
      "aria-label": row === HEADERS ? name : `${row + 1}, ${headers[column] || name}`,
    });
    input.value = cells[column] ?? "";
    input.addEventListener("input", () => {
      cells[column] = input.value;
    });
    input.addEventListener("keydown", (event) => {
      if (event.key !== "Enter" || isComposing(event)) return;
      event.preventDefault();
      if (row < rows.length - 1) focusField(row + 1, column);
      else addRow(column);
    });
    return input;
  };
  const alignmentSwitch = (column: number) => {
    const buttons = ALIGNMENTS.map(([alignment, icon, name]) => {
      const button = iconButton("", t(name), svgIcon(icon), () => {
        alignments[column] = alignment;
        showAlignment();
      });
      button.dataset.align = alignment;
      return button;
    });
    const showAlignment = () => {
      const look = alignmentClass(alignments[column]);
      for (const button of buttons) {
        const isActive = alignmentClass(button.dataset.align) === look;
        button.classList.toggle("active", isActive);
        button.setAttribute("aria-pressed", String(isActive));
      }
      for (const input of fields(`[data-column="${column}"]`)) input.className = look;
    };
    showAlignment();
    return buttons;
  };
  const headerCells = () => [
    element("th", { class: "table-editor-gutter", "aria-hidden": "true" }, "#"),
    ...headers.map((_header, column) => {
      const remove = () => deleteColumn(column);
      const tools = element(
        "div",
        { class: "table-editor-tools" },
        ...alignmentSwitch(column),
        ...(headers.length > 1 ? [deleteButton(t("editor.tableDelCol"), remove)] : []),
      );
      return element("th", {}, tools, field(headers, HEADERS, column));
    }),
    element("th", {}, iconButton("table-editor-add", t("editor.tableAddCol"), "+", addColumn)),
  ];
  const rowCells = (cells: string[], row: number) => [
    element(
      "td",
      { class: "table-editor-gutter" },
      element("span", {}, String(row + 1)),
      deleteButton(`${t("editor.tableDelRow")} (${row + 1})`, () => deleteRow(row)),
    ),
    ...cells.map((_cell, column) => element("td", {}, field(cells, row, column))),
  ];

  draw(HEADERS, 0);
  return { element: grid, addColumn, addRow: () => addRow() };
}

const alignmentClass = (alignment: string | undefined): string => `is-align-${alignment || "left"}`;

const deleteButton = (name: string, remove: () => void): HTMLButtonElement =>
  iconButton("table-editor-delete", name, "✕", remove);

function iconButton(
  look: string,
  name: string,
  icon: Element | string,
  act: () => void,
): HTMLButtonElement {
  const names = { title: name, "aria-label": name };
  const button = element("button", { type: "button", class: look, ...names }, icon);
  button.addEventListener("click", act);
  return button;
}
