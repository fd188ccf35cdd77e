// Builds the page of a note: header, toolbar, editor beside preview, and foot.
import { Archive, Trash2 } from "lucide-static";
import { saveNow } from "../../editor/page/editor";
import { element } from "../../frame/page/element";
import { features } from "../../frame/page/features";
import { formatDate } from "../../frame/page/format";
import { currentOnSaved, currentOnSaveError } from "../../frame/page/save-hooks";
import { els } from "../../frame/page/state";
import { t } from "../../i18n/page/i18n";
import { isArchived } from "../../wiki/common/notes";
import { archiveNoteFlow, restoreNoteFlow } from "./archive-note";
import { belongsToRow } from "./belongs-to";
import { categoryBadge } from "./category-badge";
import { pinButton } from "./pin-button";
import { wirePreviewActions } from "./preview-actions";
import { createSaveState, type SaveState } from "./save-state";
import type { HeaderPart, ShownNote } from "./shown-note";
import { svgIcon } from "./svg-icon";
import { tagsField } from "./tags-field";
import { createTextFigures, type TextFigures } from "./text-figures";
import { titleField } from "./title-field";
import { createToolbar } from "./toolbar";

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
  /** Writes every text again that is not part of the note, in the current language. */
  label(): void;
}

/** `onTagsStored` runs after the tags were changed on disk. */
export function buildNotePage(note: ShownNote, onTagsStored: () => void): NotePage {
  const saveState = createSaveState();
  const figures = createTextFigures();
  const pin = pinButton(note);
  const title = titleField(note);
  const category = categoryBadge(note);
  const tags = tagsField(note, onTagsStored);
  const belongsTo = belongsToRow(note);
  const archive = archiveButton(note);
  const labels: (() => void)[] = [];
  const labelled = <Made extends HTMLElement>(made: Made, label: (made: Made) => void): Made => {
    labels.push(() => label(made));
    return made;
  };

  const save = labelled(
    element("button", { type: "button", id: "btnSave", class: "btn" }),
    (button) => {
      button.textContent = t("editor.save");
      button.title = `${t("editor.save")} (${t("shortcuts.ctrlKey")}+S)`;
    },
  );
  save.addEventListener("click", () => void saveNow(currentOnSaved, currentOnSaveError));
  const remove = labelled(
    element("button", { type: "button", id: "btnDeleteNote", class: "icon-btn" }, svgIcon(Trash2)),
    (button) => {
      button.title = t("editor.delete");
      button.setAttribute("aria-label", t("common.delete"));
    },
  );
  remove.addEventListener("click", () => {
    const question = { title: t("dialog.deleteNoteTitle"), message: t("dialog.deleteNoteMsg") };
    void features.navigation.performDelete(note.relPath, "note", question);
  });
  const metaLabel = (key: "editor.category" | "editor.tags") =>
    labelled(element("span", { class: "note-meta-label" }), (label) => {
      label.textContent = t(key);
    });

  const header = element(
    "header",
    { class: "note-header" },
    element("div", { class: "note-document-title" }, title.element, pin.element),
    element("div", { class: "note-document-actions" }, saveState.label, save, remove),
    element(
      "div",
      { class: "note-document-meta" },
      element("div", { class: "note-meta-pair" }, metaLabel("editor.category"), category.element),
      element(
        "div",
        { class: "note-meta-pair note-meta-tags" },
        metaLabel("editor.tags"),
        tags.element,
      ),
      belongsTo.element,
      element("div", { id: "incomingLinks", class: "incoming-links" }),
    ),
  );
  const toolbar = createToolbar(archive.element);
  const editorContainer = labelled(
    element("div", { id: "editorContainer", class: "editor-pane", role: "group" }),
    (pane) => pane.setAttribute("aria-label", "Markdown"),
  );
  const previewContainer = labelled(
    element("div", { id: "previewContainer", class: "preview-pane", role: "region", tabindex: 0 }),
    (pane) => pane.setAttribute("aria-label", t("app.ed.previewAria")),
  );
  wirePreviewActions(previewContainer, note);
  const resizer = labelled(
    element("div", { id: "splitResizer", class: "split-resizer" }),
    (handle) => {
      handle.title = t("editor.dragSplitResizer");
      handle.setAttribute("aria-label", t("editor.splitResizerAria"));
    },
  );
  const rail = labelled(element("aside", { id: "noteRail", class: "note-rail" }), (aside) =>
    aside.setAttribute("aria-label", t("app.dash.backlinksAria")),
  );
  const warning = labelled(element("p", { class: "note-warning", hidden: true }), (paragraph) => {
    paragraph.textContent = t("app.ed.invalidFrontmatterWarning");
  });
  const page = element(
    "div",
    { class: "note-page" },
    header,
    toolbar.element,
    warning,
    element(
      "div",
      { id: "noteSplit", class: "note-split mode-split" },
      editorContainer,
      resizer,
      previewContainer,
      rail,
    ),
    element("div", { class: "note-bottombar" }, ...figures.elements, saveState.savedAt),
  );

  const parts: HeaderPart[] = [pin, title, category, tags, belongsTo, archive];
  const showHeader = () => {
    for (const part of parts) part.show();
    showDates(note);
  };
  return {
    element: page,
    note,
    editorContainer,
    previewContainer,
    saveState,
    figures,
    warning,
    showHeader,
    label() {
      for (const write of labels) write();
      toolbar.label();
      showHeader();
      saveState.show();
      figures.show();
    },
  };
}

function archiveButton(note: ShownNote): HeaderPart {
  const button = element(
    "button",
    { type: "button", id: "btnArchiveNote", class: "toolbar-btn" },
    svgIcon(Archive),
  );
  button.addEventListener("click", () => {
    const { relPath, frontmatter } = note;
    void (isArchived(frontmatter) ? restoreNoteFlow(relPath) : archiveNoteFlow(relPath));
  });
  return {
    element: button,
    show() {
      const archived = isArchived(note.frontmatter);
      const name = t(archived ? "editor.restoreNote" : "editor.archiveNote");
      button.classList.toggle("active", archived);
      button.title = name;
      button.setAttribute("aria-label", name);
    },
  };
}

/** The element belongs to the window: it outlives every page. */
function showDates({ frontmatter }: ShownNote): void {
  const [created, modified] = [frontmatter.created, frontmatter.modified].map((date) =>
    date ? formatDate(String(date)) : "",
  );
  els.topbarNoteDates.textContent = created
    ? t("app.ed.createdModified", { created, modified: modified || created })
    : "";
}
