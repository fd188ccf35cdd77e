// The open note while many notes change at once: its text is saved first, what is typed meanwhile comes
// into it afterwards, and the editor goes where the note goes.
import {
  closeEditor,
  getOpenRelPath,
  insertTyped,
  retargetOpenNote,
} from "../../editor/page/editor";
import { startEditorInputBuffer } from "./editor-input-buffer";
import { saveOpenNoteFirst } from "./entry-mutation";
import { focusElement, focusedElement } from "./focus";
import { noteRoute, setCurrentRoute, shownNoteRelPath } from "./routes/route";
import { navigateAfterEntryMutation } from "./routes/router";
import { els } from "./state";

interface BatchAroundOpenNote<Result> {
  relPaths: string[];
  /** Gets the open note when it is one of them. */
  change: (openRelPath: string | null) => Promise<Result>;
  /** Where the open note lies now; null when it has gone. */
  placeAfter: (result: Result, openRelPath: string) => string | null;
}

/** Answers nothing when the open note can't be saved: nothing was changed, and the user knows why. */
export async function changeAroundOpenNote<Result>({
  relPaths,
  change,
  placeAfter,
}: BatchAroundOpenNote<Result>): Promise<Result | null> {
  const openRelPath = relPaths.find((relPath) => relPath === getOpenRelPath()) ?? null;
  if (openRelPath === null) return change(null);
  if (!(await saveOpenNoteFirst())) return null;
  const focused = focusedElement();
  const isWriting = focused?.closest(".cm-content") != null;
  const acceptTarget = (target: EventTarget | null) => target === focused || !focusedElement();
  const typed = isWriting ? startEditorInputBuffer({ acceptTarget }) : null;
  const freePage = openRelPath === shownNoteRelPath() ? holdShownPage() : () => {};
  try {
    const result = await change(openRelPath);
    follow(openRelPath, placeAfter(result, openRelPath));
    return result;
  } finally {
    freePage();
    if (focused?.isConnected && !focusedElement()) focusElement(focused);
    const text = typed?.stop();
    if (text && focused?.isConnected) insertTyped(text);
  }
}

/**
 * Nothing can be typed into a note whose file is being changed. The page that the user goes to meanwhile
 * is free.
 */
export function holdShownPage(): () => void {
  const page = els.contentScroll.firstElementChild;
  page?.setAttribute("inert", "");
  return () => page?.removeAttribute("inert");
}

/** The user may have gone to another page or note meanwhile, and stays there. */
function follow(openRelPath: string, newRelPath: string | null): void {
  if (newRelPath === openRelPath) return;
  const isShown = openRelPath === shownNoteRelPath();
  if (newRelPath !== null) {
    retargetOpenNote(openRelPath, newRelPath);
    if (isShown) setCurrentRoute(noteRoute(newRelPath), { replace: true });
    return;
  }
  if (getOpenRelPath() === openRelPath) closeEditor();
  if (isShown) void navigateAfterEntryMutation("#home");
}
