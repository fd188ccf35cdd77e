// What the toolbar's buttons write into the text: plain Markdown, wherever Markdown has a form for it.
import {
  getEditorSelectionText,
  insertAtCursor,
  transformSelectedLines,
  wrapSelection,
} from "../../editor/page/editor";
import { toggleQuoteLines } from "../../editor/page/wrap-format";
import { showPromptModal } from "../../frame/page/prompt-dialog";
import { type MessageKey, t } from "../../i18n/page/i18n";
import { stripEditorMarkdownFormatting } from "../common/strip-markdown";

/** A command that puts the same marker on both sides, or takes it away again. */
export const wrap =
  (before: string, placeholder: MessageKey, after = before) =>
  () =>
    wrapSelection(before, after, t(placeholder));

export function insertFormula(): void {
  const isBlock = getEditorSelectionText().includes("\n");
  if (isBlock) wrapSelection("$$\n", "\n$$", "f(x)");
  else wrapSelection("$", "$", "f(x)");
}

export async function insertLink(): Promise<void> {
  const address = await showPromptModal({
    title: t("editor.linkUrlPrompt"),
    defaultValue: "https://",
  });
  if (address) wrapSelection("[", `](${address})`, t("editor.linkTextPlaceholder"));
}

export function insertRule(): void {
  insertAtCursor("\n\n---\n\n");
}

export function toggleQuote(): void {
  transformSelectedLines((lines) => toggleQuoteLines(lines, t("editor.quotePlaceholder")));
}

export function stripFormatting(): void {
  const selected = getEditorSelectionText();
  if (selected) insertAtCursor(stripEditorMarkdownFormatting(selected));
}
