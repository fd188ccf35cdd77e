// Renames and moves entries of the wiki, one at a time, so that the open note and its typed text
// follow to the new path.

import { parentOf } from "../../basics/common/paths";
import {
  getOpenRelPath,
  getSaveError,
  holdSavesDuring,
  isDirty,
  retargetOpenNote,
  saveUntilClean,
} from "../../editor/page/open-text";
import { t } from "../../i18n/page/i18n";
import { noteTitle } from "../../wiki/common/notes";
import { showMessageDialog } from "./dialogs/dialog";
import { showQuickFeedback } from "./dialogs/toast";
import { findNode } from "./filesystem";
import { refreshAll } from "./refresh";
import { followOpenNote } from "./routes/active-nav";
import { noteRoute, setCurrentRoute, shownNoteRelPath } from "./routes/route";
import { followMovedFolder } from "./sidebar";
import { state } from "./state";

interface MutatedEntry {
  relPath: string;
}

export interface EntryPathMutationOptions<Entry extends MutatedEntry = MutatedEntry> {
  sourceRelPath: string;
  /** The translated name of the action, for the title of a failure. */
  actionLabel: string;
  /** A question to the user before anything is changed. */
  confirm?: () => Promise<boolean>;
  mutate: () => Promise<Entry>;
  /** The user may go on dragging: the tree and the notes column stay as they are. */
  isDragged?: boolean;
  /** Tries again once the open note can be saved: nothing need be said before. */
  comesBack?: boolean;
  /** A step after a successful change, such as storing the order among the siblings. */
  afterMutation?: (entry: MutatedEntry) => Promise<unknown>;
}

/**
 * The running change of a path, from its question to the view that is drawn anew. Whoever leaves the
 * open note or writes into its file waits for it, and takes the path afterwards.
 */
export let entryPathMutation: Promise<MutatedEntry | null> | null = null;

/** Where a note lies after a change; null when it has gone. */
export type PlaceAfter = (relPath: string) => string | null;

const MOST_MOVES = 20;

/** The last changes of places, the newest last. */
let moves: PlaceAfter[] = [];

export function rememberMove(placeAfter: PlaceAfter): void {
  moves = [...moves, placeAfter].slice(-MOST_MOVES);
}

/** For a note that isn't at its place any more: a list that names it may be older than its move. */
export const placeNow = (relPath: string): string =>
  moves.reduce((place, placeAfter) => placeAfter(place) ?? place, relPath);

/** Answers nothing when nothing was changed; the user has been told why. */
export async function mutateEntryPath<Entry extends MutatedEntry>(
  options: EntryPathMutationOptions<Entry>,
): Promise<Entry | null> {
  if (entryPathMutation) {
    showQuickFeedback(t("app.ed.fileOpBusy"));
    return null;
  }
  const mutation = performEntryPathMutation(options);
  entryPathMutation = mutation;
  try {
    return await mutation;
  } finally {
    entryPathMutation = null;
  }
}

export function entryMutationAffectsOpenNote(
  sourceRelPath: string,
  openRelPath: string | null,
): boolean {
  return openRelPath === sourceRelPath || openRelPath?.startsWith(`${sourceRelPath}/`) === true;
}

export function relocatedOpenNotePath(
  openRelPath: string,
  sourceRelPath: string,
  mutatedRelPath: string,
): string {
  return mutatedRelPath + openRelPath.slice(sourceRelPath.length);
}

/** For what changes the open note's place: answers whether its text is on disk, and tells why if it isn't. */
export async function saveOpenNoteFirst(): Promise<boolean> {
  const relPath = getOpenRelPath();
  if (await saveUntilClean()) return true;
  if (relPath !== null && isDirty()) {
    const reason = readableIpcErrorMessage(getSaveError()) || t("app.ed.errorUnknown");
    await showMessageDialog({
      title: t("app.ed.saveFailedTitle"),
      message: t("app.path.openNoteUnsaved", { title: titleOfNote(relPath), reason }),
    });
  }
  return false;
}

export function titleOfNote(relPath: string): string {
  const node = findNode(state.tree, relPath);
  return noteTitle(node?.type === "note" ? node : { relPath, frontmatter: {} });
}

/** The message of a failed request without the labels that programs put in front. */
export function readableIpcErrorMessage(error: unknown): string {
  return errorMessage(error)
    .replace(/^Error invoking remote method '[^']*':\s*/, "")
    .replace(/^(?:[A-Za-z]*Error:\s*)+/, "")
    .trim();
}

export function isMissingEntryError(error: unknown): boolean {
  return (
    (error as { code?: unknown } | null)?.code === "ENOENT" ||
    /\bENOENT\b/.test(errorMessage(error))
  );
}

async function performEntryPathMutation<Entry extends MutatedEntry>({
  sourceRelPath,
  actionLabel,
  confirm,
  mutate,
  isDragged = false,
  comesBack = false,
  afterMutation,
}: EntryPathMutationOptions<Entry>): Promise<Entry | null> {
  if (confirm && !(await confirm())) return null;
  const openRelPath = getOpenRelPath();
  const affected = entryMutationAffectsOpenNote(sourceRelPath, openRelPath) ? openRelPath : null;
  // The editor may hold a note whose page is not shown; then the address is not its business.
  const isShown = affected !== null && affected === shownNoteRelPath();
  if (affected !== null) {
    const clean = await (comesBack ? saveUntilClean() : saveOpenNoteFirst());
    if (!clean || getOpenRelPath() !== affected) return null;
  }
  const change = async () => {
    const changed = await mutate();
    if (!changed?.relPath) return changed;
    followMovedFolder(sourceRelPath, changed.relPath);
    rememberMove((relPath) =>
      entryMutationAffectsOpenNote(sourceRelPath, relPath)
        ? relocatedOpenNotePath(relPath, sourceRelPath, changed.relPath)
        : relPath,
    );
    if (affected === null) return changed;
    const relPath = relocatedOpenNotePath(affected, sourceRelPath, changed.relPath);
    if (!retargetOpenNote(affected, relPath)) throw new Error(t("app.ed.reopenFailed"));
    if (isShown) {
      setCurrentRoute(noteRoute(relPath), { replace: true });
      const hasLeftFolder = affected === sourceRelPath && parentOf(relPath) !== parentOf(affected);
      if (!hasLeftFolder || isDragged) followOpenNote(relPath);
    }
    return changed;
  };
  // The writer goes on meanwhile: what is typed now is saved under the new path.
  const entry = await holdSavesDuring(change).catch((error) =>
    reportFailure(error, actionLabel, affected),
  );
  if (!entry?.relPath) return null;
  await afterMutation?.(entry).catch(reportOrderFailure);
  await refreshAll();
  return entry;
}

async function reportFailure(
  error: unknown,
  actionLabel: string,
  affected: string | null,
): Promise<null> {
  const missing = isMissingEntryError(error);
  await showMessageDialog({
    title: t("app.path.failed", { action: actionLabel }),
    message: missing
      ? t("app.path.missing")
      : readableIpcErrorMessage(error) || t("app.path.opFailed"),
  });
  if (missing && affected === null) await refreshAll();
  return null;
}

export async function reportOrderFailure(error: unknown): Promise<void> {
  await showMessageDialog({
    title: t("app.ed.orderSaveFailedTitle"),
    message: errorMessage(error) || t("app.ed.orderSaveFailedBody"),
  });
}

const errorMessage = (error: unknown): string =>
  String((error as { message?: unknown } | null)?.message ?? "");

/** Tells the user why an action failed. `fallback` stands in for an error without a message. */
export const showFailure = (title: string, error: unknown, fallback = ""): Promise<void> =>
  showMessageDialog({ title, message: readableIpcErrorMessage(error) || fallback });
