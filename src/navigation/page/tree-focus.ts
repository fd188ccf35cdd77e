// The keyboard in the sidebar's tree. Tab reaches one row, the arrow keys lead to the others; the
// buttons of a row are reached by Tab from the row that has the focus.
import { focusElement, focusedElement } from "../../frame/page/focus";
import { els } from "../../frame/page/state";
import { rowsAt } from "./tree-portions";
import { buildNoteRow, findRow } from "./tree-rows";

const ROW = ".nav-group, .nav-item-row";
const CONTROLS = ".tree-inline-btn, .row-select-checkbox";

let tabStopRelPath: string | null = null;

/** Call after every drawing of the tree. */
export function updateTabStop(): void {
  const row =
    (tabStopRelPath !== null && visibleRow(findRow(tabStopRelPath))) ||
    visibleRow(els.navTree.querySelector(".nav-link.active")?.closest(ROW) ?? null) ||
    els.navTree.querySelector(ROW);
  if (row) makeTabStop(row);
}

/** Wherever the keys have been in the tree before, they come back to the note in work. */
export function enterTreeAtOpenNote(): void {
  const row = visibleRow(els.navTree.querySelector(".nav-link.active")?.closest(ROW) ?? null);
  if (row) makeTabStop(row);
}

export function makeTabStop(row: Element): void {
  for (const control of els.navTree.querySelectorAll<HTMLElement>('[tabindex="0"]')) {
    control.tabIndex = -1;
  }
  for (const control of controlsOf(row)) control.tabIndex = 0;
  tabStopRelPath = (row as HTMLElement).dataset.relpath ?? null;
}

/** Answers a function that gives the same control of the new rows the focus back. */
export function rememberFocus(): () => void {
  const focused = focusedElement();
  const relPath = focused && els.navTree.contains(focused) && rowOf(focused)?.dataset.relpath;
  if (!focused || !relPath) return () => {};
  const kind = CONTROLS.split(", ").find((selector) => focused.matches(selector)) ?? ROW;
  const byKey = focused.matches(":focus-visible");
  return () => {
    buildNoteRow(relPath);
    const control = controlsOf(findRow(relPath)).find((candidate) => candidate.matches(kind));
    if (control) focusElement(control, { byKey });
  };
}

/** Answers whether the key was one of the tree's. */
export function moveFocus(key: string, focused: HTMLElement): boolean {
  const row = rowOf(focused);
  if (!row) return false;
  const header = row.querySelector<HTMLElement>(":scope > .group-header-row > .group-header");
  const isOpen = row.getAttribute("aria-expanded") === "true";
  if (key === "ArrowRight" || key === "ArrowLeft") {
    if (focused !== row) return false;
    if (header && isOpen === (key === "ArrowLeft")) header.click();
    else if (key === "ArrowLeft") focusRow(parentRow(row), focused);
    else if (header && firstChild(row)) focusRow(rowAfter(row), focused);
    return true;
  }
  const targets: Record<string, () => Element | null> = {
    ArrowDown: () => rowAfter(row),
    ArrowUp: () => rowBefore(row),
    Home: () => els.navTree.querySelector(ROW),
    End: () => lastRowIn(els.navTree.querySelector(".nav-top > :last-child")),
  };
  if (!Object.hasOwn(targets, key)) return false;
  focusRow(targets[key]?.() ?? null, focused);
  return true;
}

/** Moving along the checkboxes stays on checkboxes. */
function focusRow(row: Element | null, from: HTMLElement): void {
  const alike = from.matches(".row-select-checkbox")
    ? controlsOf(row).find((control) => control.matches(".row-select-checkbox"))
    : undefined;
  const target = alike ?? (row as HTMLElement | null);
  if (!target) return;
  focusElement(target, { byKey: true });
  // A category's row is as high as all that it holds.
  (row?.querySelector(".group-header-row") ?? target).scrollIntoView?.({ block: "nearest" });
}

function rowAfter(row: Element): Element | null {
  const inside = firstChild(row);
  if (inside) return rowsAt(inside)[0] ?? null;
  for (let at: Element | null = row; at; at = parentRow(at)) {
    if (at.nextElementSibling) return rowsAt(at.nextElementSibling)[0] ?? null;
  }
  return null;
}

function rowBefore(row: Element): Element | null {
  const previous = row.previousElementSibling;
  return previous ? lastRowIn(rowsAt(previous).at(-1) ?? null) : parentRow(row);
}

/** The row itself, or the last one that shows below it. */
function lastRowIn(row: Element | null): Element | null {
  const last = row && !row.matches(".collapsed") && childList(row)?.lastElementChild;
  return last ? lastRowIn(rowsAt(last).at(-1) ?? null) : row;
}

const childList = (row: Element) => row.querySelector(":scope > .group-list");

const firstChild = (row: Element): Element | null =>
  row.matches(".collapsed") ? null : (childList(row)?.firstElementChild ?? null);

const rowOf = (control: Element) => control.closest<HTMLElement>(ROW);

const parentRow = (row: Element): Element | null =>
  row.parentElement?.closest(".nav-group") ?? null;

/** The outermost closed category around a row stands for it. */
function visibleRow(row: Element | null): Element | null {
  let visible = row;
  for (let at = row && parentRow(row); at; at = parentRow(at)) {
    if (at.matches(".collapsed")) visible = at;
  }
  return visible;
}

/** The row itself, and the buttons that stand in it. */
function controlsOf(row: Element | null): HTMLElement[] {
  if (!row) return [];
  const own = row.querySelector(":scope > .group-header-row") ?? row;
  return [row as HTMLElement, ...own.querySelectorAll<HTMLElement>(CONTROLS)];
}
