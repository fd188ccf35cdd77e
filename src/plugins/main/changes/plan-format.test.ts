import { expect, test } from "vitest";
import { processorTime } from "../../../../tests/processor-time";
import { applyAction, cleanEntryName, type TextAction, validatePlan } from "./plan-format";

const edit = (changes: unknown, path = "A/B/x.md") => ({ type: "edit", path, changes });
const change = { find: "a", replace: "b" };

test.each([
  ["no action", [], "mindestens eine Aktion"],
  ["21 actions", Array(21).fill(edit([change])), "Höchstens 20"],
  ["an unknown kind", [edit([change]), { type: "burn" }], "Aktion 2: Art muss append, edit"],
  ["an empty text to find", [edit([change, { find: "", replace: "" }])], "Aktion 1, Änderung 2"],
  ["a line together with all", [edit([{ ...change, all: true, line: 1 }])], "schließen sich aus"],
  ["two actions for one note", [edit([change]), { type: "pin", path: "a/b/X.md" }], "nur einmal"],
  [
    "six deletions",
    [1, 2, 3, 4, 5, 6].map((n) => ({ type: "delete", path: `A/B/${n}.md` })),
    "Höchstens 5",
  ],
  [
    "changes inside a changed folder",
    [
      { type: "rename", path: "A/B", newName: "C" },
      { type: "move", path: "A/D/y.md", target: "A/B" },
      { type: "move", path: "A/B/x.md", target: "A/D" },
    ],
    "getrennte Pläne",
  ],
  [
    "a changed target",
    [
      { type: "rename", path: "A/B", newName: "C" },
      { type: "move", path: "A/D/x.md", target: "A/B" },
    ],
    "Ein Ziel darf",
  ],
  ["a note at the wrong level", [{ type: "delete", path: "A/x.md" }], "Notiz oder Kategorie"],
  ["two parents", [{ type: "create-category", path: "A/B", parent: "C" }], "Der Pfad ist ungültig"],
])("a plan with %s is refused", (_what, actions, words) => {
  expect(() => validatePlan({ actions })).toThrow(words);
});

test("a plan comes out clean, with one change written either way", () => {
  const { actions } = validatePlan({
    actions: [
      { type: "edit", path: "A/B/x.md", ...change, summary: "x" },
      { type: "create-category", path: "A/Neu" },
      { type: "rename", path: "A\\B\\y.md", newName: " Neu\u200b.md " },
      { type: "save-template", path: "A/B/z\u200b.md", name: "\u202eBrief" },
      { type: "delete", path: "C/D" },
      { type: "delete", path: "C/D/x.md" },
    ],
  });
  expect(actions).toEqual([
    edit([{ ...change, all: false }]),
    { type: "create-category", path: "A/Neu", parent: "A", name: "Neu" },
    { type: "rename", path: "A/B/y.md", newName: "Neu" },
    { type: "save-template", path: "A/B/z\u200b.md", name: "Brief" },
    { type: "delete", path: "C/D" },
    { type: "delete", path: "C/D/x.md" },
  ]);
  expect(() =>
    validatePlan({ actions: [{ type: "replace", path: "x", body: "ä".repeat(102_401) }] }),
  ).toThrow("zu groß");
});

const append = (text: string): TextAction => ({ type: "append", path: "x", text });
const editing = (fields: object, times = 1): TextAction => ({
  type: "edit",
  path: "x",
  changes: Array(times).fill({ find: "a", replace: "b", all: false, ...fields }),
});

test.each<[TextAction, string, string]>([
  [append("neu"), "alt", "alt\n\nneu\n"],
  [append("neu  \n"), "alt\n\n\n", "alt\n\nneu\n"],
  [append("neu"), "", "neu\n"],
  [append("neu\nund mehr"), "alt\r\n", "alt\r\n\r\nneu\r\nund mehr\r\n"],
  [editing({ replace: "$&" }), "xax", "x$&x"],
  [editing({}), "aa", "AMBIGUOUS"],
  [editing({ all: true }), "aa", "bb"],
  [editing({ line: 1 }), "a\r\na\r\nb", "a\r\nb\r\nb"],
  [editing({ line: 2 }), "a\na\nba", "TEXT_NOT_FOUND"],
  [editing({ replace: "a" }), "a", "NO_CHANGE"],
  [{ type: "replace", path: "x", body: "---\ntitle: x\n---\n" }, "a", "BAD_BODY"],
])("%j makes of %j: %j", (action, body, expected) => {
  const result = applyAction(action, body);
  expect(result.ok ? result.after : result.code).toBe(expected);
});

test("a plan that blows a text up, or changes it in countless places, is refused at once", () => {
  const time = processorTime(() => {
    const action = editing({ find: "e", replace: "e".repeat(10), all: true }, 20);
    expect(applyAction(action, "e".repeat(930))).toEqual({ ok: false, code: "TOO_LARGE" });
    const there = editing({ find: "e", replace: "f", all: true }, 20);
    expect(applyAction(there, "e".repeat(2_000_000))).toEqual({ ok: false, code: "TOO_LARGE" });
  });
  expect(time).toBeLessThan(1000);
});

test("names that some system refuses are no names", () => {
  for (const name of ["a  b", "a.", ".a", "a\tb", "COM1.txt", "a/b", "a..b", "x".repeat(101), ""]) {
    expect([name, cleanEntryName(name, false)]).toEqual([name, undefined]);
  }
  expect(cleanEntryName("Plan [2025].md", true)).toBe("Plan [2025]");
});
