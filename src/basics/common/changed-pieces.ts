// Finds where two texts differ, piece by piece: by their lines, or by the words of a line.

/** The pieces from `newFrom` to `newTo` stand for those from `from` to `to` of the old text. */
export interface PieceChange {
  from: number;
  to: number;
  newFrom: number;
  newTo: number;
}

/** Of two texts that differ nearly everywhere. What is left then counts as one place. */
const MOST_COMPARED = 200_000;

/** Splits both texts at pieces that they share, until nothing is left that could be the same. */
export function findChanges(before: readonly string[], after: readonly string[]): PieceChange[] {
  const changes: PieceChange[] = [];
  let comparable = MOST_COMPARED;

  function split({ from, to, newFrom, newTo }: PieceChange): void {
    while (from < to && newFrom < newTo && before[from] === after[newFrom]) {
      from += 1;
      newFrom += 1;
    }
    while (from < to && newFrom < newTo && before[to - 1] === after[newTo - 1]) {
      to -= 1;
      newTo -= 1;
    }
    if (from === to && newFrom === newTo) return;
    const part = { from, to, newFrom, newTo };
    comparable -= to - from + newTo - newFrom;
    const shared = comparable > 0 ? findShared(before, after, part) : [];
    if (shared.length === 0) {
      changes.push(part);
      return;
    }
    for (const [place, newPlace] of [...shared, [to, newTo] as const]) {
      split({ from, to: place, newFrom, newTo: newPlace });
      from = place + 1;
      newFrom = newPlace + 1;
    }
  }

  split({ from: 0, to: before.length, newFrom: 0, newTo: after.length });
  return changes;
}

type Pair = readonly [place: number, newPlace: number];

/** Pieces that occur once in each text tell best what has stayed. Without any, places do. */
function findShared(
  before: readonly string[],
  after: readonly string[],
  { from, to, newFrom, newTo }: PieceChange,
): Pair[] {
  const newPlaces = findUnique(after, newFrom, newTo);
  const pairs: Pair[] = [];
  for (const [text, place] of findUnique(before, from, to)) {
    const newPlace = newPlaces.get(text);
    if (newPlace !== undefined) pairs.push([place, newPlace]);
  }
  if (pairs.length > 0) return inSameOrder(pairs);
  if (to - from !== newTo - newFrom) return [];
  for (let place = from; place < to; place += 1) {
    const newPlace = place - from + newFrom;
    if (before[place] === after[newPlace]) pairs.push([place, newPlace]);
  }
  return pairs;
}

/** In the order of the text. */
function findUnique(pieces: readonly string[], from: number, to: number): Map<string, number> {
  const places = new Map<string, number>();
  const repeated = new Set<string>();
  for (let place = from; place < to; place += 1) {
    const text = pieces[place] ?? "";
    if (places.has(text)) repeated.add(text);
    else places.set(text, place);
  }
  for (const text of repeated) places.delete(text);
  return places;
}

/** The most pairs that come in the same order in both texts; the others were moved. */
function inSameOrder(pairs: readonly Pair[]): Pair[] {
  interface Row {
    pair: Pair;
    before: Row | undefined;
  }
  /** For each length, the row that ends earliest. */
  const rows: Row[] = [];
  for (const pair of pairs) {
    let [low, high] = [0, rows.length];
    while (low < high) {
      const middle = (low + high) >> 1;
      if ((rows[middle]?.pair[1] ?? 0) < pair[1]) low = middle + 1;
      else high = middle;
    }
    rows[low] = { pair, before: rows[low - 1] };
  }
  const longest: Pair[] = [];
  for (let row = rows.at(-1); row; row = row.before) longest.push(row.pair);
  return longest.reverse();
}
