// What every page with an editor beside a preview is made of: the panes, the buttons that choose between
// them, and the figures in the foot. Editor and view mode find the elements by their ids.

import { Columns2, Eye, MoveVertical, PencilLine } from "lucide-static";
import { type Work, workInTurns } from "../../basics/common/steps";
import { countTextInSteps, type TextCounts } from "../../editor/common/markdown-text";
import type { NoteIndexEntry } from "../../editor/common/note-index";
import type { EditorCursorPosition } from "../../editor/page/editor";
import { focusEditor, setSyncScrollEnabled } from "../../editor/page/open-text";
import { countLabel, type MessageKey, t } from "../../i18n/page/i18n";
import { noteTitle } from "../../wiki/common/notes";
import type { NoteNode, TreeNode } from "../../wiki/common/records";
import { element } from "./element";
import { flattenNotes, setProjectSetting } from "./filesystem";
import { focusElement } from "./focus";
import { svgIcon } from "./icons";
import { wikiSetting } from "./live-config";
import { setViewMode, state, VIEW_MODES } from "./state";
import { setGlobalEditorCounts, setGlobalEditorCursor } from "./status-bar";
import { applyViewMode } from "./view-mode";

export interface WritingPanes {
  split: HTMLElement;
  editorContainer: HTMLElement;
  previewContainer: HTMLElement;
}

export interface ViewControls {
  toggle: HTMLElement;
  syncScroll: HTMLElement;
  /** Writes the names that the translation engine can't put together. */
  label(): void;
}

export interface TextFigures {
  elements: HTMLElement[];
  count(text: string): void;
  placeCursor(position: Pick<EditorCursorPosition, "line" | "column">): void;
  /** Says the same figures again, after a change of language. */
  show(): void;
}

const VIEWS: [mode: string, icon: string, name: MessageKey, hint: MessageKey][] = [
  ["editor", PencilLine, "editor.viewEditorTitle", "editor.viewEditor"],
  ["split", Columns2, "editor.viewSplitTitle", "editor.viewSplit"],
  ["preview", Eye, "editor.viewPreviewTitle", "editor.viewPreview"],
];

/** `beside` stands at the end, after the preview. */
export function createWritingPanes(...beside: HTMLElement[]): WritingPanes {
  const editorContainer = element("div", {
    id: "editorContainer",
    class: "editor-pane",
    role: "group",
    "aria-label": "Markdown",
  });
  const resizer = element("div", {
    id: "splitResizer",
    class: "split-resizer",
    "data-i18n-title": "editor.dragSplitResizer",
  });
  const previewContainer = element("div", {
    id: "previewContainer",
    class: "preview-pane",
    role: "region",
    tabindex: 0,
    "data-i18n-aria": "app.ed.previewAria",
  });
  const panes = [editorContainer, resizer, previewContainer, ...beside];
  const split = element(
    "div",
    { id: "noteSplit", class: `note-split mode-${state.viewMode}` },
    ...panes,
  );
  return { split, editorContainer, previewContainer };
}

/** The wiki remembers what is chosen on the page of a note, and nothing of the other pages. */
export function createViewControls({ isRemembered }: { isRemembered: boolean }): ViewControls {
  const remember = (key: "viewMode" | "syncScrollEnabled", value: unknown) => {
    if (isRemembered) setProjectSetting(key, value).catch(() => {});
  };
  const views = VIEWS.map(([mode, icon, name, hint]) => {
    const button = element("button", { type: "button", "data-mode": mode }, svgIcon(icon));
    return { button, label: () => nameButton(button, t(name), t(hint)) };
  });
  const toggle = element(
    "div",
    { id: "viewToggle", class: "view-toggle" },
    ...views.map(({ button }) => button),
  );
  toggle.addEventListener("click", ({ target }) => {
    const chosen = (target as Element).closest<HTMLElement>("[data-mode]")?.dataset.mode;
    const mode = VIEW_MODES.find((known) => known === chosen);
    if (!mode) return;
    setViewMode(mode);
    applyViewMode();
    // On the button, letters would be lost and no key would scroll.
    const preview = document.getElementById("previewContainer");
    if (mode === "preview" && preview) focusElement(preview);
    else focusEditor();
    remember("viewMode", mode);
  });
  const syncScroll = element(
    "button",
    {
      type: "button",
      id: "btnSyncScroll",
      class: "toolbar-btn icon-btn sync-scroll-toggle",
      "data-i18n-aria": "editor.syncScroll",
    },
    svgIcon(MoveVertical),
  );
  wireSyncScroll(syncScroll, (enabled) => remember("syncScrollEnabled", enabled));
  return {
    toggle,
    syncScroll,
    label() {
      for (const { label } of views) label();
    },
  };
}

/** For the screen reader and, with the hint, for the tooltip. */
export function nameButton(button: HTMLElement, name: string, hint?: string): void {
  button.title = hint ? `${name} (${hint})` : name;
  button.setAttribute("aria-label", name);
}

export function createTextFigures({ withReadTime }: { withReadTime: boolean }): TextFigures {
  const lines = element("span", { id: "statLines" });
  const words = element("span", { id: "statWords" });
  const cursor = element("span", { id: "statCursor" });
  /** Until they are known nothing is said: zeros would only flash up. */
  let counts: TextCounts | null = null;
  let position = { line: 1, column: 1 };
  let counting: Work | null = null;

  const show = () => {
    showCursor();
    if (!counts) return;
    lines.textContent = countLabel(
      counts.lines,
      t("editor.countLineSingular"),
      t("editor.countLinePlural"),
    );
    const wordCount = countLabel(
      counts.words,
      t("editor.countWordSingular"),
      t("editor.countWordPlural"),
    );
    const minutes = counts.words > 0 ? counts.readMinutes : undefined;
    const readTime = minutes === undefined ? "" : t("editor.readTimeMinutes", { minutes });
    words.textContent = readTime ? `${wordCount} · ${readTime}` : wordCount;
    setGlobalEditorCounts(counts);
  };
  const showCursor = () => {
    const { line, column } = position;
    cursor.textContent = t("editor.cursorPos", { line, column });
    setGlobalEditorCursor(position);
  };
  return {
    elements: [lines, words, element("span", { class: "spacer" }), cursor],
    count(text) {
      counting?.stop();
      const showCounted = ({ readMinutes, ...counted }: Required<TextCounts>) => {
        counts = withReadTime ? { ...counted, readMinutes } : counted;
        if (lines.isConnected) show();
      };
      // The text itself comes first.
      counting = workInTurns(countTextInSteps(text), showCounted, 0);
    },
    placeCursor({ line, column }) {
      position = { line, column };
      showCursor();
    },
    show,
  };
}

/** The choice stays while another view mode makes it meaningless. */
function wireSyncScroll(button: HTMLElement, onChoice: (enabled: boolean) => void): void {
  let enabled = wikiSetting("syncScrollEnabled");
  const show = () => {
    button.classList.toggle("active", enabled);
    button.setAttribute("aria-pressed", String(enabled));
  };
  show();
  button.addEventListener("click", () => {
    enabled = !enabled;
    show();
    setSyncScrollEnabled(enabled);
    onChoice(enabled);
  });
}

let indexed = {
  tree: [] as TreeNode[],
  notes: [] as NoteNode[],
  entries: [] as readonly NoteIndexEntry[],
};

/**
 * Every note that a wiki link can name, in the order of the tree. It is the same list as before unless
 * a title or a path has changed, so what was worked out from it stays valid.
 */
export function noteIndex(): readonly NoteIndexEntry[] {
  const { tree } = state;
  if (indexed.tree === tree) return indexed.entries;
  const notes = flattenNotes(tree);
  const isListed = (note: NoteNode, place: number) => {
    const entry = indexed.entries[place];
    return (
      note === indexed.notes[place] ||
      (note.relPath === entry?.relPath && noteTitle(note) === entry.title)
    );
  };
  const isSame = notes.length === indexed.notes.length && notes.every(isListed);
  const entries = isSame
    ? indexed.entries
    : notes.map((note) => ({ title: noteTitle(note), relPath: note.relPath }));
  indexed = { tree, notes, entries };
  return entries;
}
