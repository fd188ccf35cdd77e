// What nobody reads and the converter would take seconds for.

const MARKER = "[ \\t]*(?:[>*+-]|\\d{1,9}[.)])(?=[ \\t>])";

/** The first group of each stays. */
const STRETCHES = [
  // Pictures written as text, and gaps.
  /()\bdata:[^\s"'`<>()]{500,}/g,
  /(?<=\S)() {500,}/g,
  // Nobody can tell more levels of quotes and lists apart. A line of marks alone is a rule.
  new RegExp(
    `^(?![ \\t]*(?:(?:-[ \\t]*)+|(?:\\*[ \\t]*)+)$)((?:${MARKER}){20})(?:${MARKER})+`,
    "gm",
  ),
  /^([ \t]{100})[ \t]+(?=(?:[-*+]|\d+[.)])[ \t])/gm,
];

/** A list item reads all that it has again for each line that only continues it. */
const LONG_ITEM = new RegExp(
  `^(${MARKER}.*(?:\\n(?![ \\t]*(?:$|[>#<\`~]|(?:[*+-]|\\d{1,9}[.)])(?:[ \\t]|$))).*){1000}\\n)(.+)`,
  "gm",
);

/** Replaces the line with which a list item without end is to end. */
export function endLongItems(text: string, replaceLine: (line: string) => string): string {
  return text.replace(LONG_ITEM, (_match, item: string, line: string) => item + replaceLine(line));
}

/** None of them reaches over a line. */
export function replaceStretches(text: string, replace: (stretch: string) => string): string {
  return STRETCHES.reduce(
    (rest, pattern) =>
      rest.replace(pattern, (match, kept: string) => kept + replace(match.slice(kept.length))),
    text,
  );
}
