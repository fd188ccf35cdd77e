// Writes single keys of a note's front matter. The text and its version stay as they are, so that
// the open editor's next save meets no conflict.

import { notesStand } from "../../editor/page/open-text";
import { showQuickFeedback } from "../../frame/page/dialogs/toast";
import { entryPathMutation } from "../../frame/page/entry-mutation";
import { saveNote } from "../../frame/page/filesystem";
import { finishBeforeLeaving } from "../../frame/page/routes/leave-guard";
import { t } from "../../i18n/page/i18n";
import type { ShownNote } from "./shown-note";

/** A value of null removes its key. The note's record holds the result when this completes. */
export async function writeFrontMatter(
  note: ShownNote,
  patch: Record<string, unknown>,
): Promise<void> {
  await entryPathMutation;
  await notesStand();
  const { frontmatter } = await saveNote(note.relPath, null, patch);
  note.frontmatter = frontmatter;
}

/** Answers whether it was written; the user is told when it was not. */
export async function tryWriteFrontMatter(
  note: ShownNote,
  patch: Record<string, unknown>,
): Promise<boolean> {
  try {
    await finishBeforeLeaving(writeFrontMatter(note, patch));
    return true;
  } catch (error) {
    console.error("[Vrelka Wiki] Angaben der Notiz konnten nicht gespeichert werden:", error);
    showQuickFeedback(t("editor.saveFailed"));
    return false;
  }
}
