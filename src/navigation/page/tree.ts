// The sidebar's tree of categories and notes. It shows what the page state holds and changes no
// files; all rows share the handlers of their container.

import { element } from "../../frame/page/element";
import { features } from "../../frame/page/features";
import { flattenNotes } from "../../frame/page/filesystem";
import { updateFixedNavCount } from "../../frame/page/nav-count";
import { scheduleKnowledgeCareSidebarCount } from "../../frame/page/refresh";
import { applyNavActiveClasses } from "../../frame/page/routes/active-nav";
import { activeUiDesign } from "../../frame/page/routes/render";
import { noteRoute } from "../../frame/page/routes/route";
import { navigateTo } from "../../frame/page/routes/router";
import { applyD4ActiveFolderClass, d4ActiveFolderRelPath } from "../../frame/page/sidebar";
import { els, state } from "../../frame/page/state";
import { t } from "../../i18n/page/i18n";
import { isArchived, noteTitle } from "../../wiki/common/notes";
import type { TreeNode } from "../../wiki/common/records";
import { forgetMissingNotes } from "./selection-checkbox";
import { wireTreeDrag } from "./tree-drag";
import {
  enterTreeAtOpenNote,
  makeTabStop,
  moveFocus,
  rememberFocus,
  updateTabStop,
} from "./tree-focus";
import { part } from "./tree-markup";
import { followTreeScrolling, updatePortions } from "./tree-portions";
import { drawCategories } from "./tree-rows";
import { toggleCategory } from "./tree-toggle";

/**
 * Draws the tree from the page state and turns clicks and keys in it into actions. `renderNavTree`
 * compares a signature of the state with that of the last drawing and redraws if they differ or
 * the caller doesn't allow skipping; active marks are refreshed either way. The handlers sit on
 * the container, so rows can come and go without wiring. `lastNavSignature` and `latest` carry the
 * comparison from one call to the next. Null means that nothing has been drawn yet.
 */
let lastNavSignature: string | null = null;
/** The latest tree, and how many before it looked otherwise than the one before them. */
let latest = { tree: [] as TreeNode[], look: 0 };

/** With `skipIfUnchanged` the rows stay when they would look the same, for example after a save. */
export function renderNavTree({ skipIfUnchanged = false } = {}): void {
  // Notes at the top level belong to no category and get no row.
  const mainCategories = state.tree.filter((node) => node.type === "folder");
  // Taken on each call, even when the rows are drawn in any case, since it also moves `latest` on
  // to the current tree.
  const signature = navTreeSignature();
  // An emptied container has to be filled again, even if the state is the same.
  const isUnchanged = signature === lastNavSignature && els.navTree.childElementCount > 0;
  if (!skipIfUnchanged || !isUnchanged) {
    lastNavSignature = signature;
    // Where the focus is must be noted before rows are replaced. It is given back only after
    // `updatePortions`, when the rows near the visible part have been built.
    const restoreFocus = rememberFocus();
    drawCategories(topList(), mainCategories, commonLook());
    wireNavInteractions();
    updatePortions();
    restoreFocus();
    updateTabStop();
    forgetMissingNotes();
  }
  // Also needed when the drawing is skipped, because the active entry is no part of the signature.
  applyNavActiveClasses();
  applyD4ActiveFolderClass(activeUiDesign() === "design4" ? d4ActiveFolderRelPath : null);
  // The notes are not known yet.
  if (!els.navTree.hasAttribute("aria-busy")) showCounts(mainCategories.length);
}

/** Stands for what the rows show. Which categories are open they show at once, whoever changes it. */
function navTreeSignature(): string {
  const { tree } = state;
  // The number only rises when the look changes: from 0 for the empty start, a first tree with
  // entries gives 1, the same look again 1, a renamed note 2. The new tree is kept even if it
  // looks the same, so that the next comparison finds its objects.
  latest = { tree, look: latest.look + (looksSame(latest.tree, tree) ? 0 : 1) };
  return [latest.look, commonLook()].join("\u0001");
}

/** Quick after a save, since notes are the same objects as in the tree before unless they changed. */
function looksSame(before: TreeNode[], after: TreeNode[]): boolean {
  // Entries are compared place by place, so a new order counts as another look.
  return (
    before.length === after.length &&
    after.every((node, place) => {
      const other = before[place];
      // The same object ends the comparison for its whole branch. A change must therefore come
      // with new objects for the entry and the folders above it; one made in place would go
      // unnoticed.
      if (node === other) return true;
      if (!other || lookOf(node).join("\u0001") !== lookOf(other).join("\u0001")) return false;
      if (node.type === "note") return other.type === "note";
      return other.type === "folder" && looksSame(other.children, node.children);
    })
  );
}

/**
 * What isn't listed here, such as tags, can change without a redraw. A missing icon equals an
 * empty one.
 */
function lookOf(node: TreeNode): string[] {
  const { relPath, icon = "" } = node;
  if (node.type === "folder") return [relPath, node.name, icon];
  return [relPath, noteTitle(node), icon, isArchived(node.frontmatter) ? "a" : ""];
}

/** What changes the look of all rows: the language. */
const commonLook = (): string => t("tree.dragReorderMain");

function topList(): Element {
  const known = els.navTree.querySelector(":scope > .nav-top");
  const list = known ?? element("ul", { class: "nav-top", role: "tree" });
  // Set on each drawing, so that a reused list follows a change of language.
  list.setAttribute("aria-label", t("sidebar.topics"));
  // The first drawing also removes whatever else the container held.
  if (!known) els.navTree.replaceChildren(list);
  return list;
}

/** Does its work once for each container. */
export function wireNavInteractions(): void {
  const { navTree } = els;
  // The mark is on the element itself, so a new container gets its own handlers and a redraw
  // doesn't add a second set.
  if (navTree.dataset.wired) return;
  navTree.dataset.wired = "true";
  navTree.addEventListener("click", handleClick);
  navTree.addEventListener("keydown", handleKey);
  navTree.addEventListener("focusin", ({ target }) => {
    const row = (target as Element).closest(".nav-group, .nav-item-row");
    if (row) makeTabStop(row);
  });
  navTree.addEventListener("focusout", ({ relatedTarget }) => {
    // `relatedTarget` is null when the focus goes nowhere in the page, and that counts as leaving
    // the tree too.
    if (!navTree.contains(relatedTarget as Node | null)) enterTreeAtOpenNote();
  });
  wireTreeDrag(navTree);
  followTreeScrolling();
  const addMain = document.getElementById("btnAddMainInline");
  if (!addMain || addMain.dataset.wired) return;
  addMain.dataset.wired = "true";
  addMain.addEventListener("click", () => void features.navigation.createMainCategoryFlow());
}

function handleClick({ target }: MouseEvent): void {
  // The closest control wins, so a click on an inline button never counts as one on a header
  // around it. Clicks beside the controls do nothing.
  const control = (target as Element).closest<HTMLElement>(
    ".group-header, .tree-inline-btn, .nav-link",
  );
  if (!control) return;
  const { relpath, inlineAddSub, inlineAddNote } = control.dataset;
  const group = control.closest<HTMLElement>(".nav-group");
  if (inlineAddSub !== undefined) void features.navigation.createSubCategoryFlow(inlineAddSub);
  else if (inlineAddNote !== undefined) void features.note.createNoteInSubCategory(inlineAddNote);
  else if (relpath !== undefined) openOrTick(control, relpath);
  else if (group) toggleCategory(group);
}

/** In selection mode the whole row ticks. */
function openOrTick(link: HTMLElement, relPath: string): void {
  // Only selection mode puts a checkbox beside the link, so its presence decides between ticking
  // and opening.
  const checkbox = link.parentElement?.querySelector<HTMLElement>(".row-select-checkbox");
  if (checkbox) checkbox.click();
  else void navigateTo(noteRoute(relPath));
}

function handleKey(event: KeyboardEvent): void {
  const { key, ctrlKey, altKey, metaKey, shiftKey } = event;
  const target = event.target as HTMLElement;
  // Combinations with modifier keys are left to the browser and to other handlers.
  if (event.defaultPrevented || ctrlKey || altKey || metaKey || shiftKey) return;
  // Only the row itself reacts. On a button inside it, Enter and Space keep their usual effect.
  const opens = (key === "Enter" || key === " ") && target.matches(".nav-group, .nav-item-row");
  if (opens) part(target, ".group-header, .nav-link").click();
  // The default, such as scrolling, is stopped only for keys that were used here.
  if (opens || moveFocus(key, target)) event.preventDefault();
}

function showCounts(mainCategories: number): void {
  const count = document.getElementById("sidebarThemenCount");
  if (count) count.textContent = String(mainCategories);
  // Counted from the state and not from the rows, since archived notes have none.
  const notes = flattenNotes(state.tree);
  const archived = notes.filter(({ frontmatter }) => isArchived(frontmatter)).length;
  updateFixedNavCount(els.archiveLink, els.archiveNavCount, archived, {
    title: t("nav.archive"),
    singular: t("nav.archivedNoteSingular"),
    plural: t("nav.archivedNotePlural"),
  });
  scheduleKnowledgeCareSidebarCount();
}
