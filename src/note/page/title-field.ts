// The title of the note. A new one renames the note and its file.
import {
  focusEditor,
  getEditorGeneration,
  getOpenRelPath,
  insertAtCursor,
  placeCursorBelowLeadingHeading,
} from "../../editor/page/editor";
import { focusedElement, isComposing } from "../../frame/page/dialog-focus";
import { startEditorInputBuffer } from "../../frame/page/editor-input-buffer";
import { element } from "../../frame/page/element";
import { mutateEntryPath } from "../../frame/page/entry-mutation";
import { features } from "../../frame/page/features";
import { renameEntry } from "../../frame/page/filesystem";
import { els } from "../../frame/page/state";
import { t } from "../../i18n/page/i18n";
import { type HeaderPart, noteTitle, type ShownNote } from "./shown-note";

export function titleField(note: ShownNote): HeaderPart {
  const field = element("input", {
    type: "text",
    id: "noteTitleInput",
    class: "note-title-input",
    autocomplete: "off",
    spellcheck: "false",
    "data-i18n-aria": "editor.titleAria",
  });
  /** What the field showed before anything was typed. */
  let shownTitle = "";
  const showTitle = (title: string) => {
    shownTitle = title;
    field.value = title;
    field.title = title;
  };

  field.addEventListener("input", () => {
    field.title = field.value;
  });
  field.addEventListener("keydown", (event) => {
    if (event.key !== "Enter" || isComposing(event)) return;
    event.preventDefault();
    placeCursorBelowLeadingHeading();
    focusEditor();
  });
  field.addEventListener("blur", ({ relatedTarget }) => {
    const typed = field.value.trim();
    if (!typed) showTitle(shownTitle);
    else if (typed !== shownTitle) void rename(note, shownTitle, typed, relatedTarget, showTitle);
  });
  return {
    element: field,
    show() {
      const title = noteTitle(note);
      const isTyping = field.value !== shownTitle && field.value.trim() !== title;
      if (!isTyping) showTitle(title);
    },
  };
}

async function rename(
  note: ShownNote,
  oldTitle: string,
  newTitle: string,
  focusedNext: EventTarget | null,
  showTitle: (title: string) => void,
): Promise<void> {
  const { relPath } = note;
  const generation = getEditorGeneration();
  const { proceed, prompted } = await features.navigation.confirmRenameDespiteLinks(
    relPath,
    oldTitle,
    newTitle,
  );
  const isSameEditor = getOpenRelPath() === relPath && getEditorGeneration() === generation;
  if (!proceed && isSameEditor) showTitle(oldTitle);
  if (!proceed || (prompted && !isSameEditor)) return;

  const writesOn =
    focusedNext instanceof Element && focusedNext.closest("#editorContainer") !== null;
  const buffer = writesOn && !prompted ? startEditorInputBuffer() : null;
  let typedMeanwhile = "";
  try {
    await mutateEntryPath({
      sourceRelPath: relPath,
      actionLabel: t("common.rename"),
      mutate: () => renameEntry(relPath, newTitle),
    });
  } finally {
    typedMeanwhile = buffer?.stop() ?? "";
  }
  const focused = focusedElement();
  const isFree = !focused || els.contentScroll.contains(focused);
  if (!writesOn || !isFree || getOpenRelPath() === null) return;
  focusEditor();
  if (typedMeanwhile) insertAtCursor(typedMeanwhile);
}
