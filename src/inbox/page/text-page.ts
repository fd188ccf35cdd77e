// The page of one entry or draft, laid out like that of a note: header, view buttons, editor beside
// preview, and foot. The elements have the names by which the note page's functions find them.
import { Columns2, Eye, MoveVertical, PencilLine } from "lucide-static";
import type { NoteIndexEntry } from "../../editor/common/note-index";
import { type Work, workInTurns } from "../../editor/common/steps";
import type { OpenTextOptions } from "../../editor/page/editor";
import { element } from "../../frame/page/element";
import { features } from "../../frame/page/features";
import { wikiSetting } from "../../frame/page/live-config";
import { countTextInSteps } from "../../frame/page/markdown-text";
import { applyNoteDatesPlacement } from "../../frame/page/placements";
import { els, setViewMode, state, VIEW_MODES } from "../../frame/page/state";
import { setGlobalEditorCounts, setGlobalEditorCursor } from "../../frame/page/status-bar";
import { svgIcon } from "../../frame/page/svg-icon";
import { wireSyncScroll } from "../../frame/page/sync-scroll";
import { countLabel, type MessageKey, t } from "../../i18n/page/i18n";
import type { TreeNode } from "../../wiki/common/records";
import { incomingAppendNoteOptions } from "./incoming-drafts";

const VIEWS: [mode: string, icon: string, name: MessageKey, hint: MessageKey][] = [
  ["editor", PencilLine, "editor.viewEditor", "editor.viewEditorTitle"],
  ["split", Columns2, "editor.viewSplit", "editor.viewSplitTitle"],
  ["preview", Eye, "editor.viewPreview", "editor.viewPreviewTitle"],
];

interface TextPageParts {
  title: HTMLElement;
  /** Texts of the line below the title. */
  facts: (string | HTMLElement)[];
  actions: HTMLElement[];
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
  const lines = element("span", { id: "statLines" });
  const words = element("span", { id: "statWords" });
  const cursor = element("span", { id: "statCursor" });
  let counts = { lines: 0, words: 0 };
  let position = { line: 1, column: 1 };
  let counting: Work | null = null;

  const showFigures = () => {
    lines.textContent = countLabel(
      counts.lines,
      t("editor.countLineSingular"),
      t("editor.countLinePlural"),
    );
    words.textContent = countLabel(
      counts.words,
      t("editor.countWordSingular"),
      t("editor.countWordPlural"),
    );
    cursor.textContent = t("editor.cursorPos", position);
    setGlobalEditorCounts(counts);
    setGlobalEditorCursor(position);
  };

  const editorContainer = element("div", {
    id: "editorContainer",
    class: "editor-pane",
    role: "group",
    "aria-label": "Markdown",
  });
  const previewContainer = element("div", {
    id: "previewContainer",
    class: "preview-pane",
    role: "region",
    tabindex: 0,
    "aria-label": t("app.ed.previewAria"),
  });
  const resizer = { id: "splitResizer", class: "split-resizer" };
  const page = element(
    "div",
    { class: "note-page incoming-text-page" },
    element(
      "header",
      { class: "note-header" },
      element("div", { class: "note-document-title" }, parts.title),
      element("div", { class: "note-document-actions" }, ...parts.actions),
      element("div", { class: "note-document-meta" }, ...parts.facts.map(buildFact)),
    ),
    buildToolbar(),
    element(
      "div",
      { id: "noteSplit", class: "note-split mode-split" },
      editorContainer,
      element("div", { ...resizer, title: t("editor.dragSplitResizer") }),
      previewContainer,
    ),
    element(
      "div",
      { class: "note-bottombar" },
      lines,
      words,
      element("span", { class: "spacer" }),
      cursor,
      ...(parts.foot ?? []),
    ),
  );
  const restoreFrame = () => {
    els.topbarNoteDates.textContent = dateLine;
    applyNoteDatesPlacement();
    showFigures();
  };
  els.contentScroll.replaceChildren(page);
  restoreFrame();
  features.note.applyViewMode();
  features.note.wireSplitResizer();

  return {
    element: page,
    restoreFrame,
    count(text) {
      counting?.stop();
      counting = workInTurns(countTextInSteps(text), (counted) => {
        counts = { lines: counted.lines, words: counted.words };
        if (page.isConnected) showFigures();
      });
    },
    editorOptions: {
      editorContainer,
      previewContainer,
      projectPath: state.project.path,
      tabSize: wikiSetting("editor").tabSize,
      getNoteIndex: noteIndex,
      onCursorActivity({ line, column }) {
        position = { line, column };
        showFigures();
      },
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
  const toggle = element(
    "div",
    { id: "viewToggle", class: "view-toggle" },
    ...VIEWS.map(([mode, icon, name, hint]) =>
      element(
        "button",
        { type: "button", "data-mode": mode, "aria-label": t(name), title: t(hint) },
        svgIcon(icon),
      ),
    ),
  );
  toggle.addEventListener("click", ({ target }) => {
    const chosen = (target as Element).closest<HTMLElement>("[data-mode]")?.dataset.mode;
    const mode = VIEW_MODES.find((known) => known === chosen);
    if (!mode) return;
    setViewMode(mode);
    features.note.applyViewMode();
  });
  const name = t("editor.viewGroup");
  return element(
    "div",
    { id: "editorToolbar", class: "note-toolbar", role: "toolbar", "aria-label": name },
    element("div", { class: "toolbar-group-controls" }, toggle, buildSyncScroll()),
  );
}

/** Only for as long as the page is shown. */
function buildSyncScroll(): HTMLElement {
  const button = element(
    "button",
    {
      type: "button",
      id: "btnSyncScroll",
      class: "toolbar-btn icon-btn sync-scroll-toggle",
      "aria-label": t("editor.syncScroll"),
    },
    svgIcon(MoveVertical),
  );
  wireSyncScroll(button);
  return button;
}

let indexed: { tree: readonly TreeNode[]; notes: readonly NoteIndexEntry[] } | null = null;

/** The same list for the same tree: the preview keeps what it worked out from it. */
function noteIndex(): readonly NoteIndexEntry[] {
  const { tree } = state;
  if (indexed?.tree !== tree) {
    const notes = incomingAppendNoteOptions().map(({ relPath, label }) => ({
      relPath,
      title: label,
    }));
    indexed = { tree, notes };
  }
  return indexed.notes;
}
