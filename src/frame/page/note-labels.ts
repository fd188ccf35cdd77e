// The texts of an open note's header, toolbar and footer. Some depend on the state of the note, so
// the translation engine can't fill them.
import { getEditorContent, isDirty } from "../../editor/page/editor";
import { countLabel, type MessageKey, t } from "../../i18n/page/i18n";
import { localizeKeyCombo } from "./key-names";
import { countText } from "./markdown-text";

/** The name of a control, and what its tooltip adds to it. */
const CONTROLS: [selector: string, name: MessageKey, hint?: string][] = [
  ["#btnUndo", "common.undo", "Strg+Z"],
  ["#btnRedo", "common.redo", "Strg+Y"],
  ["#btnSyncScroll", "editor.syncScroll"],
  ["#btnFocusMode", "editor.focusMode"],
  ["#btnEmoji", "editor.insertEmoji"],
  ['[data-fmt="bold"]', "editor.bold", "**Text**"],
  ['[data-fmt="italic"]', "editor.italic", "*Text*"],
  ['[data-fmt="strike"]', "editor.strikethrough", "~~Text~~"],
  ['[data-fmt="underline"]', "editor.underline", "<u>Text</u>"],
  ['[data-fmt="highlight"]', "editor.highlight", "==Text=="],
  ['[data-fmt="inlinecode"]', "editor.inlineCode", "`Code`"],
  ["#btnHeadingMenu", "editor.headingMenu"],
  ["#btnListMenu", "editor.listGroup"],
  ['[data-fmt="link"]', "editor.insertLink", "[Text](URL)"],
  ['[data-fmt="wikilink"]', "editor.insertWikilink", "[[…]]"],
  ["#btnTable", "editor.insertTable"],
  ["#btnInstallmentPlan", "editor.insertInstallment"],
  ["#btnInsertImage", "editor.insertImage"],
  ['[data-fmt="hr"]', "editor.horizontalRule", "---"],
  ['[data-fmt="latex"]', "editor.mathBlock", "$...$"],
  ['[data-fmt="code"]', "editor.codeBlock", "```"],
  ['[data-fmt="quote"]', "editor.quote"],
  ["#btnCallout", "editor.callout"],
  ["#btnStripFormatting", "editor.stripFormatting"],
  ["#btnFindReplace", "editor.findReplace", "Ctrl+F"],
  ["#btnExport", "editor.exportNote"],
  ["#btnSaveAsTemplate", "editor.saveAsTemplate"],
];

/**
 * `mode` is matched against `data-mode`. Here the hint is a message key and gets translated,
 * whereas the hints of `CONTROLS` are literal text.
 */
const VIEW_BUTTONS: [mode: string, name: MessageKey, hint: MessageKey][] = [
  ["editor", "editor.viewEditorTitle", "editor.viewEditor"],
  ["split", "editor.viewSplitTitle", "editor.viewSplit"],
  ["preview", "editor.viewPreviewTitle", "editor.viewPreview"],
];

/**
 * Matched by position with the group labels inside `#formatToolbar`, so the order here has to
 * follow the order in the markup: the third label found gets "editor.insertGroup".
 */
const FORMAT_GROUPS: MessageKey[] = [
  "editor.formatGroup",
  "editor.listGroup",
  "editor.insertGroup",
  "editor.markdownGroup",
];

/** Does nothing while no note is shown; a control that a page leaves out is passed over. */
export function updateEditorToolbarI18n(): void {
  // Stands for the whole note page: without it the header and footer aren't labelled either.
  const toolbar = document.getElementById("editorToolbar");
  if (!toolbar) return;
  for (const [selector, name, hint] of CONTROLS) {
    // Without a hint `undefined` is passed on, and the tooltip is the bare name.
    setNames(toolbar.querySelector(selector), t(name), hint && localizeKeyCombo(hint));
  }
  for (const [mode, name, hint] of VIEW_BUTTONS) {
    setNames(toolbar.querySelector(`#viewToggle [data-mode="${mode}"]`), t(name), t(hint));
  }
  // Looked up in the whole document, not just within the toolbar as the controls above are.
  const blocks = byId("btnEditorBausteine");
  setNames(blocks, t("editor.pluginBlocksTitle"));
  // Has to follow `setNames`, which writes the tooltip's text into `aria-label` too.
  blocks?.setAttribute("aria-label", t("editor.pluginBlocksAria"));

  const groupLabel = (group: string) => toolbar.querySelector(`${group} .toolbar-group-label`);
  setText(groupLabel(".toolbar-view-group"), t("editor.viewGroup"));
  setText(groupLabel(".toolbar-document-group"), t("editor.docGroup"));
  const labels = toolbar.querySelectorAll("#formatToolbar .toolbar-group-label");
  // With fewer labels than keys `labels[index]` is undefined and `setText` skips it. Further
  // labels keep the text they have.
  FORMAT_GROUPS.forEach((key, index) => {
    setText(labels[index], t(key));
  });
  labelHeader();
  labelFooter();
}

function labelHeader(): void {
  // The state is read from the button's class, so that class must be up to date before the labels
  // are written. A button that isn't there counts as inactive.
  const isActive = (id: string) => byId(id)?.classList.contains("active") ?? false;
  setNames(
    byId("btnArchiveNote"),
    isActive("btnArchiveNote") ? t("editor.restoreNote") : t("editor.archiveNote"),
  );
  setNames(byId("btnPinNote"), isActive("btnPinNote") ? t("editor.unpin") : t("editor.pin"));
  setNames(byId("btnDeleteNote"), t("editor.delete"));
  // Replaces the name that `setNames` has just given, so the tooltip and the spoken name come from
  // different messages.
  byId("btnDeleteNote")?.setAttribute("aria-label", t("common.delete"));
  const save = byId("btnSave");
  setText(save, t("editor.save"));
  if (save) save.title = `${t("editor.save")} (Ctrl+S)`;
  labelSaveState();

  const tags = byId("noteTagsInput");
  tags?.setAttribute("aria-label", t("editor.tags"));
  tags?.setAttribute("placeholder", t("editor.tagsPlaceholder"));
  const category = byId("noteCategoryBadge");
  const change = t("editor.changeCategory");
  // The badge shows the category itself, so its text goes into the spoken name: "Work" becomes
  // "Work – " followed by the text for changing it. A badge without text keeps the plain name.
  const name = category?.textContent?.trim();
  setNames(category, change);
  // Comes after `setNames`, which would otherwise overwrite it.
  if (name) category?.setAttribute("aria-label", `${name} – ${change}`);
  const resizer = byId("splitResizer");
  if (resizer) resizer.title = t("editor.dragSplitResizer");
}

/** A page that shows a conflict names the text in `data-i18n`; every other error is a failed save. */
function labelSaveState(): void {
  const label = byId("dirtyLabel");
  if (!label) return;
  // Counts only while the label has the class `has-error`. Without that class the label tells
  // saved from unsaved, whatever `data-i18n` says.
  const isConflict = label.dataset.i18n === "editor.noteConflictWarning";
  const failed = isConflict ? t("editor.noteConflictWarning") : t("editor.saveFailed");
  const state = isDirty() ? t("editor.unsaved") : t("editor.saved");
  setText(label, label.classList.contains("has-error") ? failed : state);
}

function labelFooter(): void {
  // Counted from the text in the editor, so what isn't saved yet is included.
  const { lines, words, readMinutes } = countText(getEditorContent());
  setText(
    byId("statLines"),
    countLabel(lines, t("editor.countLineSingular"), t("editor.countLinePlural")),
  );
  const wordCount = countLabel(words, t("editor.countWordSingular"), t("editor.countWordPlural"));
  // A note without words shows the word count alone, with no reading time after it.
  const readTime = words > 0 ? ` · ${t("editor.readTimeMinutes", { minutes: readMinutes })}` : "";
  setText(byId("statWords"), wordCount + readTime);
}

const byId = (id: string): HTMLElement | null => document.getElementById(id);

/**
 * The hint goes into the tooltip only: a name "Bold" with the hint "**Text**" gives the title
 * "Bold (**Text**)", while `aria-label` stays "Bold". Both attributes are overwritten at each
 * call, so a more specific `aria-label` has to be set afterwards.
 */
function setNames(control: Element | null, name: string, hint?: string): void {
  control?.setAttribute("title", hint ? `${name} (${hint})` : name);
  control?.setAttribute("aria-label", name);
}

/**
 * Replaces all content of the element, child elements included. Accepts undefined as well as null,
 * since a label may be taken from a list by its index.
 */
function setText(element: Element | null | undefined, text: string): void {
  if (element) element.textContent = text;
}
