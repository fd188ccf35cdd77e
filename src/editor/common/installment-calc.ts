// Ticks a task in a Markdown source and brings the sum lines of its checklist up to date.
import {
  type CurrencyAmount,
  findCurrencyAmount,
  formatCurrencyAmount,
  parseCurrencyAmount,
  priceInParentheses,
} from "./currency";
import { findSourceTasks } from "./source-elements";

interface SumLine {
  index: number;
  type: SumType;
  amount: CurrencyAmount;
  /** Where the amount stands in the line. */
  start: number;
  end: number;
}

/** The numbers of its first and its last line. */
interface Checklist {
  first: number;
  last: number;
}

interface PricedItem extends CurrencyAmount {
  done: boolean;
}

type SumType = "total" | "paid" | "open";

const LABELS: Record<SumType, string[]> = {
  total: ["Gesamt", "Gesamtsumme", "Summe", "Total", "Sparziel", "Ziel", "Zielbetrag", "Budget"],
  paid: [
    "Bereits bezahlt",
    "Bereits bezahlt / gespart",
    "Bisher bezahlt",
    "Schon bezahlt",
    "Bezahlt",
    "Gezahlt",
    "Paid",
    "Bereits gespart",
    "Bisher gespart",
    "Schon gespart",
    "Gespart",
    "Erspart",
    "Eingezahlt",
  ],
  open: [
    "Noch offen",
    "Offen",
    "Rest",
    "Restbetrag",
    "Restsumme",
    "Verbleibend",
    "Noch zu zahlen",
    "Noch zu sparen",
    "Fehlt",
    "Fehlt noch",
    "Fehlend",
    "Remaining",
    "Open",
  ],
};

const SUM_LINES = (["total", "paid", "open"] as const).map((type) => {
  const labels = LABELS[type]
    .map((label) => label.replace(/ \/ /g, "\\s*/\\s*").replace(/ /g, "\\s+"))
    .join("|");
  const emphasis = "(?:\\*{1,2}|_{1,2})";
  const colon = `(?::${emphasis}?|${emphasis}:)`;
  const start = `^\\s*(?:[-*+]\\s+)?${emphasis}?(?:${labels})${colon}\\s*`;
  return { type, pattern: new RegExp(`${start}(?=\\S)`, "i") };
});

const TASK_LINE = /^(\s*(?:>\s*)*(?:[-*+]|\d+[.)])\s+)\[([ xX])\](.*)$/s;
/** A task may stand in several lists that begin on its line. */
const CHECKBOX = /^(\s*(?:>\s*)*(?:(?:[-*+]|\d+[.)])\s+)+)\[[ xX]\]/;
const PARAGRAPH_END = /^(?:#{1,6}\s|(?:-{3,}|_{3,}|\*{3,})\s*$|\s{0,3}(?:`{3,}|~{3,}))/;

/** The index is that of the preview; without such a task the text stays as it is. */
export function updateTaskCheckboxInMarkdown(
  text: string,
  targetIndex: number,
  checked: boolean,
): string {
  const target = findSourceTasks(text)[targetIndex];
  const lines = text.split("\n");
  const line = lines[target ?? -1] ?? "";
  if (target === undefined || !CHECKBOX.test(line)) return text;
  lines[target] = line.replace(CHECKBOX, (_box, before) => `${before}[${checked ? "x" : " "}]`);
  updateSumsOf(lines, target);
  return lines.join("\n");
}

/** For a task that was ticked: those that belong to its checklist. */
export function updateSumsOf(lines: string[], task: number): void {
  const list = checklistAround(lines, task);
  const items = pricedItems(lines, list);
  const found = sumLines(lines, list.last + 1, 1);
  const sums = found.length > 0 ? found : sumLines(lines, list.first - 1, -1);
  if (items.length > 0) updateSums(lines, items, sums);
}

/** One blank line between two tasks does not end their checklist. */
function checklistAround(lines: string[], target: number): Checklist {
  const isTask = (index: number) => isTaskLine(lines, index);
  const isBlank = (index: number) => index in lines && !lines[index]?.trim();
  const reach = (from: number, step: 1 | -1) => {
    let end = from;
    for (;;) {
      if (isTask(end + step)) end += step;
      else if (isBlank(end + step) && isTask(end + 2 * step)) end += 2 * step;
      else return end;
    }
  };
  return { first: reach(target, -1), last: reach(target, 1) };
}

/**
 * The first run of sum lines in the paragraph next to a checklist, read in one direction, if they belong
 * to it. They belong to the list that their paragraph touches. Touching none or two, they belong to the
 * upper one if that has amounts, else to the lower one.
 */
function sumLines(lines: string[], from: number, step: 1 | -1): SumLine[] {
  const start = skipBlankLines(lines, from, step);
  let end = start;
  while (end in lines && !endsParagraph(lines[end] ?? "")) end += step;
  const touchesThis = start === from;
  const touchesOther = isTaskLine(lines, end);
  if (touchesOther && !touchesThis) return [];
  if (touchesOther === touchesThis && step === -1) {
    const above = skipBlankLines(lines, end, -1);
    const isPriced =
      isTaskLine(lines, above) && pricedItems(lines, checklistAround(lines, above)).length > 0;
    if (isPriced) return [];
  }

  const found: SumLine[] = [];
  for (let index = start; index !== end; index += step) {
    const sum = readSumLine(lines[index] ?? "", index);
    if (sum) found.push(sum);
    else if (found.length > 0) break;
  }
  return step === 1 ? found : found.reverse();
}

function skipBlankLines(lines: string[], from: number, step: 1 | -1): number {
  let index = from;
  while (index in lines && !lines[index]?.trim()) index += step;
  return index;
}

const isTaskLine = (lines: string[], index: number): boolean => TASK_LINE.test(lines[index] ?? "");

function endsParagraph(line: string): boolean {
  return !line.trim() || PARAGRAPH_END.test(line) || TASK_LINE.test(line);
}

function readSumLine(line: string, index: number): SumLine | undefined {
  for (const { type, pattern } of SUM_LINES) {
    const valueStart = pattern.exec(line)?.[0].length;
    if (valueStart === undefined) continue;
    const value = findCurrencyAmount(line.slice(valueStart));
    if (!value) return undefined;
    const [start, end] = [valueStart + value.start, valueStart + value.end];
    // "ca. 1 250 €" may be one amount or two numbers: it is not written over.
    const aroundEdges = [line.slice(start - 2, start + 1), line.slice(end - 1, end + 2)];
    if (aroundEdges.some((edge) => /\d\s\d/.test(edge))) return undefined;
    return { index, type, amount: value.amount, start, end };
  }
  return undefined;
}

function pricedItems(lines: string[], { first, last }: Checklist): PricedItem[] {
  return lines.slice(first, last + 1).flatMap((line) => {
    const [, , mark, text = ""] = TASK_LINE.exec(line) ?? [];
    const amount = mark && (priceInParentheses(text)?.amount ?? parseCurrencyAmount(text));
    return amount ? [{ done: mark !== " ", ...amount }] : [];
  });
}

function updateSums(lines: string[], items: PricedItem[], sums: SumLine[]): void {
  const add = (list: PricedItem[]) => list.reduce((cents, item) => cents + item.cents, 0);
  const paid = add(items.filter((item) => item.done));
  // A larger total that the note states stays: some instalments may not be listed yet.
  const stated = sums.find((sum) => sum.type === "total")?.amount.cents;
  const total = Math.max(add(items), stated ?? -Infinity);
  const values = { total, paid, open: Math.max(0, total - paid) };
  // "0.00" doesn't show how the note parts thousands; its neighbours may.
  const separators = [...sums.map(({ amount }) => amount), ...items].map(
    ({ thousandsSeparator }) => thousandsSeparator,
  );
  const ownSeparator = separators.find((separator) => !/[.,]/.test(separator));
  for (const { index, type, amount, start, end } of sums) {
    const line = lines[index] ?? "";
    const isSmall = Math.abs(amount.cents) < 100_000;
    const thousandsSeparator = (isSmall && ownSeparator) || amount.thousandsSeparator;
    const value = formatCurrencyAmount(values[type], { ...amount, thousandsSeparator });
    lines[index] = line.slice(0, start) + value + line.slice(end);
  }
}
