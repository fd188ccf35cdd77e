// Drag and drop in the sidebar's tree: categories and notes change their place, and Markdown files
// from outside become notes.

import { nameOf, parentOf } from "../../basics/common/paths";
import type { EntryType } from "../../frame/page/features";
import { els, endEntryDrag, startEntryDrag, state } from "../../frame/page/state";
import { createDragBadge } from "./drag-badge";
import { scrollAtEdge, stopDragScroll } from "./drag-scroll";
import { clearDropMarks, markDropTarget } from "./drop-marks";
import { moveInto, placeIn } from "./drop-moves";
import {
  type DropPosition,
  dropPositionIn,
  insertName,
  isValidDropTarget,
  mayLieIn,
  takesNotes,
} from "./drop-rules";
import { importMarkdownFiles, markdownFilesOf } from "./markdown-import";
import { namesIn } from "./sibling-order";
import { part } from "./tree-markup";
import { buildNoteRow, findRow } from "./tree-rows";

const PULSE_MS = 500;

/**
 * What a handler needs of a row, read from its data attributes when the event arrives.
 */
interface Target {
  row: HTMLElement;
  relPath: string;
  type: EntryType;
}

/** All rows share these handlers; the innermost row that wants the drag answers it. */
export function wireTreeDrag(tree: HTMLElement): void {
  // The listeners sit on the tree and rely on bubbling, so rows can be built, replaced and dropped
  // at any time without wiring of their own.
  tree.addEventListener("dragstart", startDrag);
  tree.addEventListener("dragend", endDrag);
  tree.addEventListener("dragenter", followDrag);
  tree.addEventListener("dragover", followDrag);
  tree.addEventListener("dragleave", leaveRow);
  tree.addEventListener("drop", (event) => void drop(event));
}

function startDrag(event: DragEvent): void {
  const target = rowAt(event, ".nav-group, .nav-item-row");
  if (!target) return;
  event.stopPropagation();
  // The path and type go into the shared state because a browser does not let `dragover` read the
  // data set below; it can be read again only on `drop`.
  startEntryDrag(target.relPath, target.type);
  if (event.dataTransfer) {
    event.dataTransfer.setData("text/plain", target.relPath);
    event.dataTransfer.effectAllowed = "all";
    showAtPointer(event.dataTransfer, target);
  }
  target.row.classList.add("dragging");
}

/** The engine takes its picture when this event is over. */
function showAtPointer(data: DataTransfer, { row, type }: Target): void {
  const title = part(row, ".g-label, .nl-title").textContent ?? "";
  const badge = createDragBadge(title, type === "note" ? "📄" : "📁");
  badge.classList.add("is-picture");
  // The offset is the pointer's place within the picture, so -14 puts the picture 14 pixels to the
  // right of the pointer.
  data.setDragImage?.(badge, -14, 0);
  setTimeout(() => badge.remove());
}

function endDrag(event: DragEvent): void {
  event.stopPropagation();
  for (const row of els.navTree.querySelectorAll(".dragging")) row.classList.remove("dragging");
  clearDropMarks();
  stopDragScroll();
  endEntryDrag();
}

function followDrag(event: DragEvent): void {
  scrollAtEdge(els.navTree.parentElement, event.clientY);
  // No path in the state means that the drag did not start in this tree, so it can only matter if
  // it brings files.
  if (state.dragRelPath === null) followFiles(event);
  else if (!followOverNote(event)) followOverCategory(event);
}

function followFiles(event: DragEvent): void {
  const target = rowAt(event, ".nav-group");
  // Until the drop a browser tells only that there are files, not their names. Files of other
  // kinds are thus accepted here and sorted out in `drop`.
  const hasFiles = event.dataTransfer?.types.includes("Files") ?? false;
  if (hasFiles && target && takesFiles(target)) {
    accept(event, "copy");
    markDropTarget(headerOf(target), "drag-over");
  } else {
    clearDropMarks();
  }
}

/** A note finds its place among others; every other drag concerns the category around them. */
function followOverNote(event: DragEvent): boolean {
  const target = noteTarget(event);
  if (!target) return false;
  accept(event, "move");
  showPosition(target, target.row, dropPositionIn(target.row, event.clientY));
  return true;
}

function followOverCategory(event: DragEvent): void {
  const target = rowAt(event, ".nav-group");
  if (!target) return;
  // Stopped even when the place is refused. Without `preventDefault` the browser then allows no
  // drop there.
  event.stopPropagation();
  const isValid = isValidDropTarget(target.relPath, target.type);
  if (isValid) accept(event, "move");
  if (isValid && state.dragType === "mainCategory") {
    showPosition(target, headerOf(target), dropPositionIn(target.row, event.clientY));
  } else {
    // The entry would go into this category and not beside it, so a position left by an earlier
    // drag must not remain on the row.
    target.row.dataset.dropPosition = "";
    markDropTarget(headerOf(target), "drag-over", ...(isValid ? [] : ["invalid"]));
  }
}

/** The engine does not always say where the pointer goes. */
function leaveRow(event: DragEvent): void {
  // `relatedTarget` can be null, and then the element under the pointer is looked up. The optional
  // call is for documents without layout, where that method may be missing.
  const next =
    (event.relatedTarget as Element | null) ??
    document.elementFromPoint?.(event.clientX, event.clientY);
  const row = (event.target as Element).closest(".nav-group, .nav-item-row");
  // Moving between parts of the same row also fires `dragleave`; the marks stay as long as the
  // pointer is still inside.
  if (!next || !row?.contains(next)) clearDropMarks();
  if (!els.navTree.contains(next)) stopDragScroll();
}

async function drop(event: DragEvent): Promise<void> {
  const category = rowAt(event, ".nav-group");
  if (!category) return;
  event.preventDefault();
  event.stopPropagation();
  // The note, the validity and the dragged path are all taken before `endEntryDrag` empties the
  // state they depend on.
  const note = noteTarget(event);
  const isValid = isValidDropTarget(category.relPath, category.type);
  const { dragRelPath: dragged, dragType } = state;
  clearDropMarks();
  stopDragScroll();
  endEntryDrag();

  if (dragged === null) {
    // The files are read before the first `await`, since a browser closes the `dataTransfer` once
    // the event is over.
    const files = markdownFilesOf(event.dataTransfer?.files ?? []);
    if (files.length > 0 && takesFiles(category)) {
      await importMarkdownFiles(files, category.relPath);
    }
  } else if (note) {
    pulse(await placeBeside(dragged, note));
  } else if (isValid && dragType === "mainCategory") {
    pulse(await placeBeside(dragged, category));
  } else if (isValid) {
    pulse(await moveInto(dragged, category.relPath));
  }
}

/** The names are read before anything moves: afterwards the tree is another one. */
function placeBeside(dragged: string, { relPath, row }: Target): Promise<string | null> {
  const names = namesIn(parentOf(relPath));
  // Reads what `showPosition` left on the row during the last `dragover`, so clearing the marks
  // must not remove it. Anything but "before" counts as "after".
  const position = row.dataset.dropPosition === "before" ? "before" : "after";
  // The order is worked out in a callback because the name is settled only by the move: a taken
  // `1.md` may arrive as `1 (2).md`.
  return placeIn(dragged, parentOf(relPath), (name) =>
    insertName(names, name, nameOf(relPath), position),
  );
}

function pulse(relPath: string | null): void {
  if (relPath === null) return;
  // The entry may have landed in a portion that has no rows at the moment; without this `findRow`
  // could find nothing to light up.
  buildNoteRow(relPath);
  const row = findRow(relPath);
  row?.classList.add("drop-success");
  setTimeout(() => row?.classList.remove("drop-success"), PULSE_MS);
}

function showPosition({ row }: Target, shownOn: Element, position: DropPosition): void {
  // Kept on the entry's own row even if the mark shows on its header, because `placeBeside` looks
  // for it there.
  row.dataset.dropPosition = position;
  markDropTarget(shownOn, position === "before" ? "drag-over-top" : "drag-over-bottom");
}

function accept(event: DragEvent, effect: "copy" | "move"): void {
  event.preventDefault();
  event.stopPropagation();
  if (event.dataTransfer) event.dataTransfer.dropEffect = effect;
}

function noteTarget(event: DragEvent): Target | null {
  const { dragRelPath, dragType } = state;
  const target = rowAt(event, ".nav-item-row");
  // A null sends the drag on to the category around the note, both for the dragged note's own row
  // and for a place where it may not lie.
  if (dragType !== "note" || !dragRelPath || !target || target.relPath === dragRelPath) return null;
  return mayLieIn(dragRelPath, parentOf(target.relPath)) ? target : null;
}

const takesFiles = ({ relPath, type }: Target): boolean =>
  type === "subCategory" && takesNotes(relPath);

/**
 * `closest` finds the innermost match, so asking for `.nav-group` from a note gives the category
 * that holds it.
 */
function rowAt({ target }: DragEvent, selector: string): Target | null {
  const row = (target as Element).closest<HTMLElement>(selector);
  if (!row) return null;
  return { row, relPath: row.dataset.relpath ?? "", type: row.dataset.type as EntryType };
}

/**
 * The category's list item also spans all its children, so marks go on its header.
 */
const headerOf = ({ row }: Target): HTMLElement => part(row, ".group-header-row");
