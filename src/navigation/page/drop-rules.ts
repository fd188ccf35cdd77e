// What a dragged entry may be dropped on, and where it goes in the order. The tree and the notes
// column follow the same rules.

import { parentOf } from "../../basics/common/paths";
import type { EntryType } from "../../frame/page/features";
import { state } from "../../frame/page/state";

export type DropPosition = "before" | "after";

/** The store checks every move again; this decides only what the page offers. */
export function isValidDropTarget(targetRelPath: string, targetType: EntryType): boolean {
  const { dragRelPath, dragType } = state;
  if (dragRelPath === null || dragRelPath === targetRelPath || targetType === "note") return false;
  return dragType === "note" ? takesNotes(targetRelPath) : targetType === "mainCategory";
}

/** Folders below a subcategory keep the notes that they have, and take no others. */
export const takesNotes = (folderRelPath: string): boolean => folderRelPath.split("/").length <= 2;

export const mayLieIn = (noteRelPath: string, folderRelPath: string): boolean =>
  parentOf(noteRelPath) === folderRelPath || takesNotes(folderRelPath);

export function dropPositionIn(element: Element, clientY: number): DropPosition {
  const { top, height } = element.getBoundingClientRect();
  return clientY < top + height / 2 ? "before" : "after";
}

/** Without the target in the list, the name goes to its end. */
export function insertName(
  names: string[],
  name: string,
  target: string,
  position: DropPosition,
): string[] {
  const others = names.filter((other) => other !== name);
  const found = others.indexOf(target);
  const index = found < 0 ? others.length : found;
  return others.toSpliced(position === "after" ? index + 1 : index, 0, name);
}
