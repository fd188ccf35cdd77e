// The note that a page shows, as the controls of that page see it.
import type { NoteIndexEntry } from "../../editor/common/note-index";
import { flattenNotes } from "../../frame/page/filesystem";
import { state } from "../../frame/page/state";
import type { FrontMatter, NoteNode, TreeNode } from "../../wiki/common/records";

/** The controls keep the record: its path follows a rename, its front matter every write. */
export interface ShownNote {
  relPath: string;
  frontmatter: FrontMatter;
}

/** A control of the page's header. */
export interface HeaderPart {
  element: HTMLElement;
  /** Brings it in line with the front matter and the language; text being typed stays. */
  show(): void;
}

/** The file's name without its ending stands in for a missing title. */
export function noteTitle({ relPath, frontmatter }: Pick<NoteNode, "relPath" | "frontmatter">) {
  const { title } = frontmatter;
  return title ? String(title) : (relPath.split("/").at(-1) ?? "").replace(/\.md$/i, "");
}

let indexed = {
  tree: [] as TreeNode[],
  notes: [] as NoteNode[],
  entries: [] as readonly NoteIndexEntry[],
};

/**
 * Every note that a wiki link can name, in the order of the tree. It is the same list as before unless
 * a title or a path has changed, so what was worked out from it stays valid.
 */
export function noteIndex(): readonly NoteIndexEntry[] {
  const { tree } = state;
  if (indexed.tree === tree) return indexed.entries;
  const notes = flattenNotes(tree);
  const isListed = (note: NoteNode, place: number) => {
    const entry = indexed.entries[place];
    return (
      note === indexed.notes[place] ||
      (note.relPath === entry?.relPath && noteTitle(note) === entry.title)
    );
  };
  const isSame = notes.length === indexed.notes.length && notes.every(isListed);
  const entries = isSame
    ? indexed.entries
    : notes.map((note) => ({ title: noteTitle(note), relPath: note.relPath }));
  indexed = { tree, notes, entries };
  return entries;
}
