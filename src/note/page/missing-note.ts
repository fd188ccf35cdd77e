// Creates the note that a wiki link names and that does not exist yet, beside the note with the link.
import { parentOf } from "../../basics/common/paths";
import { getOpenRelPath } from "../../editor/page/open-text";
import { claimFocus } from "../../frame/page/attention";
import { showConfirmDialog, showMessageDialog } from "../../frame/page/dialogs/dialog";
import { showQuickFeedback } from "../../frame/page/dialogs/toast";
import { readableIpcErrorMessage, showFailure } from "../../frame/page/entry-mutation";
import { createNote, findNode } from "../../frame/page/filesystem";
import { refreshAll } from "../../frame/page/refresh";
import { leaveCurrentRoute } from "../../frame/page/routes/leave-guard";
import { noteRoute, shownNoteRelPath } from "../../frame/page/routes/route";
import { isNavigating, navigateTo } from "../../frame/page/routes/router";
import { state } from "../../frame/page/state";
import { t } from "../../i18n/page/i18n";

/** A second click must not create the note twice. */
let wikilinkCreateInFlight = false;

/** A text that lies in no category yet can't have neighbours. */
export async function createMissingNote(source: string, name: string): Promise<void> {
  const folder = parentOf(source);
  if (wikilinkCreateInFlight) return;
  if (!folder) return showQuickFeedback(t("app.ed.createNeedsCategory", { name }));
  wikilinkCreateInFlight = true;
  try {
    await askAndCreate(source, folder, name);
  } finally {
    wikilinkCreateInFlight = false;
  }
}

async function askAndCreate(source: string, folder: string, name: string): Promise<void> {
  const isShown = () => !isNavigating() && shownNoteRelPath() === source;
  // The order came from this text: it counts only while the text is open.
  const isCurrent = () => isShown() && getOpenRelPath() === source;
  const confirmed = await showConfirmDialog({
    title: t("app.ed.createNoteTitle"),
    message: t("app.ed.createNoteBody", { name }),
    confirmLabel: t("app.ed.createNoteConfirm"),
  });
  if (!confirmed) return;

  const claim = claimFocus();
  let created: string | null = null;
  const create = async () => {
    // The guard has asked about the editor; text that the user gave up is no reason to stop.
    if (!isShown() || !findNode(state.tree, source)) return false;
    created = (await createNote(folder, name)).relPath;
    await refreshAll();
    return navigateTo(noteRoute(created), { claim });
  };
  try {
    if (await leaveCurrentRoute(create, { guard: isCurrent })) return;
    if (created !== null) showQuickFeedback(t("app.ed.createdNotOpened", { name }));
    else if (!isCurrent()) showQuickFeedback(t("app.ed.staleHint"));
  } catch (error) {
    console.error(`[Vrelka Wiki] „${name}“ konnte nicht angelegt werden:`, error);
    if (created === null) {
      await showFailure(t("app.ed.createFailedTitle"), error);
    } else {
      const reason = readableIpcErrorMessage(error);
      await showMessageDialog({
        title: t("app.ed.createdNotOpenedTitle"),
        message: t("app.ed.createdNotOpenedBody", { name, error: reason }),
      });
    }
  }
}
