// Ten thousand note rows take seconds to build and to lay out. So the notes of a category come in
// portions, and only those near the visible part of the sidebar have rows; for each other portion
// stands one empty list item of the same height.
import { els } from "../../frame/page/state";
import type { NoteNode } from "../../wiki/common/records";
import { renderNoteItem } from "./tree-note-row";

const PORTION_SIZE = 25;
/** In heights of the visible part: rows appear and go before anyone could notice. */
const BUILD_WITHIN = 1;
const KEEP_WITHIN = 3;

interface Portion {
  notes: NoteNode[];
  place: HTMLElement;
  /** None while the place stands in for them. */
  rows: HTMLElement[];
}

let portions: Portion[] = [];
let portionOfPlace = new Map<Element, Portion>();
/** What the last drawing has left. Note records keep their identity while a note is unchanged. */
let knownRows = new Map<NoteNode, HTMLElement>();
let knownPlaces = new Map<NoteNode, HTMLElement>();

/** Begins another drawing of the tree. */
export function startPortions({ keepRows }: { keepRows: boolean }): void {
  knownRows = new Map();
  knownPlaces = new Map();
  for (const { notes, place, rows } of portions) {
    if (notes[0]) knownPlaces.set(notes[0], place);
    for (const [index, note] of keepRows ? notes.entries() : []) {
      const row = rows[index];
      if (row) knownRows.set(note, row);
    }
  }
  portions = [];
  portionOfPlace = new Map();
}

/** The list items of notes that follow each other in a folder. */
export function renderNotes(notes: NoteNode[]): HTMLElement[] {
  const items: HTMLElement[] = [];
  for (let start = 0; start < notes.length; start += PORTION_SIZE) {
    const portion = createPortion(notes.slice(start, start + PORTION_SIZE));
    if (portion.notes.some((note) => knownRows.has(note))) renderRows(portion);
    items.push(...(portion.rows.length > 0 ? portion.rows : [portion.place]));
  }
  return items;
}

/** Builds what has come near the visible part, and drops what is far from it. */
export function updatePortions(): void {
  const scroller = els.navTree.parentElement;
  if (!scroller) return;
  const visible = scroller.getBoundingClientRect();
  // All are measured before the first one changes, so that the page is laid out only once.
  const measured = portions.map((portion) => {
    const first = portion.rows[0] ?? portion.place;
    const last = portion.rows.at(-1) ?? portion.place;
    if (first.closest(".collapsed")) {
      // A category that is just closing keeps its rows until they can't be seen any more.
      const isClosed = getComputedStyle(first).visibility === "hidden";
      return { portion, screens: isClosed ? Infinity : KEEP_WITHIN };
    }
    const above = visible.top - last.getBoundingClientRect().bottom;
    const below = first.getBoundingClientRect().top - visible.bottom;
    return { portion, screens: Math.max(above, below, 0) / (visible.height || 1) };
  });
  for (const { portion, screens } of measured) {
    if (screens <= BUILD_WITHIN) buildRows(portion);
    else if (screens > KEEP_WITHIN) dropRows(portion);
  }
}

/** The rows that take the place of a portion; a row is its own answer. */
export function rowsAt(item: Element): Element[] {
  const portion = portionOfPlace.get(item);
  if (!portion) return [item];
  buildRows(portion);
  return portion.rows;
}

/** Makes sure that a note has its row, wherever it is. */
export function buildNoteRow(relPath: string): void {
  const portion = portions.find(({ notes }) => notes.some((note) => note.relPath === relPath));
  if (portion) buildRows(portion);
}

/** Called once. */
export function followTreeScrolling(): void {
  els.navTree.parentElement?.addEventListener("scroll", updatePortions, { passive: true });
  window.addEventListener("resize", updatePortions);
}

function createPortion(notes: NoteNode[]): Portion {
  const known = notes[0] && knownPlaces.get(notes[0]);
  const place = known ?? document.createElement("li");
  if (!known) {
    place.className = "nav-portion";
    place.setAttribute("role", "none");
  }
  place.style.setProperty("--rows", String(notes.length));
  const portion = { notes, place, rows: [] };
  portions.push(portion);
  portionOfPlace.set(place, portion);
  return portion;
}

function renderRows(portion: Portion): void {
  portion.rows = portion.notes.map((note) => knownRows.get(note) ?? renderNoteItem(note));
}

function buildRows(portion: Portion): void {
  if (portion.rows.length > 0) return;
  renderRows(portion);
  portion.place.replaceWith(...portion.rows);
}

/** A row that has the focus or is dragged must stay. */
function dropRows(portion: Portion): void {
  const [first, ...others] = portion.rows;
  if (!first || portion.rows.some((row) => row.matches(":focus-within, .dragging"))) return;
  first.replaceWith(portion.place);
  for (const row of others) row.remove();
  portion.rows = [];
}
