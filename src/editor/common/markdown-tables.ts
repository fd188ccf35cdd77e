// Reads the tables of a Markdown source, writes them and replaces them in place.
import { coverLinksAndFormulas } from "./preview/inline-passes";
import { replaceCode } from "./source-blocks";
import { findSourceElements } from "./source-elements";

export type ColumnAlignment = "" | "left" | "center" | "right";

export interface MarkdownTable {
  startLine: number;
  /** The last row's line. */
  endLine: number;
  headers: string[];
  alignments: ColumnAlignment[];
  /** Each row keeps the number of cells it was written with. */
  rows: string[][];
  /** Quote and list markers before the header line. */
  firstPrefix: string;
  /** Quote markers and indentation before every other line. */
  linePrefix: string;
  /** Written as HTML: it counts, but it can't be edited. */
  html: boolean;
}

const FIRST_PREFIX = /^(?:[ \t]*(?:>|(?:[-*+]|\d{1,9}[.)])(?=[ \t])))*[ \t]*/;
const LINE_PREFIX = /^(?:[ \t]*>)*[ \t]*/;

export function parseMarkdownTables(text: string): MarkdownTable[] {
  const lines = text.split("\n").map((line) => line.replace(/\r$/, ""));
  return findSourceElements(text).tables.map(({ startLine, endLine, html }) => {
    if (html) return { ...EMPTY_TABLE, startLine, endLine, html };
    const [header = "", separator = "", ...rows] = lines.slice(startLine, endLine + 1);
    const firstPrefix = FIRST_PREFIX.exec(header)?.[0] ?? "";
    const linePrefix = LINE_PREFIX.exec(separator)?.[0] ?? "";
    return {
      startLine,
      endLine,
      headers: splitTableRow(header.slice(firstPrefix.length)),
      alignments: splitTableRow(separator.slice(linePrefix.length)).map(readAlignment),
      rows: rows.map((row) => splitTableRow(row.replace(LINE_PREFIX, ""))),
      firstPrefix,
      linePrefix,
      html,
    };
  });
}

/** The index is that of the preview. An HTML table stays as it is. */
export function replaceNthTableInMarkdown(
  text: string,
  targetIndex: number,
  table: Pick<MarkdownTable, "headers" | "alignments" | "rows">,
): string {
  const place = parseMarkdownTables(text)[targetIndex];
  if (!place || place.html) return text;
  const lines = text.split("\n");
  const lineEnd = lines[place.startLine]?.endsWith("\r") ? "\r" : "";
  const written = serializeMarkdownTable(table)
    .split("\n")
    .map((line, index) => (index === 0 ? place.firstPrefix : place.linePrefix) + line + lineEnd);
  lines.splice(place.startLine, place.endLine - place.startLine + 1, ...written);
  return lines.join("\n");
}

/** The cells of one line. A bar in a link or a formula is part of its cell, as in the preview. */
export function splitTableRow(line: string): string[] {
  const row = line.trim();
  const bars = coverForBars(row);
  const cells: string[] = [];
  let cell = "";
  let backslashes = 0;
  let lastBar = 0;
  for (let position = 0; position < row.length; position++) {
    const character = row.charAt(position);
    if (bars[position] !== "|") cell += character;
    else if (backslashes % 2 === 1) cell = `${cell.slice(0, -1)}|`;
    else if (position > 0) {
      cells.push(cell.trim());
      cell = "";
      lastBar = position;
    }
    backslashes = character === "\\" ? backslashes + 1 : 0;
  }
  if (lastBar === 0 || lastBar < row.length - 1) cells.push(cell.trim());
  return cells;
}

export function serializeMarkdownTable({
  headers,
  alignments,
  rows,
}: Pick<MarkdownTable, "headers" | "alignments" | "rows">): string {
  const lines = [headers, ...rows].map((row) =>
    headers.map((_header, column) => escapeBars(row[column] ?? "")),
  );
  const widths = headers.map((_header, column) =>
    Math.max(3, ...lines.map((line) => line[column]?.length ?? 0)),
  );
  const separator = widths.map((width, column) => separatorCell(width, alignments[column]));
  const [header = [], ...body] = lines.map((line) =>
    line.map((cell, column) => pad(cell, widths[column] ?? 0, alignments[column])),
  );
  return [header, separator, ...body].map((cells) => `| ${cells.join(" | ")} |`).join("\n");
}

const EMPTY_TABLE = { headers: [], alignments: [], rows: [], firstPrefix: "", linePrefix: "" };

function readAlignment(cell: string): ColumnAlignment {
  if (cell.endsWith(":")) return cell.startsWith(":") ? "center" : "right";
  return cell.startsWith(":") ? "left" : "";
}

function separatorCell(width: number, alignment: ColumnAlignment | undefined): string {
  const left = alignment === "center" || alignment === "left" ? ":" : "";
  const right = alignment === "center" || alignment === "right" ? ":" : "";
  return left + "-".repeat(width - left.length - right.length) + right;
}

function pad(cell: string, width: number, alignment: ColumnAlignment | undefined): string {
  if (alignment === "right") return cell.padStart(width);
  if (alignment !== "center") return cell.padEnd(width);
  return cell.padStart(cell.length + Math.floor((width - cell.length) / 2)).padEnd(width);
}

function escapeBars(cell: string): string {
  const bars = coverForBars(cell);
  return cell.replace(/(\\*)\|/g, (match, backslashes: string, offset: number) =>
    bars[offset + backslashes.length] === "|" && backslashes.length % 2 === 0
      ? `${backslashes}\\|`
      : match,
  );
}

/** The same length, with only those bars left that part cells. */
function coverForBars(text: string): string {
  return coverLinksAndFormulas(replaceCode(text, (code) => code.replace(/[^|\\]/g, " ")));
}
