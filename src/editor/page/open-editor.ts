// Opens a note, an inbox entry or a draft in the editor.
import { inTurns, type Steps } from "../../basics/common/steps";
import type { FrontMatter, NoteRecord, TextDamage, WrittenNote } from "../../wiki/common/records";
import { WIKI_SETTINGS } from "../../wiki/common/settings";
import type { EditorSettings } from "./component/markdown-editor";
import {
  buildEditorAhead,
  type EditorPage,
  mountEditor,
  moveEditor,
  type TextAhead,
} from "./current-editor";
import { editorServices } from "./editor-services";
import { settingsFor } from "./editor-settings";
import { drawPreviewAhead } from "./live-preview";
import {
  continueSession,
  getOpenRelPath,
  getOpenVersion,
  isDirty,
  runningSaveOf,
  showsNoteVersion,
} from "./note-session";
import { openView } from "./open-view";
import { startBelowHeading } from "./writing-start";

const AUTO_SAVE = WIKI_SETTINGS.editor.standard.autoSave;

export interface OpenNoteOptions extends EditorPage, Partial<EditorSettings> {
  relPath: string;
  /** 0 switches autosave off. */
  autoSaveSeconds?: number;
  onSaved?: (written: WrittenNote) => void;
  onSaveError?: (error: unknown) => void;
  /** What was made ready of this note; without it the note is read now. */
  ahead?: NoteAhead | undefined;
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

/** A note on its way: being read, and in part drawn already. It is opened once, or dropped. */
export interface NoteAhead extends TextAhead {
  readonly reading: Promise<Reading>;
  isOver: boolean;
}

export function readNoteAhead(relPath: string): NoteAhead {
  const reading = readSavedNote(relPath);
  // Opening the note meets the same failure and tells of it.
  reading.catch(() => {});
  return { reading, isOver: false };
}

/** The preview and the editor of the note, for the page that will show it. */
export async function buildNoteAhead(
  ahead: NoteAhead,
  page: EditorPage & Partial<EditorSettings>,
): Promise<void> {
  const { note } = await ahead.reading;
  await inTurns(buildInSteps(ahead, note, page));
}

function* buildInSteps(
  ahead: NoteAhead,
  { relPath, body, invalidFrontmatter }: NoteRecord,
  page: EditorPage & Partial<EditorSettings>,
): Steps<void> {
  if (ahead.isOver) return;
  ahead.preview = yield* drawPreviewAhead(page.previewContainer, body, page);
  yield;
  const needsEditor = getOpenRelPath() !== relPath && !invalidFrontmatter;
  if (needsEditor && !ahead.isOver) ahead.editor = buildEditorAhead(page, body, settingsFor(page));
}

/** For a note that is not opened after all. */
export function dropNoteAhead(ahead: NoteAhead): void {
  ahead.isOver = true;
  ahead.editor?.view.destroy();
}

/**
 * Opens a note in place of whatever is open, which must be saved before. An editor that already
 * holds this version of the note, or unsaved text of it, moves into the new page as it is.
 */
export async function openNoteInEditor(options: OpenNoteOptions): Promise<OpenedNote | null> {
  const { relPath, shouldMount, onSaved, onSaveError, autoSaveSeconds = AUTO_SAVE } = options;
  const { ahead = readNoteAhead(relPath) } = options;
  const { note, versionBefore } = await ahead.reading;
  if (shouldMount && !shouldMount()) {
    dropNoteAhead(ahead);
    return null;
  }
  ahead.isOver = true;

  const { frontmatter, body, version, damage } = note;
  const invalidFrontmatter = note.invalidFrontmatter === true;
  const settings = settingsFor(options);
  const reports = { onSaved, onSaveError };
  const open = getOpenRelPath() === relPath ? openView : null;
  // What was read is outdated when a save ended meanwhile.
  const isCurrent = showsNoteVersion(relPath, version) || getOpenVersion() !== versionBefore;
  if (open && (isDirty() || (isCurrent && !invalidFrontmatter && !open.state.readOnly))) {
    continueSession(reports, autoSaveSeconds);
    moveEditor(options, settings, ahead);
    return { frontmatter, body: open.state.sliceDoc(), invalidFrontmatter, damage };
  }
  const text = { doc: body, readOnly: invalidFrontmatter, relPath, version };
  mountEditor(options, { ...text, reports, autosaveSeconds: autoSaveSeconds }, settings, ahead);
  placeCursorBelowLeadingHeading();
  return { frontmatter, body, invalidFrontmatter, damage };
}

async function readSavedNote(relPath: string): Promise<Reading> {
  for (let save = runningSaveOf(relPath); save; save = runningSaveOf(relPath)) await save;
  const versionBefore = getOpenVersion();
  return { note: await editorServices().readNote(relPath), versionBefore };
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
  if (openView) startBelowHeading(openView);
}
