// Creates notes. What the user types between the last answer and the open editor goes into the note.
import { parentOf } from "../../basics/common/paths";
import { afterNextFrame } from "../../basics/common/steps";
import { getOpenRelPath, insertTyped, isDirty } from "../../editor/page/open-text";
import { claimFocus } from "../../frame/page/attention";
import {
  collectMainCategories,
  collectSubCategories,
  noteCategoryLabel,
} from "../../frame/page/categories";
import { showConfirmDialog } from "../../frame/page/dialogs/dialog";
import { showCategoryPickerModal, showPromptModal } from "../../frame/page/dialogs/prompt-dialog";
import {
  isDefaultEditorBufferTarget,
  startEditorInputBuffer,
} from "../../frame/page/editor-input-buffer";
import { showFailure } from "../../frame/page/entry-mutation";
import { features, type TemplateChoice } from "../../frame/page/features";
import { createNote, flattenNotes } from "../../frame/page/filesystem";
import { wikiSetting } from "../../frame/page/live-config";
import { loadTree, refreshAll } from "../../frame/page/refresh";
import { guardTypedAhead, leaveCurrentRoute } from "../../frame/page/routes/leave-guard";
import { noteRoute } from "../../frame/page/routes/route";
import { navigateTo } from "../../frame/page/routes/router";
import { els, state } from "../../frame/page/state";
import { t } from "../../i18n/page/i18n";
import { noteTitle } from "../../wiki/common/notes";
import type { NoteNode } from "../../wiki/common/records";
import { defaultTemplate } from "./note-templates";

/** Called once, when the page loads. Everything that offers a new note presses the hidden button. */
export function wireNewNoteButtons(): void {
  els.btnAddNote.addEventListener("click", () => void savingOpenNote(chooseCategoryAndCreate));
  // Listens on the document, so that buttons drawn after the page has loaded work as well.
  document.addEventListener("click", ({ target }) => {
    if ((target as Element).closest('[data-action="first-note"]')) els.btnAddNote.click();
  });
}

export async function createNoteInSubCategory(categoryRelPath: string): Promise<void> {
  await savingOpenNote(() => askAndCreate(categoryRelPath));
}

/** Before the first question: after a failed save nothing typed into the dialogs may get lost. */
async function savingOpenNote(create: () => Promise<boolean>): Promise<void> {
  // With unsaved text the whole flow, questions included, runs inside `leaveCurrentRoute`;
  // otherwise it starts at once.
  if (getOpenRelPath() !== null && isDirty()) await leaveCurrentRoute(create);
  else await create();
}

async function chooseCategoryAndCreate(): Promise<boolean> {
  // A function and not a value, because the tree is looked at again after each step that may have
  // filled it.
  const hasCategories = () => collectSubCategories(state.tree).length > 0;
  // The window may have opened just now, with a tree that is still to come.
  if (!hasCategories()) await loadTree();
  if (!hasCategories()) await createFirstCategories();
  const categories = collectSubCategories(state.tree);
  // The folder of the open note is handed to the picker; with no note open it is null.
  const folder = parentOf(getOpenRelPath() ?? "") || null;
  // Only two or more categories lead to a question. A single one is taken as it is, and none at
  // all, like a cancelled choice, ends in false without a note.
  const category =
    categories.length > 1
      ? await showCategoryPickerModal(categories, t("dialog.chooseSubCategory"), folder)
      : categories[0]?.relPath;
  return category ? askAndCreate(category) : false;
}

async function createFirstCategories(): Promise<void> {
  const hasMainCategory = () => collectMainCategories(state.tree).length > 0;
  if (!hasMainCategory()) {
    await features.navigation.createMainCategoryFlow({
      description: t("app.newNote.firstMainDesc"),
      defaultValue: t("app.newNote.firstMainDefault"),
    });
  }
  // Whoever cancels the first main category isn't asked for a subcategory either. The caller then
  // finds no category and stops.
  if (!hasMainCategory()) return;
  await features.navigation.createSubCategoryFlow(null, {
    description: t("app.newNote.firstSubDesc"),
    defaultValue: t("app.newNote.firstSubDefault"),
  });
}

/**
 * Asks first, then collects the keys typed while the note is created, the tree is read anew and
 * the route changes. The `finally` block hands them to the editor. False means that the user
 * cancelled or that an error was reported.
 */
async function askAndCreate(categoryRelPath: string): Promise<boolean> {
  const answers = await askTitleAndTemplate();
  if (!answers) return false;
  // The button of the last dialog may still have the focus.
  const typed = startEditorInputBuffer({
    acceptTarget: (target) =>
      isDefaultEditorBufferTarget(target) || target instanceof HTMLButtonElement,
  });
  const stopGuarding = guardTypedAhead(typed.hasText);
  // By then the dialog has given the focus back.
  await new Promise<void>(afterNextFrame);
  // Claimed only after the frame above, so that the dialog's return of the focus comes before the
  // claim that `navigateTo` gets.
  const claim = claimFocus();
  let created: string | null = null;
  try {
    return await leaveCurrentRoute(async () => {
      const { title, template } = answers;
      // A choice with the key `none` has no body; `createNote` then gets null in place of a text.
      const body = "none" in template ? null : template.body;
      const { relPath } = await createNote(categoryRelPath, title, body);
      await refreshAll();
      // Set before the navigation, because the `finally` block compares it with the path of the
      // open note.
      created = relPath;
      return navigateTo(noteRoute(relPath), { claim });
    });
  } catch (error) {
    // Ends the guard before the error dialog waits for the user. The `finally` block calls it a
    // second time on this path.
    stopGuarding();
    console.error(`Notiz in „${categoryRelPath}“ konnte nicht angelegt werden:`, error);
    await showFailure(t("app.newNote.failed"), error);
    return false;
  } finally {
    // Runs on success and failure alike, so that the buffer doesn't go on taking keys.
    const text = typed.stop();
    // The check for null matters: with no note created and none open, both sides would be null and
    // count as equal.
    const isOpen = created !== null && created === getOpenRelPath();
    if (text && isOpen && state.viewMode !== "preview") insertTyped(text);
    stopGuarding();
  }
}

/** Cancelling the choice of a template leads back to the title. */
async function askTitleAndTemplate(): Promise<{ title: string; template: TemplateChoice } | null> {
  const { askTemplateOnNewNote } = wikiSetting("editor");
  let proposal = t("templates.newNoteTitle");
  for (;;) {
    const title = await promptForUniqueNoteTitle(proposal);
    if (title === null) return null;
    // When the setting is off, the default template is taken without a question. A cancelled
    // picker gives nothing, so the loop goes round with the title just entered as the new
    // proposal.
    const template = askTemplateOnNewNote
      ? await features.note.showTemplatePickerModal()
      : defaultTemplate();
    if (template) return { title, template };
    proposal = title;
  }
}

/** Completes with null when the user cancels. A title may be used twice when the user insists. */
export async function promptForUniqueNoteTitle(defaultValue: string): Promise<string | null> {
  let proposal = defaultValue;
  for (;;) {
    const title = await showPromptModal({
      title: t("app.newNote.titlePrompt"),
      defaultValue: proposal,
    });
    if (title === null) return null;
    // Compares with the notes of the whole tree, not just those of the chosen category. " SUPPE "
    // and "Suppe" both fold to "suppe" and count as the same title. Of several matches only the
    // first is named in the question.
    const existing = flattenNotes(state.tree).find((note) => fold(noteTitle(note)) === fold(title));
    if (!existing || (await confirmSecondNote(existing))) return title;
    proposal = title;
  }
}

function confirmSecondNote(existing: NoteNode): Promise<boolean> {
  const location = noteCategoryLabel(existing);
  return showConfirmDialog({
    title: t("app.newNote.dupTitle"),
    message: t("app.newNote.dupBody", {
      title: noteTitle(existing),
      location: location && t("app.newNote.dupIn", { location }),
    }),
    confirmLabel: t("app.newNote.createAnyway"),
    cancelLabel: t("app.newNote.otherTitle"),
  });
}

const fold = (title: string): string => title.trim().toLocaleLowerCase("de");
