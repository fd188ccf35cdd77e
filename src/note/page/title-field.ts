// The title of the note. A new one renames the note and its file.
import { focusEditor, isDirty, placeCursorBelowLeadingHeading } from "../../editor/page/editor";
import { goOnWriting } from "../../frame/page/attention";
import { element } from "../../frame/page/element";
import { mutateEntryPath } from "../../frame/page/entry-mutation";
import { features } from "../../frame/page/features";
import { renameEntry } from "../../frame/page/filesystem";
import { isComposing } from "../../frame/page/focus";
import { showEntryInTree } from "../../frame/page/routes/active-nav";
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
  /** The title that is being stored. */
  let storing = "";
  /** The note's text could not be saved, and a rename needs that: the title follows once it can. */
  let isPostponed = false;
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
  const storeTitle = async (title: string) => {
    const { relPath } = note;
    storing = title;
    isPostponed = false;
    try {
      const renamed = await mutateEntryPath({
        sourceRelPath: relPath,
        actionLabel: t("common.rename"),
        async confirm() {
          const { confirmRenameDespiteLinks } = features.navigation;
          const agreed = await confirmRenameDespiteLinks(relPath, shownTitle, title);
          if (!agreed) showTitle(shownTitle);
          return agreed;
        },
        mutate: () => renameEntry(relPath, title),
        comesBack: true,
      });
      isPostponed = !renamed && isDirty();
      if (renamed) showEntryInTree(renamed.relPath);
      // Where another note has this name, the title has got a number.
      if (renamed && field.value.trim() === title) showTitle(noteTitle(note));
    } finally {
      storing = "";
    }
  };
  field.addEventListener("blur", () => {
    const typed = field.value.trim();
    if (!typed) showTitle(shownTitle);
    else if (typed !== shownTitle && typed !== storing) void storeTitle(typed);
  });
  return {
    element: field,
    show() {
      const title = noteTitle(note);
      const isTyping = field.value !== shownTitle && field.value.trim() !== title;
      if (!isTyping) showTitle(title);
      else if (isPostponed && document.activeElement !== field) void storeTitle(field.value.trim());
    },
  };
}
