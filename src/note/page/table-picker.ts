// Inserts a new table, whose size is chosen in a small grid or in two fields.
import { insertAtCursor } from "../../editor/page/open-text";
import { element } from "../../frame/page/element";
import { hasJustClosedItsMenu } from "../../frame/page/menus/menu-button";
import { t } from "../../i18n/page/i18n";
import { openPopover, type PopoverPlace, placePopover } from "./popover";

/** The first row stands for the header, which every table gets. */
const TABLE_GRID_ROWS = 8;
const TABLE_GRID_COLS = 8;
const COLUMN_CHOICES = [2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12];
const ROW_CHOICES = [1, 2, 3, 4, 5, 6, 8, 10, 12, 15, 20, 25, 30];

/** `rows` counts those below the header. */
export function buildMarkdownTable(columns: number, rows = 1): string {
  // The cells are numbered from 1, as the names of the columns need it.
  const line = (cell: (column: number) => string) =>
    `| ${Array.from({ length: columns }, (_cell, index) => cell(index + 1)).join(" | ")} |`;
  // Two columns and one row give three lines: the names, the dashes that make it a table, and one
  // row of sample cells.
  const lines = [
    line((n) => t("editor.tableColHeader", { n })),
    line(() => "---"),
    ...Array.from({ length: rows }, () => line(() => t("editor.tableCell"))),
  ];
  // What is written right below a table becomes a row of it.
  return `\n\n${lines.join("\n")}\n\n`;
}

export function showTablePicker(place: PopoverPlace): void {
  // The click that has just closed the picker through its own button must not open it again.
  if (place instanceof HTMLElement && hasJustClosedItsMenu(place)) return;
  const insert = (columns: number, rows: number) => {
    // No columns means that no size was marked yet. No rows come from the cells of the header
    // line, so a click there inserts nothing and the picker stays open.
    if (!columns || !rows) return;
    insertAtCursor(buildMarkdownTable(columns, rows));
    close();
  };
  const status = element("div", {
    id: "tableGridStatus",
    class: "table-grid-status",
    role: "status",
    "aria-live": "polite",
  });
  const grid = sizeGrid(status, insert);
  const title = t("editor.tablePickerTitle");
  // The larger fields change the picker's height, so it is placed again whenever they are shown or
  // hidden.
  const picker = element(
    "div",
    { class: "table-picker emoji-picker", role: "dialog", "aria-label": title },
    element("div", { class: "emoji-group-label" }, title),
    grid,
    status,
    ...sizeFields(insert, () => placePopover(picker, place)),
  );
  const close = openPopover(picker, place);
  // The arrow keys work at once, and the page doesn't scroll to the picker.
  grid.focus({ preventScroll: true });
}

type Insert = (columns: number, rows: number) => void;

function sizeGrid(status: HTMLElement, insert: Insert): HTMLElement {
  // The marked size, shared by pointer and keys. Zero columns mean that none is marked yet.
  let columns = 0;
  let rows = 0;
  const cells = Array.from({ length: TABLE_GRID_ROWS * TABLE_GRID_COLS }, (_cell, index) => {
    // With eight columns, index 10 is row 1 and the third column. Row 0 is the header, so the row
    // number is also the number of rows below it.
    const row = Math.floor(index / TABLE_GRID_COLS);
    return element("div", {
      class: row === 0 ? "table-grid-cell is-head" : "table-grid-cell",
      "data-cols": (index % TABLE_GRID_COLS) + 1,
      "data-rows": row,
    });
  });
  // Lights the cells up to the size, the header line included: 3 × 2 lights nine cells. At 0 × 0
  // none is lit, because columns count from 1, and the status asks for a size.
  const mark = (nextColumns: number, nextRows: number) => {
    columns = nextColumns;
    rows = nextRows;
    for (const cell of cells) {
      const { cols, rows: row } = cell.dataset;
      cell.classList.toggle("is-on", Number(cols) <= columns && Number(row) <= rows);
    }
    status.replaceChildren(
      ...(columns === 0
        ? [t("editor.tableGridSelectSize")]
        : [element("b", {}, `${columns} × ${rows}`), ` ${t("editor.tableGridHeaderRow")}`]),
    );
  };
  mark(0, 0);

  const grid = element(
    "div",
    {
      class: "table-grid",
      role: "grid",
      tabindex: 0,
      "aria-label": t("editor.tableGridAria"),
      "aria-describedby": status.id,
    },
    ...cells,
  );
  for (const cell of cells) {
    // Data attributes are text, so they are turned into numbers once for both listeners.
    const size = [Number(cell.dataset.cols), Number(cell.dataset.rows)] as const;
    cell.addEventListener("pointermove", () => mark(...size));
    cell.addEventListener("click", () => insert(...size));
  }
  grid.addEventListener("keydown", (event) => {
    const step = ARROWS.get(event.key);
    // The first arrow key, whichever it is, starts at the smallest table.
    if (step && columns === 0) mark(1, 1);
    else if (step) {
      // Keeps the size between 1 × 1 and 8 × 7, since one of the eight lines is the header. At 8
      // columns the right arrow changes nothing.
      mark(
        Math.min(Math.max(columns + step[0], 1), TABLE_GRID_COLS),
        Math.min(Math.max(rows + step[1], 1), TABLE_GRID_ROWS - 1),
      );
    } else if (event.key === "Enter" || event.key === " ") insert(columns, rows);
    else return;
    // Only keys that were used get here. The others, such as Tab, have returned and keep their
    // usual effect.
    event.preventDefault();
  });
  return grid;
}

/**
 * The steps that a key adds to the marked columns and rows.
 */
const ARROWS = new Map<string, readonly [columns: number, rows: number]>([
  ["ArrowRight", [1, 0]],
  ["ArrowLeft", [-1, 0]],
  ["ArrowDown", [0, 1]],
  ["ArrowUp", [0, -1]],
]);

/** For larger tables; hidden until somebody asks for them. */
function sizeFields(insert: Insert, onToggled: () => void): HTMLElement[] {
  const columns = sizeField("tablePickerCols", COLUMN_CHOICES, 3);
  const rows = sizeField("tablePickerRows", ROW_CHOICES, 1);
  const confirm = element(
    "button",
    { type: "button", class: "table-picker-confirm btn primary" },
    t("editor.tableInsert"),
  );
  confirm.addEventListener("click", () => insert(Number(columns.value), Number(rows.value)));
  const fields = element(
    "div",
    { id: "tablePickerFields", class: "table-picker-fields", hidden: true },
    element("label", {}, t("editor.tableColumns"), columns),
    element("label", {}, t("editor.tableRows"), rows),
    confirm,
  );
  const toggle = element("button", {
    type: "button",
    class: "table-picker-more",
    "aria-controls": fields.id,
  });
  // Reads the state from the fields themselves, so it has to run after each change of hidden.
  const label = () => {
    toggle.textContent = `${fields.hidden ? "▸" : "▾"} ${t("editor.tableMore")}`;
    toggle.setAttribute("aria-expanded", String(!fields.hidden));
  };
  label();
  toggle.addEventListener("click", () => {
    fields.hidden = !fields.hidden;
    label();
    // Comes after the change, so that the picker is placed by its new size.
    onToggled();
    // The focus must not stay on something hidden: it goes to the first field on opening and back
    // to the toggle on closing.
    (fields.hidden ? toggle : columns).focus();
  });
  return [toggle, fields];
}

/**
 * The preselected size should be one of the choices, or the browser selects the first.
 */
function sizeField(id: string, choices: readonly number[], preselected: number) {
  const options = choices.map((size) =>
    element("option", { value: size, selected: size === preselected }, String(size)),
  );
  return element("select", { id, class: "prompt-input" }, ...options);
}
