// The title of the note. A new one renames the note and its file.
import { placeCursorBelowLeadingHeading } from "../../editor/page/editor";
import { focusEditor, notesStand } from "../../editor/page/open-text";
import { goOnWriting } from "../../frame/page/attention";
import { element } from "../../frame/page/element";
import { entryPathMutation, mutateEntryPath } from "../../frame/page/entry-mutation";
import { features } from "../../frame/page/features";
import { renameEntry } from "../../frame/page/filesystem";
import { isComposing } from "../../frame/page/focus";
import { showEntryInTree } from "../../frame/page/routes/active-nav";
import { finishBeforeLeaving } from "../../frame/page/routes/leave-guard";
import { t } from "../../i18n/page/i18n";
import { noteTitle } from "../../wiki/common/notes";
import type { HeaderPart, ShownNote } from "./shown-note";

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
  /** What was typed when the field was left last, until it is stored or given up. */
  let wanted = "";
  let isStoring = false;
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
    goOnWriting();
    focusEditor();
  });
  const isWanted = () => wanted !== "" && wanted !== shownTitle;
  /** Answers whether a title was sent, even if it could not be stored. */
  const storeTitle = async (): Promise<boolean> => {
    const { relPath } = note;
    let stored = "";
    const renamed = await mutateEntryPath({
      sourceRelPath: relPath,
      actionLabel: t("common.rename"),
      async confirm() {
        const { confirmRenameDespiteLinks } = features.navigation;
        const agreed = await confirmRenameDespiteLinks(relPath, shownTitle, wanted);
        if (!agreed) {
          wanted = "";
          showTitle(shownTitle);
        }
        return isWanted();
      },
      mutate() {
        stored = wanted;
        return renameEntry(relPath, stored);
      },
      comesBack: true,
    });
    // The note's text can't be saved, and a rename needs that: the title follows once it can.
    if (!stored) return false;
    if (wanted === stored) wanted = "";
    if (!renamed) return true;
    showEntryInTree(renamed.relPath);
    // Where another note has this name, the title has got a number.
    if (field.value.trim() === stored) showTitle(noteTitle(note));
    else shownTitle = noteTitle(note);
    return true;
  };
  /** Whoever corrects the title while it is being stored means the last one. */
  const storeTitles = async () => {
    if (isStoring) return;
    isStoring = true;
    try {
      let isSent = true;
      while (isSent && isWanted()) {
        await entryPathMutation;
        await notesStand();
        isSent = await storeTitle();
      }
    } finally {
      isStoring = false;
    }
  };
  field.addEventListener("blur", () => {
    wanted = field.value.trim();
    if (!wanted) showTitle(shownTitle);
    else if (isWanted()) void finishBeforeLeaving(storeTitles());
  });
  return {
    element: field,
    show() {
      const title = noteTitle(note);
      const hasFocus = document.activeElement === field;
      // A word may follow a blank.
      const isTyping = field.value !== shownTitle && (hasFocus || field.value.trim() !== title);
      if (!isTyping) showTitle(title);
      else if (!hasFocus) void storeTitles();
    },
  };
}
