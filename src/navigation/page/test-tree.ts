// For tests: the nodes of a wiki's tree from their paths.
import type { FolderNode, FrontMatter, NoteNode, TreeNode } from "../../wiki/common/records";

const nameOf = (relPath: string) => relPath.split("/").at(-1) ?? "";

export const folder = (relPath: string, ...children: TreeNode[]): FolderNode => ({
  type: "folder",
  name: nameOf(relPath),
  relPath,
  children,
});

export const note = (relPath: string, frontmatter: FrontMatter = {}): NoteNode => ({
  type: "note",
  name: nameOf(relPath),
  relPath,
  frontmatter,
});
