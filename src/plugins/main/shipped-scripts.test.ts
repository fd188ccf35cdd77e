// The plugins that the application brings along, as far as their scripts need no page.
import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { createContext, runInContext } from "node:vm";
import { expect, test } from "vitest";
import { extractTasks } from "./calls/task-lines";
import { applyAction } from "./changes/plan-format";
import { isTaskLineEdit } from "./changes/quick-edit";
import { readPluginFolder } from "./installed/plugin-folders";

/**
 * Runs scripts of the bundled plugins outside any page and checks what they return against tables
 * of input and expected output. `load` evaluates one script in an empty context and hands out the
 * functions a test asks for. The task tests then pass the results to the application's own
 * `extractTasks`, `isTaskLineEdit` and `applyAction`, so script and application must agree on what
 * a task line and a change are. The paths are relative, so the tests have to run from the
 * directory that holds the plugins folder.
 */
const FOLDER = "default-plugins";

/** What the script gives names to at its top, called with plain values. */
function load(file: string, ...names: string[]) {
  // The context has the globals of the language but no `document` and no `require`, so a script
  // that uses one of them at its top fails to load here.
  const context = createContext({});
  // The names become an object literal after the script, such as `;({ withBox,withDate })`, and
  // its value is what `runInContext` returns. Being part of the same script, it also reaches
  // `const` and `let` declarations. The leading semicolon keeps the parenthesis from being read as
  // a call of the script's last expression.
  return runInContext(
    `${readFileSync(join(FOLDER, file), "utf8")}\n;({ ${names.join()} })`,
    context,
  );
}

test("every plugin describes itself without a fault, and says everything in both languages", () => {
  for (const id of readdirSync(FOLDER)) {
    const { errors, warnings } = readPluginFolder(FOLDER, id);
    // The id stands on both sides so that a failure names the plugin.
    expect([id, errors, warnings]).toEqual([id, [], []]);
    if (!readdirSync(join(FOLDER, id)).includes("i18n.js")) continue;
    const text = readFileSync(join(FOLDER, id, "i18n.js"), "utf8");
    // Cuts from the first brace to the last, so the texts must be valid JSON with quoted keys, and
    // no other code with braces may stand around them.
    const { de, en } = JSON.parse(text.slice(text.indexOf("{"), text.lastIndexOf("}") + 1));
    // Arrays are compared in order: both languages need the same keys in the same sequence.
    expect([id, Object.keys(en)]).toEqual([id, Object.keys(de)]);
  }
});

test("a task is ticked and dated so that nothing else of its line changes", () => {
  const { withBox, withDate } = load("aufgaben-kalender/task-line.js", "withBox", "withDate");
  const cases = [
    ["- [ ] Zahnarzt", "- [ ] Zahnarzt 📅 2026-05-08", "- [ ] Zahnarzt"],
    [
      "* [x] Zahnarzt 📅 2026-05-01 um 8",
      "* [x] Zahnarzt 📅 2026-05-08 um 8",
      "* [x] Zahnarzt um 8",
    ],
    ["- [ ] Steuer @1.5.26", "- [ ] Steuer @8.5.26", "- [ ] Steuer"],
    ["- [ ] due:2026-05-01 Steuer", "- [ ] due:2026-05-08 Steuer", "- [ ] Steuer"],
    ["- [ ] 01.05.2026 Abgabe", "- [ ] 08.05.2026 Abgabe", "- [ ] Abgabe"],
    ["- [ ] 1.5.26 Abgabe", "- [ ] 8.5.26 Abgabe", "- [ ] Abgabe"],
    ["- [ ] Notiz 2026-01-01 @2026-05-01", "- [ ] Notiz 2026-01-01 @2026-05-08", undefined],
  ];
  for (const [line = "", later, without] of cases) {
    // Undefined for the first case, which has no date yet. In the last case it is the date after
    // the @, so the earlier date in the text has to stay.
    const due = extractTasks(line)[0]?.due;
    const dated = withDate(line, due, "2026-05-08");
    expect(dated).toBe(later);
    expect(extractTasks(dated)[0]?.due).toBe("2026-05-08");
    // The last case gives no expected text for a removed date and skips this check.
    if (without) expect(withDate(line, due, null)).toBe(without);
    // Each box is turned over, so the case with [x] tests taking the tick away.
    const isDone = !extractTasks(line)[0]?.completed;
    const ticked = withBox(line, isDone);
    expect(extractTasks(ticked)[0]?.completed).toBe(isDone);
    for (const change of [dated, ticked])
      expect([line, isTaskLineEdit(line, change)]).toEqual([line, true]);
  }
});

test("a new task follows the tasks at the end of a note, and stands apart from other text", () => {
  const { additionTo } = load("aufgaben-kalender/task-line.js", "additionTo");
  const cases = [
    ["Text\n", "Text\n\n- [ ] neu\n"],
    ["", "- [ ] neu\n"],
    ["- [ ] a\n- [ ] a\n", "- [ ] a\n- [ ] a\n- [ ] neu\n"],
    ["- [ ] a\r\n\r\n- [x] a\r\n\r\n", "- [ ] a\r\n\r\n- [x] a\r\n- [ ] neu\r\n"],
    ["- [ ] a", "- [ ] a\n- [ ] neu\n"],
  ];
  for (const [body = "", after] of cases) {
    const action = additionTo({ path: "A/B/c.md", body, truncated: false }, "- [ ] neu");
    // The default comes first, so a value for `all` that the script sets itself wins.
    const changes = action.changes?.map((change: object) => ({ all: false, ...change }));
    // Compares the text after the change, not the form of the change. Two equal lines "- [ ] a"
    // must therefore not make the place ambiguous, and a note with \r\n must get its new line with
    // \r\n.
    expect(applyAction({ ...action, changes }, body)).toEqual({ ok: true, after });
  }
});

test("plain text holds what a reader sees of a note, and its code as it is written", () => {
  const { plainText } = load("export-text/plain-text.js", "plainText");
  const cases = [
    [
      "# Rosen #\n\n**Sorten:** *rot*, ~~gelb~~, ==weiß== & __alt__",
      "Rosen\n\nSorten: rot, gelb, weiß & alt",
    ],
    ["- [ ] a\n- [x] b\n* c\n  1. d", "☐ a\n☑ b\n- c\n  1. d"],
    ["[[Haus/Rosen|Beet]] und [[Tulpen]], ![Bild](a.png)", "Beet und Tulpen, Bild"],
    [
      "[Gärtner](https://example.org/a_b_c) <https://example.org>",
      "Gärtner (https://example.org/a_b_c) https://example.org",
    ],
    ["| A | B |\n|---|:-:|\n| `a\\|b` | 2 |", "A\tB\na|b\t2"],
    [
      "> [!tip] Rat\n> 3 < 4 &lt; 5, snake_case_name, 2 * 3 * 4",
      "Rat\n3 < 4 < 5, snake_case_name, 2 * 3 * 4",
    ],
    ["Mit `**Code**` und \\*Stern\\*", "Mit **Code** und *Stern*"],
    ["````js\n# x\n```\n**y**\n````\n**z**", "# x\n```\n**y**\nz"],
    ["```kanban\n## Zu tun\n- [ ] a\n```\n## Ende", "Zu tun\n☐ a\nEnde"],
    ["---\nText\n---\nmehr", "Text\n\nmehr"],
  ];
  // The table leaves out the line break that ends every result.
  for (const [markdown, text] of cases) expect(plainText(markdown)).toBe(`${text}\n`);
});

test("an answer is read as simple blocks, also while it is still growing", () => {
  const { readBlocks } = load("ollama-chat/answer.js", "readBlocks");
  const cases = [
    ["## Rosen ##\nrot\nweiß\n\ngelb", ["heading: Rosen", "text: rot+weiß", "text: gelb"]],
    ["1. a\n   mehr\n\n2. b\n   - c\n\nEnde", ["list: 1. a/mehr+2. b+   - c", "text: Ende"]],
    ["| A |\n|---|\n| 1 |\n---\n- a", ["table: | A |+|---|+| 1 |", "rule: ", "list: - a"]],
    ["````\n# x\n```\n````\nText", ["code: # x+```", "text: Text"]],
    ["So:\n```js\nlet a", ["text: So:", "code: let a"]],
  ] as const;
  for (const [markdown, expected] of cases) {
    const blocks: { kind: string; lines: string[] }[] = readBlocks(markdown);
    // One string for each block: "text: rot+weiß" is a block of two lines.
    const found = blocks.map(({ kind, lines }) => `${kind}: ${lines.join("+")}`);
    // A break within one line shows as a slash: "1. a/mehr" is a single list item that runs over
    // two lines of the source.
    expect(found.map((one) => one.replaceAll("\n", "/"))).toEqual(expected);
  }
});
