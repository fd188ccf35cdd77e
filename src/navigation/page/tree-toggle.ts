// Opens and closes a category of the sidebar's tree.
import { persistCollapsedGroups } from "../../frame/page/routes/active-nav";
import { activeUiDesign } from "../../frame/page/routes/render";
import { setD4ActiveFolder } from "../../frame/page/sidebar";
import { collapseGroups, expandGroups, state } from "../../frame/page/state";
import { renderD4NotesColumn } from "./notes-column";
import { part } from "./tree-markup";
import { updatePortions } from "./tree-portions";
import { fillCategory, showOpenState } from "./tree-rows";

/** A little longer than the sheet takes for the height. */
const ANIMATION_MS = 260;

export function toggleCategory(row: HTMLElement): void {
  const relPath = row.dataset.relpath ?? "";
  const collapse = !state.collapsedGroups.has(relPath);
  if (collapse) collapseGroups([relPath]);
  else expandGroups([relPath]);
  if (activeUiDesign() === "design4") {
    setD4ActiveFolder(relPath);
    document.body.classList.remove("d4-system-view");
    renderD4NotesColumn(relPath);
  }
  if (collapse) closeList(row, relPath);
  else openList(row, relPath);
  persistCollapsedGroups();
}

/** The height is measured, so that a list of any length opens as a whole. */
function openList(row: HTMLElement, relPath: string): void {
  const list = part(row, ".group-list");
  const isOpen = () => !state.collapsedGroups.has(relPath);
  showOpenState(row, true);
  list.style.maxHeight = "0px";
  fillCategory(row);
  updatePortions();
  requestAnimationFrame(() => {
    if (!isOpen()) return;
    list.style.maxHeight = `${list.scrollHeight}px`;
    // What is added later must not be cut off.
    setTimeout(() => {
      if (isOpen()) list.style.maxHeight = "";
    }, ANIMATION_MS);
  });
}

function closeList(row: HTMLElement, relPath: string): void {
  const list = part(row, ".group-list");
  const isClosed = () => state.collapsedGroups.has(relPath);
  row.setAttribute("aria-expanded", "false");
  list.style.maxHeight = `${list.scrollHeight}px`;
  requestAnimationFrame(() => {
    if (!isClosed()) return;
    // The transition starts from the height that was last laid out.
    list.getBoundingClientRect();
    row.classList.add("collapsed");
    list.style.maxHeight = "0px";
    setTimeout(() => {
      if (isClosed()) fillCategory(row);
      // Others have moved up.
      updatePortions();
    }, ANIMATION_MS);
  });
}
