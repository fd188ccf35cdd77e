// Markdown as rough plain text without its code, good enough for word counts and excerpts.
import { finish, type Steps } from "../../basics/common/steps";
import { replaceCode } from "./source-blocks";

/** In this order; each pattern sees what the ones before have left. */
const REPLACEMENTS: [RegExp, string][] = [
  [/^#{1,6}\s+/gm, ""],
  [/\*\*([^*]+)\*\*/g, "$1"],
  [/\*([^*]+)\*/g, "$1"],
  [/~~([^~]+)~~/g, "$1"],
  // Each bracket would be followed to the end of the text if others could stand within.
  [/\[\[([^[\]]+)\]\]/g, "$1"],
  [/\[([^[\]]+)\]\([^()]*\)/g, "$1"],
  [/^> ?/gm, ""],
  [/^[^\S\r\n]*\[![^\]\r\n]+\]\s*/gm, ""],
  [/^[-*]\s+(?:\[[ xX]\]\s+)?/gm, ""],
  [/\s+/g, " "],
];

const WORDS_PER_MINUTE = 200;
const PART_LENGTH = 10_000;

export interface TextCounts {
  lines: number;
  words: number;
  /** Whole minutes. Missing where no reading time is shown. */
  readMinutes?: number;
}

export const countText = (markdown: string): Required<TextCounts> =>
  finish(countTextInSteps(markdown));

/** Part by part: a text as long as a book must not keep the keys waiting. */
export function* countTextInSteps(markdown: string): Steps<Required<TextCounts>> {
  const lines = markdown ? markdown.split("\n").length : 0;
  const text = withoutCode(markdown);
  yield;
  let words = 0;
  for (let start = 0; start < text.length; ) {
    const paragraphEnd = text.indexOf("\n\n", start + PART_LENGTH);
    const end = paragraphEnd < 0 ? text.length : paragraphEnd;
    const plain = withoutMarks(text.slice(start, end));
    if (plain) words += plain.split(" ").length;
    start = end;
    yield;
  }
  return { lines, words, readMinutes: Math.ceil(words / WORDS_PER_MINUTE) };
}

export const stripMarkdownSyntax = (text: string): string => withoutMarks(withoutCode(text));

const withoutCode = (markdown: string): string => replaceCode(markdown, () => " ");

const withoutMarks = (text: string): string =>
  REPLACEMENTS.reduce(
    (rest, [pattern, replacement]) => rest.replace(pattern, replacement),
    text,
  ).trim();
