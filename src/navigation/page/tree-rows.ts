// Draws the categories of the sidebar's tree with all that lies below them. Rows that look the same
// as in the last drawing stay in the page, and with them the focus and the scrolled place.
import { noteCountLabel } from "../../frame/page/format";
import { renderIconHtml } from "../../frame/page/icons";
import { state } from "../../frame/page/state";
import { t } from "../../i18n/page/i18n";
import { isArchived } from "../../wiki/common/notes";
import type { FolderNode, NoteNode } from "../../wiki/common/records";
import { placeItems } from "./place-items";
import { copyCategoryRow, part } from "./tree-markup";
import { renderNotes, startPortions } from "./tree-portions";

/** Main categories take turns with the colours that a design gives them. */
export const TREE_SPINE_COLORS = 4;

const DEFAULT_ICON = "📁";

interface DrawnGroup {
  row: HTMLElement;
  /** Stands for everything that its header shows. */
  look: string;
}

let drawnGroups = new Map<string, DrawnGroup>();
let knownGroups = new Map<string, DrawnGroup>();
let drawnLook = "";

/** `look` stands for what all rows have in common; another one draws them all anew. */
export function drawCategories(list: Element, categories: FolderNode[], look: string): void {
  const keepRows = look === drawnLook;
  drawnLook = look;
  knownGroups = keepRows ? drawnGroups : new Map();
  drawnGroups = new Map();
  startPortions({ keepRows });
  placeItems(
    list,
    categories.map((category, index) => renderGroup(category, 1, index)),
  );
}

/** Depth 1 is a main category, `mainIndex` its position among them. */
export function renderGroup(group: FolderNode, depth: number, mainIndex = 0): HTMLElement {
  const { name, relPath, icon } = group;
  const count = countNotes(group);
  const look = [name, icon, count, mainIndex].join("\u0001");
  const known = knownGroups.get(relPath);
  const row = known?.row ?? createGroupRow(group, depth);
  if (known?.look !== look) describeHeader(row, group, count, mainIndex);
  drawnGroups.set(relPath, { row, look });

  const list = part(row, ".group-list");
  const isCollapsed = state.collapsedGroups.has(relPath);
  if (row.classList.contains("collapsed") !== isCollapsed) {
    row.classList.toggle("collapsed", isCollapsed);
    list.style.maxHeight = "";
  }
  part(row, ".group-header").setAttribute("aria-expanded", String(!isCollapsed));
  placeItems(list, renderChildren(group, depth + 1));
  return row;
}

/** The notes below a folder at any depth, without archived ones. */
export function countNotes({ children }: FolderNode): number {
  let count = 0;
  for (const node of children) {
    if (node.type === "folder") count += countNotes(node);
    else if (!isArchived(node.frontmatter)) count += 1;
  }
  return count;
}

function createGroupRow({ relPath }: FolderNode, depth: number): HTMLElement {
  const isMain = depth === 1;
  const row = copyCategoryRow();
  row.classList.add(isMain ? "level-1" : "level-2");
  row.dataset.relpath = relPath;
  row.dataset.type = isMain ? "mainCategory" : "subCategory";
  row.style.setProperty("--depth", String(depth));
  if (!isMain) part(row, ".g-spine").remove();
  part(row, ".row-handle").title = isMain ? t("tree.dragReorderMain") : t("tree.dragMoveSub");
  const toggle = part(row, ".group-header");
  toggle.dataset.toggle = relPath;
  toggle.setAttribute("aria-level", String(depth));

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

function describeHeader(row: HTMLElement, group: FolderNode, count: number, mainIndex: number) {
  const toggle = part(row, ".group-header");
  toggle.setAttribute("aria-label", `${group.name}, ${noteCountLabel(count)}`);
  part(toggle, ".g-label").textContent = group.name;
  part(toggle, ".g-count").textContent = String(count);
  const icon = part(toggle, ".g-icon");
  icon.classList.toggle("g-icon-default", !group.icon || group.icon === DEFAULT_ICON);
  icon.innerHTML = renderIconHtml(group.icon, DEFAULT_ICON);
  const spine = toggle.querySelector<HTMLElement>(".g-spine");
  if (spine) spine.dataset.spine = String((mainIndex % TREE_SPINE_COLORS) + 1);
}

function renderChildren({ children }: FolderNode, depth: number): HTMLElement[] {
  const items: HTMLElement[] = [];
  let notes: NoteNode[] = [];
  for (const node of children) {
    if (node.type === "folder") {
      items.push(...renderNotes(notes), renderGroup(node, depth));
      notes = [];
    } else if (!isArchived(node.frontmatter)) {
      notes.push(node);
    }
  }
  return [...items, ...renderNotes(notes)];
}
