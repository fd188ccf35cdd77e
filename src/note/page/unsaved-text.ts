// Text that its note's file can't take gets a file of its own: in the wiki, or else where the user wants.
import { vrelkaAPI } from "../../bridge/page/api";
import { getEditorContent, retargetOpenNote, saveUntilClean } from "../../editor/page/open-text";
import { showConfirmDialog } from "../../frame/page/dialogs/dialog";
import {
  entryPathMutation,
  readableIpcErrorMessage,
  showFailure,
} from "../../frame/page/entry-mutation";
import { writeNoteAnew } from "../../frame/page/filesystem";
import { refreshAll } from "../../frame/page/refresh";
import { noteRoute, setCurrentRoute } from "../../frame/page/routes/route";
import { t } from "../../i18n/page/i18n";
import { noteTitle } from "../../wiki/common/notes";
import type { WrittenNote } from "../../wiki/common/records";
import type { ShownNote } from "./shown-note";

/** Answers whether the text is on disk. In the wiki the editor goes on with it in its new note. */
export async function saveTextElsewhere(note: ShownNote): Promise<boolean> {
  const { relPath, frontmatter } = note;
  let written: WrittenNote;
  try {
    written = await writeNoteAnew(relPath, getEditorContent(), frontmatter);
  } catch (error) {
    return saveAsFile(noteTitle(note), error);
  }
  if (retargetOpenNote(relPath, written.relPath, written.version)) {
    setCurrentRoute(noteRoute(written.relPath), { replace: true });
  }
  // Someone may have typed on meanwhile.
  await saveUntilClean();
  // A typed title that had to wait for this save renames the note now.
  await entryPathMutation;
  await refreshAll();
  return true;
}

async function saveAsFile(title: string, reason: unknown): Promise<boolean> {
  const confirmed = await showConfirmDialog({
    title: t("app.ed.saveFailedTitle"),
    message: t("app.ed.saveAsFileBody", {
      reason: readableIpcErrorMessage(reason) || t("app.ed.errorUnknown"),
    }),
    confirmLabel: t("app.ed.saveAsFile"),
  });
  if (!confirmed) return false;
  try {
    const { saved } = await vrelkaAPI.exportApi.saveMarkdown(getEditorContent(), `${title}.md`);
    return saved;
  } catch (error) {
    await showFailure(t("app.ed.saveFailedTitle"), error);
    return false;
  }
}
