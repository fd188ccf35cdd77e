// The fields of a table that is being edited, with the buttons for its columns and rows.
import { TextAlignCenter, TextAlignEnd, TextAlignStart } from "lucide-static";
import { type Steps, workInTurns } from "../../basics/common/steps";
import type { ColumnAlignment, MarkdownTable } from "../../editor/common/markdown-tables";
import { element } from "../../frame/page/element";
import { isComposing } from "../../frame/page/focus";
import { svgIcon } from "../../frame/page/icons";
import { type MessageKey, t } from "../../i18n/page/i18n";

/**
 * Draws a table as a grid of fields and writes each edit straight into the arrays it was given,
 * which the caller reads afterwards. Adding or deleting changes the arrays first and then only the
 * cells concerned. The place of a field is worked out from its position in the grid when something
 * happens, so it stays right after deletions. A long table is drawn in turns, and the lines
 * already drawn match the beginning of the rows.
 */
export type EditedTable = Pick<MarkdownTable, "headers" | "alignments" | "rows">;

export interface TableGrid {
  element: HTMLElement;
  addColumn(): void;
  addRow(): void;
}

/**
 * The empty alignment is the one shown as left.
 */
const ALIGNMENTS: [alignment: ColumnAlignment, icon: string, name: MessageKey][] = [
  ["", TextAlignStart, "editor.alignLeft"],
  ["center", TextAlignCenter, "editor.alignCenter"],
  ["right", TextAlignEnd, "editor.alignRight"],
];
/** More than the window shows. The others follow while it can be used already. */
const FIRST_LINES = 50;
/** The number of the line of headers. */
const HEADERS = -1;

/**
 * Writes what the user does into the given table. `onResized` hears of every new size. A table can have
 * thousands of fields: only those are drawn anew that change.
 */
export function createTableGrid(table: EditedTable, onResized: () => void): TableGrid {
  // These are the caller's own arrays. They have to be changed in place, by push and splice, or
  // the caller would miss the edit.
  const { headers, alignments, rows } = table;
  const head = element("tr", {});
  const body = element("tbody", {});
  const grid = element("table", { class: "table-editor-grid" }, element("thead", {}, head), body);
  const lineOf = (row: number) => (row === HEADERS ? head : body.rows[row]);
  // The first cell of a line is the gutter, so column 0 is in cells[1]. A line that isn't drawn
  // yet gives undefined.
  const fieldAt = (row: number, column: number) =>
    lineOf(row)?.cells[column + 1]?.querySelector("input");
  const focusField = (row: number, column: number) => fieldAt(row, column)?.focus();
  // Skips lines that aren't drawn yet. They take the current alignment when their turn comes.
  const fieldsOf = (column: number) =>
    [HEADERS, ...rows.keys()].flatMap((row) => fieldAt(row, column) ?? []);

  const addRow = (column = 0) => {
    // The remaining lines have to be drawn first. Otherwise the new line would stand right after
    // those drawn so far, and its position would no longer be its index in the rows.
    drawing?.finish();
    rows.push(headers.map(() => ""));
    body.append(line(rows.length - 1));
    onResized();
    focusField(rows.length - 1, column);
  };
  const addColumn = () => {
    headers.push(t("editor.tableColHeader", { n: headers.length + 1 }));
    alignments.push("");
    // Lines not drawn yet get their cell here too and are drawn with it later.
    for (const cells of rows) cells.push("");
    [...body.rows].forEach((drawn, row) => {
      // Counted before the cell is appended: a gutter and two fields make 3, so the new field has
      // column 2.
      drawn.append(element("td", {}, field(row, drawn.cells.length - 1)));
    });
    drawHeaders();
    onResized();
    const header = fieldAt(HEADERS, headers.length - 1);
    header?.focus();
    // The name is only a suggestion.
    header?.select();
  };
  const deleteRow = (row: number) => {
    rows.splice(row, 1);
    lineOf(row)?.remove();
    // The lines below moved up by one, so their numbers and labels have to follow.
    for (let next = row; next < body.rows.length; next++) numberLine(next);
    onResized();
    // After the last line the one above gets the focus. When no line is left the result is -1,
    // which is HEADERS, so the focus goes to the first header.
    focusField(Math.min(row, rows.length - 1), 0);
  };
  const deleteColumn = (column: number) => {
    // One cut through headers, alignments and every row keeps their columns in step.
    for (const cells of [headers, alignments, ...rows]) cells.splice(column, 1);
    for (const { cells } of body.rows) cells[column + 1]?.remove();
    // The label of a field names its column, so the fields to the right of the gap need new ones.
    for (let row = 0; row < body.rows.length; row++) numberLine(row);
    drawHeaders();
    onResized();
    focusField(HEADERS, Math.min(column, headers.length - 1));
  };

  const field = (row: number, column: number) => {
    const input = element("input", { type: "text", class: alignmentClass(alignments[column]) });
    // The header line has the index -1, where rows holds nothing, so its text comes from the
    // headers.
    input.value = (rows[row] ?? headers)[column] ?? "";
    nameField(input, row, column);
    return input;
  };
  const nameField = (input: HTMLInputElement, row: number, column: number) => {
    const name = t("editor.tableColHeader", { n: column + 1 });
    // A field in the third line below "Price" is called "3, Price". An empty header is replaced by
    // the numbered column name.
    const label = row === HEADERS ? name : `${row + 1}, ${headers[column] || name}`;
    input.setAttribute("aria-label", label);
  };
  // The buttons keep their column number. That holds because each change of the columns draws all
  // headers anew.
  const alignmentSwitch = (column: number) => {
    const buttons = ALIGNMENTS.map(([alignment, icon, name]) => {
      const button = iconButton("", t(name), svgIcon(icon), () => {
        alignments[column] = alignment;
        showAlignment();
        for (const input of fieldsOf(column)) input.className = alignmentClass(alignment);
      });
      button.dataset.align = alignment;
      return button;
    });
    const showAlignment = () => {
      // Compares the classes and not the values, so that an empty and an undefined alignment both
      // light the left button.
      const look = alignmentClass(alignments[column]);
      for (const button of buttons) {
        const isActive = alignmentClass(button.dataset.align) === look;
        button.classList.toggle("active", isActive);
        button.setAttribute("aria-pressed", String(isActive));
      }
    };
    showAlignment();
    return buttons;
  };
  // The only column gets no delete button, so a table keeps at least one.
  const drawHeaders = () =>
    head.replaceChildren(
      element("th", { class: "table-editor-gutter", "aria-hidden": "true" }, "#"),
      ...headers.map((_header, column) => {
        const remove = () => deleteColumn(column);
        const tools = element(
          "div",
          { class: "table-editor-tools" },
          ...alignmentSwitch(column),
          ...(headers.length > 1 ? [deleteButton(t("editor.tableDelCol"), remove)] : []),
        );
        return element("th", {}, tools, field(HEADERS, column));
      }),
      element("th", {}, iconButton("table-editor-add", t("editor.tableAddCol"), "+", addColumn)),
    );
  const line = (row: number) => {
    // The index is read at the click, since deletions above may have moved the line by then.
    const remove = deleteButton("", () => deleteRow(drawn.sectionRowIndex));
    const gutter = element("td", { class: "table-editor-gutter" }, element("span", {}), remove);
    const cells = (rows[row] ?? []).map((_cell, column) => element("td", {}, field(row, column)));
    const drawn = element("tr", {}, gutter, ...cells);
    nameGutter(drawn, row);
    return drawn;
  };
  const nameGutter = (drawn: HTMLTableRowElement, row: number) => {
    // Relies on the order in which line fills the gutter: first the number, then the button.
    const [number, remove] = drawn.cells[0]?.children ?? [];
    const name = `${t("editor.tableDelRow")} (${row + 1})`;
    number?.replaceChildren(String(row + 1));
    for (const attribute of ["title", "aria-label"]) remove?.setAttribute(attribute, name);
  };
  const numberLine = (row: number) => {
    const drawn = body.rows[row];
    if (!drawn) return;
    nameGutter(drawn, row);
    drawn.querySelectorAll("input").forEach((input, column) => {
      nameField(input, row, column);
    });
  };

  // The reverse of fieldAt: cell 1 is column 0, and the line in the head is HEADERS.
  const placeOf = (input: HTMLInputElement) => {
    const cell = input.closest<HTMLTableCellElement>("td, th");
    const row = input.closest("tr");
    return {
      row: row === head ? HEADERS : (row?.sectionRowIndex ?? 0),
      column: (cell?.cellIndex ?? 1) - 1,
    };
  };
  // One listener serves all fields, including those drawn later.
  grid.addEventListener("input", ({ target }) => {
    const input = target as HTMLInputElement;
    const { row, column } = placeOf(input);
    (rows[row] ?? headers)[column] = input.value;
  });
  grid.addEventListener("keydown", (event) => {
    // While text is being composed, Enter belongs to the input method.
    if (event.key !== "Enter" || isComposing(event)) return;
    if (!(event.target instanceof HTMLInputElement)) return;
    event.preventDefault();
    const { row, column } = placeOf(event.target);
    // Enter in the last line adds another and stays in the column. In a table without rows this
    // holds for the header too, as both sides are -1.
    if (row === rows.length - 1) addRow(column);
    else focusField(row + 1, column);
  });

  function* drawRest(): Steps<void> {
    // Both lengths are read anew in each turn. If one of 50 drawn lines is deleted, 49 remain and
    // rows[49] comes next, so none is skipped or drawn twice. The work ends when the grid leaves
    // the page.
    while (grid.isConnected && body.rows.length < rows.length) {
      body.append(line(body.rows.length));
      yield;
    }
  }

  drawHeaders();
  body.append(...rows.slice(0, FIRST_LINES).map((_cells, row) => line(row)));
  // The caller has to put the grid into the page before the first turn, or drawRest ends at once
  // and the remaining lines stay undrawn.
  const drawing = workInTurns(drawRest(), () => {}, 0);
  onResized();
  // The wrapper keeps a click event from being taken for the column.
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
