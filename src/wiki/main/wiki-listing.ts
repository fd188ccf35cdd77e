// Reads what a wiki holds. The notes of the wiki listed last stay in memory, so that a listing reads
// only files that changed, and unchanged notes come back as the same objects.
import { readdirSync } from "node:fs";
import { join } from "node:path";
import { setImmediate } from "node:timers/promises";
import type { NoteNode } from "../common/records";
import { type FileSnapshot, isUnchanged, readSnapshot } from "./file-snapshot";
import { frontMatterOf, parseNoteText } from "./note-text";
import { isHidden, isNoteName, isProjectSystemEntry } from "./wiki-paths";

/** Shared by all listings, which never change it. */
export interface ListedNote {
  readonly node: NoteNode;
  readonly body: string;
  /** Why the note could not be read. */
  readonly error?: Error;
}

export interface ListedFolder {
  name: string;
  relPath: string;
  entries: ListedEntry[];
}

export type ListedEntry = ListedNote | ListedFolder;

interface KeptNote {
  note: ListedNote;
  /** Nothing when the file could not be read. */
  file: FileSnapshot | undefined;
  /** The listing that met the note last. */
  listing: number;
}

/** How long other requests wait at most while a wiki is read for the first time. */
const STEP_TIME = 10;

const kept = {
  projectPath: "",
  notes: new Map<string, KeptNote>(),
  listing: 0,
  loading: undefined as Promise<void> | undefined,
};

/** In the file system's order. Only a wiki folder that cannot be listed itself raises an error. */
export function listWiki(
  projectPath: string,
  onUnreadableFolder: (relPath: string, error: Error) => void,
): ListedEntry[] {
  const notes = notesOf(projectPath);
  kept.listing += 1;
  const list = (folder: string): ListedEntry[] =>
    visibleEntries(projectPath, folder).map(({ name, relPath, isFolder }) => {
      if (!isFolder) return readNote(projectPath, notes, name, relPath);
      let entries: ListedEntry[] = [];
      try {
        entries = list(relPath);
      } catch (error) {
        onUnreadableFolder(relPath, error as Error);
      }
      return { name, relPath, entries };
    });
  const entries = list("");
  for (const [relPath, { listing }] of notes) {
    if (listing !== kept.listing) notes.delete(relPath);
  }
  return entries;
}

/**
 * Reads a wiki for the first time, in short steps so that saving goes on meanwhile. A listing takes
 * a fraction of the time afterwards. For a wiki that is read already it does nothing.
 */
export function loadNotes(projectPath: string): Promise<void> {
  const notes = notesOf(projectPath);
  kept.loading ??= loadInSteps(projectPath, notes);
  return kept.loading;
}

async function loadInSteps(projectPath: string, notes: Map<string, KeptNote>): Promise<void> {
  let stepEnd = performance.now() + STEP_TIME;
  const folders = [""];
  for (const folder of folders) {
    try {
      for (const { name, relPath, isFolder } of visibleEntries(projectPath, folder)) {
        if (isFolder) folders.push(relPath);
        else readNote(projectPath, notes, name, relPath);
        if (performance.now() < stepEnd) continue;
        await setImmediate();
        if (kept.notes !== notes) return;
        stepEnd = performance.now() + STEP_TIME;
      }
    } catch {
      // The listing that follows meets the same folder and reports it.
    }
  }
}

function notesOf(projectPath: string): Map<string, KeptNote> {
  if (kept.projectPath !== projectPath) {
    Object.assign(kept, { projectPath, notes: new Map(), loading: undefined });
  }
  return kept.notes;
}

function visibleEntries(projectPath: string, folder: string) {
  return readdirSync(join(projectPath, folder), { withFileTypes: true })
    .filter(
      (entry) =>
        !isHidden(entry.name) &&
        (entry.isDirectory() || (entry.isFile() && isNoteName(entry.name))) &&
        !isProjectSystemEntry(projectPath, entry.name, folder),
    )
    .map((entry) => ({
      name: entry.name,
      relPath: folder ? `${folder}/${entry.name}` : entry.name,
      isFolder: entry.isDirectory(),
    }));
}

function readNote(
  projectPath: string,
  notes: Map<string, KeptNote>,
  name: string,
  relPath: string,
): ListedNote {
  const path = `${projectPath}/${relPath}`;
  const known = notes.get(relPath);
  if (known?.file && isUnchanged(path, known.file)) {
    known.listing = kept.listing;
    return known.note;
  }
  let file: FileSnapshot | undefined;
  let note: ListedNote;
  try {
    file = readSnapshot(path);
    // The same text gives the same note, also when the file was written again.
    note = known?.file?.text === file.text ? known.note : parseNote(name, relPath, file.text);
  } catch (error) {
    const node: NoteNode = { type: "note", name, relPath, frontmatter: {} };
    note = { node, body: "", error: error as Error };
  }
  notes.set(relPath, { note, file, listing: kept.listing });
  return note;
}

function parseNote(name: string, relPath: string, text: string): ListedNote {
  const parsed = parseNoteText(text);
  const node: NoteNode = { type: "note", name, relPath, frontmatter: frontMatterOf(parsed) };
  return { node, body: parsed.body };
}
