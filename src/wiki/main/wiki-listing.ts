// Reads what a wiki holds. The notes of the wiki listed last stay in memory, so that a listing reads
// only files that changed, and unchanged notes come back as the same objects.
import { readdirSync } from "node:fs";
import { join } from "node:path";
import type { NoteNode } from "../common/records";
import { type FileSnapshot, isUnchanged, readSnapshot } from "./file-snapshot";
import { frontMatterOf, parseNoteText } from "./note-text";
import { takeTurns } from "./turns";
import { isHidden, isNoteName, isProjectSystemEntry } from "./wiki-paths";

/** Shared by all listings, which never change it. */
export interface ListedNote {
  readonly node: NoteNode;
  readonly body: string;
  /** Its tags and categories are unknown then, and the body is the whole text. */
  readonly hasUnreadableFrontMatter?: boolean;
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
  /** The listing that had begun last when the note was compared with its file. */
  listing: number;
}

const kept = {
  projectPath: "",
  notes: new Map<string, KeptNote>(),
  /** The number of the listing that began last. */
  listing: 0,
};

/**
 * In the file system's order. Only a wiki folder that cannot be listed itself raises an error.
 * Notes that were compared with their files since the listing `since` began are not looked at again.
 */
export function listWiki(
  projectPath: string,
  onUnreadableFolder: (relPath: string, error: Error) => void,
  since = beginListing(),
): ListedEntry[] {
  const notes = notesOf(projectPath);
  const present = new Set<string>();
  const list = (folder: string): ListedEntry[] =>
    visibleEntries(projectPath, folder).map(({ name, relPath, isFolder }) => {
      if (!isFolder) {
        present.add(relPath);
        return readNote(projectPath, notes, name, relPath, since);
      }
      let entries: ListedEntry[] = [];
      try {
        entries = list(relPath);
      } catch (error) {
        onUnreadableFolder(relPath, error as Error);
      }
      return { name, relPath, entries };
    });
  const entries = list("");
  for (const relPath of notes.keys()) if (!present.has(relPath)) notes.delete(relPath);
  return entries;
}

/** All categories, each without its notes. One that can't be listed is empty. */
export function listFolders(projectPath: string, folder = ""): ListedFolder[] {
  try {
    return visibleEntries(projectPath, folder)
      .filter(({ isFolder }) => isFolder)
      .map(({ name, relPath }) => ({ name, relPath, entries: listFolders(projectPath, relPath) }));
  } catch {
    return [];
  }
}

/**
 * Begins a listing and reads, in short turns, all notes that are new or changed. The answer goes to
 * `listWiki`, which then takes only a fraction of the time.
 */
export async function loadNotes(projectPath: string): Promise<number> {
  const since = beginListing();
  const notes = notesOf(projectPath);
  const nextTurn = takeTurns();
  const folders = [""];
  for (const folder of folders) {
    try {
      for (const { name, relPath, isFolder } of visibleEntries(projectPath, folder)) {
        if (isFolder) folders.push(relPath);
        else readNote(projectPath, notes, name, relPath, since);
        await nextTurn();
        if (kept.notes !== notes) return since;
      }
    } catch {
      // The listing that follows meets the same folder and reports it.
    }
  }
  return since;
}

function beginListing(): number {
  kept.listing += 1;
  return kept.listing;
}

function notesOf(projectPath: string): Map<string, KeptNote> {
  if (kept.projectPath !== projectPath) {
    Object.assign(kept, { projectPath, notes: new Map() });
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
  since: number,
): ListedNote {
  const known = notes.get(relPath);
  if (known && known.listing >= since) return known.note;
  const path = `${projectPath}/${relPath}`;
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
  return parsed.error === undefined
    ? { node, body: parsed.body }
    : { node, body: parsed.body, hasUnreadableFrontMatter: true };
}
