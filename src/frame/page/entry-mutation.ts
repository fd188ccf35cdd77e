// Renames and moves entries of the wiki, one at a time, so that the open note and its typed text
// follow to the new path.

import { getOpenRelPath, retargetOpenNote, saveUntilClean } from "../../editor/page/editor";
import { t } from "../../i18n/page/i18n";
import { setCurrentRoute, shownNoteRelPath } from "./current-route";
import { showMessageDialog } from "./dialog";
import { focusElement, focusedElement } from "./dialog-focus";
import { refreshAll } from "./refresh";
import { noteRoute } from "./route";
import { currentOnSaved, currentOnSaveError } from "./save-hooks";
import { els } from "./state";
import { showQuickFeedback } from "./toast";

export interface MutatedEntry {
  relPath: string;
}

export interface EntryPathMutationOptions<Entry extends MutatedEntry = MutatedEntry> {
  sourceRelPath: string;
  /** The translated name of the action, for the title of a failure. */
  actionLabel: string;
  mutate: () => Promise<Entry>;
  /** A step after a successful change, such as storing the order among the siblings. */
  afterMutation?: (entry: MutatedEntry) => Promise<unknown>;
}

/** The running change of a path. Nobody may save or leave the open note before it has ended. */
export let entryPathMutation: Promise<MutatedEntry | null> | null = null;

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
  mutate,
  afterMutation,
}: EntryPathMutationOptions<Entry>): Promise<Entry | null> {
  const openRelPath = getOpenRelPath();
  const affected = entryMutationAffectsOpenNote(sourceRelPath, openRelPath) ? openRelPath : null;
  // The editor may hold a note whose page is not shown; then the address is not its business.
  const isShown = affected !== null && affected === shownNoteRelPath();
  if (affected !== null) {
    const clean = await saveUntilClean(currentOnSaved, currentOnSaveError);
    if (!clean || getOpenRelPath() !== affected) return null;
  }
  // Only after a clean save, so that no key is refused while it runs.
  const focused = focusedElement();
  if (isShown) els.contentScroll.inert = true;
  try {
    const entry = await mutate().catch((error) => reportFailure(error, actionLabel, affected));
    if (!entry?.relPath) return null;
    if (affected !== null) {
      const relPath = relocatedOpenNotePath(affected, sourceRelPath, entry.relPath);
      if (!retargetOpenNote(affected, relPath)) throw new Error(t("app.ed.reopenFailed"));
      if (isShown) setCurrentRoute(noteRoute(relPath), { replace: true });
    }
    await afterMutation?.(entry).catch(reportOrderFailure);
    await refreshAll();
    return entry;
  } finally {
    if (isShown) {
      els.contentScroll.inert = false;
      if (focused?.isConnected && !focusedElement()) focusElement(focused);
    }
  }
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

async function reportOrderFailure(error: unknown): Promise<void> {
  await showMessageDialog({
    title: t("app.ed.orderSaveFailedTitle"),
    message: errorMessage(error) || t("app.ed.orderSaveFailedBody"),
  });
}

const errorMessage = (error: unknown): string =>
  String((error as { message?: unknown } | null)?.message ?? "");
