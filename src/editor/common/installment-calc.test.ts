/*
 * Runs amounts and checklists through the currency functions and updateTaskCheckboxInMarkdown and
 * compares what is written. An amount that was read serves again as the pattern for writing, so
 * the first group covers both directions. The later groups tick a task by its index and look at
 * which sum lines change, which stay and how their numbers are written.
 */
import { describe, expect, it } from "vitest";
import { formatCurrencyAmount, parseCurrencyAmount } from "./currency";
import { updateTaskCheckboxInMarkdown } from "./installment-calc";

describe("amounts of money", () => {
  it.each([
    ["50,00 €", 5000, "15,00 €"],
    ["1.250 €", 125000, "15,00 €"],
    ["1,250 €", 125000, "15.00 €"],
    ["1,25 €", 125, "15,00 €"],
    ["1.250,5 EUR", 125050, "15,00 EUR"],
    ["Rate-50 €", -5000, "15,00 €"],
    ["15.09.2026 – 50,00 €", 5000, "15,00 €"],
    ["$ 20 und 30 €", 3000, "15,00 €"],
    ["$1,250", 125000, "$15.00"],
    ["-€ 20,00", -2000, "€ 15,00"],
    ["50€uro", 5000, "15,00€uro"],
    ["50,- €", 5000, "15,00 €"],
    ["(CHF 50.–)", 5000, "CHF 15.00"],
    ["Friseur 14 Uhr, 20 €", 2000, "15,00 €"],
    ["Platz 3 250 €", 25000, "15,00 €"],
  ])("reads %j and writes in its style", (text, cents, written) => {
    const amount = parseCurrencyAmount(text);
    expect(amount?.cents).toBe(cents);
    // 1500 cents take over the currency, its place and the separators from the amount read, but
    // not its sign: "-€ 20,00" gives "€ 15,00".
    expect(formatCurrencyAmount(1500, amount)).toBe(written);
  });

  it("groups thousands and keeps words that are no currency out", () => {
    expect(formatCurrencyAmount(-123456789)).toBe("-1.234.567,89 €");
    expect(parseCurrencyAmount("50 Euro")).toBeUndefined();
    expect(parseCurrencyAmount("Friseur 14 Uhr")).toBeUndefined();
  });
});

describe("ticking a task", () => {
  // In the first row both items are done after the tick: 50 + 50 = 100 beats the stated 90, and
  // 100 - 100 leaves 0 open. In the second the stated 400 beats 200, so 200 stay open. In the
  // third the items add up to -20 + 5 = -15, so the stated 1 € remains the total and is only
  // written anew.
  it.each([
    {
      name: "brings total, paid and open up to date",
      text: "- [ ] A (50,00 €)\n- [x] B (50,00 €)\nGesamt: 90,00 €\n**Bezahlt:** 50 € (inkl.)\nOffen: 50,00 €",
      result:
        "- [x] A (50,00 €)\n- [x] B (50,00 €)\nGesamt: 100,00 €\n**Bezahlt:** 100,00 € (inkl.)\nOffen: 0,00 €",
    },
    {
      name: "keeps a larger stated total, across a blank line",
      text: "- [ ] A (100,00 €)\n\n- [x] B (100,00 €)\n\nOffen: Bank anrufen\nGesamt: 400,00 €\nNoch offen: 1 €",
      result:
        "- [x] A (100,00 €)\n\n- [x] B (100,00 €)\n\nOffen: Bank anrufen\nGesamt: 400,00 €\nNoch offen: 200,00 €",
    },
    {
      name: "finds sum lines above the list and keeps line ends",
      text: "Summe: 1 €\r\n- [ ] A (-20,00 €)\n- [ ] B $5\r\n",
      result: "Summe: 1,00 €\r\n- [x] A (-20,00 €)\n- [ ] B $5\r\n",
    },
    {
      name: "leaves another list's sums alone",
      text: "- [ ] A 5 €\n\n\n- [ ] B 7 €\nGesamt: 1 €",
      result: "- [x] A 5 €\n\n\n- [ ] B 7 €\nGesamt: 1 €",
    },
    {
      name: "takes the price in parentheses, as the card does",
      text: "- [ ] Jacke statt 120 € (80 €)\nGesamt: 1 €",
      result: "- [x] Jacke statt 120 € (80 €)\nGesamt: 80,00 €",
    },
  ])("$name", ({ text, result }) => {
    expect(updateTaskCheckboxInMarkdown(text, 0, true)).toBe(result);
  });

  // A plain blank between digits at the edge of the amount may part two numbers, so "rund 1 250,00
  // €" stays.
  it.each([
    ["CHF 1'280.00", "CHF 2'300.00"],
    ["CHF 1’280", "CHF 2’300.00"],
    ["1 250,00 €", "2 300,00 €"],
    ["**1 250 €** (inkl.)", "**2 300,00 €** (inkl.)"],
    ["rund 1\u00a0250,00 €", "rund 2\u00a0300,00 €"],
    ["rund 1 250,00 €", "rund 1 250,00 €"],
    ["12 50 €", "12 50 €"],
    ["CHF 1'28.00", "CHF 1'28.00"],
  ])("writes the sum %j as %j", (before, after) => {
    // The item is done already, so ticking it again only renews the sum. Its 2300 exceeds the
    // stated totals and is therefore what gets written.
    const text = (sum: string) => `- [x] A (2.300 €)\nGesamt: ${sum}`;
    expect(updateTaskCheckboxInMarkdown(text(before), 0, true)).toBe(text(after));
  });

  it("parts thousands as the amounts beside it do", () => {
    // "0.00" shows no sign for thousands, so the apostrophe comes from the item.
    const text = "- [ ] A (CHF 1'280.00)\nBezahlt: CHF 0.00";
    expect(updateTaskCheckboxInMarkdown(text, 0, true)).toContain("Bezahlt: CHF 1'280.00");
  });

  const SOFA = "- [x] Sofa (100 €)";
  const LAMP = "- [ ] Lampe (20 €)";
  it.each([
    ["touches the list above", `${SOFA}\nBezahlt: 1 €\n\n${LAMP}`, "100,00 €"],
    ["touches the list below", `${SOFA}\n\nBezahlt: 1 €\n${LAMP}`, "20,00 €"],
    ["touches both lists", `${SOFA}\nBezahlt: 1 €\n${LAMP}`, "100,00 €"],
    ["touches none", `${SOFA}\n\nBezahlt: 1 €\n\n${LAMP}`, "100,00 €"],
    ["stands below a list without amounts", `- [x] Sofa\n\nBezahlt: 1 €\n\n${LAMP}`, "20,00 €"],
    ["stands below another heading", `${SOFA}\n\n# Licht\nBezahlt: 1 €\n\n${LAMP}`, "20,00 €"],
  ])("counts one list for a sum that %s", (_name, text, paid) => {
    // Both ticks start from the same text, so the two results show which list owns the sum: just
    // one of them may change it, or it would flip between 100 and 20.
    const ticked = [0, 1].map((index) => updateTaskCheckboxInMarkdown(text, index, true));
    const sums = ticked.map((result) => /Bezahlt: (.*)/.exec(result)?.[1]);
    expect(sums).toEqual(paid === "20,00 €" ? ["1 €", paid] : [paid, "1 €"]);
  });

  it("counts boxes without a text", () => {
    // Boxes 0 and 2 have no text but still count, which makes b number 3.
    const text = "- [ ]\n- [ ] a\n  1. [ ] \n\n- [ ] b";
    expect(updateTaskCheckboxInMarkdown(text, 3, true)).toBe(text.replace("[ ] b", "[x] b"));
  });

  it("changes nothing for a task that the preview does not show", () => {
    // The first three boxes stand in a code span, a comment and a fenced block, so d has index 0
    // and index 1 finds nothing.
    const text = "`- [ ] a`\n<!--\n- [ ] b\n-->\n```\n- [ ] c\n```\n- [ ] d";
    expect(updateTaskCheckboxInMarkdown(text, 1, true)).toBe(text);
    expect(updateTaskCheckboxInMarkdown(text, 0, true)).toBe(text.replace("[ ] d", "[x] d"));
  });
});
