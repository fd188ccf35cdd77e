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
import { focusCurrentWritingArea } from "./view-mode";

interface BatchAroundOpenNote<Result> {
  relPaths: string[];
  /** Gets the open note when it is one of them. */
  change: (openRelPath: string | null) => Promise<Result>;
  /** Where the open note lies now; null when it has gone. */
  placeAfter: (result: Result, openRelPath: string) => string | null;
  /** For what may change the open text itself: what was typed comes into the new one. */
  refresh?: () => Promise<void>;
}

/** Answers nothing when the open note can't be saved: nothing was changed, and the user knows why. */
export async function changeAroundOpenNote<Result>({
  relPaths,
  change,
  placeAfter,
  refresh = async () => {},
}: BatchAroundOpenNote<Result>): Promise<Result | null> {
  const openRelPath = relPaths.find((relPath) => relPath === getOpenRelPath()) ?? null;
  if (openRelPath === null) {
    const result = await change(null);
    await refresh();
    return result;
  }
  if (!(await saveOpenNoteFirst())) return null;
  const focused = focusedElement();
  const isWriting = focused?.closest(".cm-content") != null;
  const acceptTarget = (target: EventTarget | null) => target === focused || !focusedElement();
  const typed = isWriting ? startEditorInputBuffer({ acceptTarget }) : null;
  const freePage = openRelPath === shownNoteRelPath() ? holdShownPage() : () => {};
  let place: string | null = openRelPath;
  try {
    const result = await change(openRelPath);
    place = placeAfter(result, openRelPath);
    follow(openRelPath, place);
    await refresh();
    return result;
  } finally {
    freePage();
    const isStillShown = place === getOpenRelPath() && place === shownNoteRelPath();
    if (!focusedElement()) {
      if (focused?.isConnected) focusElement(focused);
      else if (isWriting && isStillShown) focusCurrentWritingArea();
    }
    const text = typed?.stop();
    if (text && isStillShown) insertTyped(text);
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
