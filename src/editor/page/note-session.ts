// The text in the open editor as a note on disk: its version, what is unsaved, and its saves.
// Only one save runs at a time, also across notes.
import type { ChangeDesc } from "@codemirror/state";
import { messageOf } from "../../basics/common/errors";
import type { WrittenNote } from "../../wiki/common/records";
import { editorServices } from "./editor-services";
import { forgetUnsaved, handOverUnsaved, keepUnsaved } from "./unsaved-text";

export { forgetUnsaved, handOverUnsaved, keepUnsaved };

export interface SaveReports {
  onSaved?: ((written: WrittenNote) => void) | undefined;
  onSaveError?: ((error: unknown) => void) | undefined;
}

export interface OpenNoteIdentity {
  relPath: string;
  generation: number;
  revision: number;
}

/** How an open text follows its file. */
export interface FollowingText {
  /** Resolves once the text takes a change: nobody is in the middle of a letter. */
  whenReady(): Promise<void>;
  /**
   * Makes of it what the file has become, with what is written since `stored` and not saved yet. Answers how
   * it differs from the file then.
   */
  follow(stored: string, file: string, written: ChangeDesc | null): ChangeDesc | null;
}

interface Session {
  /** Null for texts that are no note yet: they are never saved here. */
  relPath: string | null;
  /** The stored body's version as last reported; null without a note. */
  version: string | null;
  /** The text for the file, read at the moment of saving. */
  readText: () => string;
  /** None for a text that can't be changed. */
  following?: FollowingText;
  /** The text of that version. */
  stored: string;
  /** How the open text differs from it. */
  written: ChangeDesc | null;
  /** How it differs from the text that is being saved. */
  writtenSince: ChangeDesc | null;
  reports: SaveReports;
  dirty: boolean;
  /** Counts the changes since the text was opened. */
  revision: number;
  /** Why the last save that failed did so. */
  error?: unknown;
}

interface RunningSave {
  /** Both are null while saves are held back. */
  session: Session | null;
  relPath: string | null;
  result: Promise<WrittenNote | null>;
}

declare global {
  interface WindowEventMap {
    "vrelka:active-note-changed": CustomEvent<{ relPath: string | null }>;
  }
}

let session: Session | null = null;
/** Tells opened texts apart, also those without a path. */
let generation = 0;
let runningSave: RunningSave | null = null;
/** The text that was to be saved again while a save ran. */
let followUp: Session | null = null;
let autosaveSeconds = 0;
let autosaveTimer: ReturnType<typeof setTimeout> | undefined;

export const isDirty = (): boolean => session?.dirty ?? false;
export const getOpenRelPath = (): string | null => session?.relPath ?? null;
export const getOpenVersion = (): string | null => session?.version ?? null;
export const getSaveError = (): unknown => session?.error;
export const getEditorGeneration = (): number => generation;

/** Whether the open editor shows exactly this version: then its page need not be built anew. */
export function showsNoteVersion(relPath: string, version: string): boolean {
  return getOpenRelPath() === relPath && getOpenVersion() === version;
}

export function getOpenNoteIdentity(): OpenNoteIdentity | null {
  if (!session?.relPath) return null;
  return { relPath: session.relPath, generation, revision: session.revision };
}

export function isSameOpenNoteIdentity(
  a: OpenNoteIdentity | null | undefined,
  b: OpenNoteIdentity | null | undefined,
): boolean {
  return (
    !!a &&
    !!b &&
    a.relPath === b.relPath &&
    a.generation === b.generation &&
    a.revision === b.revision
  );
}

export function beginSession(
  opened: Pick<Session, "relPath" | "version" | "readText" | "following" | "reports">,
  autosave: number,
): void {
  const unchanged = { written: null, writtenSince: null, dirty: false, revision: 0 };
  session = { ...opened, ...unchanged, stored: opened.readText() };
  autosaveSeconds = autosave;
  announceActiveNote();
}

/** The same text goes on under another page, with that page's reports and delay. */
export function continueSession(reports: SaveReports, autosave: number): void {
  if (!session) return;
  session.reports = reports;
  setAutoSaveSeconds(autosave);
  announceActiveNote();
}

/** Drops what is unsaved. A save that still runs goes on and reports nothing. */
export function endSession(): void {
  stopAutosaveTimer();
  forgetUnsaved();
  generation += 1;
  followUp = null;
  session = null;
  announceActiveNote();
}

export function noteTextChanged(changes: ChangeDesc | null = null): void {
  if (!session) return;
  session.revision += 1;
  session.dirty = true;
  session.written = joinChanges(session.written, changes);
  session.writtenSince = joinChanges(session.writtenSince, changes);
  // The first unsaved change sets the time: who writes without a rest is saved too.
  if (autosaveTimer === undefined) startAutosaveTimer();
  if (session.relPath) keepUnsaved(handOverNote);
}

async function handOverNote(): Promise<void> {
  if (!session?.relPath || !session.dirty) return;
  const { relPath, version } = session;
  await editorServices().keepUnsavedText?.(relPath, session.readText(), version);
}

const joinChanges = (earlier: ChangeDesc | null, later: ChangeDesc | null) =>
  earlier && later ? earlier.composeDesc(later) : (earlier ?? later);

/** 0 switches autosave off. A save that is already planned follows the new delay. */
export function setAutoSaveSeconds(seconds: number): void {
  if (seconds === autosaveSeconds) return;
  autosaveSeconds = seconds;
  if (autosaveTimer !== undefined) startAutosaveTimer();
}

/** After a rename or move the version stays valid, since the text stays the same. */
export function retargetOpenNote(
  expectedRelPath: string,
  nextRelPath: string,
  version = session?.version ?? null,
): boolean {
  if (!session?.relPath || session.relPath !== expectedRelPath || !nextRelPath) return false;
  session.relPath = nextRelPath;
  session.version = version;
  announceActiveNote();
  return true;
}

/**
 * For a change of the open note's path: no save runs meanwhile, and one that is asked for follows. What
 * is typed stays in the editor.
 */
export async function holdSavesDuring<T>(change: () => Promise<T>): Promise<T> {
  while (runningSave) await runningSave.result;
  let letGo = () => {};
  const result = new Promise<null>((resolve) => {
    letGo = () => resolve(null);
  });
  runningSave = { session: null, relPath: null, result };
  try {
    return await change();
  } finally {
    endSave();
    letGo();
  }
}

/**
 * For what changes notes in another way than by typing, the open one perhaps among them. Whoever writes goes on
 * meanwhile: what the file has become then comes into the open text, and what is written stays. Nothing in
 * `change` may wait for a save.
 */
export function changeStoredTexts<T>(change: () => Promise<T>): Promise<T> {
  return holdSavesDuring(async () => {
    try {
      return await change();
    } finally {
      await followFile();
    }
  });
}

/** For a change that has ended without the page knowing of its beginning, such as a sync. */
export const followStoredText = (): Promise<void> => changeStoredTexts(async () => {});

async function followFile(): Promise<void> {
  const open = session;
  const relPath = open?.relPath;
  if (!relPath || !open.following) return;
  // Of a note that is gone its next save tells.
  const note = await editorServices()
    .readNote(relPath)
    .catch(() => null);
  await open.following.whenReady();
  const isOpen = session === open && open.relPath === relPath;
  if (!isOpen || !note || note.invalidFrontmatter || note.version === open.version) return;
  const { body, version } = note;
  open.written = open.following.follow(open.stored, body, open.written);
  open.revision += 1;
  Object.assign(open, { stored: body, version });
  if (open.dirty) void handOverUnsaved();
  // It was refused because of the file that the text has followed now.
  if (open.dirty && open.error) followUp = open;
}

/** Saves the open note. Resolves to null when there is nothing to save or the save fails. */
export async function saveNow(): Promise<WrittenNote | null> {
  if (!session?.relPath || !session.dirty) return null;
  if (runningSave) {
    followUp = session;
    return runningSave.result;
  }
  const { relPath } = session;
  const result = save(session, relPath).finally(endSave);
  runningSave = { session, relPath, result };
  return result;
}

/** For whoever goes by the open note's path: a running change may give it another one. */
export async function notesStand(): Promise<void> {
  while (isHeldBack()) await runningSave?.result;
}

/** Whether the note that is open now is saved with every change, also those made meanwhile. */
export async function saveUntilClean(): Promise<boolean> {
  if (isHeldBack()) await notesStand();
  const saved = session;
  const relPath = saved?.relPath;
  if (!saved || !relPath || !saved.dirty) return true;
  const isOpen = () => session === saved && saved.relPath === relPath;
  while (isOpen() && saved.dirty) {
    const isOwnSave = !runningSave || runningSave.session === saved;
    const written = await saveNow();
    if (!written && isOwnSave && saved.dirty) return false;
  }
  return isOpen();
}

/** Reading the file of this note now would give old text: wait for this first. */
export const runningSaveOf = (relPath: string): Promise<unknown> | null =>
  runningSave?.relPath === relPath || (isHeldBack() && session?.relPath === relPath)
    ? (runningSave?.result ?? null)
    : null;

/** A change of the open note's file or of its place is running. */
const isHeldBack = (): boolean => runningSave?.session === null;

async function save(saved: Session, relPath: string): Promise<WrittenNote | null> {
  const { revision, version } = saved;
  const isOpen = () => session === saved && saved.relPath === relPath;
  const text = saved.readText();
  saved.writtenSince = null;
  let written: WrittenNote;
  try {
    written = await editorServices().saveNote(relPath, text, null, version);
  } catch (error) {
    if (isOpen()) {
      const message = messageOf(error);
      if (message !== messageOf(saved.error)) {
        console.error("[Vrelka Wiki] Speichern fehlgeschlagen:", message);
      }
      saved.error = error;
      saved.reports.onSaveError?.(error);
      // A drive comes back, and a full disk has room again, while nobody types.
      if (autosaveTimer === undefined) startAutosaveTimer();
    }
    return null;
  }
  if (isOpen()) {
    saved.version = written.version;
    saved.stored = text;
    saved.written = saved.writtenSince;
    saved.error = undefined;
    if (saved.revision === revision) {
      saved.dirty = false;
      stopAutosaveTimer();
      forgetUnsaved();
      saved.reports.onSaved?.(written);
    } else {
      // What was handed over meanwhile names the version before.
      void handOverUnsaved();
    }
  }
  return written;
}

function endSave(): void {
  const isWanted = followUp !== null && followUp === session;
  runningSave = null;
  followUp = null;
  if (isWanted) void saveNow();
}

function startAutosaveTimer(): void {
  stopAutosaveTimer();
  if (!autosaveSeconds) return;
  autosaveTimer = setTimeout(() => {
    autosaveTimer = undefined;
    void saveNow();
  }, autosaveSeconds * 1000);
}

function stopAutosaveTimer(): void {
  clearTimeout(autosaveTimer);
  autosaveTimer = undefined;
}

function announceActiveNote(): void {
  const detail = { relPath: getOpenRelPath() };
  window.dispatchEvent(new CustomEvent("vrelka:active-note-changed", { detail }));
}
