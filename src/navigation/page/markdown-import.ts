// Makes notes of Markdown files that were dropped on a category.
import { showMessageDialog } from "../../frame/page/dialogs/dialog";
import { readableIpcErrorMessage } from "../../frame/page/entry-mutation";
import { createNote, saveNote } from "../../frame/page/filesystem";
import { refreshAll } from "../../frame/page/refresh";
import { t } from "../../i18n/page/i18n";

const MARKDOWN = /\.(md|markdown)$/i;

export const markdownFilesOf = (files: Iterable<File>): File[] =>
  [...files].filter(({ name }) => MARKDOWN.test(name));

/** One after the other; a file that fails is reported and holds up none of the others. */
export async function importMarkdownFiles(files: File[], categoryRelPath: string): Promise<void> {
  for (const file of files) {
    try {
      const text = await file.text();
      const { relPath } = await createNote(categoryRelPath, file.name.replace(MARKDOWN, ""));
      await saveNote(relPath, text);
    } catch (error) {
      const params = { name: file.name, error: readableIpcErrorMessage(error) };
      await showMessageDialog({
        title: t("app.import.failedTitle"),
        message: t("app.import.failedBody", params),
      });
    }
  }
  await refreshAll();
}
