// Shows what a change makes of a note's text: each place that differs, with a little around it.
import { findChanges } from "../../../basics/common/changed-pieces";
import type { ComparedLine, DiffSummary, ShownChanges } from "../../common/records";
import { changedPart } from "./text-undo";

export const MAX_DIFF_LINES = 60;
/** What goes to the window of one text: at first, and at once for whoever wants to see the rest. */
const FIRST_PORTION = { lines: MAX_DIFF_LINES, signs: 20_000 };
const NEXT_PORTION = { lines: 10_000, signs: 1_000_000 };
const LINES_AROUND = 2;
/** In a longer line, only what differs is shown with a little around it. */
const LONG_LINE = 300;
const SIGNS_AROUND = 100;
/** A line can hold a whole picture as text. */
const MOST_OF_LINE = 10_000;

/** A change as it is shown. */
interface Part {
  /** Lines that stay, before and after it. */
  around: [string[], string[]];
  removed: string[];
  added: string[];
  /** Lines that are not shown follow, or none. */
  endsPlace: boolean;
}

export function diffSummary(before: string, after: string): DiffSummary {
  const parts = compare(before, after);
  const removed = parts.flatMap((part) => part.removed);
  const added = parts.flatMap((part) => part.added);
  return {
    removed: firstLines(removed),
    added: firstLines(added),
    removedCount: removed.length,
    addedCount: added.length,
    truncated: Math.max(removed.length, added.length) > MAX_DIFF_LINES,
    beforeLines: before.split("\n").length,
    shown: showPortion(parts, 0, FIRST_PORTION),
  };
}

/** Without any lines: of a thousand notes whose links change, few are looked at. */
export function countChanges(before: string, after: string): DiffSummary {
  const summary = diffSummary(before, after);
  const places = summary.shown?.places ?? 0;
  return { ...summary, removed: [], added: [], shown: { lines: [], places, placesLeft: places } };
}

/** Goes on where a summary ended, behind the first `start` lines that it shows. */
export const restOfChanges = (before: string, after: string, start: number): ShownChanges =>
  showPortion(compare(before, after), start, NEXT_PORTION);

function showPortion(
  parts: readonly Part[],
  start: number,
  most: typeof FIRST_PORTION,
): ShownChanges {
  const lines: ComparedLine[] = [];
  let [position, signs, places, placesLeft] = [0, 0, 0, 0];
  let isFull = false;
  let wholeLines = 0;
  const show = (kind: ComparedLine["kind"], texts: readonly string[]) => {
    for (const text of isFull ? [] : texts.slice(Math.max(start - position, 0))) {
      signs += text.length;
      isFull = lines.length === most.lines || (signs > most.signs && lines.length > 0);
      if (isFull) break;
      lines.push({ kind, text });
    }
    position += texts.length;
  };
  for (const [place, { around, removed, added, endsPlace }] of parts.entries()) {
    show("same", around[0]);
    show("removed", removed);
    show("added", added);
    show("same", around[1]);
    if (!endsPlace) continue;
    places += 1;
    if (position > start + lines.length) placesLeft += 1;
    else wholeLines = lines.length;
    if (place < parts.length - 1) show("gap", [""]);
  }
  // Half a place would be counted twice by whoever reads on.
  return {
    lines: isFull && wholeLines > 0 ? lines.slice(0, wholeLines) : lines,
    places,
    placesLeft,
  };
}

function firstLines(texts: readonly string[]): string[] {
  let signs = 0;
  return texts.slice(0, FIRST_PORTION.lines).filter((text, line) => {
    signs += text.length;
    return signs <= FIRST_PORTION.signs || line === 0;
  });
}

function compare(before: string, after: string): Part[] {
  const [oldLines, newLines] = [before.split("\n"), after.split("\n")];
  // A text that is appended comes with the empty line before it, not with the end of the file.
  const end = oldLines.at(-1) === newLines.at(-1) ? -1 : undefined;
  const changes = findChanges(oldLines.slice(0, end), newLines.slice(0, end));
  // Behind the last line break there is nothing to show.
  const lineCount = oldLines.at(-1) === "" ? oldLines.length - 1 : oldLines.length;
  let shownTo = 0;
  return changes.map(({ from, to, newFrom, newTo }, place) => {
    const next = changes[place + 1]?.from;
    const lead = oldLines.slice(Math.max(from - LINES_AROUND, shownTo), from);
    shownTo = Math.max(Math.min(to + LINES_AROUND, next ?? lineCount), to);
    return {
      around: [lead.map(cutEnd), oldLines.slice(to, shownTo).map(cutEnd)],
      ...cutPairs(oldLines.slice(from, to), newLines.slice(newFrom, newTo)),
      endsPlace: next === undefined || next - LINES_AROUND > shownTo,
    };
  });
}

function cutPairs(removed: string[], added: string[]): Pick<Part, "removed" | "added"> {
  if (removed.length !== added.length) {
    const cutWhole = (text: string) => cutLine(text, 0, text.length);
    return { removed: removed.map(cutWhole), added: added.map(cutWhole) };
  }
  // As many new lines as old ones are the same lines, written anew.
  for (const [line, old] of removed.entries()) {
    const text = added[line] ?? "";
    if (Math.max(old.length, text.length) <= LONG_LINE) continue;
    const { at, length, before } = changedPart(old, text);
    removed[line] = cutLine(old, at, before.length);
    added[line] = cutLine(text, at, length);
  }
  return { removed, added };
}

const cutEnd = (text: string) => cutLine(text, 0, SIGNS_AROUND);

function cutLine(text: string, at: number, length: number): string {
  if (text.length <= LONG_LINE) return text;
  const start = Math.max(at - SIGNS_AROUND, 0);
  const end = at + Math.min(length, MOST_OF_LINE) + SIGNS_AROUND;
  return `${start > 0 ? "… " : ""}${text.slice(start, end)}${end < text.length ? " …" : ""}`;
}
