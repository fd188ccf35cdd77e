// The note that a page shows, as the controls of that page see it.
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

export interface NoteIndexEntry {
  title: string;
  relPath: string;
}

/** The file's name without its ending stands in for a missing title. */
export function noteTitle({ relPath, frontmatter }: Pick<NoteNode, "relPath" | "frontmatter">) {
  const { title } = frontmatter;
  return title ? String(title) : (relPath.split("/").at(-1) ?? "").replace(/\.md$/i, "");
}

let indexed: { tree: TreeNode[]; entries: NoteIndexEntry[] } | null = null;

/** Every note that a wiki link can name, in the order of the tree. */
export function noteIndex(): NoteIndexEntry[] {
  const { tree } = state;
  if (indexed?.tree !== tree) {
    const entries = flattenNotes(tree).map((note) => ({
      title: noteTitle(note),
      relPath: note.relPath,
    }));
    indexed = { tree, entries };
  }
  return indexed.entries;
}
