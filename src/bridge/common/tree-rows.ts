// A tree travels as one flat list in display order; the path of each entry tells where it belongs.
import { nameOf, parentOf } from "../../basics/common/paths";
import type { FolderNode, FrontMatter, TreeNode } from "../../wiki/common/records";

/** A note without its own words for what every row has; its name is the end of its path. */
type PackedNote = [relPath: string, frontmatter: FrontMatter, icon?: string];

export function rowsOfTree(tree: TreeNode[]): TreeNode[] {
  const rows: TreeNode[] = [];
  const visit = (nodes: TreeNode[]) => {
    for (const node of nodes) {
      if (node.type === "note") {
        rows.push(node);
      } else {
        rows.push({ ...node, children: [] });
        visit(node.children);
      }
    }
  };
  visit(tree);
  return rows;
}

export function treeOfRows(rows: TreeNode[]): TreeNode[] {
  const top: TreeNode[] = [];
  const folders = new Map<string, FolderNode>();
  for (const row of rows) {
    const node = row.type === "folder" ? { ...row, children: [] } : row;
    if (node.type === "folder") folders.set(node.relPath, node);
    const parent = folders.get(parentOf(node.relPath));
    (parent ? parent.children : top).push(node);
  }
  return top;
}

/** Unchanged notes keep their identity in the back end; folder rows are made anew and compared. */
export function isSameRow(a: unknown, b: unknown): boolean {
  if (a === b) return true;
  const [left, right] = [a as TreeNode, b as TreeNode];
  return (
    left.type === "folder" &&
    right.type === "folder" &&
    left.relPath === right.relPath &&
    left.name === right.name &&
    left.icon === right.icon
  );
}

/** The list of a large wiki takes a third less time and room that way. */
export function packRow(row: TreeNode): TreeNode | PackedNote {
  if (row.type !== "note" || row.name !== nameOf(row.relPath)) return row;
  const { relPath, frontmatter, icon } = row;
  return icon === undefined ? [relPath, frontmatter] : [relPath, frontmatter, icon];
}

export function unpackRow(row: TreeNode | PackedNote): TreeNode {
  if (!Array.isArray(row)) return row;
  const [relPath, frontmatter, icon] = row;
  const note: TreeNode = { type: "note", name: nameOf(relPath), relPath, frontmatter };
  return icon === undefined ? note : { ...note, icon };
}
