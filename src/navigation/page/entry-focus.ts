// Where the keyboard goes on after an action has taken the focused row away.

import { parentOf } from "../../basics/common/paths";
import { focusElement, focusedElement } from "../../frame/page/focus";
import { els } from "../../frame/page/state";
import { findSiblingEntries } from "./sibling-order";
import { buildNoteRow, findRow } from "./tree-rows";

/** The entry itself, then those that are nearest to it. */
export function placesAround(relPath: string): string[] {
  const { siblings = [], index = 0 } = findSiblingEntries(relPath) ?? {};
  const nearest = [siblings[index + 1], siblings[index - 1]].flatMap((node) => node?.relPath ?? []);
  return [relPath, ...nearest, parentOf(relPath)];
}

/** The first one that shows gets the focus, unless something in the page has it. */
export function focusEntryRow(...relPaths: string[]): void {
  for (const relPath of relPaths) {
    if (![null, els.contentScroll].includes(focusedElement())) return;
    buildNoteRow(relPath);
    const row = findRow(relPath);
    if (row) focusElement(row);
  }
}
