// Moves an entry one place up or down among those that are shown beside it.

import { parentOf } from "../../basics/common/paths";
import { showQuickFeedback } from "../../frame/page/dialogs/toast";
import { readableIpcErrorMessage } from "../../frame/page/entry-mutation";
import { findNode, reorderChildren } from "../../frame/page/filesystem";
import { refreshAll } from "../../frame/page/refresh";
import { state } from "../../frame/page/state";
import { t } from "../../i18n/page/i18n";
import { isArchived } from "../../wiki/common/notes";
import type { TreeNode } from "../../wiki/common/records";

export interface SiblingFinding {
  /** The entries of the same kind in the same folder, as the sidebar's tree shows them. */
  siblings: TreeNode[];
  index: number;
}

/** Null for an entry that the tree doesn't show. */
export function findSiblingEntries(relPath: string): SiblingFinding | null {
  const entry = findNode(state.tree, relPath);
  if (!entry) return null;
  const siblings = childrenOf(parentOf(relPath)).filter(
    (node) => node.type === entry.type && !(node.type === "note" && isArchived(node.frontmatter)),
  );
  const index = siblings.indexOf(entry);
  return index < 0 ? null : { siblings, index };
}

/** The names of all entries in a folder, also those that the tree doesn't show: its order holds them all. */
export const namesIn = (folderRelPath: string): string[] =>
  childrenOf(folderRelPath).map(({ name }) => name);

export async function moveEntryByOffset(relPath: string, offset: 1 | -1): Promise<void> {
  const found = findSiblingEntries(relPath);
  const entry = found?.siblings[found.index];
  const neighbour = found?.siblings[found.index + offset];
  if (!found || !entry || !neighbour) return;
  const parent = parentOf(relPath);
  // The stored order covers notes and folders together, archived notes too.
  const names = childrenOf(parent)
    .filter((node) => node !== entry)
    .flatMap((node) => {
      if (node !== neighbour) return [node.name];
      return offset < 0 ? [entry.name, node.name] : [node.name, entry.name];
    });
  try {
    await reorderChildren(parent, names);
  } catch (error) {
    showQuickFeedback(readableIpcErrorMessage(error) || t("contextMenu.reorderFailed"));
    return;
  }
  await refreshAll();
  const place = { position: found.index + offset + 1, total: found.siblings.length };
  showQuickFeedback(
    offset < 0
      ? t("contextMenu.movedUpFeedback", place)
      : t("contextMenu.movedDownFeedback", place),
  );
}

function childrenOf(folderRelPath: string): TreeNode[] {
  if (folderRelPath === "") return state.tree;
  const folder = findNode(state.tree, folderRelPath);
  return folder?.type === "folder" ? folder.children : [];
}
