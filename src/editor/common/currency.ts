// Reads amounts of money in texts and writes them in the style in which they were found.

export interface CurrencyStyle {
  /** As written, letter case included. */
  currencySymbol: string;
  decimalSeparator: "," | ".";
  /** A comma or a full stop, an apostrophe or a blank. */
  thousandsSeparator: string;
  spaceBeforeCurrency: boolean;
  /** Where the symbol stands: "50,00 €" or "$50.00". */
  position: "after" | "before";
}

export interface CurrencyAmount extends CurrencyStyle {
  /** Whole cents, negative for a negative amount. */
  cents: number;
}

const SYMBOL = "(€uro|€|EUR|CHF|\\$|USD|GBP|£)";
const MINUS = "([-\\u2212])?";
/** "Platz 3 250 €" names two numbers: a plain blank parts groups only where the amount comes first. */
const COMES_FIRST = `(?<=(?:^|\\()[^\\p{L}\\d(]*(?:${SYMBOL.slice(1, -1)})?[^\\p{L}\\d(]*)`;
const SEPARATORS = "[.,'’\\u00a0\\u202f]";

/** The pattern of a whole number in groups of three digits. */
export const groupedDigits = (separator: string) => `[1-9]\\d{0,2}(?:${separator}\\d{3})+`;

const WHOLE = [
  groupedDigits("[.,]"),
  groupedDigits("['’\\u00a0\\u202f]"),
  COMES_FIRST + groupedDigits(" "),
  "\\d+",
].join("|");
// "50,- €" is a whole amount too.
const NUMBER = `(${WHOLE})(?:([.,])(\\d{1,2}|[-–—]{1,2}))?`;
const AMOUNT_THEN_CURRENCY = new RegExp(
  `(?<!\\d${SEPARATORS}?)${MINUS}${NUMBER}(\\s*)${SYMBOL}(?![\\p{L}\\d_])`,
  "iu",
);
// A currency's letters may also end a word: "Friseur 14 Uhr".
const CURRENCY_THEN_AMOUNT = new RegExp(
  `${MINUS}(?<!\\p{L}(?=\\p{L}))${SYMBOL}(\\s*)${MINUS}${NUMBER}(?!${SEPARATORS}?\\d)`,
  "iu",
);

export function parseCurrencyAmount(text: unknown): CurrencyAmount | undefined {
  return findCurrencyAmount(String(text ?? ""))?.amount;
}

/** The first amount of the text with the place of its own characters, sign and symbol included. */
export function findCurrencyAmount(
  text: string,
): { amount: CurrencyAmount; start: number; end: number } | undefined {
  const after = AMOUNT_THEN_CURRENCY.exec(text);
  const match = after ?? CURRENCY_THEN_AMOUNT.exec(text);
  if (!match) return undefined;
  const amount = after ? readAmountThenCurrency(after) : readCurrencyThenAmount(match);
  return { amount, start: match.index, end: match.index + match[0].length };
}

/** An amount in parentheses at the end of an item is its price, whatever else the item names. */
export function priceInParentheses(
  item: string,
): { amount: CurrencyAmount; written: string; before: string } | undefined {
  const text = item.trimEnd();
  const start = text.indexOf("(", text.lastIndexOf(")", text.length - 2) + 1);
  if (start < 0 || !text.endsWith(")")) return undefined;
  const written = text.slice(start + 1, -1).trim();
  const amount = parseCurrencyAmount(written);
  return amount && { amount, written, before: text.slice(0, start).trim() };
}

export function formatCurrencyAmount(cents: number, style: Partial<CurrencyStyle> = {}): string {
  const decimal = style.decimalSeparator ?? ",";
  const thousands = style.thousandsSeparator ?? otherSeparator(decimal);
  const symbol = style.currencySymbol ?? "€";
  const space = style.spaceBeforeCurrency === false ? "" : " ";
  const whole = String(Math.floor(Math.abs(cents) / 100)).replace(
    /\B(?=(\d{3})+$)/g,
    () => thousands,
  );
  const rest = String(Math.abs(cents) % 100).padStart(2, "0");
  const number = `${cents < 0 ? "-" : ""}${whole}${decimal}${rest}`;
  return style.position === "before" ? symbol + space + number : number + space + symbol;
}

function readAmountThenCurrency(match: RegExpExecArray): CurrencyAmount {
  const [, minus, whole = "", separator, decimals = "", space = "", symbol = ""] = match;
  return currencyAmount({ minus, whole, separator, decimals, space, symbol, position: "after" });
}

function readCurrencyThenAmount(match: RegExpExecArray): CurrencyAmount {
  const [, outer, symbol = "", space = "", inner, whole = "", separator, decimals = ""] = match;
  const minus = outer ?? inner;
  return currencyAmount({ minus, whole, separator, decimals, space, symbol, position: "before" });
}

function currencyAmount(parts: {
  minus: string | undefined;
  whole: string;
  separator: string | undefined;
  decimals: string;
  space: string;
  symbol: string;
  position: "after" | "before";
}): CurrencyAmount {
  const { whole, separator, decimals } = parts;
  const unwritten = /^[^.]*[,'’][^.]*$/.test(whole) ? "." : ",";
  const decimalSeparator = separator ? (separator as "," | ".") : unwritten;
  const value = Number(whole.replace(/\D/g, "")) * 100 + (Number(decimals.padEnd(2, "0")) || 0);
  return {
    cents: parts.minus ? -value : value,
    currencySymbol: parts.symbol,
    decimalSeparator,
    thousandsSeparator: /[^\d.,]/.exec(whole)?.[0] ?? otherSeparator(decimalSeparator),
    spaceBeforeCurrency: parts.space.length > 0,
    position: parts.position,
  };
}

function otherSeparator(separator: "," | "."): "," | "." {
  return separator === "," ? "." : ",";
}
