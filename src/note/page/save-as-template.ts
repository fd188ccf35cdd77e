// Keeps the text of the open note as a template for new notes.
import { getEditorContent } from "../../editor/page/open-text";
import { showPromptModal } from "../../frame/page/dialogs/prompt-dialog";
import { showFailure } from "../../frame/page/entry-mutation";
import { t } from "../../i18n/page/i18n";
import { changeCustomTemplate } from "./note-templates";

/**
 * Asks for a name and stores the open note's text under a new key. The text is read only after the
 * prompt is answered. A cancelled prompt changes nothing, and a failed change is shown to the
 * user, not thrown.
 */
export async function saveNoteAsTemplate(): Promise<void> {
  const label = await showPromptModal({ title: t("templates.newTemplateName") });
  if (label === null) return;
  const key = `custom-${Date.now().toString(36)}`;
  try {
    await changeCustomTemplate(key, { label, body: getEditorContent(), custom: true });
  } catch (error) {
    await showFailure(t("templates.saveFailed"), error);
  }
}
