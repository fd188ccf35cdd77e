// Makes notes of Markdown files that were dropped on a category.
import { showMessageDialog } from "../../frame/page/dialogs/dialog";
import { readableIpcErrorMessage } from "../../frame/page/entry-mutation";
import { createNote, saveNote } from "../../frame/page/filesystem";
import { refreshAll } from "../../frame/page/refresh";
import { t } from "../../i18n/page/i18n";

const MARKDOWN = /\.(md|markdown)$/i;

export const markdownFilesOf = (files: Iterable<File>): File[] =>
  [...files].filter(({ name }) => MARKDOWN.test(name));

/** Older programs wrote no UTF-8: hardly one of their umlauts can be read as such. */
async function readText(file: File): Promise<string> {
  const text = await file.text();
  if (!text.includes("\ufffd")) return text;
  // An ß and the quotation mark behind it happen to be one of the signs that are left out here.
  const [unreadable = 0, readable = 0] = [/\ufffd/g, /[\u0080-\u07bf\u0800-\ufffc]/g].map(
    (signs) => text.match(signs)?.length,
  );
  if (unreadable <= readable) return text;
  const olderText = new TextDecoder("windows-1252").decode(await file.arrayBuffer());
  // The file itself may hold the sign for what can't be read.
  return olderText.includes("ï¿½") ? text : olderText;
}

/** One after the other; a file that fails is reported and holds up none of the others. */
export async function importMarkdownFiles(files: File[], categoryRelPath: string): Promise<void> {
  for (const file of files) {
    try {
      const text = await readText(file);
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
