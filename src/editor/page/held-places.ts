// Places in the open text for what is still on its way, such as a picture that is being stored. They
// move along with the text, whatever is written meanwhile.
import { isolateHistory } from "@codemirror/commands";
import type { ChangeDesc, EditorState } from "@codemirror/state";
import type { EditorView } from "@codemirror/view";
import { whenComposed } from "./component/composing";
import { getEditorGeneration, getOpenRelPath } from "./note-session";
import { openView } from "./open-view";

interface HeldPlace {
  from: number;
  to: number;
  /** What was selected there. It is replaced, unless somebody has changed it since. */
  selected: string;
}

/** In the order in which they were taken. */
const places: HeldPlace[] = [];
/** The place at which text is being inserted right now. */
let filled: HeldPlace | null = null;

/** Completes with false when its text is no longer open. */
export type InsertLater = (text: string) => Promise<boolean>;

/**
 * For text that is still on its way, such as a picture that is being stored: it comes where the cursor or
 * the selection is now, and what is written meanwhile stays whole. Does nothing in a text that can't change.
 */
export async function insertLater(work: (insert: InsertLater) => Promise<void>): Promise<void> {
  const state = openView?.state;
  if (!state || state.readOnly) return;
  const generation = getEditorGeneration();
  const relPath = getOpenRelPath();
  const place = holdPlace(state);
  try {
    await work(async (text) => {
      if (openView) await whenComposed(openView);
      // The editor may have been built anew for the same note.
      const isOpen =
        getEditorGeneration() === generation || (relPath !== null && getOpenRelPath() === relPath);
      if (!openView || !isOpen) return false;
      fillPlace(openView, place, text);
      return true;
    });
  } finally {
    releasePlace(place);
  }
}

function holdPlace(state: EditorState): HeldPlace {
  const { from, to } = state.selection.main;
  const place = { from, to, selected: state.sliceDoc(from, to) };
  places.push(place);
  return place;
}

function releasePlace(place: HeldPlace): void {
  places.splice(places.indexOf(place), 1);
}

/** The focus stays where it is. A cursor that is still there comes to stand behind the text. */
function fillPlace(view: EditorView, place: HeldPlace, text: string): void {
  const { state } = view;
  // The editor may have been built anew with another text.
  const from = Math.min(place.from, state.doc.length);
  const to = Math.min(place.to, state.doc.length);
  const isUnchanged = state.sliceDoc(from, to) === place.selected;
  const changes = state.changes({ from, to: isUnchanged ? to : from, insert: text });
  filled = place;
  view.dispatch({
    changes,
    selection: state.selection.map(changes, 1),
    scrollIntoView: isCursorSeenBetween(view, from, to),
    annotations: isolateHistory.of("full"),
  });
  filled = null;
  place.selected = "";
}

/** Only who looks at the cursor there goes along with it. */
function isCursorSeenBetween(view: EditorView, from: number, to: number): boolean {
  const { head } = view.state.selection.main;
  const cursor = head >= from && head <= to ? view.coordsAtPos(head) : null;
  const { top, bottom } = view.scrollDOM.getBoundingClientRect();
  return cursor !== null && cursor.top >= top && cursor.bottom <= bottom;
}

/** For every change of the open text. */
export function movePlaces(changes: ChangeDesc): void {
  const first = filled ? places.indexOf(filled) : places.length;
  for (const [index, place] of places.entries()) {
    // Text that is typed at a place stands behind it, but what was sent there earlier before it.
    const side = index < first ? -1 : 1;
    place.from = changes.mapPos(place.from, side);
    place.to = Math.max(place.from, changes.mapPos(place.to, side));
  }
}
