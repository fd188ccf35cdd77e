// Ten thousand rows take seconds to build and to lay out. So what an open category holds comes in
// portions, and only those near the visible part of the sidebar have rows; for each other portion
// stands one empty list item of the same height.
import { type Steps, type Work, workInTurns } from "../../basics/common/steps";
import { watchSize } from "../../editor/page/component/resize";
import { els, state } from "../../frame/page/state";
import { isArchived } from "../../wiki/common/notes";
import type { TreeNode } from "../../wiki/common/records";

/** Every row costs the frame that draws it. */
const PORTION_SIZE = 8;
/** In heights of the visible part: rows appear and go before anyone could notice. */
const BUILD_WITHIN = 0.5;
const KEEP_WITHIN = 1.5;
/** Portions: each takes a millisecond or two. */
const DROPPED_AT_ONCE = 4;
/** What the user has just asked for comes first. */
const QUIET_MS = 400;
/** Who goes on and on leaves no quiet moment, and every row more slows down the next steps. */
const MOST_FAR = 24;

type BuildRow = (node: TreeNode) => HTMLElement;

interface Portion {
  nodes: TreeNode[];
  buildRow: BuildRow;
  place: HTMLElement;
  /** None while the place stands in for them. */
  rows: HTMLElement[];
}

let portions: Portion[] = [];
let nearbyWork: Work | null = null;
let quietTimer: ReturnType<typeof setTimeout> | undefined;

/** Call before a list is drawn anew: its portions are others then. */
export function forgetPortions(list: Element): void {
  portions = portions.filter((portion) => !list.contains(firstOf(portion)));
}

/** The list items of entries that follow each other. Portions that had a row keep theirs. */
export function portionItems(
  nodes: TreeNode[],
  buildRow: BuildRow,
  hasRow: (node: TreeNode) => boolean,
): HTMLElement[] {
  const items: HTMLElement[] = [];
  for (let start = 0; start < nodes.length; start += PORTION_SIZE) {
    const held = nodes.slice(start, start + PORTION_SIZE);
    const portion: Portion = { nodes: held, buildRow, place: createPlace(held), rows: [] };
    portions.push(portion);
    if (held.some(hasRow)) portion.rows = held.map(buildRow);
    items.push(...(portion.rows.length > 0 ? portion.rows : [portion.place]));
  }
  return items;
}

/** Builds what has come into sight. What is near follows in the next frames, and what is far goes. */
export function updatePortions(): void {
  const known = portions.length;
  const measured = measurePortions();
  for (const { portion, screens } of measured) if (screens === 0) buildRows(portion);
  for (const { portion } of measured.filter(isFar).slice(MOST_FAR)) dropRows(portion);
  // Open categories among the new rows bring portions of their own.
  if (portions.length > known) updatePortions();
  nearbyWork?.stop();
  clearTimeout(quietTimer);
  quietTimer = setTimeout(() => {
    nearbyWork = workInTurns(updateNearby(), () => {}, 0);
  }, QUIET_MS);
}

function* updateNearby(): Steps<void> {
  for (;;) {
    const measured = measurePortions();
    const isWaiting = ({ portion, screens }: Measured) =>
      screens <= BUILD_WITHIN && portion.rows.length === 0;
    const next = measured.find(isWaiting);
    const far = measured.filter(isFar).slice(0, DROPPED_AT_ONCE);
    for (const { portion } of far) dropRows(portion);
    if (next) buildRows(next.portion);
    else if (far.length === 0) return;
    yield;
  }
}

interface Measured {
  portion: Portion;
  /** How far it is from the visible part. */
  screens: number;
}

const isFar = ({ portion, screens }: Measured): boolean =>
  screens > KEEP_WITHIN && portion.rows.length > 0 && !isUsed(portion);

/** All are measured before the first one changes, so that the page is laid out only once. */
function measurePortions(): Measured[] {
  if (portions.length === 0) return [];
  const scroller = els.navTree.parentElement;
  // Where nothing is laid out, every row would seem to be in sight. Documents of tests have no layout.
  if (!scroller || scroller.checkVisibility?.() === false) return [];
  const visible = scroller.getBoundingClientRect();
  portions = portions.filter((portion) => firstOf(portion).isConnected);
  return portions.map((portion) => {
    const last = portion.rows.at(-1) ?? portion.place;
    const above = visible.top - last.getBoundingClientRect().bottom;
    const below = firstOf(portion).getBoundingClientRect().top - visible.bottom;
    return { portion, screens: Math.max(above, below, 0) / (visible.height || 1) };
  });
}

/** The rows that take the place of a portion; a row is its own answer. */
export function rowsAt(item: Element): Element[] {
  const portion = portions.find(({ place }) => place === item);
  if (!portion) return [item];
  buildRows(portion);
  return portion.rows;
}

/** Builds the row of an entry whose category is open and has its own row. */
export function buildRowAt(relPath: string): void {
  const portion = portions.find(
    // The place of a portion goes with the category around it.
    ({ place, nodes }) => place.isConnected && nodes.some((node) => node.relPath === relPath),
  );
  if (portion) buildRows(portion);
}

/** Called once. */
export function followTreeScrolling(): void {
  const scroller = els.navTree.parentElement;
  if (!scroller) return;
  scroller.addEventListener("scroll", updatePortions, { passive: true });
  // Also when a design that had hidden the sidebar shows it again.
  watchSize(scroller, updatePortions);
}

const firstOf = ({ rows, place }: Portion): HTMLElement => rows[0] ?? place;

function createPlace(nodes: TreeNode[]): HTMLElement {
  const place = document.createElement("li");
  place.className = "nav-portion";
  place.setAttribute("role", "none");
  const { notes, groups } = countRows(nodes);
  place.style.setProperty("--notes", String(notes));
  place.style.setProperty("--groups", String(groups));
  return place;
}

/** How many rows of each height the nodes take, with all that is open below them. */
function countRows(nodes: TreeNode[]): { notes: number; groups: number } {
  const count = { notes: 0, groups: 0 };
  for (const node of nodes) {
    if (node.type === "note") {
      if (!isArchived(node.frontmatter)) count.notes += 1;
      continue;
    }
    count.groups += 1;
    if (state.collapsedGroups.has(node.relPath)) continue;
    const inside = countRows(node.children);
    count.notes += inside.notes;
    count.groups += inside.groups;
  }
  return count;
}

function buildRows(portion: Portion): void {
  if (portion.rows.length > 0) return;
  portion.rows = portion.nodes.map(portion.buildRow);
  portion.place.replaceWith(...portion.rows);
}

/** Its rows must stay. */
const isUsed = ({ rows }: Portion): boolean =>
  rows.some((row) => row.matches(":focus-within, .dragging"));

function dropRows(portion: Portion): void {
  const [first, ...others] = portion.rows;
  if (!first) return;
  // A category may have been opened or closed since.
  portion.place = createPlace(portion.nodes);
  first.replaceWith(portion.place);
  for (const row of others) row.remove();
  portion.rows = [];
}
