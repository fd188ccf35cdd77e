// Finds the stretches of a text that have to change to make another one of it.
import { findChanges } from "../../../basics/common/changed-pieces";

interface TextChange {
  from: number;
  to: number;
  insert: string;
}

/** The one stretch that turns `before` into `after`; nothing when they are equal. */
export function differingPart(before: string, after: string): TextChange | undefined {
  if (before === after) return undefined;
  const shorter = Math.min(before.length, after.length);
  let start = 0;
  while (start < shorter && before[start] === after[start]) start += 1;
  let end = 0;
  while (
    end < shorter - start &&
    before[before.length - 1 - end] === after[after.length - 1 - end]
  ) {
    end += 1;
  }
  return { from: start, to: before.length - end, insert: after.slice(start, after.length - end) };
}

/** Line by line, and then word by word. */
const ENDS_OF_PIECES = [/(?<=\n)/, /(?<=\s)|(?=\s)/];

/** Every stretch that differs: for a text in which something was written between them meanwhile. */
export function differingParts(
  before: string,
  after: string,
  [ends, ...smallerEnds] = ENDS_OF_PIECES,
): TextChange[] {
  if (!ends) {
    const part = differingPart(before, after);
    return part ? [part] : [];
  }
  const [pieces, newPieces] = [before.split(ends), after.split(ends)];
  const starts = [0];
  for (const [place, { length }] of pieces.entries()) starts.push((starts[place] ?? 0) + length);
  return findChanges(pieces, newPieces).flatMap(({ from, to, newFrom, newTo }) => {
    const start = starts[from] ?? 0;
    const [old, changed] = [pieces.slice(from, to), newPieces.slice(newFrom, newTo)];
    return differingParts(old.join(""), changed.join(""), smallerEnds).map((part) => ({
      ...part,
      from: start + part.from,
      to: start + part.to,
    }));
  });
}
