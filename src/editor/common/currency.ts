// Reads amounts of money in texts and writes them in the style in which they were found.

export interface CurrencyStyle {
  /** As written, letter case included. */
  currencySymbol: string;
  decimalSeparator: "," | ".";
  thousandsSeparator: "," | ".";
  spaceBeforeCurrency: boolean;
  /** Where the symbol stands: "50,00 €" or "$50.00". */
  position: "after" | "before";
}

export interface CurrencyAmount extends CurrencyStyle {
  /** Whole cents, negative for a negative amount. */
  cents: number;
}

const SYMBOL = "(€uro|€|EUR|CHF|\\$|USD|GBP|£)";
const NUMBER = "(\\d{1,3}(?:[.,]\\d{3})+|\\d+)(?:([.,])(\\d{1,2}))?";
const MINUS = "([-\\u2212])?";
const AMOUNT_THEN_CURRENCY = new RegExp(
  `(?<!\\d)${MINUS}${NUMBER}(\\s*)${SYMBOL}(?![\\p{L}\\d_])`,
  "iu",
);
const CURRENCY_THEN_AMOUNT = new RegExp(`${MINUS}${SYMBOL}(\\s*)${MINUS}${NUMBER}`, "iu");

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
  const wholeUsesComma = whole.includes(",") && !whole.includes(".");
  const decimalSeparator = separator ? (separator as "," | ".") : wholeUsesComma ? "." : ",";
  const value = Number(whole.replace(/[.,]/g, "")) * 100 + Number(decimals.padEnd(2, "0"));
  return {
    cents: parts.minus ? -value : value,
    currencySymbol: parts.symbol,
    decimalSeparator,
    thousandsSeparator: otherSeparator(decimalSeparator),
    spaceBeforeCurrency: parts.space.length > 0,
    position: parts.position,
  };
}

function otherSeparator(separator: "," | "."): "," | "." {
  return separator === "," ? "." : ",";
}
