// Draws a fenced sum checklist as a card with sums and a progress bar.

import { escapeHtml } from "../../../basics/common/escape-html";
import {
  type CurrencyStyle,
  formatCurrencyAmount,
  parseCurrencyAmount,
  priceInParentheses,
} from "../currency";
import { BLOCK_TASK_LINE, type FencedBlock, renderBlocksToPlaceholders } from "./fenced-blocks";
import { previewLabel } from "./labels";
import type { PassResult, Placeholders } from "./placeholders";
import { taskCheckbox } from "./task-checkbox";

/**
 * `text` is the whole entry and `description` the entry without its price. Without an amount,
 * `price` is empty, `cents` is 0 and `style` is undefined, so the item adds nothing to the sums.
 */
interface SumItem {
  done: boolean;
  text: string;
  description: string;
  price: string;
  cents: number;
  style: CurrencyStyle | undefined;
}

/**
 * A line with one of these words states a sum and does not become the title.
 */
const SUM_WORDS = /Gesamt|bezahlt|offen/;

export function renderSummenChecklistenToPlaceholders(
  text: string,
  placeholders: Placeholders,
): PassResult<string> {
  const draw = (block: FencedBlock) => cardHtml(block, placeholders);
  return renderBlocksToPlaceholders(
    text,
    placeholders,
    "SUMMENCHECKLISTE",
    "summen-checkliste",
    draw,
  );
}

/**
 * Adds in whole cents and formats only the results. The first item that has a currency style sets
 * it for all three figures.
 */
function cardHtml(block: FencedBlock, placeholders: Placeholders): string {
  const { title, items } = readChecklist(block);
  const style = items.find((item) => item.style)?.style;
  const sum = (list: SumItem[]) => list.reduce((cents, item) => cents + item.cents, 0);
  const total = sum(items);
  const paid = sum(items.filter((item) => item.done));
  // 1250 of 4000 cents give 31.25, shown as 31. The number has to be whole because it also names
  // the class `pct-31`. A total of 0 gives 0, where the division would yield NaN.
  const percentage = total > 0 ? Math.round((paid / total) * 100) : 0;
  const figure = (kind: string, label: "sumPaid" | "sumOpen" | "sumTotal", cents: number) =>
    `<div class="sum-kpi-pill"><div class="sum-kpi-label">${escapeHtml(previewLabel(label))}</div><div class="sum-kpi-val ${kind}">${escapeHtml(formatCurrencyAmount(cents, style))}</div></div>`;
  // An entry that consists of a price alone has an empty description and shows its whole text
  // instead. An empty `price` leaves out the span.
  const rows = items.map(
    (item) =>
      `<div class="sum-item-row${item.done ? " checked" : ""}"><div class="sum-item-left">${taskCheckbox(placeholders, item.done)} <span class="sum-item-desc">${escapeHtml(item.description || item.text)}</span></div>${item.price && `<span class="sum-item-price">${escapeHtml(item.price)}</span>`}</div>`,
  );
  return [
    '<div class="summen-checkliste-card">',
    `<div class="sum-card-header"><div class="sum-card-title"><span class="sum-card-sigma">Σ</span><span>${escapeHtml(title || previewLabel("sumChecklist"))}</span></div><div class="sum-card-badge">${percentage}% ${escapeHtml(previewLabel("sumPaidShare"))}</div></div>`,
    `<div class="sum-card-kpis">${figure("paid", "sumPaid", paid)}${figure("open", "sumOpen", total - paid)}${figure("total", "sumTotal", total)}</div>`,
    `<div class="sum-progress-bar"><div class="sum-progress-fill pct-${percentage}"></div></div>`,
    `<div class="sum-checklist-items">${rows.join("")}</div>`,
    "</div>",
  ].join("");
}

/**
 * The fence's header wins as title. Without one, the first line that is neither task, sum nor
 * empty takes its place, even below tasks; other such lines are dropped.
 */
function readChecklist({ header, lines }: FencedBlock): { title: string; items: SumItem[] } {
  let title = header.trim();
  const items: SumItem[] = [];
  for (const line of lines.map((line) => line.trim())) {
    const [, mark, text = ""] = BLOCK_TASK_LINE.exec(line) ?? [];
    // An empty box yields a space, which is truthy, so `mark` tells whether the line is a task,
    // and the comparison whether it is done.
    if (mark) items.push(readItem(text.trim(), mark !== " "));
    else if (!title && !SUM_WORDS.test(line)) title = withoutMarks(line);
  }
  return { title, items };
}

/**
 * A price in parentheses goes first and keeps its written form. Otherwise an amount found in the
 * text is formatted anew, and that form is what `withoutPrice` looks for.
 */
function readItem(text: string, done: boolean): SumItem {
  const stated = priceInParentheses(text);
  if (stated) {
    const { amount: style, before: description, written: price } = stated;
    return { done, text, description, price, cents: style.cents, style };
  }
  const amount = parseCurrencyAmount(text);
  if (!amount) return { done, text, description: text, price: "", cents: 0, style: undefined };
  const price = formatCurrencyAmount(amount.cents, amount);
  return {
    done,
    text,
    description: withoutPrice(text, price),
    price,
    cents: amount.cents,
    style: amount,
  };
}

/**
 * Cuts out the first occurrence with the parentheses around it: "Milch (12,50 €) kaufen" without
 * "12,50 €" becomes "Milch kaufen". If the text spells the price differently, it stays whole.
 */
function withoutPrice(text: string, price: string): string {
  const at = text.indexOf(price);
  if (at < 0) return text;
  const before = text.slice(0, at).replace(/\s*\(?\s*$/, "");
  const after = text.slice(at + price.length).replace(/^\s*\)?\s*/, "");
  return `${before} ${after}`.trim();
}

/**
 * "## Einkauf" and "**Einkauf**" both become "Einkauf". A hash without a space after it is no
 * heading and stays.
 */
function withoutMarks(line: string): string {
  return line
    .replace(/^(?:#{1,6}\s+|[*_]{1,2})/, "")
    .replace(/[*_]{1,2}$/, "")
    .trim();
}
