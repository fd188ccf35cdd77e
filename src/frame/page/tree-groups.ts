// Which folders of the sidebar's tree are collapsed when a wiki has just been opened.
import type { TreeNode } from "../../wiki/common/records";

export function initialCollapsedGroups(
  tree: TreeNode[],
  behavior: unknown,
  savedCollapsedGroups: readonly string[] | null,
): Set<string> {
  if (behavior === "allOpen") return new Set();
  if (behavior === "topLevelOpen") return new Set(collectSubGroupRelPaths(tree));
  if (behavior === "restore" && savedCollapsedGroups) {
    return new Set(savedCollapsedGroups);
  }
  return new Set(collectAllGroupRelPaths(tree));
}

/** Depth first, in the order of the tree. */
export function collectAllGroupRelPaths(nodes: TreeNode[]): string[] {
  return nodes.flatMap((node) =>
    node.type === "folder" ? [node.relPath, ...collectAllGroupRelPaths(node.children)] : [],
  );
}

/** The folders below the main categories. */
export function collectSubGroupRelPaths(nodes: TreeNode[]): string[] {
  return nodes.flatMap((node) =>
    node.type === "folder" ? collectAllGroupRelPaths(node.children) : [],
  );
}
