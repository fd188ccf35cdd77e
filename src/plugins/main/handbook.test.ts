/*
 * Holds the handbook against the code, so that neither can change alone. The tables in the text
 * are cut into cells and compared with the methods, the rights and the kinds of change that the
 * code exports, and with the refusal codes found by searching the sources.
 */
import { readdirSync, readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { createPluginMethods, type MethodServices } from "./calls/plugin-methods";
import { TYPES } from "./changes/plan-format";
import { PERMISSIONS } from "./installed/manifest";

const text = readFileSync("docs/PLUGIN-ENTWICKLUNG.md", "utf8");

/** The cells of the table below a heading, without the marks for code. */
function rowsBelow(heading: string): string[][] {
  // A heading that is missing or worded differently gives no rows, so the comparisons fail instead
  // of passing unnoticed.
  const [, section = ""] = text.split(`\n${heading}\n`);
  const lines = section.split("\n");
  const start = lines.findIndex((line) => line.startsWith("|---"));
  const end = lines.findIndex((line, index) => index > start && !line.startsWith("|"));
  return lines.slice(start + 1, end).map((line) =>
    line
      .slice(1, -1)
      .split("|")
      .map((cell) => cell.trim().replaceAll("`", "")),
  );
}

test("the handbook names every method with its right, every right and every kind of change", () => {
  const all = { network: {}, storage: {}, noteCreator: {}, planEngine: {} };
  const methods = createPluginMethods(all as unknown as MethodServices);
  const known = Object.entries(methods).map(([name, { permission }]) => [name, permission ?? "–"]);
  expect(
    rowsBelow("## Methoden")
      .map((row) => row.slice(0, 2))
      .sort(),
  ).toEqual(known.sort());
  expect(rowsBelow("## Rechte").map(([name]) => name)).toEqual(Object.keys(PERMISSIONS));
  const types = rowsBelow("## Notizen ändern: ein Plan").flatMap(([names]) => names?.split(", "));
  expect(types.sort()).toEqual([...TYPES].sort());
});

test("every refusal that a plugin can meet stands in the handbook", () => {
  const sources = readdirSync("src/plugins", { recursive: true, encoding: "utf8" })
    .filter((file) => /(?<!test)\.ts$/.test(file))
    .map((file) => readFileSync(`src/plugins/${file}`, "utf8"))
    .join("\n");
  // Finds codes written as a literal first argument; one passed in a variable would escape this
  // check.
  const codes = sources.matchAll(/PluginGateError\(\s*"([A-Z_]+)"/g);
  const explained = rowsBelow("## Wenn etwas abgelehnt wird").flatMap(([names]) =>
    names?.split(", "),
  );
  for (const [, code] of codes) expect(explained).toContain(code);
});
