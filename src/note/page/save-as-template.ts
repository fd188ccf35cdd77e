// Keeps the text of the open note as a template for new notes.
import { getEditorContent } from "../../editor/page/editor";
import { showFailure } from "../../frame/page/failure-dialog";
import { showPromptModal } from "../../frame/page/prompt-dialog";
import { t } from "../../i18n/page/i18n";
import { customTemplates, storeCustomTemplates } from "./note-templates";

export async function saveNoteAsTemplate(): Promise<void> {
  const label = await showPromptModal({ title: t("templates.newTemplateName") });
  if (label === null) return;
  const key = `custom-${Date.now().toString(36)}`;
  const template = { key, label, body: getEditorContent(), custom: true } as const;
  try {
    await storeCustomTemplates([...customTemplates(), template]);
  } catch (error) {
    await showFailure(t("templates.saveFailed"), error);
  }
}
