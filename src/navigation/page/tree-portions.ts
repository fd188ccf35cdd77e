// Ten thousand note rows take seconds to build and to lay out. So the notes of a category come in
// portions: an empty list item as high as its rows, which becomes the rows when it nears the visible
// part of the sidebar.
import { els } from "../../frame/page/state";
import type { NoteNode } from "../../wiki/common/records";
import { renderNoteItem } from "./tree-note-row";

const PORTION_SIZE = 40;

const waitingNotes = new WeakMap<Element, NoteNode[]>();

export function notePortions(notes: NoteNode[]): HTMLElement[] {
  const portions: HTMLElement[] = [];
  for (let start = 0; start < notes.length; start += PORTION_SIZE) {
    const portion = document.createElement("li");
    const held = notes.slice(start, start + PORTION_SIZE);
    portion.className = "nav-portion";
    portion.role = "none";
    portion.style.setProperty("--rows", String(held.length));
    waitingNotes.set(portion, held);
    portions.push(portion);
  }
  return portions;
}

/** Answers the rows that took the portion's place; a row is its own answer. */
export function buildPortion(portion: Element): Element[] {
  const notes = waitingNotes.get(portion);
  if (!notes) return [portion];
  const rows = notes.map(renderNoteItem);
  portion.replaceWith(...rows);
  return rows;
}

/** One screen further than the sidebar shows, so that scrolling meets no gaps. */
export function buildVisiblePortions(): void {
  const scroller = els.navTree.parentElement;
  if (!scroller) return;
  const { top, bottom, height } = scroller.getBoundingClientRect();
  const waiting = [...els.navTree.querySelectorAll(".nav-portion")].filter((portion) => {
    if (portion.closest(".collapsed")) return false;
    const place = portion.getBoundingClientRect();
    return place.bottom >= top - height && place.top <= bottom + height;
  });
  waiting.forEach(buildPortion);
}

/** Makes sure that the note has its row, wherever it is. */
export function buildNoteRow(relPath: string): void {
  const folder = CSS.escape(relPath.slice(0, Math.max(0, relPath.lastIndexOf("/"))));
  const portions = els.navTree.querySelectorAll(
    `.nav-group[data-relpath="${folder}"] > .group-list > .nav-portion`,
  );
  for (const portion of portions) {
    if (waitingNotes.get(portion)?.some((note) => note.relPath === relPath)) buildPortion(portion);
  }
}

/** Called once. */
export function followTreeScrolling(): void {
  els.navTree.parentElement?.addEventListener("scroll", buildVisiblePortions, { passive: true });
  window.addEventListener("resize", buildVisiblePortions);
}
