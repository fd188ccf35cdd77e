/*
 * Pins down which edits of a note count as ticking or dating a single task. The table feeds pairs
 * of texts to `isTaskLineEdit`, with near misses such as a second date or a changed word beside
 * the accepted ones. The last test follows a ticked task through the recalculated sums of its
 * checklist.
 */
import { expect, test } from "vitest";
import { findChangedTask, isTaskLineEdit, withSumsOfTickedTask } from "./quick-edit";

test.each([
  ["- [ ] Rechnung", "- [x] Rechnung", true],
  ["1) [X] Punkt", "1) [ ] Punkt", true],
  ["- [ ] Zahnarzt", "- [ ] Zahnarzt 📅 2024-05-08", true],
  ["- [ ] Zahnarzt", "- [ ] Zahnarzt 📅 2024-05-08 @2024-05-09", false],
  ["- [ ] Zahnarzt @1.5.24", "- [ ] Zahnarzt @8.5.24", true],
  ["- [ ] Zahnarzt due:2024-05-01.", "- [x] Zahnarzt due: 2024-05-09.", true],
  ["- [ ] 1.5.24 Zahnarzt", "- [ ] 8.5.24 Zahnarzt", true],
  ["- [ ] Zahnarzt 1.5.24", "- [ ] Zahnarzt 8.5.24", false],
  ["- [ ] Termin [[2024-05-01]]", "- [ ] Termin [[2024-05-08]]", false],
  ["- [ ] Zahnarzt", "- [ ] Zahnärztin", false],
  ["  * [ ] a", "    * [ ] a", false],
  ["- [ ] a 2024-05-01", "- [ ] a 2024-05-01 2024-05-02", false],
  ["- [ ] a\n- [ ] b", "- [x] a\n- [x] b", false],
  ["Text\r\n- [ ] a\r", "Text\r\n- [x] a\r", true],
  ["- [ ] a\r", "- [x] a", false],
  ["Text", "Texte", false],
])("%j to %j passes without a question: %s", (before, after, expected) => {
  expect(isTaskLineEdit(before, after)).toBe(expected);
});

test("the sums of a checklist follow a ticked task without a question, and nothing else does", () => {
  const rates = (box: string, paid: string, open: string) =>
    `- [${box}] Rate 1: 50 €\n- [ ] Rate 2: 50 €\n\nBezahlt: ${paid} €\nNoch offen: ${open} €\n`;
  const before = rates(" ", "0,00", "100,00");
  const after = withSumsOfTickedTask(before, rates("x", "0,00", "100,00"));
  // Ticking one of two rates of 50 € moves 50,00 from the open sum to the paid one.
  expect(after).toBe(rates("x", "50,00", "50,00"));
  expect(findChangedTask(before, after)).toMatchObject({ text: "Rate 1: 50 €" });
  // Sums of 60 and 40 differ from the calculated 50 and 50, so the edit isn't a mere tick.
  expect(isTaskLineEdit(before, rates("x", "60,00", "40,00"))).toBe(false);
});
