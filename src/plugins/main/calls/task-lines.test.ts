/*
 * Pins down which lines count as tasks, which day a task is due and what its text keeps; both
 * tests go through `extractTasks` with plain strings.
 */
import { expect, test } from "vitest";
import { extractTasks } from "./task-lines";

// A date with a sign leaves the text, a bare one stays. Two-digit years need a sign or the start
// of the text, so "1.4.25 Termin" is due and "Termin 1.4.25" isn't.
test.each([
  ["- [x] Steuer due: 31.12.24", "Steuer", "2024-12-31"],
  ["* [ ] Abgabe 15.03.2025", "Abgabe 15.03.2025", "2025-03-15"],
  ["+ [ ] 1.4.25 Termin", "1.4.25 Termin", "2025-04-01"],
  ["- [ ] Termin 1.4.25", "Termin 1.4.25", null],
  ["- [ ] @2025-02-30", "@2025-02-30", null],
  ["- [ ] 📅1999-05-01", "", "1999-05-01"],
  ["- [ ] 1999-05-01", "1999-05-01", null],
  ["- [ ] an a@2025-05-01", "an a@2025-05-01", "2025-05-01"],
  ["- [ ] heute  📅 2025-05-01  holen", "heute holen", "2025-05-01"],
  ["- [ ] 29.2.2023", "29.2.2023", null],
])("%s is due %s", (line, text, due) => {
  expect(extractTasks(line)).toMatchObject([{ text, due, completed: line.includes("[x]") }]);
});

test("tasks in code are none, those of checklists and boards are", () => {
  // Three backticks don't close a fence of four, and the last fence stays open to the end.
  const body = [
    "- [ ] eins",
    "````js",
    "- [ ] nein",
    "```",
    "- [ ] nein",
    "````",
    "```Summen-Checkliste",
    "- [ ] zwei",
    "~~~",
    "- [ ] nein",
    "~~~",
    "```",
    "~~~ kanban",
    "  - [X] drei",
    "~~~",
    "1. [ ] nein",
    "```",
    "- [ ] nein",
  ].join("\r\n");
  expect(extractTasks(body).map(({ lineIndex, text }) => [lineIndex, text])).toEqual([
    [0, "eins"],
    [7, "zwei"],
    [13, "drei"],
  ]);
});
