// Puts markers around a selection or takes them away again, and switches quoted lines.

export interface TextAccess {
  readonly length: number;
  slice(from: number, to: number): string;
}

export interface TextChange {
  from: number;
  to: number;
  insert: string;
}

export interface WrapResult {
  /** Positions refer to the text before any of the changes. */
  changes: TextChange[];
  /** Positions refer to the text after all changes. */
  selection: { anchor: number; head: number };
}

/** Runs of stars are counted no further, so that toggling costs the same in every note. */
const RUN_LIMIT = 8;

export function computeWrap(
  doc: TextAccess,
  from: number,
  to: number,
  before: string,
  after: string,
  placeholder = "",
): WrapResult {
  const selected = doc.slice(from, to);
  if (selected && isToggleable(before, after)) {
    const inner = textInsideMarkers(selected, before, after);
    if (inner !== undefined) {
      return replaceAndSelect(from, to, "", inner, "");
    }
    if (isEnclosed(doc, from, to, before, after)) {
      return {
        changes: [
          { from: from - before.length, to: from, insert: "" },
          { from: to, to: to + after.length, insert: "" },
        ],
        selection: { anchor: from - before.length, head: to - before.length },
      };
    }
  }
  return replaceAndSelect(from, to, before, selected || placeholder, after);
}

/** Equal markers and an HTML pair can be taken away again; every other pair only wraps. */
export function isToggleable(before: string, after: string): boolean {
  return before === after || (before.startsWith("<") && after === `</${before.slice(1)}`);
}

export function toggleQuoteLines(lines: readonly string[], placeholder = ""): string[] {
  if (lines.length === 1 && !lines[0]?.trim()) return [`> ${placeholder}`.trimEnd()];
  const filled = lines.filter((line) => line.trim());
  if (filled.length > 0 && filled.every((line) => line.startsWith(">"))) {
    return lines.map((line) => line.replace(/^>\s?/, ""));
  }
  return lines.map((line) => (line.trim() ? `> ${line}` : ">"));
}

function replaceAndSelect(
  from: number,
  to: number,
  before: string,
  inner: string,
  after: string,
): WrapResult {
  const anchor = from + before.length;
  return {
    changes: [{ from, to, insert: before + inner + after }],
    selection: { anchor, head: anchor + inner.length },
  };
}

/** The text between markers that the selection itself holds, when it is one marked stretch. */
function textInsideMarkers(selected: string, before: string, after: string): string | undefined {
  if (isStars(before)) {
    const lead = starsAtStart(selected);
    const trail = starsAtEnd(selected);
    if (selected.length < lead + trail || !starsHold(lead, trail, before.length)) return undefined;
    const inner = selected.slice(before.length, -before.length);
    const further = before === "**" ? /\*\*/ : /(?<!\*)\*(?!\*)/;
    return further.test(inner) ? undefined : inner;
  }
  if (selected.length < before.length + after.length) return undefined;
  if (!selected.startsWith(before) || !selected.endsWith(after)) return undefined;
  const inner = selected.slice(before.length, selected.length - after.length);
  return inner.includes(after) ? undefined : inner;
}

function isEnclosed(
  doc: TextAccess,
  from: number,
  to: number,
  before: string,
  after: string,
): boolean {
  const reach = Math.max(RUN_LIMIT, before.length, after.length);
  const left = doc.slice(Math.max(0, from - reach), from);
  const right = doc.slice(to, Math.min(doc.length, to + reach));
  if (isStars(before)) return starsHold(starsAtEnd(left), starsAtStart(right), before.length);
  if (!left.endsWith(before) || !right.startsWith(after)) return false;
  // A single backtick is no marker when it is half of a double one.
  const isHalf = left.endsWith(before + before) || right.startsWith(after + after);
  return !(before.length === 1 && before === after && isHalf);
}

/** Three stars are bold and italic at once: two of them are bold, an odd one is italic. */
function starsHold(lead: number, trail: number, wanted: number): boolean {
  if (wanted === 2) return lead >= 2 && trail >= 2;
  return lead % 2 === 1 && trail % 2 === 1;
}

function isStars(marker: string): boolean {
  return marker === "*" || marker === "**";
}

function starsAtStart(text: string): number {
  let count = 0;
  while (text[count] === "*") count += 1;
  return count;
}

function starsAtEnd(text: string): number {
  let count = 0;
  while (text[text.length - 1 - count] === "*") count += 1;
  return count;
}
