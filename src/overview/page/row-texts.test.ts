/*
 * Calls the builders of row texts and markup directly with small values and compares what they
 * return, without drawing a page. Most expectations are whole German sentences, so a changed
 * message or separator shows up here as well as changed logic. The limits get cases of their own:
 * a score that would fall below zero, an entry without folders, and the last total that needs no
 * filter.
 */
import { expect, test } from "vitest";
import { summarizeTagBatchResult } from "../../frame/page/batch-summary";
import {
  brokenTargetText,
  calculateKnowledgeHealthScore,
  trashFilterHtml,
  trashOriginWithDate,
  trashRowSelectHtml,
} from "./row-texts";

test.each([
  [10, 3, 4, 77],
  [10, 30, 0, 0],
  [0, 5, 5, 100],
])("%i notes, %i broken links and %i empty notes score %i", (notes, broken, empty, score) => {
  expect(calculateKnowledgeHealthScore(notes, broken, empty)).toBe(score);
});

test("a trashed entry names its former folders", () => {
  // The empty `deletedAt` leaves the date out, so the expected text doesn't depend on how dates
  // are formatted.
  const origin = (originalRelPath: string) =>
    trashOriginWithDate({ originalRelPath, deletedAt: "" });
  expect(origin("Arbeit/Server/n.md")).toBe("Ursprünglich in: Arbeit / Server");
  // A path of one part is just the entry's own name. No folder remains, and the text for the top
  // level steps in.
  expect(origin("Arbeit")).toBe("Ursprünglich in: oberste Ebene");
});

test("names from the wiki stay text in markup, and a filter comes with the ninth entry", () => {
  // Put in as it is, the path would end the `data-select` attribute at its quote and open a `<b>`
  // element. The title takes the other way in, through the label.
  const html = trashRowSelectHtml({ trashRelPath: 'a"><b>', title: "<i>" }, "row");
  expect(html).not.toMatch(/<b>|<i>/);
  expect([trashFilterHtml(8), trashFilterHtml(9) !== ""]).toEqual(["", true]);
});

test("a missing target tells how many notes want it only when there are several", () => {
  expect(brokenTargetText({ target: "Plan", targetNoteCount: 1 })).toBe("Fehlendes Ziel: Plan");
  expect(brokenTargetText({ target: "Plan", targetNoteCount: 2 })).toBe(
    "Fehlendes Ziel: Plan · in 2 Notizen verlinkt",
  );
});

test("the summary of a change lists only what went wrong", () => {
  // Only b.md may appear by name, with its message in brackets. The changed note is merely
  // counted, and zero skipped notes get no line.
  const results = [
    { relPath: "a.md", status: "changed" },
    { relPath: "b.md", status: "failed", message: "kein Recht" },
  ];
  expect(summarizeTagBatchResult({ changed: 1, total: 2, skipped: 0, failed: 1, results })).toBe(
    "1 von 2 Notizen geändert.\n\n1 fehlgeschlagen:\n– b.md (kein Recht)",
  );
});
