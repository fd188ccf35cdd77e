// Reads the plain front matter that nearly every note has: one line for each key, with a text, a
// number or a list of those. It answers exactly what the full YAML reader answers, many times faster,
// and leaves everything else to that one.
import type { FrontMatter } from "../common/records";

const ENTRY = /^([A-Za-z][\w-]*):(?: +(.*))?$/;
const LIST_ITEM = /^( *)- +(.*)$/;
const INLINE_LIST = /^\[([^[\]{}"'#&*!|>%@`:?]*)\]$/;
/** What would end or change an unquoted text, or start something other than a text. */
const SPECIAL_START = /^[^A-Za-z0-9\u00a1-\ufefe]/;
const SPECIAL_INSIDE = /: |:$| #/;

const WHOLE_NUMBER = /^[+-]?(0|[1-9]\d*)$/;
const DECIMAL_NUMBER = /^[+-]?(0|[1-9]\d*)\.\d+$/;
const WORDS = new Map<string, null | boolean>([
  ...["", "~", "null", "Null", "NULL"].map((word) => [word, null] as const),
  ...["true", "True", "TRUE"].map((word) => [word, true] as const),
  ...["false", "False", "FALSE"].map((word) => [word, false] as const),
]);

/** The value of an unquoted text. Leading zeros, dates and words such as "yes" stay texts. */
export function plainValue(text: string): unknown {
  const word = WORDS.get(text);
  if (word !== undefined) return word;
  const number = Number(text);
  if (WHOLE_NUMBER.test(text)) return Number.isSafeInteger(number) ? number : text;
  if (DECIMAL_NUMBER.test(text)) return String(number) === text.replace(/^\+/, "") ? number : text;
  return text;
}

/** Nothing when the text needs the full reader. */
export function readSimpleFrontMatter(yaml: string): FrontMatter | undefined {
  if (yaml.includes("\t")) return undefined;
  const lines = (yaml.includes("\r") ? yaml.replaceAll("\r\n", "\n") : yaml).split("\n");
  if (lines.at(-1) === "") lines.pop();
  const result: FrontMatter = {};
  let index = 0;
  while (index < lines.length) {
    const entry = ENTRY.exec(lines[index] ?? "");
    const key = entry?.[1];
    if (!key || key in result) return undefined;
    index += 1;
    const text = withoutEndSpaces(entry[2]);
    if (text) {
      const value = text.startsWith("[") ? inlineList(text) : simpleValue(text);
      if (value === undefined) return undefined;
      result[key] = value;
      continue;
    }
    const list: unknown[] = [];
    let indent: string | undefined;
    for (; index < lines.length; index += 1) {
      const item = LIST_ITEM.exec(lines[index] ?? "");
      if (!item) break;
      const value = simpleValue(withoutEndSpaces(item[2]));
      indent ??= item[1];
      if (value === undefined || indent !== item[1]) return undefined;
      list.push(value);
    }
    result[key] = list.length > 0 ? list : null;
  }
  return result;
}

function inlineList(text: string): unknown[] | undefined {
  const inner = INLINE_LIST.exec(text)?.[1];
  if (inner === undefined) return undefined;
  if (/^ *$/.test(inner)) return [];
  const values = inner.split(",").map((item) => simpleValue(item.replace(/^ +| +$/g, "")));
  return values.includes(undefined) ? undefined : values;
}

function simpleValue(text: string): unknown {
  const quote = text[0];
  if (quote === '"' || quote === "'") {
    const inner = text.slice(1, -1);
    const isWhole = text.length > 1 && text.endsWith(quote);
    return isWhole && !inner.includes(quote) && !inner.includes("\\") ? inner : undefined;
  }
  if (text === "" || SPECIAL_START.test(text) || SPECIAL_INSIDE.test(text)) return undefined;
  return plainValue(text);
}

/** Only blanks: other white space belongs to the text. */
function withoutEndSpaces(text: string | undefined): string {
  return (text ?? "").replace(/ +$/, "");
}
