// Archives a note and brings it back. Only its front matter says so; the file stays where it is.
import { getOpenRelPath } from "../../editor/page/open-text";
import {
  isMissingEntryError,
  saveOpenNoteFirst,
  showFailure,
} from "../../frame/page/entry-mutation";
import { saveNote } from "../../frame/page/filesystem";
import { leaveNote } from "../../frame/page/open-note-batch";
import { refreshAll } from "../../frame/page/refresh";
import { t } from "../../i18n/page/i18n";

export async function archiveNoteFlow(relPath: string): Promise<void> {
  if (getOpenRelPath() === relPath && !(await saveOpenNoteFirst())) return;
  try {
    const archivedAt = new Date().toISOString();
    await saveNote(relPath, null, { archived: true, archivedAt });
  } catch (error) {
    await reportFailure(t("dialog.archiveFailedTitle"), error, t("dialog.archiveFailedMsg"));
    return;
  }
  await leaveNote(relPath);
  await refreshAll();
}

/** Answers whether it worked; the user is told when it did not. */
export async function restoreNoteFlow(relPath: string): Promise<boolean> {
  try {
    await saveNote(relPath, null, { archived: null, archivedAt: null });
  } catch (error) {
    await reportFailure(t("dialog.restoreFailedTitle"), error, t("dialog.restoreFailedMsg"));
    return false;
  }
  await refreshAll();
  return true;
}

/** A note that another program has deleted also leaves the lists. */
async function reportFailure(title: string, error: unknown, fallback: string): Promise<void> {
  const isMissing = isMissingEntryError(error);
  await showFailure(title, isMissing ? new Error(t("app.path.missing")) : error, fallback);
  if (isMissing) await refreshAll();
}
