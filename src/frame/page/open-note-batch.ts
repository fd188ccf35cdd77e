// The open note while many notes change at once: its text is saved first, who writes goes on, and the
// editor goes where the note goes.
import {
  changeStoredTexts,
  closeEditor,
  getOpenRelPath,
  saveUntilClean,
} from "../../editor/page/open-text";
import { type PlaceAfter, rememberMove, saveOpenNoteFirst } from "./entry-mutation";
import { focusContentIfLost } from "./focus";
import { moveOpenNote } from "./moved-entries";
import { shownNoteRelPath } from "./routes/route";
import { navigateAfterEntryMutation } from "./routes/router";
import { els } from "./state";

interface ChangeOfNotes<Result> {
  /** Gets the open note when it is one of those that are changed. */
  change: (openRelPath: string | null) => Promise<Result>;
  /** Where a note lies now; null when it has gone. */
  placeAfter: (result: Result, relPath: string) => string | null;
}

interface BatchAroundOpenNote<Result> extends ChangeOfNotes<Result> {
  relPaths: string[];
  /** Into the trash: what is typed meanwhile would have no note any more. */
  isRemoval?: boolean;
}

/** Answers nothing when the open note can't be saved: nothing was changed, and the user knows why. */
export async function changeAroundOpenNote<Result>({
  relPaths,
  isRemoval = false,
  change,
  placeAfter,
}: BatchAroundOpenNote<Result>): Promise<Result | null> {
  const isConcerned = (relPath: string | null) => relPath !== null && relPaths.includes(relPath);
  if (isConcerned(getOpenRelPath()) && !(await saveOpenNoteFirst())) return null;
  const freePage = isRemoval && isConcerned(shownNoteRelPath()) ? holdShownPage() : null;
  try {
    return await changeBesideOpenNote({
      change: (open) => change(isConcerned(open) ? open : null),
      placeAfter,
    });
  } finally {
    freePage?.();
    if (freePage) focusContentIfLost();
  }
}

/** What isn't saved of the open note takes no part in the change, and comes into its result. */
export async function changeBesideOpenNote<Result>({
  change,
  placeAfter,
}: ChangeOfNotes<Result>): Promise<Result> {
  const { result, goneRelPath } = await changeStoredTexts(async () => {
    const result = await change(getOpenRelPath());
    return { result, goneRelPath: follow((relPath) => placeAfter(result, relPath)) };
  });
  if (goneRelPath !== null) await leaveNote(goneRelPath);
  return result;
}

/**
 * For a note that was archived or is gone. What was typed since then is saved before; where it can't be, it
 * stays in sight.
 */
export async function leaveNote(relPath: string): Promise<void> {
  if (getOpenRelPath() === relPath && !(await saveUntilClean())) return;
  const isShown = shownNoteRelPath() === relPath;
  if (getOpenRelPath() === relPath) closeEditor();
  if (isShown) void navigateAfterEntryMutation("#home");
}

/**
 * Nothing can be typed into a note that goes into the trash. The page that the user goes to meanwhile is free.
 */
export function holdShownPage(): () => void {
  const page = els.contentScroll.firstElementChild;
  page?.setAttribute("inert", "");
  return () => page?.removeAttribute("inert");
}

/** The note that is open by now may be another one. Answers its path when it has gone. */
function follow(placeAfter: PlaceAfter): string | null {
  rememberMove(placeAfter);
  const open = getOpenRelPath();
  if (open === null) return null;
  const place = placeAfter(open);
  if (place === null) return open;
  moveOpenNote(open, place);
  return null;
}
