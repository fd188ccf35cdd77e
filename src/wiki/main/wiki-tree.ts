// The tree of categories and notes, in the order and with the icons that the user chose.

import { ownValue } from "../../basics/common/objects";
import type { FolderNode, NoteNode, ProjectConfig, TreeNode } from "../common/records";
import { type ListedEntry, listFolders, listWiki } from "./wiki-listing";

const byName = new Intl.Collator("de").compare;

/** Made before a page asks for it, from the listing with this number. */
let prepared: { since: number; tree: TreeNode[] } | undefined;

/** Answers what it has listed. */
export function prepareTree(projectPath: string, since: number): ListedEntry[] {
  const entries = listWiki(projectPath, reportFolder, since);
  prepared = { since, tree: sortedNodes(entries) };
  return entries;
}

/** Folders come first, then notes, each sorted by name. Notes must not be changed by callers. */
export function listProjectTree(projectPath: string, since?: number): TreeNode[] {
  const ready = prepared;
  prepared = undefined;
  if (ready && ready.since === since) return ready.tree;
  return sortedNodes(listWiki(projectPath, reportFolder, since));
}

function reportFolder(relPath: string, error: Error): void {
  console.warn(
    `[Vrelka Wiki] Unlesbarer Unterordner im Baum übersprungen (${relPath}):`,
    error.message,
  );
}

/** Reads no note. */
export function listCategories(projectPath: string): TreeNode[] {
  return sortedNodes(listFolders(projectPath));
}

/** In the order and with the icons that the user chose. */
export function arrangeTree(nodes: TreeNode[], config: ProjectConfig): TreeNode[] {
  return applyCategoryIcons(applyChildOrder(nodes, "", config.childOrder), config.categoryIcons);
}

/** Names that the user's order does not hold follow in the order that they had. */
export function applyChildOrder(
  nodes: TreeNode[],
  parentRelPath: string,
  childOrder: unknown,
): TreeNode[] {
  const order = ownValue(childOrder, parentRelPath);
  const byListedName = new Map(nodes.map((node) => [node.name as unknown, node]));
  const listed = new Set<TreeNode>();
  for (const name of Array.isArray(order) ? order : []) {
    const node = byListedName.get(name);
    if (node) listed.add(node);
  }
  const ordered = [...listed, ...nodes.filter((node) => !listed.has(node))];
  return ordered.map((node) =>
    node.type === "note"
      ? node
      : { ...node, children: applyChildOrder(node.children, node.relPath, childOrder) },
  );
}

const notesWithIcon = new WeakMap<NoteNode, NoteNode>();

/** A note whose icon stays the same comes back as the same object. */
export function applyCategoryIcons(nodes: TreeNode[], categoryIcons: unknown): TreeNode[] {
  return nodes.map((node) => {
    const icon = ownValue(categoryIcons, node.relPath);
    const hasIcon = typeof icon === "string" && icon !== "";
    if (node.type === "folder") {
      const children = applyCategoryIcons(node.children, categoryIcons);
      return hasIcon ? { ...node, icon, children } : { ...node, children };
    }
    if (!hasIcon) return node;
    const known = notesWithIcon.get(node);
    if (known?.icon === icon) return known;
    const withIcon = { ...node, icon };
    notesWithIcon.set(node, withIcon);
    return withIcon;
  });
}

function sortedNodes(entries: ListedEntry[]): TreeNode[] {
  const folders: FolderNode[] = [];
  const notes: NoteNode[] = [];
  for (const entry of entries) {
    if ("node" in entry) {
      notes.push(entry.node);
    } else {
      const { name, relPath } = entry;
      folders.push({ type: "folder", name, relPath, children: sortedNodes(entry.entries) });
    }
  }
  const sort = <Node extends TreeNode>(nodes: Node[]) =>
    nodes.sort((a, b) => byName(a.name, b.name));
  return [...sort(folders), ...sort(notes)];
}
