// What is typed and not saved yet. The page hands it over, so that it does not go with the page: the end of a
// desktop session takes window and page away before anybody can ask them to save.
import { messageOf } from "../../basics/common/errors";
import type { FrontMatter, WrittenNote } from "../common/records";
import { noteBodyVersion } from "./note-files";
import { readNote, writeNote, writeNoteAnew } from "./notes";
import { requireWikiFolder } from "./project";

interface UnsavedText {
  projectPath: string;
  relPath: string;
  body: string;
  /** Of the stored text that it goes on from. */
  version: string | null;
  /** For a note that is gone by the time its text is written. */
  frontmatter: FrontMatter;
}

/** Stays in memory as long as the page lives: when to save is the user's choice. */
let unsaved: UnsavedText | null = null;

export function keepUnsavedText(
  projectPath: string,
  relPath: string,
  body: string,
  version: string | null = null,
): undefined {
  const known = unsaved && isNote(unsaved, projectPath, relPath) ? unsaved.frontmatter : null;
  const frontmatter = known ?? frontMatterOf(projectPath, relPath);
  unsaved = { projectPath, relPath, body, version, frontmatter };
}

/** It is saved, or the user has given it up. */
export function forgetUnsavedText(): undefined {
  unsaved = null;
}

/** Around a save of the page: it stores what was handed over before, and what came meanwhile goes on from it. */
export async function settleUnsavedText(
  projectPath: string,
  relPath: string,
  save: () => Promise<WrittenNote>,
): Promise<WrittenNote> {
  const before = unsaved;
  const written = await save();
  if (unsaved && isNote(unsaved, projectPath, relPath)) {
    if (unsaved === before) unsaved = null;
    else unsaved.version = written.version;
  }
  return written;
}

/** The note or a folder above it has a new place. */
export function moveUnsavedText(projectPath: string, oldRelPath: string, newRelPath: string): void {
  if (unsaved?.projectPath !== projectPath) return;
  if (!`${unsaved.relPath}/`.startsWith(`${oldRelPath}/`)) return;
  unsaved.relPath = newRelPath + unsaved.relPath.slice(oldRelPath.length);
}

/** Call when the page has ended, however it did. It is done at once: the process may end as well. */
export function saveUnsavedText(): void {
  if (!unsaved) return;
  const text = unsaved;
  unsaved = null;
  try {
    requireWikiFolder(text.projectPath);
    writeWhereItFits(text);
  } catch (error) {
    console.error("[Vrelka Wiki] Ungespeicherter Text ging verloren:", messageOf(error));
  }
}

function writeWhereItFits({ projectPath, relPath, body, version, frontmatter }: UnsavedText): void {
  try {
    if (readNote(projectPath, relPath).version === noteBodyVersion(body)) return;
    writeNote(projectPath, relPath, body, null, version);
  } catch (error) {
    console.warn("[Vrelka Wiki] Ungespeicherter Text wird eine eigene Notiz:", messageOf(error));
    const current = frontMatterOf(projectPath, relPath);
    writeNoteAnew(projectPath, relPath, body, { ...frontmatter, ...current });
  }
}

const isNote = (text: UnsavedText, projectPath: string, relPath: string): boolean =>
  text.projectPath === projectPath && text.relPath === relPath;

function frontMatterOf(projectPath: string, relPath: string): FrontMatter {
  try {
    return readNote(projectPath, relPath).frontmatter;
  } catch {
    return {};
  }
}
