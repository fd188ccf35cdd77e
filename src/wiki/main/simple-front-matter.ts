// Reads the plain front matter that nearly every note has: a line for each key, with a text, a number,
// a list of those or a record of them. It answers exactly what the full YAML reader answers, many times faster, and
// leaves everything else to that one.
import type { FrontMatter } from "../common/records";

/**
 * One line: its blanks, a key or the mark of a list item, then the value. The value is an unquoted text
 * without a colon or hash, the inside of a quoted text, or something to look at more closely.
 */
const LINE =
  /( *)(?:([A-Za-z][\w-]*):|-)(?: +(?:([A-Za-z\u00a1-\ufefe](?:[^:#\n\r]*[^:#\n\r ])?)|"([^"\\\n\r]*)"|([^\n\r]*[^\n\r ])))? *(?:\r?\n|$)/y;
const INLINE_LIST = /^\[([^[\]{}"'#&*!|>%@`:?]*)\]$/;
const PLAIN_TEXT = /^(?:[A-Za-z0-9<\u00a1-\ufefe]|-[A-Za-z])(?![^\n]*(?:: |:$| #))/;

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
  // Digits and signs come before the colon in Unicode, letters after it.
  if (text > ":") return text;
  const number = Number(text);
  if (WHOLE_NUMBER.test(text)) return Number.isSafeInteger(number) ? number : text;
  if (DECIMAL_NUMBER.test(text)) return String(number) === text.replace(/^\+/, "") ? number : text;
  return text;
}

/** Nothing when the text needs the full reader. */
export function readSimpleFrontMatter(yaml: string): FrontMatter | undefined {
  if (yaml.includes("\t")) return undefined;
  const result: FrontMatter = {};
  let listKey = "";
  let list: unknown[] | undefined;
  let record: FrontMatter | undefined;
  /** Of the list's items or the record's keys. */
  let innerIndent: string | undefined;
  LINE.lastIndex = 0;
  while (LINE.lastIndex < yaml.length) {
    const line = LINE.exec(yaml);
    if (!line) return undefined;
    // By number, since taking an array apart is slow until the function is compiled.
    const indent = line[1];
    const key = line[2];
    const text = line[3];
    const quotedText = line[4];
    const otherText = line[5];
    const value = text !== undefined ? plainValue(text) : (quotedText ?? otherValue(otherText));
    if (value === undefined) return undefined;
    if (key !== undefined && indent === "") {
      if (key in result) return undefined;
      result[key] = value;
      // Only a key without any value can be followed by a list or a record.
      list = (text ?? quotedText ?? otherText) === undefined ? [] : undefined;
      listKey = key;
      record = undefined;
    } else if (key !== undefined) {
      if (list?.length === 0) {
        list = undefined;
        record = {};
        result[listKey] = record;
        innerIndent = indent;
      }
      if (!record || innerIndent !== indent || key in record) return undefined;
      record[key] = value;
    } else if (list) {
      if (list.length === 0) innerIndent = indent;
      if (innerIndent !== indent) return undefined;
      list.push(value);
      result[listKey] = list;
    } else {
      return undefined;
    }
  }
  return result;
}

function otherValue(text: string | undefined): unknown {
  if (text === undefined) return null;
  if (text.startsWith("[")) {
    const inner = INLINE_LIST.exec(text)?.[1];
    if (inner === undefined) return undefined;
    const items = /^ *$/.test(inner) ? [] : inner.split(",");
    const values = items.map((item) => otherValue(item.replace(/^ +| +$/g, "")));
    return values.includes(undefined) ? undefined : values;
  }
  const quoted = /^'([^']*)'$/.exec(text)?.[1];
  return quoted ?? (PLAIN_TEXT.test(text) ? plainValue(text) : undefined);
}
