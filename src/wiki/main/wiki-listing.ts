// Reads what a wiki holds. The notes of the wiki listed last stay in memory, so that a listing reads
// only files that changed, and unchanged notes come back as the same objects.
import { readdirSync } from "node:fs";
import { join } from "node:path";
import { countNoteWrites } from "../../basics/main/atomic-write";
import { takeTurns } from "../../basics/main/turns";
import type { NoteNode } from "../common/records";
import { type FileState, isUnchanged, readWithState } from "./file-snapshot";
import { bodyAfter, frontMatterOf, type NoteText, parseNoteText } from "./note-text";
import { StoredText } from "./stored-text";
import { isHidden, isNoteName, isProjectSystemEntry } from "./wiki-paths";

/** Shared by all listings, which never change it. */
export interface ListedNote {
  readonly node: NoteNode;
  readBody(): string;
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
  file: { state: FileState; content: StoredText } | undefined;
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

/** How long the first tree and the first texts of a page may be what was read ahead for them. */
const AHEAD_TIME = 2000;
let ahead:
  | { projectPath: string; since: Promise<number>; writes: number; until: number }
  | undefined;

/** Reads all notes before a page asks for them. Answers as `loadNotes` does. */
export async function readAhead(projectPath: string): Promise<number> {
  const writes = countNoteWrites();
  const reading = { projectPath, since: loadNotes(projectPath), writes, until: Infinity };
  ahead = reading;
  const since = await reading.since;
  reading.until = performance.now() + AHEAD_TIME;
  return since;
}

function sinceReadAhead(projectPath: string): Promise<number> | undefined {
  const isFresh =
    ahead?.projectPath === projectPath &&
    ahead.writes === countNoteWrites() &&
    performance.now() < ahead.until;
  return isFresh ? ahead?.since : undefined;
}

/**
 * Begins a listing and reads, in short turns, all notes that are new or changed. The answer goes to
 * `listWiki`, which then takes only a fraction of the time.
 */
export async function loadNotes(projectPath: string): Promise<number> {
  const reading = sinceReadAhead(projectPath);
  if (reading) return reading;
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
  if (known?.file && isUnchanged(path, known.file.state)) {
    known.listing = kept.listing;
    return known.note;
  }
  let file: KeptNote["file"];
  let note: ListedNote;
  try {
    file = readWithState(path, (descriptor, size) => new StoredText(path, descriptor, size));
    // The same text gives the same note, also when the file was written again.
    note = known?.file?.content.isKnownToEqual(file.content)
      ? known.note
      : parseNote(name, relPath, file.content);
  } catch (error) {
    const node: NoteNode = { type: "note", name, relPath, frontmatter: {} };
    note = { node, readBody: () => "", error: error as Error };
  }
  notes.set(relPath, { note, file, listing: kept.listing });
  return note;
}

function parseNote(name: string, relPath: string, text: StoredText): ListedNote {
  const noteOf = (parsed: NoteText): NoteNode => ({
    type: "note",
    name,
    relPath,
    frontmatter: frontMatterOf(parsed),
  });
  // Only the front matter of most notes is looked at here, so that a large wiki stands there sooner.
  const { head } = text;
  const parsedHead = head === undefined ? undefined : parseNoteText(head);
  if (parsedHead && (head === "" || parsedHead.yaml !== undefined)) {
    return { node: noteOf(parsedHead), readBody: () => bodyOf(text) };
  }
  const parsed = parseNoteText(String(text));
  const note = { node: noteOf(parsed), readBody: () => parsed.body };
  return parsed.error === undefined ? note : { ...note, hasUnreadableFrontMatter: true };
}

/** A note that has gone or changed by now shows in the next listing too. */
function bodyOf(text: StoredText): string {
  const { head = "" } = text;
  try {
    const whole = String(text);
    return whole.startsWith(head) ? bodyAfter(whole, head.length) : parseNoteText(whole).body;
  } catch {
    return "";
  }
}
