// The one open editor and the page that shows it, with the preview beside the text.
import {
  type ChangeDesc,
  ChangeSet,
  type StateEffect,
  type Text,
  Transaction,
} from "@codemirror/state";
import type { EditorView } from "@codemirror/view";
import { t } from "../../i18n/page/i18n";
import { whenComposed } from "./component/composing";
import { takeLineEndings, textForFile } from "./component/line-endings";
import {
  changeEditorSettings,
  createMarkdownEditor,
  cursorPosition,
  type EditorCursorPosition,
  type EditorSettings,
  moveMarkdownEditor,
} from "./component/markdown-editor";
import type { SlashCommandHandler } from "./component/slash-command";
import { differingPart, differingParts } from "./component/text-difference";
import type { GetNoteIndex } from "./component/wikilink-completion";
import { movePlaces } from "./held-places";
import {
  closePreview,
  finishPreviewDrawing,
  openPreview,
  type PreviewAhead,
  refreshPreview,
  showSearchInPreview,
} from "./live-preview";
import {
  beginSession,
  endSession,
  type FollowingText,
  getOpenRelPath,
  isDirty,
  noteTextChanged,
  type SaveReports,
} from "./note-session";
import { setOpenView, openView as view } from "./open-view";
import { keepPreviewInStep, syncScrolling } from "./scroll-sync";
import { editorPane, previewPane } from "./text-panes";
import {
  followCursor,
  forgetWritingStart,
  moveWritingStart,
  separateFirstParagraph,
} from "./writing-start";

/** The page around the editor, and what it wants to learn. */
export interface EditorPage {
  editorContainer: HTMLElement;
  previewContainer: HTMLElement;
  /** Absolute path of the wiki folder, for the images of the preview. */
  projectPath?: string | null;
  getNoteIndex?: GetNoteIndex;
  onCursorActivity?: (position: EditorCursorPosition) => void;
  onSlashCommand?: SlashCommandHandler;
  /** The text of a note comes along once typing pauses, that of a draft with every change. */
  onChange?: (dirty: boolean, text?: string) => void;
  onPreviewRendered?: (previewContainer: HTMLElement, text: string) => void;
}

export interface EditorText {
  doc: string;
  readOnly: boolean;
  /** Only notes have a path and a version; other texts are never saved from here. */
  relPath?: string;
  version?: string;
  reports?: SaveReports;
  autosaveSeconds?: number;
}

/** Built out of sight for the text that is mounted next. */
export interface EditorAhead {
  readonly view: EditorView;
  readonly doc: string;
  readonly settings: EditorSettings;
  /** By them it has marked its links. */
  readonly notes: ReturnType<GetNoteIndex> | undefined;
}

/** What is ready of a note before its page is shown. */
export interface TextAhead {
  editor?: EditorAhead | null;
  preview?: PreviewAhead | null;
}

const TYPING_PAUSE_MS = 180;

let page: EditorPage | null = null;
/** Ends what the editor has attached to its page. */
let leavePage = () => {};
let pauseTimer: ReturnType<typeof setTimeout> | undefined;
/** Where the cursor was in the note that was closed or moved last, and what was in sight. */
let lastSelection: {
  relPath: string;
  doc: Text;
  anchor: number;
  head: number;
  sight: StateEffect<unknown>;
} | null = null;

/** Also where nothing is open. */
export const isReadOnly = (): boolean => view?.state.readOnly ?? true;

/** Takes the place of whatever is open, without saving it. */
export function mountEditor(
  shownOn: EditorPage,
  text: EditorText,
  settings: EditorSettings,
  ahead: TextAhead = {},
): void {
  takeDown();
  endSession();
  page = shownOn;
  const { doc, readOnly, relPath = null, version = null, reports = {} } = text;
  const readText = () => (view ? textForFile(view.state) : doc);
  const note = { relPath, version, readText, reports, ...(!readOnly && { following }) };
  beginSession(note, text.autosaveSeconds ?? 0);
  const isReady = isUsable(ahead.editor, text, settings);
  if (!isReady) ahead.editor?.view.destroy();
  const editor = (isReady && ahead.editor?.view) || createEditor(doc, settings, readOnly);
  setOpenView(editor);
  // Attached anew it would be laid out anew.
  if (editor.dom.parentElement !== shownOn.editorContainer) {
    shownOn.editorContainer.append(editor.dom);
  }
  cursorMoved(cursorPosition(editor.state));
  leavePage = enterPage(editor, shownOn, { ahead });
}

/** So that the frame which shows the text has less to do. Whoever doesn't mount it destroys its view. */
export function buildEditorAhead(
  { editorContainer, getNoteIndex }: EditorPage,
  doc: string,
  settings: EditorSettings,
): EditorAhead {
  const built = createEditor(doc, settings, false, getNoteIndex);
  editorContainer.append(built.dom);
  return { view: built, doc, settings, notes: getNoteIndex?.() };
}

/** One that was built for another text, or with other settings, is of no use any more. */
function isUsable(
  built: EditorAhead | null | undefined,
  text: EditorText,
  settings: EditorSettings,
): boolean {
  const isSame = (name: string) =>
    built?.settings[name as keyof EditorSettings] === settings[name as keyof EditorSettings];
  const isCurrent = built?.doc === text.doc && built.notes === page?.getNoteIndex?.();
  return isCurrent && !text.readOnly && Object.keys(settings).every(isSame);
}

function createEditor(
  doc: string,
  settings: EditorSettings,
  readOnly: boolean,
  getNoteIndex = noteIndex,
): EditorView {
  return createMarkdownEditor({
    doc,
    settings,
    readOnly,
    getNoteIndex,
    ariaLabel: () => t("app.ed.contentAria"),
    completionDetailLabel: t("app.ed.completionNote"),
    onChange: textChanged,
    onCursorActivity: cursorMoved,
    getSlashCommand: () => page?.onSlashCommand,
    onSearchQueryChange: showSearchInPreview,
  });
}

function cursorMoved(position: EditorCursorPosition): void {
  if (view) followCursor(view);
  page?.onCursorActivity?.(position);
}

/** The editor goes on with its text, selection and undo history on a page that was built anew. */
export function moveEditor(
  shownOn: EditorPage,
  settings: Partial<EditorSettings> = {},
  ahead: TextAhead = {},
): void {
  if (!view) return;
  rememberSelection(view);
  leavePage();
  page = shownOn;
  moveMarkdownEditor(view, shownOn.editorContainer, noteIndex);
  changeEditorSettings(view, settings);
  ahead.editor?.view.destroy();
  leavePage = enterPage(view, shownOn, { ahead, scrolling: { stay: true } });
  if (isDirty()) shownOn.onChange?.(true, view.state.sliceDoc());
  shownOn.onCursorActivity?.(cursorPosition(view.state));
}

/** Set while the text takes the changes of its file, which are no news for that. */
let isFollowing = false;

const following: FollowingText = {
  whenReady: async () => void (view && (await whenComposed(view))),
  follow(stored, file, written) {
    if (!view) return written;
    const [before, after] = [stored, file].map((text) => text.replace(/\r\n?/g, "\n"));
    const changes = ChangeSet.of(differingParts(before ?? "", after ?? ""), before?.length ?? 0);
    const stillWritten = written?.mapDesc(changes, true) ?? null;
    isFollowing = true;
    view.dispatch({
      changes: written ? changes.map(written) : changes,
      effects: takeLineEndings(file, stillWritten),
      // Who takes back what was typed last doesn't mean this.
      annotations: Transaction.addToHistory.of(false),
    });
    isFollowing = false;
    return stillWritten;
  },
};

/** The text is still the open one: closing it ends that too. */
export function takeDown(): void {
  endPause();
  forgetWritingStart();
  if (view) rememberSelection(view);
  leavePage();
  leavePage = () => {};
  view?.destroy();
  setOpenView(null);
  page = null;
  closePreview();
}

/** Draws the whole newest text at once. */
export function finishPreview(): void {
  if (pauseTimer !== undefined) typingPaused();
  finishPreviewDrawing();
}

/** Brings back cursor and place of the same note after its page was built anew; answers `focus`. */
export function restoreEditorViewState({ focus = false } = {}): boolean {
  const relPath = getOpenRelPath();
  if (!view || !relPath) return false;
  if (lastSelection?.relPath === relPath) {
    const { doc, selection } = view.state;
    // Another program, or a plugin, may have changed the text before it.
    const { doc: lastDoc } = lastSelection;
    const change = lastDoc.eq(doc) ? [] : differingPart(String(lastDoc), String(doc));
    const changes = ChangeSet.of(change ?? [], lastDoc.length);
    const [anchor, head] = [
      changes.mapPos(lastSelection.anchor),
      changes.mapPos(lastSelection.head),
    ];
    const isThere = selection.main.anchor === anchor && selection.main.head === head;
    const sight = lastSelection.sight.map(changes);
    if (!isThere || change) {
      view.dispatch({ selection: { anchor, head }, effects: sight ? [sight] : [] });
    }
  }
  if (focus) view.focus();
  return focus;
}

function enterPage(
  editor: EditorView,
  shownOn: EditorPage,
  { ahead, scrolling }: { ahead: TextAhead; scrolling?: { stay: boolean } },
) {
  const { editorContainer, previewContainer } = shownOn;
  // A click always chooses the place to write.
  editorContainer.addEventListener("mousedown", forgetWritingStart, true);
  openPreview(
    previewContainer,
    {
      readText: () => (isUnreadableNote(editor) ? withHeadAsCode : String)(editor.state.sliceDoc()),
      getNoteIndex: noteIndex,
      projectPath: shownOn.projectPath ?? null,
      onRendered(pane, text) {
        if (editor.state.readOnly) takeToolsAway(pane);
        keepPreviewInStep();
        shownOn.onPreviewRendered?.(pane, text);
      },
    },
    ahead.preview,
  );
  const preview = previewPane(previewContainer);
  const endScrolling = syncScrolling({ editor: editorPane(editor), preview }, scrolling);
  return () => {
    editorContainer.removeEventListener("mousedown", forgetWritingStart, true);
    endScrolling();
  };
}

/** Nothing in the preview of a text that can't be changed may look as if it could be. */
function takeToolsAway(preview: HTMLElement): void {
  for (const box of preview.querySelectorAll("input")) box.disabled = true;
  for (const table of preview.querySelectorAll("table")) {
    table.removeAttribute("title");
    table.removeAttribute("tabindex");
  }
}

function textChanged(changes: ChangeDesc): void {
  if (!view) return;
  movePlaces(changes);
  if (isFollowing) moveWritingStart(changes);
  else {
    separateFirstParagraph(view);
    noteTextChanged(changes);
  }
  const isNote = getOpenRelPath() !== null;
  page?.onChange?.(isDirty(), isNote ? undefined : view.state.sliceDoc());
  endPause();
  pauseTimer = setTimeout(typingPaused, TYPING_PAUSE_MS);
}

/** Work on the whole text waits until no key is pressed. */
function typingPaused(): void {
  endPause();
  if (!view) return;
  page?.onChange?.(isDirty(), view.state.sliceDoc());
  refreshPreview();
}

function endPause(): void {
  clearTimeout(pauseTimer);
  pauseTimer = undefined;
}

function rememberSelection(editor: EditorView): void {
  const relPath = getOpenRelPath();
  const { anchor, head } = editor.state.selection.main;
  const sight = editor.scrollSnapshot();
  if (relPath) lastSelection = { relPath, doc: editor.state.doc, anchor, head, sight };
}

/** Its text begins with the head that could not be read. */
const isUnreadableNote = (editor: EditorView) => editor.state.readOnly && getOpenRelPath() !== null;

/** As Markdown the head would be a large heading. Every line keeps its place. */
function withHeadAsCode(text: string): string {
  return text.replace(/^---(\r?\n[\s\S]*?\n)---(?=\r?\n|$)/, "```yaml$1```");
}

const noteIndex: GetNoteIndex = () => page?.getNoteIndex?.() ?? [];
