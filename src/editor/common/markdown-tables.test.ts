/*
 * Checks how rows split into cells, how columns are laid out and how a table is replaced within
 * its source.
 */
import { describe, expect, it } from "vitest";
import {
  parseMarkdownTables,
  replaceNthTableInMarkdown,
  serializeMarkdownTable,
  splitTableRow,
} from "./markdown-tables";

describe("tables in the source", () => {
  // Bars in a wikilink or a formula part no cells, but the one in a code span does.
  it.each([
    ["| a | b \\| c |", ["a", "b | c"]],
    ["a | b", ["a", "b"]],
    ["| a | |", ["a", ""]],
    ["| [[A|B]] | $|x|$ | `a|b` |", ["[[A|B]]", "$|x|$", "`a", "b`"]],
  ])("splits %j", (line, cells) => {
    expect(splitTableRow(line)).toEqual(cells);
  });

  it("writes aligned columns", () => {
    // The fourth cell of the first row has no header and is dropped; the short second row is
    // filled up with empty cells.
    const table = serializeMarkdownTable({
      headers: ["Name", "Preis", "x"],
      alignments: ["", "right", "center"],
      rows: [["Brot", "2,50 €", "[[A|B]]", "surplus"], ["a|b"]],
    });
    expect(table).toBe(
      [
        "| Name |  Preis |    x    |",
        "| ---- | -----: | :-----: |",
        "| Brot | 2,50 € | [[A|B]] |",
        "| a\\|b |        |         |",
      ].join("\n"),
    );
  });

  it("replaces a table within its quote or list and keeps line ends", () => {
    const text = [
      "<table><tr><td>1</td></tr></table>",
      "",
      "> | a | b |",
      "> | - | -: |",
      "> | 1 | 2 |",
      "",
      "- | c | d |",
      "  | - | - |",
      "  no bar",
      "",
      "```",
      "| x | y |",
      "| - | - |",
      "```",
    ].join("\r\n");
    const tables = parseMarkdownTables(text);
    expect(tables.map((table) => table.html)).toEqual([true, false, false]);
    expect(tables[1]).toMatchObject({ headers: ["a", "b"], alignments: ["", "right"] });
    const table = { headers: ["n"], alignments: ["" as const], rows: [["1"]] };
    // Index 0 is the HTML table, which counts but isn't replaced, so the text comes back
    // unchanged.
    expect(replaceNthTableInMarkdown(text, 0, table)).toBe(text);
    // The fenced table isn't counted, so 2 is the one in the list; its line without a bar is a row
    // too and goes with it. One table takes the place of one, so index 1 still fits afterwards.
    const next = replaceNthTableInMarkdown(replaceNthTableInMarkdown(text, 2, table), 1, table);
    expect(next).toContain("\r\n\r\n> | n   |\r\n> | --- |\r\n> | 1   |\r\n\r\n");
    expect(next).toContain("\r\n\r\n- | n   |\r\n  | --- |\r\n  | 1   |\r\n\r\n");
  });
});
