// Builds the page of a note: header, toolbar, editor beside preview, and foot.
import { Trash2 } from "lucide-static";
import { saveNow } from "../../editor/page/open-text";
import { element } from "../../frame/page/element";
import { entryPathMutation } from "../../frame/page/entry-mutation";
import { features } from "../../frame/page/features";
import { formatDate } from "../../frame/page/format";
import { svgIcon } from "../../frame/page/icons";
import { keyNames } from "../../frame/page/menus/key-names";
import { els } from "../../frame/page/state";
import {
  createTextFigures,
  createWritingPanes,
  type TextFigures,
} from "../../frame/page/writing-page";
import { applyI18n, type MessageKey, t } from "../../i18n/page/i18n";
import { archiveButton } from "./archive-button";
import { belongsToRow } from "./belongs-to";
import { categoryBadge } from "./category-badge";
import { wireImageDrop } from "./note-images";
import { wireEditorContextMenus } from "./pane-menus";
import { pinButton } from "./pin-button";
import { wirePreviewActions } from "./preview-actions";
import { createSaveState, type SaveState } from "./save-state";
import type { HeaderPart, ShownNote } from "./shown-note";
import { tagsField } from "./tags-field";
import { titleField } from "./title-field";
import { createToolbar } from "./toolbar";

/**
 * What buildNotePage hands back. The header parts, the preview actions and the delete button hold
 * the same `note` object and read it when they run, so a change of path or front matter has to be
 * made on that object; a new object in its place would not reach them.
 */
export interface NotePage {
  element: HTMLElement;
  note: ShownNote;
  editorContainer: HTMLElement;
  previewContainer: HTMLElement;
  saveState: SaveState;
  figures: TextFigures;
  /** Shown while the front matter can't be read, which keeps the note from being changed. */
  warning: HTMLElement;
  /** Brings the header in line with the note's record. */
  showHeader(): void;
  /** Writes the texts again that the translation engine can't fill by itself. */
  label(): void;
}

/** `onStored` runs after the front matter was changed on disk. */
export function buildNotePage(note: ShownNote, onStored: () => void): NotePage {
  // Made before the header because its elements end up in two places: the label and
  // `saveElsewhere` among the header's actions, `savedAt` in the bar at the foot.
  const saveState = createSaveState(note);
  const figures = createTextFigures({ withReadTime: true });
  // This button sits in the toolbar and not in the header, which is why showHeader has to refresh
  // it separately.
  const archive = archiveButton(note);
  const toolbar = createToolbar(archive.element);
  const header = buildHeader(note, saveState, onStored);
  const warning = element("p", {
    class: "note-warning",
    hidden: true,
    ...text("app.ed.readOnlyHead"),
  });
  const { split, editorContainer, previewContainer } = createWritingPanes(
    element("aside", { id: "noteRail", class: "note-rail", ...name("app.dash.backlinksAria") }),
  );
  wireImageDrop(editorContainer);
  wireEditorContextMenus(editorContainer, previewContainer);
  wirePreviewActions(previewContainer, note);

  const page = element(
    "div",
    { class: "note-page" },
    header.element,
    toolbar.element,
    warning,
    split,
    element("div", { class: "note-bottombar" }, ...figures.elements, saveState.savedAt),
  );
  // Up to here the elements built in this file carry only translation keys. The call comes after
  // the whole tree is assembled, so that one pass over `page` reaches them all.
  applyI18n(page);

  const showHeader = () => {
    header.show();
    archive.show();
  };
  // Nothing here has called showHeader yet. Until the caller runs it or `label`, the save button
  // has no tooltip and the window's dates are still those from before.
  return {
    element: page,
    note,
    editorContainer,
    previewContainer,
    saveState,
    figures,
    warning,
    showHeader,
    // Needed after a change of language: these parts put their texts together in code, so a pass
    // over the translation keys alone would leave them in the old language.
    label() {
      toolbar.label();
      showHeader();
      saveState.show();
      figures.show();
    },
  };
}

/**
 * Pin, tags and the belongs-to row receive `onStored`, while title and category get only the note.
 * The save state is passed in because its label and `saveElsewhere` stand beside the save button.
 */
function buildHeader(note: ShownNote, saveState: SaveState, onStored: () => void): HeaderPart {
  const pin = pinButton(note, onStored);
  const title = titleField(note);
  const category = categoryBadge(note);
  const tags = tagsField(note, onStored);
  const belongsTo = belongsToRow(note, onStored);
  const save = element("button", {
    type: "button",
    id: "btnSave",
    class: "btn",
    ...text("editor.save"),
  });
  save.addEventListener("click", () => void saveNow());

  const label = (key: MessageKey) => element("span", { class: "note-meta-label", ...text(key) });
  const header = element(
    "header",
    { class: "note-header" },
    element("div", { class: "note-document-title" }, title.element, pin.element),
    element(
      "div",
      { class: "note-document-actions" },
      saveState.label,
      saveState.saveElsewhere,
      save,
      deleteButton(note),
    ),
    element(
      "div",
      { class: "note-document-meta" },
      element("div", { class: "note-meta-pair" }, label("editor.category"), category.element),
      element(
        "div",
        { class: "note-meta-pair note-meta-tags" },
        label("editor.tags"),
        tags.element,
      ),
      element(
        "div",
        { class: "note-relations" },
        belongsTo.element,
        element("div", { id: "incomingLinks", class: "incoming-links" }),
      ),
    ),
  );
  return {
    element: header,
    show() {
      // The tooltip joins a translated word with the name of a key combination, which a single
      // translation key can't express, so it is built anew on each call.
      save.title = `${t("editor.save")} (${keyNames("Mod+S", "+")})`;
      for (const part of [pin, title, category, tags, belongsTo]) part.show();
      showDates(note);
    },
  };
}

function deleteButton(note: ShownNote): HTMLElement {
  const look = { class: "icon-btn", ...tooltip("editor.delete"), ...name("common.delete") };
  const button = element(
    "button",
    { type: "button", id: "btnDeleteNote", ...look },
    svgIcon(Trash2),
  );
  button.addEventListener("click", async () => {
    // `note.relPath` is read only after this wait, so a change of path that was still under way is
    // finished and the deletion goes to the entry's present place.
    await entryPathMutation;
    const question = { title: t("dialog.deleteNoteTitle"), message: t("dialog.deleteNoteMsg") };
    void features.navigation.performDelete(note.relPath, "note", question);
  });
  return button;
}

/** The element belongs to the window: it outlives every page. */
function showDates({ frontmatter }: ShownNote): void {
  // Each date becomes formatted text, or an empty string where the front matter has none. A note
  // with only `created` shows that date twice, as created and as modified; one with only
  // `modified` shows nothing.
  const [created, modified] = [frontmatter.created, frontmatter.modified].map((date) =>
    date ? formatDate(String(date)) : "",
  );
  // The empty string matters: without it, a note that has no creation date would leave the dates
  // of the previous note standing in the top bar.
  els.topbarNoteDates.textContent = created
    ? t("app.ed.createdModified", { created, modified: modified || created })
    : "";
}

// What the translation engine fills, now and after a change of language.
const text = (key: MessageKey) => ({ "data-i18n": key });
const name = (key: MessageKey) => ({ "data-i18n-aria": key });
/**
 * The three helpers use different attributes, so their results can be spread into one element, as
 * the delete button does with a tooltip and an accessible name.
 */
const tooltip = (key: MessageKey) => ({ "data-i18n-title": key });
