// What is typed and not saved yet. The page hands it over, so that it does not go with the page: the end of a
// desktop session takes window and page away before anybody can ask them to save.
import { messageOf } from "../../basics/common/errors";
import type { FrontMatter, WrittenNote } from "../common/records";
import { noteBodyVersion } from "./note-files";
import { readNote, writeNote, writeNoteAnew } from "./notes";
import { noteWrittenBeside } from "./notes-beside";
import { requireWikiFolder } from "./project";
import { keepWaitingText, writeWaitingTexts } from "./waiting-texts";

interface UnsavedNote {
  projectPath: string;
  relPath: string;
  body: string;
  /** Of the stored text that it goes on from. */
  version: string | null;
  /** For a note that is gone by the time its text is written. */
  frontmatter: FrontMatter;
}

/** Of a kind that has a place of its own, as drafts have. */
interface UnsavedWork {
  projectPath: string;
  kind: string;
  work: unknown;
}

/** The feature of such a kind knows where it belongs. */
export interface UnsavedKind<Work> {
  write(projectPath: string, work: Work): void;
  /** The user has given it up. */
  drop(projectPath: string, work: Work): void;
}

const kinds = new Map<string, UnsavedKind<unknown>>();

/**
 * Stays in memory as long as the page lives: when to save is the user's choice. Only one text is open. It is plain
 * data, because it may have to wait for its wiki.
 */
let unsaved: UnsavedNote | UnsavedWork | null = null;

export function keepUnsavedText(
  projectPath: string,
  relPath: string,
  body: string,
  version: string | null = null,
): undefined {
  const known = unsavedNote(projectPath, relPath)?.frontmatter;
  const frontmatter = known ?? frontMatterOf(projectPath, relPath);
  unsaved = { projectPath, relPath, body, version, frontmatter };
}

/** Answers what keeps unsaved work of this kind. */
export function addUnsavedKind<Work>(name: string, kind: UnsavedKind<Work>) {
  kinds.set(name, kind);
  return (projectPath: string, work: Work): undefined => {
    unsaved = { projectPath, kind: name, work };
  };
}

/** It is saved, or the user has given it up. */
export function forgetUnsavedText(): undefined {
  const text = unsaved;
  unsaved = null;
  if (!text || !("kind" in text)) return;
  requireWikiFolder(text.projectPath);
  kinds.get(text.kind)?.drop(text.projectPath, text.work);
}

/** Around a save of the page: it stores what was handed over before, and what came meanwhile goes on from it. */
export async function settleUnsavedText(
  projectPath: string,
  relPath: string,
  save: () => Promise<WrittenNote>,
): Promise<WrittenNote> {
  const before = unsaved;
  const written = await save();
  const note = unsavedNote(projectPath, relPath);
  if (note && note === before) unsaved = null;
  else if (note) note.version = written.version;
  return written;
}

/** The note or a folder above it has a new place. */
export function moveUnsavedText(projectPath: string, oldRelPath: string, newRelPath: string): void {
  if (unsaved?.projectPath !== projectPath || !("relPath" in unsaved)) return;
  if (!`${unsaved.relPath}/`.startsWith(`${oldRelPath}/`)) return;
  unsaved.relPath = newRelPath + unsaved.relPath.slice(oldRelPath.length);
}

/** The open wiki lies in another folder now. */
export function moveUnsavedWiki(newPath: string): void {
  if (unsaved) unsaved.projectPath = newPath;
}

/** Call when the page has ended, however it did. It is done at once: the process may end as well. */
export function saveUnsavedText(): void {
  if (!unsaved) return;
  const text = unsaved;
  unsaved = null;
  try {
    write(text);
  } catch (error) {
    console.warn("[Vrelka Wiki] Ungespeicherter Text wartet auf sein Wiki:", messageOf(error));
    keepForLater(text);
  }
}

/** What its wiki could not take when the page ended. Call when the wiki is opened, before its page reads anything. */
export function saveTextOfBefore(projectPath: string): void {
  // The wiki may have got another folder since then.
  writeWaitingTexts(projectPath, (text: UnsavedNote | UnsavedWork) =>
    write({ ...text, projectPath }),
  );
}

function keepForLater(text: UnsavedNote | UnsavedWork): void {
  try {
    keepWaitingText(text.projectPath, text);
  } catch (error) {
    console.error("[Vrelka Wiki] Ungespeicherter Text ging verloren:", messageOf(error));
  }
}

function write(text: UnsavedNote | UnsavedWork): void {
  requireWikiFolder(text.projectPath);
  if ("kind" in text) kinds.get(text.kind)?.write(text.projectPath, text.work);
  else writeWhereItFits(text);
}

function writeWhereItFits({ projectPath, relPath, body, version, frontmatter }: UnsavedNote): void {
  try {
    if (readNote(projectPath, relPath).version === noteBodyVersion(body)) return;
    writeNote(projectPath, relPath, body, null, version);
  } catch (error) {
    console.warn("[Vrelka Wiki] Ungespeicherter Text wird eine eigene Notiz:", messageOf(error));
    const head = { ...frontmatter, ...frontMatterOf(projectPath, relPath) };
    const written = writeNoteAnew(projectPath, relPath, body, head);
    noteWrittenBeside(projectPath, written.relPath);
  }
}

function unsavedNote(projectPath: string, relPath: string): UnsavedNote | null {
  if (!unsaved || !("relPath" in unsaved)) return null;
  return unsaved.projectPath === projectPath && unsaved.relPath === relPath ? unsaved : null;
}

function frontMatterOf(projectPath: string, relPath: string): FrontMatter {
  try {
    return readNote(projectPath, relPath).frontmatter;
  } catch {
    return {};
  }
}
