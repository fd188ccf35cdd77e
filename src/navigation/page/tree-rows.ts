// Builds the rows of categories in the sidebar's tree, with all that lies below them.
import { noteCountLabel } from "../../frame/page/format";
import { renderIconHtml } from "../../frame/page/icons";
import { state } from "../../frame/page/state";
import { t } from "../../i18n/page/i18n";
import { isArchived } from "../../wiki/common/notes";
import type { FolderNode, NoteNode } from "../../wiki/common/records";
import { copyCategoryRow, part } from "./tree-markup";
import { notePortions } from "./tree-portions";

/** Main categories take turns with the colours that a design gives them. */
export const TREE_SPINE_COLORS = 4;

const DEFAULT_ICON = "📁";

/** Depth 1 is a main category, `mainIndex` its position among them. */
export function renderGroup(group: FolderNode, depth: number, mainIndex = 0): HTMLElement {
  const { name, relPath } = group;
  const isMain = depth === 1;
  const isCollapsed = state.collapsedGroups.has(relPath);
  const row = copyCategoryRow();
  row.classList.add(isMain ? "level-1" : "level-2");
  row.classList.toggle("collapsed", isCollapsed);
  row.dataset.relpath = relPath;
  row.dataset.type = isMain ? "mainCategory" : "subCategory";
  row.style.setProperty("--depth", String(depth));
  part(row, ".row-handle").title = isMain ? t("tree.dragReorderMain") : t("tree.dragMoveSub");

  const count = countNotes(group);
  const toggle = part(row, ".group-header");
  toggle.dataset.toggle = relPath;
  toggle.ariaExpanded = String(!isCollapsed);
  toggle.ariaLevel = String(depth);
  toggle.ariaLabel = `${name}, ${noteCountLabel(count)}`;
  if (isMain) part(toggle, ".g-chevron-badge").after(spine(mainIndex));
  const icon = part(toggle, ".g-icon");
  icon.classList.toggle("g-icon-default", !group.icon || group.icon === DEFAULT_ICON);
  icon.innerHTML = renderIconHtml(group.icon, DEFAULT_ICON);
  part(toggle, ".g-label").textContent = name;
  part(toggle, ".g-count").textContent = String(count);

  const add = part(row, ".tree-inline-btn");
  add.classList.add(isMain ? "tree-add-sub" : "tree-add-note");
  add.dataset[isMain ? "inlineAddSub" : "inlineAddNote"] = relPath;
  add.title = isMain ? t("sidebar.addSubTooltip") : t("sidebar.addNoteTooltip");
  add.ariaLabel = isMain ? t("sidebar.addSub") : t("sidebar.addNote");
  add.textContent = isMain ? "+" : t("sidebar.addNoteShort");

  part(row, ".group-list").append(...renderChildren(group, depth + 1));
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

function renderChildren({ children }: FolderNode, depth: number): HTMLElement[] {
  const rows: HTMLElement[] = [];
  let notes: NoteNode[] = [];
  for (const node of children) {
    if (node.type === "folder") {
      rows.push(...notePortions(notes), renderGroup(node, depth));
      notes = [];
    } else if (!isArchived(node.frontmatter)) {
      notes.push(node);
    }
  }
  return [...rows, ...notePortions(notes)];
}

function spine(mainIndex: number): HTMLElement {
  const made = document.createElement("span");
  made.className = "g-spine";
  made.dataset.spine = String((mainIndex % TREE_SPINE_COLORS) + 1);
  made.ariaHidden = "true";
  return made;
}
