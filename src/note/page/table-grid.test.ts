// @vitest-environment jsdom

import { expect, it, vi } from "vitest";
import { createTableGrid, type EditedTable } from "./table-grid";

/**
 * Checks the grid through its real fields and buttons, in a table whose cells name their column
 * and line, such as b2. The tests compare what is drawn with the arrays that the grid writes to,
 * after lines and columns were added and deleted, also while a long table is still being drawn.
 */
function openGrid(lines: number) {
  const table: EditedTable = {
    headers: ["A", "B"],
    alignments: ["", "right"],
    rows: Array.from({ length: lines }, (_, line) => [`a${line}`, `b${line}`]),
  };
  const grid = createTableGrid(table, () => {});
  document.body.replaceChildren(grid.element);
  const fields = () => [...grid.element.querySelectorAll<HTMLInputElement>("tbody input")];
  const press = (selector: string) => grid.element.querySelector<HTMLElement>(selector)?.click();
  return { table, grid, fields, press };
}

it("draws only what a change is about, and writes each field to its own place", () => {
  const { table, grid, fields, press } = openGrid(3);
  // Of these six fields only b0 and b2 outlast the deletion of the second line and of column A.
  // The first th is the gutter, so the second one is column A.
  const before = fields();
  grid.addRow();
  grid.addColumn();
  press("tbody tr:nth-child(2) .table-editor-delete");
  press("th:nth-child(2) .table-editor-delete");
  expect(fields().filter((field) => before.includes(field))).toHaveLength(2);
  for (const [place, field] of fields().entries()) {
    field.value = String(place);
    field.dispatchEvent(new Event("input", { bubbles: true }));
  }
  expect(table.rows).toEqual([
    ["0", "1"],
    ["2", "3"],
    ["4", "5"],
  ]);
  expect(table.headers).toEqual(["B", "Spalte 3"]);
  expect(table.alignments).toEqual(["right", ""]);
  expect(fields().at(-1)?.ariaLabel).toBe("3, Spalte 3");
});

// The 50 lines drawn at first make 100 fields. One of the 300 lines is deleted before the rest is
// drawn, which leaves 299 lines with 598 fields.
it("shows the beginning of a long table at once and the rest soon after, in order", async () => {
  const { table, grid, fields, press } = openGrid(300);
  expect(fields().length).toBeLessThan(200);
  press("tbody tr:first-child .table-editor-delete");
  await vi.waitFor(() => expect(fields()).toHaveLength(598));
  grid.addRow();
  expect(fields().map(({ value }) => value)).toEqual(table.rows.flat());
});
