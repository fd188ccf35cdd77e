// Draws the rows of the sidebar's tree. Only open categories hold rows, and rows that look the same as
// in the last drawing stay in the page, and with them the focus and the scrolled place.

import { findNode } from "../../frame/page/filesystem";
import { noteCountLabel } from "../../frame/page/format";
import { renderIconHtml } from "../../frame/page/icons";
import { placeItems } from "../../frame/page/long-list";
import { getAncestorPaths } from "../../frame/page/routes/active-nav";
import { activeUiDesign } from "../../frame/page/routes/render";
import { shownNoteRelPath } from "../../frame/page/routes/route";
import { d4ActiveFolderRelPath } from "../../frame/page/sidebar";
import { els, state } from "../../frame/page/state";
import { t } from "../../i18n/page/i18n";
import { isArchived } from "../../wiki/common/notes";
import type { FolderNode, TreeNode } from "../../wiki/common/records";
import { copyCategoryRow, part } from "./tree-markup";
import { noteRowLook, renderNoteItem } from "./tree-note-row";
import { buildRowAt, forgetPortions, portionItems, updatePortions } from "./tree-portions";

/** Main categories take turns with the colours that a design gives them. */
export const TREE_SPINE_COLORS = 4;

const DEFAULT_ICON = "📁";

/** Rows of the last drawing by path, while the tree is drawn again. */
let known = new Map<string, HTMLElement>();
/** Stands for everything that a row shows. */
const looks = new WeakMap<HTMLElement, string>();
let drawnLook = "";

/** `look` stands for what all rows have in common; another one draws them all anew. */
export function drawCategories(list: Element, categories: FolderNode[], look: string): void {
  const rows = look === drawnLook ? list.querySelectorAll<HTMLElement>("li[data-relpath]") : [];
  known = new Map([...rows].map((row) => [row.dataset.relpath ?? "", row]));
  drawnLook = look;
  forgetPortions(list);
  placeItems(
    list,
    categories.map((category, index) => drawCategory(category, 1, index)),
  );
  known = new Map();
}

/** Gives an open category its rows; a closed one has none. */
export function fillCategory(row: HTMLElement): void {
  const category = findNode(state.tree, row.dataset.relpath ?? "");
  if (category?.type === "folder") fill(row, category, Number(row.getAttribute("aria-level")));
}

/** Makes sure that an entry has its row, wherever it is, unless it lies in a closed category. */
export function buildNoteRow(relPath: string): void {
  let hasOpened = false;
  for (const category of getAncestorPaths(relPath)) {
    buildRowAt(category);
    const row = findRow(category);
    if (!row || state.collapsedGroups.has(category)) break;
    if (!row.matches(".collapsed")) continue;
    showOpenState(row, true);
    fillCategory(row);
    hasOpened = true;
  }
  if (hasOpened) updatePortions();
  // What was built far from the visible part has just gone again.
  for (const path of [...getAncestorPaths(relPath), relPath]) buildRowAt(path);
}

export function findRow(relPath: string): HTMLElement | null {
  return els.navTree.querySelector(`li[data-relpath="${CSS.escape(relPath)}"]`);
}

export function showOpenState(row: HTMLElement, isOpen: boolean): void {
  row.classList.toggle("collapsed", !isOpen);
  row.setAttribute("aria-expanded", String(isOpen));
  part(row, ".group-list").style.maxHeight = "";
}

/** Depth 1 is a main category, `mainIndex` its position among them. */
function drawCategory(category: FolderNode, depth: number, mainIndex = 0): HTMLElement {
  const { name, relPath, icon } = category;
  const count = countNotes(category);
  const look = [name, icon, count, mainIndex].join("\u0001");
  const row = known.get(relPath) ?? createCategoryRow(category, depth);
  if (looks.get(row) !== look) describe(row, category, count, mainIndex);
  looks.set(row, look);
  const isOpen = !state.collapsedGroups.has(relPath);
  if (row.classList.contains("collapsed") === isOpen || !row.ariaExpanded) {
    showOpenState(row, isOpen);
  }
  fill(row, category, depth);
  return row;
}

function fill(row: HTMLElement, category: FolderNode, depth: number): void {
  const list = part(row, ".group-list");
  forgetPortions(list);
  const isOpen = !state.collapsedGroups.has(category.relPath);
  const shown = isOpen ? category.children.filter(isShown) : [];
  const places = new Map(shown.map((node, index) => [node, index + 1]));
  const buildRow = (node: TreeNode) => {
    const child =
      node.type === "folder" ? drawCategory(node, depth + 1) : drawNote(node, depth + 1);
    // Most of the others have no row yet.
    child.setAttribute("aria-posinset", String(places.get(node)));
    child.setAttribute("aria-setsize", String(shown.length));
    return child;
  };
  placeItems(
    list,
    portionItems(shown, buildRow, ({ relPath }) => known.has(relPath)),
  );
}

const isShown = (node: TreeNode): boolean =>
  node.type === "folder" || !isArchived(node.frontmatter);

function drawNote(note: TreeNode & { type: "note" }, depth: number): HTMLElement {
  const look = noteRowLook(note);
  const before = known.get(note.relPath);
  if (before && looks.get(before) === look) return before;
  const row = renderNoteItem(note);
  row.setAttribute("aria-level", String(depth));
  looks.set(row, look);
  return row;
}

/** The notes below a folder at any depth, without archived ones. */
function countNotes({ children }: FolderNode): number {
  let count = 0;
  for (const node of children) {
    if (node.type === "folder") count += countNotes(node);
    else if (!isArchived(node.frontmatter)) count += 1;
  }
  return count;
}

function createCategoryRow({ relPath }: FolderNode, depth: number): HTMLElement {
  const isMain = depth === 1;
  const row = copyCategoryRow();
  row.classList.add(isMain ? "level-1" : "level-2");
  row.classList.toggle("active-ancestor", shownNoteRelPath()?.startsWith(`${relPath}/`) ?? false);
  row.dataset.relpath = relPath;
  row.dataset.type = isMain ? "mainCategory" : "subCategory";
  row.setAttribute("aria-level", String(depth));
  if (!isMain) part(row, ".g-spine").remove();
  part(row, ".row-handle").title = isMain ? t("tree.dragReorderMain") : t("tree.dragMoveSub");
  const header = part(row, ".group-header");
  header.dataset.toggle = relPath;
  const isActiveFolder = activeUiDesign() === "design4" && d4ActiveFolderRelPath === relPath;
  header.classList.toggle("active-folder", isActiveFolder);

  const add = part(row, ".tree-inline-btn");
  add.classList.add(isMain ? "tree-add-sub" : "tree-add-note");
  add.dataset[isMain ? "inlineAddSub" : "inlineAddNote"] = relPath;
  add.title = isMain ? t("sidebar.addSubTooltip") : t("sidebar.addNoteTooltip");
  add.setAttribute("aria-label", isMain ? t("sidebar.addSub") : t("sidebar.addNote"));
  add.textContent = isMain ? "+" : t("sidebar.addNoteShort");
  // Notes are only created in folders of the second level.
  add.hidden = depth > 2;
  return row;
}

function describe(row: HTMLElement, category: FolderNode, count: number, mainIndex: number) {
  row.setAttribute("aria-label", `${category.name}, ${noteCountLabel(count)}`);
  const header = part(row, ".group-header");
  part(header, ".g-label").textContent = category.name;
  part(header, ".g-count").textContent = String(count);
  const icon = part(header, ".g-icon");
  icon.classList.toggle("g-icon-default", !category.icon || category.icon === DEFAULT_ICON);
  icon.innerHTML = renderIconHtml(category.icon, DEFAULT_ICON);
  const spine = header.querySelector<HTMLElement>(".g-spine");
  if (spine) spine.dataset.spine = String((mainIndex % TREE_SPINE_COLORS) + 1);
}
