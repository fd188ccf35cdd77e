// Opens notes by the keyboard alone: the neighbours of the open one and those of the quick access.
import { getOpenRelPath } from "../../editor/page/editor";
import type { NoteNode } from "../../wiki/common/records";
import { features } from "./features";
import { flattenNotes } from "./filesystem";
import { noteRoute } from "./route";
import { navigateTo } from "./router";
import { state } from "./state";

/** In the order of the tree, from the last note to the first and back. */
export function jumpToAdjacentNote(direction: 1 | -1): void {
  const notes = flattenNotes(state.tree);
  const position = notes.findIndex(({ relPath }) => relPath === getOpenRelPath());
  if (position >= 0) openNote(notes.at((position + direction) % notes.length));
}

/** Slots count from 1. What was unpinned or removed since has no slot any more. */
export function openQuickAccessSlot(slot: number): void {
  openNote(features.overview.quickAccessNotes()[slot - 1]);
}

function openNote(note: NoteNode | undefined): void {
  if (note) void navigateTo(noteRoute(note.relPath));
}
