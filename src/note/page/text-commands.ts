// What the toolbar's buttons write into the text: plain Markdown, wherever Markdown has a form for it.
import {
  getEditorSelectionText,
  insertAtCursor,
  transformSelectedLines,
  wrapSelection,
} from "../../editor/page/open-text";
import { toggleQuoteLines } from "../../editor/page/wrap-format";
import { showPromptModal } from "../../frame/page/dialogs/prompt-dialog";
import { type MessageKey, t } from "../../i18n/page/i18n";
import { stripEditorMarkdownFormatting } from "../common/strip-markdown";
import { showWikiLinkModal, wikiLinkText } from "./wikilink-dialog";

/** Each puts its marks around the selection, or takes them away again. */
export const toggleFormat = {
  bold: wrap("**", "editor.boldPlaceholder"),
  italic: wrap("*", "editor.italicPlaceholder"),
  strike: wrap("~~", "editor.strikePlaceholder"),
  underline: wrap("<u>", "editor.underlinePlaceholder", "</u>"),
  highlight: wrap("==", "editor.highlightPlaceholder"),
  inlinecode: wrap("`", "editor.inlineCodePlaceholder"),
  code: wrap("\n```\n", "editor.codeBlockPlaceholder"),
};

export function insertFormula(): void {
  // A line break in the selection decides: "a" becomes "$a$", while "a" and "b" on two lines get
  // "$$" on lines of their own above and below. An empty selection counts as inline.
  const isBlock = getEditorSelectionText().includes("\n");
  if (isBlock) wrapSelection("$$\n", "\n$$", "f(x)");
  else wrapSelection("$", "$", "f(x)");
}

export async function insertLink(): Promise<void> {
  const address = await showPromptModal({
    title: t("editor.linkUrlPrompt"),
    defaultValue: "https://",
  });
  // Cancelling or emptying the prompt writes nothing. Otherwise the selected text ends up between
  // the brackets.
  if (address) wrapSelection("[", `](${address})`, t("editor.linkTextPlaceholder"));
}

export async function insertWikiLink(): Promise<void> {
  const link = await showWikiLinkModal(getEditorSelectionText());
  if (link) insertAtCursor(wikiLinkText(link));
}

export function insertRule(): void {
  // The blank line in front matters: "---" directly under a line of text would make that line a
  // heading in Markdown.
  insertAtCursor("\n\n---\n\n");
}

export function toggleQuote(): void {
  transformSelectedLines((lines) => toggleQuoteLines(lines, t("editor.quotePlaceholder")));
}

export function stripFormatting(): void {
  const selected = getEditorSelectionText();
  // Without a selection nothing is inserted.
  if (selected) insertAtCursor(stripEditorMarkdownFormatting(selected));
}

/**
 * `after` defaults to `before`, so only pairs that differ, such as "<u>" and "</u>", name both.
 * The placeholder is translated at the call, not when `toggleFormat` is built, and so follows a
 * change of language.
 */
function wrap(before: string, placeholder: MessageKey, after = before): () => void {
  return () => wrapSelection(before, after, t(placeholder));
}
