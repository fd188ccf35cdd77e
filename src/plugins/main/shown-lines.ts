// What the dialog shows of very long lines. One line can hold a whole picture as text, or become megabytes
// by a short change.
import type { DiffSummary } from "../common/records";

/** Of all lines of a plan together, in code units: what the window shows without anybody noticing. */
const MOST_SHOWN = 400_000;
/** Of each line at least. */
const LEAST_SHOWN = 500;
/** Before the place where a line changes. */
const SHOWN_BEFORE = 100;

/** Leaves the part of each line where it changes; `share` is that of one note in the plan. */
export function shortenLines(diff: DiffSummary, share: number): DiffSummary {
  const { removed, added } = diff;
  const most = Math.max(LEAST_SHOWN, (MOST_SHOWN * share) / (removed.length + added.length));
  const shorten = (lines: string[], others: string[]) =>
    lines.map((line, index) => (line.length > most ? cut(line, others[index] ?? "", most) : line));
  return { ...diff, removed: shorten(removed, added), added: shorten(added, removed) };
}

function cut(line: string, other: string, most: number): string {
  let same = 0;
  while (same < line.length && line[same] === other[same]) same += 1;
  const start = Math.floor(Math.max(0, Math.min(same - SHOWN_BEFORE, line.length - most)));
  const end = Math.floor(start + most);
  return `${start > 0 ? "… " : ""}${line.slice(start, end)}${end < line.length ? " …" : ""}`;
}
