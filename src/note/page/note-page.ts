// Draws the page on which one note is read and edited.

import { afterNextFrame } from "../../basics/common/steps";
import type { NoteIndexEntry } from "../../editor/common/note-index";
import {
  buildNoteAhead,
  dropNoteAhead,
  endRehearsal,
  type NoteAhead,
  type OpenedNote,
  openNoteInEditor,
  readNoteAhead,
  rehearseOpening,
  restoreEditorViewState,
  restorePlaces,
} from "../../editor/page/editor";
import {
  closeEditor,
  editorHasFocus,
  getEditorGeneration,
  getOpenRelPath,
  isDirty,
  notesStand,
  showsNoteVersion,
} from "../../editor/page/open-text";
import { showQuickFeedback } from "../../frame/page/dialogs/toast";
import { editorOptions } from "../../frame/page/editor-preferences";
import {
  isMissingEntryError,
  placeNow,
  readableIpcErrorMessage,
} from "../../frame/page/entry-mutation";
import { features, type PreparedView } from "../../frame/page/features";
import { findNode, readNote } from "../../frame/page/filesystem";
import { focusedElement } from "../../frame/page/focus";
import { wikiSetting } from "../../frame/page/live-config";
import { applyEditorToolbarPlacement, applyNoteDatesPlacement } from "../../frame/page/placements";
import { loadTree, refreshAfterSave } from "../../frame/page/refresh";
import { setActiveNav } from "../../frame/page/routes/active-nav";
import { setNoteBreadcrumb } from "../../frame/page/routes/breadcrumb";
import { activeUiDesign, currentRender } from "../../frame/page/routes/render";
import { noteRoute, setCurrentRoute } from "../../frame/page/routes/route";
import { navigateAfterEntryMutation, takeViewFocus } from "../../frame/page/routes/router";
import { wireSplitResizer } from "../../frame/page/split-resizer";
import { els, state } from "../../frame/page/state";
import { applyViewMode, focusCurrentWritingArea, isFocusMode } from "../../frame/page/view-mode";
import { noteIndex } from "../../frame/page/writing-page";
import { getLanguage, t } from "../../i18n/page/i18n";
import { setFocusMode } from "../../looks/page/theme";
import { noteTitle } from "../../wiki/common/notes";
import type { NoteNode, NoteRecord, WrittenNote } from "../../wiki/common/records";
import { renderIncomingLinks } from "./backlinks";
import { buildNotePage, type NotePage } from "./note-structure";
import { showTablePicker } from "./table-picker";
import { closeTagSuggestions } from "./tag-suggestions";
import { saveTextElsewhere } from "./unsaved-text";

interface ShownPage extends NotePage {
  /** What its editor and preview were drawn with; null until the note is open. */
  drawn: { generation: number; language: string; links: readonly NoteIndexEntry[] } | null;
}

/** Why a note can't be written: on its page, and once in full. */
const READ_ONLY_TEXTS = {
  notUtf8: ["app.ed.readOnlyEncoding", "app.ed.notUtf8Warning"],
  holdsNul: ["app.ed.readOnlyNul", "app.ed.holdsNulWarning"],
  head: ["app.ed.readOnlyHead", "app.ed.invalidFrontmatterWarning"],
} as const;

/** Stays on screen while the same note is drawn again, with everything that is typed or open. */
let shown: ShownPage | null = null;

document.addEventListener("vrelka-wiki:language-changed", () => {
  const page = shown;
  if (!page?.element.isConnected) return;
  page.label();
  applyViewMode();
  void showBacklinks(page, () => page === shown);
});

// Its controls go by the new path as soon as there is one.
window.addEventListener("vrelka:active-note-changed", ({ detail: { relPath } }) => {
  const isSame = shown?.drawn?.generation === getEditorGeneration();
  if (isSame && shown && relPath !== null) shown.note.relPath = relPath;
});

/** Builds the page while the one before still stands, so that the frame which shows it is in time. */
export function prepareNote(relPath: string): PreparedView {
  endRehearsal();
  const node = findNode(state.tree, relPath);
  const page = node?.type === "note" && !continuedPage(relPath) ? createPage(node) : null;
  const ahead = readNoteAhead(relPath);
  const language = getLanguage();
  const build = async () => {
    if (page) await buildNoteAhead(ahead, writingPageOf(page));
    await new Promise<void>(afterNextFrame);
  };
  return {
    ready: build(),
    draw: () => drawNote(relPath, { page: language === getLanguage() ? page : null, ahead }),
    drop: () => dropNoteAhead(ahead),
  };
}

/** So that the first note opens as quickly as the next ones. */
export function rehearseNotePage(): void {
  const buildStage = () => {
    const node = { relPath: "", frontmatter: {} };
    const { element: page, editorContainer, previewContainer } = buildNotePage(node, () => {});
    for (const part of page.querySelectorAll("[id]")) part.removeAttribute("id");
    return { page, editorPane: editorContainer, previewPane: previewContainer };
  };
  void rehearseOpening(buildStage, noteIndex);
}

export const renderNote = (relPath: string): Promise<void> => drawNote(relPath);

async function drawNote(
  relPath: string,
  prepared: { page: ShownPage | null; ahead?: NoteAhead } = { page: null },
): Promise<void> {
  const isCurrent = currentRender();
  const node = findNode(state.tree, relPath);
  if (node?.type !== "note") {
    if (await drawAtNewPlace(relPath, isCurrent)) return;
    await navigateAfterEntryMutation("#home", { replace: true });
    return;
  }
  const wasOpen = getOpenRelPath() === relPath;
  let hadFocus = wasOpen && editorHasFocus();
  // Who clicks into the text while it is read anew goes on there as well.
  const shouldMount = () => {
    hadFocus ||= wasOpen && editorHasFocus();
    return isCurrent();
  };
  const page = continuedPage(relPath) ?? prepared.page ?? createPage(node);
  // The note is read meanwhile, so that its text stands in the first frame.
  const opening = page.drawn ? null : openNote(page, shouldMount, prepared.ahead);
  setActiveNav(relPath);
  setNoteBreadcrumb(relPath, noteTitle(node));
  if (opening) showPage(page);
  shown = page;
  page.note.relPath = relPath;
  page.note.frontmatter = node.frontmatter;
  applyNoteDatesPlacement();
  page.label();
  applyViewMode();
  void showBacklinks(page, isCurrent);

  if (page.drawn) {
    if (prepared.ahead) dropNoteAhead(prepared.ahead);
    const stored = await readNote(relPath).catch((error) => hasLeft(relPath, error));
    if (!stored || !isCurrent()) return;
    if (isUpToDate(page, stored)) {
      page.note.frontmatter = stored.frontmatter;
      page.showHeader();
      return;
    }
  }
  let opened: OpenedNote | null;
  try {
    opened = await (opening ?? openNote(page, shouldMount));
  } catch (error) {
    if (isMissingEntryError(error) && (await drawAtNewPlace(relPath, isCurrent))) return;
    if (isCurrent()) showUnopened(page, error);
    return;
  }
  if (!opened || !isCurrent()) return;
  page.drawn = { generation: getEditorGeneration(), language: getLanguage(), links: noteIndex() };
  page.note.frontmatter = opened.frontmatter;
  page.showHeader();
  page.saveState.show();
  page.figures.count(opened.body);
  page.warning.hidden = !opened.invalidFrontmatter;
  page.element.classList.toggle("is-read-only", opened.invalidFrontmatter);
  applyViewMode();
  if (opened.invalidFrontmatter) {
    const [key, reason] = READ_ONLY_TEXTS[opened.damage ?? "head"];
    page.warning.dataset.i18n = key;
    page.warning.textContent = t(key);
    showQuickFeedback(t(reason));
  }
  if (wasOpen) restoreEditorViewState({ focus: hadFocus && !focusedElement() });
  if (takeViewFocus()) focusCurrentWritingArea();
  // A page that stays is where it was.
  if (opening) restoreScrolling(page);
}

/**
 * For a note that was asked for while it got another place, or in a list that is older than that. Answers
 * false where it has none.
 */
async function drawAtNewPlace(relPath: string, isCurrent: () => boolean): Promise<boolean> {
  await notesStand();
  const place = placeNow(relPath);
  if (place !== relPath) await loadTree();
  if (!isCurrent()) return true;
  if (place === relPath || !findNode(state.tree, place)) return false;
  setCurrentRoute(noteRoute(place), { replace: true });
  await drawNote(place);
  return true;
}

/** A title that was typed while others changed the notes gives the open one another place at once. */
async function hasLeft(relPath: string, failure: unknown): Promise<null> {
  await notesStand();
  if (getOpenRelPath() === relPath) throw failure;
  return null;
}

/** An empty page would look like an empty note, and the editor still holds the one before. */
function showUnopened({ element, warning, saveState }: ShownPage, error: unknown): void {
  console.error("[Vrelka Wiki] Notiz konnte nicht geöffnet werden:", error);
  if (!isDirty()) closeEditor();
  element.classList.add("is-read-only");
  saveState.label.textContent = "";
  delete warning.dataset.i18n;
  warning.textContent = isMissingEntryError(error)
    ? t("app.path.missing")
    : readableIpcErrorMessage(error) || t("app.ed.noteLoadFailed");
  warning.hidden = false;
  applyViewMode();
}

export async function saveShownTextElsewhere(): Promise<boolean> {
  return shown !== null && saveTextElsewhere(shown.note);
}

/** The page on screen, when its editor holds this note, perhaps under a new path. */
function continuedPage(relPath: string): ShownPage | null {
  const holdsNote =
    shown?.element.isConnected &&
    shown.drawn?.generation === getEditorGeneration() &&
    getOpenRelPath() === relPath;
  return holdsNote ? shown : null;
}

function createPage({ relPath, frontmatter }: NoteNode): ShownPage {
  return { ...buildNotePage({ relPath, frontmatter }, refreshAfterSave), drawn: null };
}

function showPage(page: ShownPage): void {
  closeTagSuggestions();
  els.contentScroll.replaceChildren(page.element);
  applyEditorToolbarPlacement(activeUiDesign());
  features.plugins.updateEditorPluginToolbar();
  setFocusMode(isFocusMode(), {
    editorEl: page.editorContainer,
    focusButton: document.getElementById("btnFocusMode"),
  });
  wireSplitResizer();
}

function openNote(
  page: ShownPage,
  shouldMount: () => boolean,
  ahead?: NoteAhead,
): Promise<OpenedNote | null> {
  return openNoteInEditor({
    ahead,
    relPath: page.note.relPath,
    shouldMount,
    ...writingPageOf(page),
    onChange: (_dirty, text) => {
      page.saveState.show();
      if (text !== undefined) page.figures.count(text);
    },
    onCursorActivity: page.figures.placeCursor,
    onSlashCommand: (_table, place) => showTablePicker(place),
    ...saveHooksOf(page),
  });
}

function writingPageOf({ editorContainer, previewContainer }: ShownPage) {
  const place = { projectPath: state.project.path, getNoteIndex: noteIndex };
  return { editorContainer, previewContainer, ...place, ...editorOptions() };
}

function saveHooksOf(page: ShownPage) {
  return {
    onSaved({ frontmatter }: WrittenNote) {
      page.note.frontmatter = frontmatter;
      page.saveState.saved();
      page.showHeader();
      refreshAfterSave();
    },
    onSaveError: page.saveState.failed,
  };
}

/** Unsaved text counts more than what another program wrote; saving it will tell of the conflict. */
function isUpToDate({ drawn, warning }: ShownPage, stored: NoteRecord): boolean {
  const canBeWritten = stored.invalidFrontmatter !== true;
  const sameText =
    isDirty() ||
    (canBeWritten === warning.hidden && showsNoteVersion(stored.relPath, stored.version));
  return sameText && drawn?.links === noteIndex() && drawn.language === getLanguage();
}

async function showBacklinks({ note }: ShownPage, isCurrent: () => boolean): Promise<void> {
  try {
    await renderIncomingLinks(note.relPath, noteTitle(note), isCurrent);
  } catch (error) {
    console.error("[Vrelka Wiki] Rückverweise konnten nicht geladen werden", error);
  }
}

function restoreScrolling({ note, editorContainer }: ShownPage): void {
  const { relPath } = note;
  // By then the editor has measured its first lines.
  afterNextFrame(() => {
    const positions = wikiSetting("noteScrollPositions");
    const isShown = getOpenRelPath() === relPath && editorContainer.isConnected;
    if (isShown && Object.hasOwn(positions, relPath)) restorePlaces(positions[relPath] ?? {});
  });
}
