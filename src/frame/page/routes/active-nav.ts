// Shows in the sidebar where the user is. Only the route decides that: a note that the editor still
// holds behind another page is not marked.
import { type Steps, workInTurns } from "../../../basics/common/steps";
import { features } from "../features";
import { setProjectSetting } from "../filesystem";
import { focusElement } from "../focus";
import { wikiSetting } from "../live-config";
import { d4ActiveFolderRelPath, setD4ActiveFolder, showSidebar } from "../sidebar";
import { collapseGroups, els, expandGroups, state } from "../state";
import { collectAllGroupRelPaths } from "../tree-groups";
import { activeUiDesign } from "./render";
import { currentSlug, shownNoteRelPath } from "./route";

/** The open note whose place was shown. After that the tree stays where the user has scrolled it. */
let placeShownOf: string | null = null;

/** Every view calls this while it builds; the note page names its note. */
export function setActiveNav(relPath: string | null = null): void {
  const slug = relPath === null ? currentSlug() : "";
  markCurrent(els.homeLink, els.homeLink, slug === "home");
  markCurrent(els.incomingLink, els.incomingLink, /^incoming($|\/|-draft\/)/.test(slug));
  markCurrent(els.archiveLink, els.archiveLink, slug === "archive");
  markCurrent(els.knowledgeCareLink, els.knowledgeCareLink, slug === "knowledge-care");
  markCurrent(els.btnTrash, null, slug === "trash");
  const isShown = relPath === placeShownOf;
  placeShownOf = relPath;
  if (relPath === null) {
    applyNavActiveClasses(null);
    return;
  }
  const isMarked = findInTree(".nav-item-row", relPath) !== null;
  if (isMarked) applyNavActiveClasses(relPath);
  if (activeUiDesign() === "design4") {
    document.body.classList.remove("d4-system-view");
    if (!isShown) setD4ActiveFolder(getAncestorPaths(relPath).at(-1) ?? d4ActiveFolderRelPath);
  }
  // Where rows have to be built or scrolled to, the note's text comes first.
  workInTurns(showPlace(relPath, isShown, isMarked), () => {}, 0);
}

function* showPlace(relPath: string, wasShown: boolean, isMarked: boolean): Steps<void> {
  const isShown = () => shownNoteRelPath() === relPath;
  if (!isShown()) return;
  features.navigation.renderD4NotesColumn(d4ActiveFolderRelPath, relPath);
  yield;
  if (isShown() && !wasShown) showInTree(relPath, isMarked);
}

/** A new path of the open note is no reason to go to its row: the user may have renamed a category. */
export function followOpenNote(relPath: string): void {
  placeShownOf = relPath;
}

/** For an entry that was created or renamed. */
export function showEntryInTree(relPath: string): void {
  if (expandAncestorGroups(relPath)) applyNavActiveClasses();
  features.navigation.buildNoteRow(relPath);
  scrollIntoTree(findInTree("li", relPath));
}

function showInTree(relPath: string, isMarked = false): void {
  const hasOpened = expandAncestorGroups(relPath);
  if (hasOpened || !isMarked) applyNavActiveClasses(relPath);
  scrollIntoTree(findInTree(".nav-link", relPath));
}

/** The marks of the tree alone; the tree calls it after every drawing. */
export function applyNavActiveClasses(relPath: string | null = shownNoteRelPath()): void {
  const ancestors = new Set(getAncestorPaths(relPath));
  for (const row of els.navTree.querySelectorAll("[aria-current]")) markActiveRow(row, false);
  for (const group of els.navTree.querySelectorAll(".nav-group.active-ancestor")) {
    group.classList.remove("active-ancestor");
  }
  if (relPath === null) return;
  features.navigation.buildNoteRow(relPath);
  const row = findInTree(".nav-item-row", relPath);
  if (row) markActiveRow(row, true);
  if (!els.navTree.contains(document.activeElement)) features.navigation.enterTreeAtOpenNote();
  for (const path of ancestors) findInTree(".nav-group", path)?.classList.add("active-ancestor");
}

/** A note's row, when the note is shown or is no longer. */
export function markActiveRow(row: Element, isActive: boolean): void {
  markCurrent(row, row.querySelector(".nav-link"), isActive);
}

/** `look` is what the sheets mark, `entry` what screen readers read. */
function markCurrent(entry: Element, look: Element | null, isCurrent: boolean): void {
  look?.classList.toggle("active", isCurrent);
  if (isCurrent) entry.setAttribute("aria-current", "page");
  else entry.removeAttribute("aria-current");
}

/** The folders above an entry, from the main category down to its parent. */
export function getAncestorPaths(relPath: string | null): string[] {
  const segments = relPath?.split("/") ?? [];
  return segments.slice(1).map((_, index) => segments.slice(0, index + 1).join("/"));
}

export const expandAncestorGroups = (relPath: string): boolean =>
  expandGroups(getAncestorPaths(relPath));

export function revealCategoryInSidebar(categoryRelPath: string): void {
  if (!categoryRelPath) return;
  expandGroups([...getAncestorPaths(categoryRelPath), categoryRelPath]);
  persistCollapsedGroups();
  features.navigation.renderNavTree();
  applyNavActiveClasses();
  if (activeUiDesign() === "design4") {
    setD4ActiveFolder(categoryRelPath);
    features.navigation.renderD4NotesColumn(categoryRelPath);
  }
  const group = findInTree(".nav-group", categoryRelPath);
  scrollIntoTree(group);
  group?.focus({ preventScroll: true });
}

export function revealActiveNoteInSidebar(): void {
  const relPath = shownNoteRelPath();
  if (relPath === null) return;
  showSidebar();
  showInTree(relPath);
  const row = findInTree(".nav-item-row", relPath);
  if (row) focusElement(row, { byKey: true });
}

export function collapseAllCategories(): void {
  collapseGroups(collectAllGroupRelPaths(state.tree));
  persistCollapsedGroups();
  features.navigation.renderNavTree();
  applyNavActiveClasses();
}

/** Only wikis that start as they were left remember what is collapsed. */
export function persistCollapsedGroups(): void {
  if (wikiSetting("categoryStartupBehavior") !== "restore") return;
  setProjectSetting("savedCollapsedGroups", [...state.collapsedGroups]).catch(() => {});
}

const findInTree = (selector: string, relPath: string): HTMLElement | null =>
  els.navTree.querySelector(`${selector}[data-relpath="${CSS.escape(relPath)}"]`);

/** The row of a category holds all that is in it, which may be higher than the window. */
const scrollIntoTree = (entry: HTMLElement | null): void =>
  (entry?.querySelector(".group-header-row") ?? entry)?.scrollIntoView({ block: "nearest" });
