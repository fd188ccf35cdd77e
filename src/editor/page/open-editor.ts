// Opens a note, an inbox entry or a draft in the editor.
import type { Steps } from "../../basics/common/steps";
import type { FrontMatter, NoteRecord, TextDamage, WrittenNote } from "../../wiki/common/records";
import { WIKI_SETTINGS } from "../../wiki/common/settings";
import type { EditorSettings } from "./component/markdown-editor";
import {
  buildEditorAhead,
  dropEditorAhead,
  type EditorPage,
  mountEditor,
  moveEditor,
  openView,
} from "./current-editor";
import { editorServices } from "./editor-services";
import { settingsFor } from "./editor-settings";
import { beginPreview } from "./live-preview";
import {
  continueSession,
  getOpenRelPath,
  getOpenVersion,
  isDirty,
  runningSaveOf,
} from "./note-session";
import { startBelowHeading } from "./writing-start";

const AUTO_SAVE = WIKI_SETTINGS.editor.standard.autoSave;

export interface OpenNoteOptions extends EditorPage, Partial<EditorSettings> {
  relPath: string;
  /** 0 switches autosave off. */
  autoSaveSeconds?: number;
  onSaved?: (written: WrittenNote) => void;
  onSaveError?: (error: unknown) => void;
  /** Asked once the note is read: false when the page has moved on meanwhile. */
  shouldMount?: () => boolean;
}

export interface OpenTextOptions extends EditorPage {
  content?: string | null;
  tabSize?: number;
}

export interface OpenedNote {
  frontmatter: FrontMatter;
  body: string;
  invalidFrontmatter: boolean;
  damage: TextDamage | undefined;
}

interface Reading {
  note: NoteRecord;
  /** The open note's version when the reading began. */
  versionBefore: string | null;
}

/** For the page that is drawn next. */
let readAhead: { relPath: string; reading: Promise<Reading> } | null = null;

/**
 * A page that is drawn in the same turn can then open the note without a wait. Meanwhile `build` may
 * make ready what it needs of the editor.
 */
export async function readNoteAhead(
  relPath: string,
  build?: (note: NoteRecord) => Promise<void>,
): Promise<void> {
  const ahead = { relPath, reading: readSavedNote(relPath) };
  readAhead = ahead;
  try {
    const { note } = await ahead.reading;
    await build?.(note);
  } catch {
    // Opening the note meets the same failure and tells of it.
  }
  // By then the file may have changed.
  setTimeout(() => {
    if (!readAhead || readAhead === ahead) forgetNoteAhead();
  });
}

/** What was read or built for the next page is outdated, or will not be shown. */
export function forgetNoteAhead(): void {
  readAhead = null;
  dropEditorAhead();
}

/** The preview and the editor of a note that is about to be opened on this page. */
export function* buildNoteAhead(
  { relPath, body, invalidFrontmatter }: NoteRecord,
  page: EditorPage & Partial<EditorSettings>,
): Steps<void> {
  yield* beginPreview(page.previewContainer, body, page);
  yield;
  const needsEditor = getOpenRelPath() !== relPath && !invalidFrontmatter;
  if (needsEditor) buildEditorAhead(page, body, settingsFor(page));
}

/**
 * Opens a note in place of whatever is open, which must be saved before. An editor that already
 * holds this version of the note, or unsaved text of it, moves into the new page as it is.
 */
export async function openNoteInEditor(options: OpenNoteOptions): Promise<OpenedNote | null> {
  const { relPath, shouldMount, onSaved, onSaveError, autoSaveSeconds = AUTO_SAVE } = options;
  const reading = readAhead?.relPath === relPath ? readAhead.reading : readSavedNote(relPath);
  readAhead = null;
  const { note, versionBefore } = await reading;
  if (shouldMount && !shouldMount()) return null;

  const { frontmatter, body, version, damage } = note;
  const invalidFrontmatter = note.invalidFrontmatter === true;
  const settings = settingsFor(options);
  const reports = { onSaved, onSaveError };
  const open = getOpenRelPath() === relPath ? openView() : null;
  // What was read is outdated when a save ended meanwhile.
  const isCurrent = showsNoteVersion(relPath, version) || getOpenVersion() !== versionBefore;
  if (open && (isDirty() || (isCurrent && !invalidFrontmatter && !open.state.readOnly))) {
    continueSession(reports, autoSaveSeconds);
    moveEditor(options, settings);
    return { frontmatter, body: open.state.sliceDoc(), invalidFrontmatter, damage };
  }
  const text = { doc: body, readOnly: invalidFrontmatter, relPath, version };
  mountEditor(options, { ...text, reports, autosaveSeconds: autoSaveSeconds }, settings);
  placeCursorBelowLeadingHeading();
  return { frontmatter, body, invalidFrontmatter, damage };
}

async function readSavedNote(relPath: string): Promise<Reading> {
  for (let save = runningSaveOf(relPath); save; save = runningSaveOf(relPath)) await save;
  const versionBefore = getOpenVersion();
  return { note: await editorServices().readNote(relPath), versionBefore };
}

/** Whether the open editor shows exactly this version: then its page need not be built anew. */
export function showsNoteVersion(relPath: string, version: string): boolean {
  return getOpenRelPath() === relPath && getOpenVersion() === version;
}

/** Shows the text of an inbox entry, which can't be changed. */
export function openIncomingInEditor(options: OpenTextOptions): void {
  mountEditor(options, { doc: options.content ?? "", readOnly: true }, settingsFor(options));
}

/** Opens a text that is no note yet; its page stores it. */
export function openNoteDraftInEditor(options: OpenTextOptions): void {
  mountEditor(options, { doc: options.content ?? "", readOnly: false }, settingsFor(options));
}

export function placeCursorBelowLeadingHeading(): void {
  const view = openView();
  if (view) startBelowHeading(view);
}
