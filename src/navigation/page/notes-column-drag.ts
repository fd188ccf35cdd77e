// Drags a card of the notes column with the pointer: to another place among the cards, into the free
// part of the list or onto a category of the tree.

import { nameOf, parentOf } from "../../basics/common/paths";
import type { EntryType } from "../../frame/page/features";
import { d4ActiveFolderRelPath } from "../../frame/page/sidebar";
import { els, endEntryDrag, startEntryDrag } from "../../frame/page/state";
import { createDragBadge, moveDragBadge } from "./drag-badge";
import { scrollAtEdge, stopDragScroll } from "./drag-scroll";
import { clearDropMarks, markDropTarget } from "./drop-marks";
import { moveInto, placeIn } from "./drop-moves";
import {
  type DropPosition,
  dropPositionIn,
  insertName,
  isValidDropTarget,
  mayLieIn,
} from "./drop-rules";
import { namesIn } from "./sibling-order";
import { part } from "./tree-markup";

/** A shorter movement is a click. */
const DRAG_DISTANCE = 5;
/** The click that ends a drag comes right after it. */
const CLICK_DELAY = 80;

/**
 * A category that refuses the note is kept with `isValid` false instead of null, since null makes
 * `drop` look for the free part of the list.
 */
type Target =
  { card: HTMLElement; position: DropPosition } | { category: string; isValid: boolean } | null;

/**
 * The state of one drag. `over` is set anew with each movement, and what it holds at the release
 * decides the drop.
 */
interface CardDrag {
  card: HTMLElement;
  badge: HTMLElement;
  over: Target;
}

/**
 * The card whose click is to be ignored, for a short time after its drag.
 */
let justDragged: HTMLElement | null = null;

export const hasJustDragged = (card: HTMLElement): boolean => card === justDragged;

/**
 * One listener on the list serves all its cards, including those drawn later. A press only starts
 * to listen on the window; the drag begins once the pointer has gone far enough. `redraw` runs
 * after a drop that was carried out.
 */
export function wireCardDrag(list: HTMLElement, redraw: () => void): void {
  list.addEventListener("pointerdown", (press) => {
    const pressed = press.target as Element;
    const card = pressed.closest<HTMLElement>(".d4-note-card");
    // Only the main button drags, and the selection checkbox keeps its presses to itself.
    if (press.button !== 0 || !card || pressed.closest(".row-select")) return;

    let drag: CardDrag | null = null;
    // One signal removes all four window listeners at once, however the press ends, so none is
    // left over for the next one.
    const listening = new AbortController();
    const { signal } = listening;
    const followPointer = (event: PointerEvent) => {
      // The straight distance from the press: 3 across and 4 down make exactly 5 and are still a
      // click, 6 in one direction starts a drag. Once it has started, coming back near the press
      // doesn't end it.
      const distance = Math.hypot(event.clientX - press.clientX, event.clientY - press.clientY);
      if (!drag && distance > DRAG_DISTANCE) drag = startDrag(card);
      if (drag) followDrag(drag, event);
    };
    const release = (event: PointerEvent) => {
      listening.abort();
      if (!drag) return;
      const { over } = endDrag(drag);
      // A `pointercancel` cleans up in the same way but drops nothing.
      if (event.type === "pointerup") void drop(card, over, event, redraw);
    };
    const cancelByKey = (event: KeyboardEvent) => {
      // Before a drag has started, Escape passes through untouched. During one it is caught in the
      // capture phase and stopped, so that it doesn't also reach handlers further down, such as
      // one that closes something.
      if (event.key !== "Escape" || !drag) return;
      event.preventDefault();
      event.stopPropagation();
      listening.abort();
      // The delay that starts here can run out while the button is still held, which is why the
      // release below starts it again.
      endDrag(drag);
      // The click that follows the release opens nothing.
      window.addEventListener("pointerup", () => ignoreClickOn(card), { once: true });
    };
    window.addEventListener("keydown", cancelByKey, { signal, capture: true });
    window.addEventListener("pointermove", followPointer, { signal });
    window.addEventListener("pointerup", release, { signal });
    window.addEventListener("pointercancel", release, { signal });
  });
}

function startDrag(card: HTMLElement): CardDrag {
  startEntryDrag(card.dataset.relpath ?? "", "note");
  card.classList.add("dragging");
  document.body.classList.add("d4-is-dragging");
  const title = part(card, ".d4-nc-title").textContent ?? "";
  return { card, badge: createDragBadge(title), over: null };
}

function followDrag(drag: CardDrag, event: PointerEvent): void {
  const { clientX, clientY } = event;
  moveDragBadge(drag.badge, event);
  const under = document.elementFromPoint(clientX, clientY);
  const card = under?.closest<HTMLElement>(".d4-note-card");
  const category = under?.closest<HTMLElement>(".nav-group");
  const list = under?.closest(".d4-notes-list, .sidebar-scroll");
  if (list) scrollAtEdge(list, clientY);
  else stopDragScroll();
  // Forgotten on each movement, so that a release never uses a target the pointer has already
  // left.
  drag.over = null;
  // The dragged card itself and cards in a folder that can't take the note are no targets; over
  // them the marks are cleared.
  if (card && card !== drag.card && mayLieBeside(drag.card, card)) {
    const position = dropPositionIn(card, clientY);
    drag.over = { card, position };
    card.dataset.dropPosition = position;
    markDropTarget(card, position === "before" ? "drag-over-top" : "drag-over-bottom");
  } else if (category) {
    const { relpath = "", type } = category.dataset;
    // A category that can't take the note is marked as such, which shows the refusal before the
    // release.
    const isValid = isValidDropTarget(relpath, type as EntryType);
    drag.over = { category: relpath, isValid };
    markDropTarget(
      part(category, ".group-header-row"),
      "drag-over",
      ...(isValid ? [] : ["invalid"]),
    );
  } else {
    clearDropMarks();
  }
}

/**
 * Takes back all that `startDrag` and `followDrag` changed on the page, and runs before the drop
 * does. It returns the drag so that the release can still read the last target.
 */
function endDrag(drag: CardDrag): CardDrag {
  const { card, badge } = drag;
  badge.remove();
  card.classList.remove("dragging");
  document.body.classList.remove("d4-is-dragging");
  clearDropMarks();
  stopDragScroll();
  endEntryDrag();
  ignoreClickOn(card);
  return drag;
}

function ignoreClickOn(card: HTMLElement): void {
  justDragged = card;
  setTimeout(() => {
    // Another card may have been dragged in the meantime; its own timer clears that one.
    if (justDragged === card) justDragged = null;
  }, CLICK_DELAY);
}

async function drop(
  card: HTMLElement,
  over: Target,
  event: PointerEvent,
  redraw: () => void,
): Promise<void> {
  const relPath = card.dataset.relpath ?? "";
  if (over && "card" in over) {
    const target = over.card.dataset.relpath ?? "";
    // The names in the target card's folder are the order to insert into; the name itself comes
    // from `placeIn`. Dropping `3.md` before `2.md` turns "U, 2.md, 3.md" into "U, 3.md, 2.md".
    const names = namesIn(parentOf(target));
    await placeIn(relPath, parentOf(target), (name) =>
      insertName(names, name, nameOf(target), over.position),
    );
  } else if (over) {
    if (!over.isValid) return;
    await moveInto(relPath, over.category);
  } else {
    const under = document.elementFromPoint(event.clientX, event.clientY);
    // Without a target only the free part of the list counts. A release outside the list or on a
    // card that was no target changes nothing and needs no redraw.
    if (!els.d4NotesList.contains(under) || under?.closest(".d4-note-card")) return;
    await placeAtEnd(relPath);
  }
  redraw();
}

/**
 * What counts is the folder of the target card: the column also shows notes from folders below the
 * active one.
 */
const mayLieBeside = (card: HTMLElement, target: HTMLElement): boolean =>
  mayLieIn(card.dataset.relpath ?? "", parentOf(target.dataset.relpath ?? ""));

/** Into the folder that the column shows. */
export async function placeAtEnd(relPath: string): Promise<void> {
  const folder = d4ActiveFolderRelPath;
  // Null means that the column shows no folder.
  if (folder === null || !mayLieIn(relPath, folder)) return;
  // The note's own name is taken out first, so one that lies here already moves to the end instead
  // of being listed twice: 2 in "1, 2, 3" gives "1, 3, 2".
  const others = namesIn(folder).filter((name) => name !== nameOf(relPath));
  await placeIn(relPath, folder, (name) => [...others, name]);
}
