// The notes column of the fourth design: the notes of one folder as cards, with a filter.

import { parentOf } from "../../basics/common/paths";
import { finish, type Steps, type Work, workInTurns } from "../../basics/common/steps";
import { element } from "../../frame/page/element";
import { features } from "../../frame/page/features";
import { findNode, flattenNotes } from "../../frame/page/filesystem";
import { d4NotesCountText } from "../../frame/page/format";
import { FIRST_PORTION, redrawLongList } from "../../frame/page/long-list";
import { isContextMenuKeyboardEvent } from "../../frame/page/menus/context-menu";
import { contextMenuPointForElement, type MenuPoint } from "../../frame/page/menus/menu-position";
import { activeUiDesign } from "../../frame/page/routes/render";
import { noteRoute, shownNoteRelPath } from "../../frame/page/routes/route";
import { navigateTo } from "../../frame/page/routes/router";
import {
  applyD4ActiveFolderClass,
  d4ActiveFolderRelPath,
  setD4ActiveFolder,
} from "../../frame/page/sidebar";
import { els, state } from "../../frame/page/state";
import { getLanguage, t } from "../../i18n/page/i18n";
import { isArchived } from "../../wiki/common/notes";
import type { FolderNode, NoteNode, TreeNode } from "../../wiki/common/records";
import { type CardTexts, cardTexts, createCard } from "./notes-column-cards";
import { hasJustDragged, placeAtEnd, wireCardDrag } from "./notes-column-drag";
import { selectNote } from "./selection-checkbox";
import { getSelectedRelPaths, isNoteSelected, isSelectionMode } from "./selection-state";

/**
 * Draws the listed notes of one folder as cards and keeps them in step with the filter, the opened
 * note, the ticks and drag and drop. A full draw settles the folder, gathers its notes in
 * shownNotes, narrows them to foundNotes and builds cards from those. The module variables
 * remember what was drawn last, so a repeated call with the same notes only moves the mark of the
 * opened note. Typing in the filter searches in turns, and a newer search or a full draw stops the
 * one before. Clicks, menus and drops are handled on the list and traced back to a card.
 */
let d4Wired = false;
let drawnFolder: string | null = null;
/**
 * A draw scrolls to the opened note only when its path differs from this one.
 */
let drawnActiveNote: string | null = null;
let shownNotes: NoteNode[] = [];
/** Those that pass the filter. */
let foundNotes: readonly NoteNode[] = [];
/**
 * Kept so that it can be stopped before an outdated result reaches the list.
 */
let search: Work | null = null;
/** What is in the list. Note records keep their identity while a note is unchanged. */
let cards = new Map<NoteNode, HTMLElement>();
/**
 * The language and ticks the cards were built with; when they differ from currentLook, no old card
 * is reused.
 */
let cardsLook = "";

/** Null lets the column choose its folder. */
export function renderD4NotesColumn(
  folderRelPath: string | null,
  activeNoteRelPath: string | null = shownNoteRelPath(),
): void {
  if (!els.d4NotesList || activeUiDesign() !== "design4") return;
  wireD4NotesColumn();
  const folder = chooseFolder(folderRelPath, activeNoteRelPath);
  // The lines below read d4ActiveFolderRelPath, so the choice has to be stored first.
  setD4ActiveFolder(folder?.relPath ?? null);
  applyD4ActiveFolderClass(d4ActiveFolderRelPath);
  const notes = folder ? flattenNotes(folder.children).filter(isListed) : [];
  // The order matters: markOpened changes the page, so it runs only once the folder and the notes
  // have proved the same. It answers false when the opened note has no card, and then the full
  // draw follows.
  if (drawnFolder === d4ActiveFolderRelPath && isDrawn(notes) && markOpened(activeNoteRelPath)) {
    return;
  }
  shownNotes = notes;
  search?.stop();
  // The result is needed at once here, because drawCards reads foundNotes right afterwards.
  showFound(finish(findNotes(({ title, excerpt }) => [title, excerpt])));
  // A different folder starts at the top, while a redraw of the same one keeps its place. The
  // comparison has to come before drawnFolder is updated.
  if (drawnFolder !== d4ActiveFolderRelPath) els.d4NotesList.scrollTop = 0;
  drawnFolder = d4ActiveFolderRelPath;
  drawCards(activeNoteRelPath);
}

/**
 * A path that leads to a note gives null, as an empty path or a missing tree does, so chooseFolder
 * can chain its attempts with ??.
 */
export function findCategoryNodeByRelPath(
  tree: TreeNode[] | null | undefined,
  relPath: string | null | undefined,
): FolderNode | null {
  const node = tree && relPath ? findNode(tree, relPath) : null;
  return node?.type === "folder" ? node : null;
}

/** Does its work once. */
export function wireD4NotesColumn(): void {
  // Without the filter field d4Wired stays false, so a later call can still do the wiring.
  if (d4Wired || !els.d4NotesFilterInput) return;
  d4Wired = true;
  els.d4NotesFilterInput.addEventListener("input", filterWhileTyping);
  els.d4NotesFilterClear.addEventListener("click", () => {
    els.d4NotesFilterInput.value = "";
    // Setting the value from code fires no input event, so the search is started by hand.
    filterWhileTyping();
    els.d4NotesFilterInput.focus();
  });

  const list = els.d4NotesList;
  const redraw = () => renderD4NotesColumn(d4ActiveFolderRelPath);
  list.addEventListener("click", openOrSelect);
  // The mouse event serves twice, as the event and as the point with clientX and clientY.
  list.addEventListener("contextmenu", (event) => openCardMenu(event, event));
  list.addEventListener("keydown", (event) => {
    if (isContextMenuKeyboardEvent(event)) openCardMenu(event);
  });
  wireCardDrag(list, redraw);

  // A note of the tree can come here too, by the platform's own drag and drop.
  list.addEventListener("dragover", (event) => {
    // The browser allows a drop only where dragover is cancelled, so anything but a note is
    // refused here.
    if (state.dragType !== "note") return;
    event.preventDefault();
    if (event.dataTransfer) event.dataTransfer.dropEffect = "move";
  });
  list.addEventListener("drop", async (event) => {
    const { dragRelPath, dragType } = state;
    if (dragRelPath === null || dragType !== "note") return;
    event.preventDefault();
    // Only a drop on the free space of the list places the note at the end; over a card the event
    // is cancelled and nothing else happens.
    if (cardAt(event)) return;
    await placeAtEnd(dragRelPath);
    redraw();
  });
}

/** The list holds exactly the cards of these notes, or stands in for them. */
const isDrawn = (notes: readonly NoteNode[]): boolean =>
  notes.length > 0 &&
  foundNotes === shownNotes &&
  filterText() === "" &&
  cardsLook === currentLook() &&
  notes.length === shownNotes.length &&
  notes.every((note, place) => note === shownNotes[place]);

/** Answers whether both cards are there: thousands of others need not be looked at then. */
function markOpened(relPath: string | null): boolean {
  // A null path is a valid case: the old mark is just taken away. A path without a card answers
  // false before anything was changed.
  const card = relPath === null ? null : cardOf(relPath);
  if (relPath !== null && !card) return false;
  for (const active of els.d4NotesList.querySelectorAll<HTMLElement>(".active")) {
    markCard(active, false);
  }
  if (card) {
    markCard(card, true);
    if (relPath !== drawnActiveNote) card.scrollIntoView?.({ block: "nearest" });
  }
  drawnActiveNote = relPath;
  return true;
}

/**
 * markOpened finds marked cards by the class, so class and attribute have to change together.
 */
function markCard(card: HTMLElement, isOpen: boolean): void {
  card.classList.toggle("active", isOpen);
  if (isOpen) card.setAttribute("aria-current", "page");
  else card.removeAttribute("aria-current");
}

/**
 * CSS.escape lets quotes and backslashes of a path stand inside the selector.
 */
const cardOf = (relPath: string): HTMLElement | null =>
  els.d4NotesList.querySelector(`[data-relpath="${CSS.escape(relPath)}"]`);

/**
 * Selection mode without ticks gives an empty string and no selection mode gives null, so merely
 * entering the mode already counts as a new look.
 */
function currentLook(): string {
  const selected = isSelectionMode() ? getSelectedRelPaths().join("\n") : null;
  return JSON.stringify([getLanguage(), selected]);
}

/**
 * Tries the wanted folder, then the one that holds the opened note (A/S for A/S/1.md), then the
 * first folder at the top of the tree.
 */
function chooseFolder(wanted: string | null, activeNote: string | null): FolderNode | null {
  return (
    findCategoryNodeByRelPath(state.tree, wanted) ??
    findCategoryNodeByRelPath(state.tree, activeNote && parentOf(activeNote)) ??
    state.tree.find((node) => node.type === "folder") ??
    null
  );
}

const isListed = ({ frontmatter }: NoteNode): boolean => !isArchived(frontmatter);

/** Cards of unchanged notes stay in the page. Of a long list only those near the view are built. */
function drawCards(activeNoteRelPath: string | null): void {
  const look = currentLook();
  // Compared before cardsLook is overwritten. After a change of language or ticks the old cards
  // would show the former state, so the map starts empty.
  const known = look === cardsLook ? cards : new Map<NoteNode, HTMLElement>();
  const drawn = new Map<NoteNode, HTMLElement>();
  cardsLook = look;
  // Assigned while still empty and filled by build, so cards of notes that are no longer found
  // drop out.
  cards = drawn;

  // Only a note that was just opened is worth moving the list for.
  const opened = activeNoteRelPath === drawnActiveNote ? null : activeNoteRelPath;
  drawnActiveNote = activeNoteRelPath;
  if (foundNotes.length === 0) {
    // A folder without notes and a filter without a hit get different words.
    const text = t(shownNotes.length === 0 ? "app.category.emptyNotes" : "dialog.noneFound");
    els.d4NotesList.replaceChildren(element("div", { class: "d4-notes-empty-state" }, text));
    return;
  }

  const build = (note: NoteNode) => {
    const before = known.get(note);
    // Ticks reach only what is on the page.
    const card = before?.isConnected ? before : createCard(note);
    // A reused card may still carry the mark from an earlier draw, so it is set anew in either
    // case.
    markCard(card, note.relPath === drawnActiveNote);
    drawn.set(note, card);
    return card;
  };
  // Holds for cards still in the page and for the note just opened, since cardOf below finds that
  // one only if its card was built.
  const isWanted = (note: NoteNode) =>
    known.get(note)?.isConnected === true || note.relPath === opened;
  redrawLongList(els.d4NotesList, foundNotes, build, isWanted);
  if (opened !== null) cardOf(opened)?.scrollIntoView?.({ block: "nearest" });
}

function filterWhileTyping(): void {
  search?.stop();
  // Starts over from shownNotes and not from the former result, so deleting a letter brings notes
  // back.
  const steps = findNotes(({ title, excerpt, date, category }) => [title, excerpt, date, category]);
  search = workInTurns(steps, (found) => {
    showFound(found);
    els.d4NotesList.scrollTop = 0;
    // Passing the note that is already marked leaves opened null, so filtering does not scroll to
    // it.
    drawCards(drawnActiveNote);
  });
}

const filterText = (): string => els.d4NotesFilterInput.value.trim().toLowerCase();

/** `searched` names the texts of a card in which the filter is looked for. */
function* findNotes(searched: (texts: CardTexts) => string[]): Steps<readonly NoteNode[]> {
  const filter = filterText();
  // The array itself and no copy: isDrawn compares foundNotes with shownNotes by identity.
  if (filter === "") return shownNotes;
  const found: NoteNode[] = [];
  for (const [place, note] of shownNotes.entries()) {
    // The first portion is searched without a pause; from then on the work can rest or be stopped
    // before each note.
    if (place >= FIRST_PORTION) yield;
    if (searched(cardTexts(note)).some((text) => text.toLowerCase().includes(filter))) {
      found.push(note);
    }
  }
  return found;
}

/**
 * Updates the result, the clear button and the count, but no cards; drawCards has to follow.
 */
function showFound(found: readonly NoteNode[]): void {
  foundNotes = found;
  const isFiltered = filterText() !== "";
  const total = shownNotes.length;
  els.d4NotesFilterClear.hidden = !isFiltered;
  els.d4NotesCountLabel.textContent =
    isFiltered && total > 0
      ? t("d4.notesCountOf", { visible: found.length, total })
      : d4NotesCountText(total);
}

function openOrSelect(event: MouseEvent): void {
  const card = cardAt(event);
  if (!card) return;
  const relPath = card.dataset.relpath ?? "";
  // Checked first, because the click that ends a drag must neither open nor tick the note.
  if (hasJustDragged(card)) {
    event.preventDefault();
    event.stopPropagation();
  } else if (isSelectionMode()) {
    selectNote(relPath, !isNoteSelected(relPath));
  } else {
    void navigateTo(noteRoute(relPath));
  }
}

/** Without the pointer's place the menu opens at the card. */
function openCardMenu(event: Event, point?: MenuPoint): void {
  const card = cardAt(event);
  if (!card) return;
  event.preventDefault();
  event.stopPropagation();
  const { clientX, clientY } = point ?? contextMenuPointForElement(card);
  features.navigation.showContextMenu(card.dataset.relpath ?? "", card, "note", {
    clientX,
    clientY,
  });
}

/**
 * Climbs from the clicked part to its card; null means the free space of the list.
 */
const cardAt = ({ target }: Event): HTMLElement | null =>
  (target as Element).closest<HTMLElement>(".d4-note-card");
