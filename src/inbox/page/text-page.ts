// The page of one entry or draft, laid out like that of a note: header, view buttons, editor beside
// preview, and foot.
import type { OpenTextOptions } from "../../editor/page/editor";
import { element } from "../../frame/page/element";
import { features } from "../../frame/page/features";
import { wikiSetting } from "../../frame/page/live-config";
import { applyNoteDatesPlacement } from "../../frame/page/placements";
import { wireSplitResizer } from "../../frame/page/split-resizer";
import { els, state } from "../../frame/page/state";
import { applyViewMode } from "../../frame/page/view-mode";
import {
  createTextFigures,
  createViewControls,
  createWritingPanes,
  noteIndex,
} from "../../frame/page/writing-page";
import { applyI18n } from "../../i18n/page/i18n";

interface TextPageParts {
  title: HTMLElement;
  /** Texts of the line below the title. */
  facts: (string | HTMLElement)[];
  actions: HTMLElement[];
  /** Only for a text that can't be changed: says so, and what to do. */
  readOnlyHint?: string;
  foot?: HTMLElement[];
}

export interface TextPage {
  element: HTMLElement;
  count(text: string): void;
  /** Says figures and date line again: every drawing of a route clears them. */
  restoreFrame(): void;
  /** What both kinds of text hand to the editor. */
  editorOptions: Omit<OpenTextOptions, "content">;
}

/** Puts the page into the window. `dateLine` stands where a note has its dates. */
export function showTextPage(parts: TextPageParts, dateLine: string): TextPage {
  const { split, editorContainer, previewContainer } = createWritingPanes();
  features.note.wirePreviewActions(previewContainer, { relPath: "" });
  const figures = createTextFigures({ withReadTime: false });
  const hint = parts.readOnlyHint;
  const page = element(
    "div",
    { class: `note-page incoming-text-page${hint ? " is-read-only" : ""}` },
    element(
      "header",
      { class: "note-header" },
      element("div", { class: "note-document-title" }, parts.title),
      element("div", { class: "note-document-actions" }, ...parts.actions),
      element("div", { class: "note-document-meta" }, ...parts.facts.map(buildFact)),
    ),
    buildToolbar(),
    ...(hint ? [element("p", { class: "note-warning incoming-hint" }, hint)] : []),
    split,
    element("div", { class: "note-bottombar" }, ...figures.elements, ...(parts.foot ?? [])),
  );
  applyI18n(page);
  const restoreFrame = () => {
    els.topbarNoteDates.textContent = dateLine;
    applyNoteDatesPlacement();
    figures.show();
  };
  els.contentScroll.replaceChildren(page);
  restoreFrame();
  applyViewMode();
  wireSplitResizer();

  return {
    element: page,
    restoreFrame,
    count: figures.count,
    editorOptions: {
      editorContainer,
      previewContainer,
      projectPath: state.project.path,
      tabSize: wikiSetting("editor").tabSize,
      getNoteIndex: noteIndex,
      onCursorActivity: figures.placeCursor,
    },
  };
}

/** In place of a page that could not be drawn. */
export function showTextPageFailure(heading: string, title: string, body: string): void {
  const failure = element(
    "div",
    { class: "empty-state", role: "alert" },
    element("h2", { class: "empty-state-title" }, title),
    element("p", { class: "empty-state-body" }, body),
  );
  const top = element("h1", { class: "home-heading" }, heading);
  els.contentScroll.replaceChildren(element("div", { class: "overview-page" }, top, failure));
}

const buildFact = (fact: string | HTMLElement): HTMLElement =>
  typeof fact === "string" ? element("span", { class: "note-meta-pair" }, fact) : fact;

function buildToolbar(): HTMLElement {
  const { toggle, syncScroll, label } = createViewControls({ isRemembered: false });
  label();
  const controls = element("div", { class: "toolbar-group-controls" }, toggle, syncScroll);
  const name = { "data-i18n-aria": "editor.viewGroup" };
  const look = { id: "editorToolbar", class: "note-toolbar", role: "toolbar" };
  return element("div", { ...look, ...name }, controls);
}
