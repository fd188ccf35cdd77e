// The sidebar's visibility, its width and what the configuration shows in it. In narrow windows it
// is a drawer over the content, in wide ones it collapses and frees its space.
import { t } from "../../i18n/page/i18n";
import { features } from "./features";
import { setProjectSetting } from "./filesystem";
import { els, setCollapsedGroups, state } from "./state";

/** The widest window in which the sidebar is a drawer; the sheets know the same number. */
const DRAWER_WINDOW_WIDTH = 900;

/** The folder whose notes the notes column of design4 shows. */
export let d4ActiveFolderRelPath: string | null = null;

export function setD4ActiveFolder(relPath: string | null): void {
  d4ActiveFolderRelPath = relPath;
}

/** A folder that has moved stays closed, and the notes column goes on showing it. */
export function followMovedFolder(from: string, to: string): void {
  const follow = (path: string) =>
    `${path}/`.startsWith(`${from}/`) ? to + path.slice(from.length) : path;
  setCollapsedGroups([...state.collapsedGroups].map(follow));
  if (d4ActiveFolderRelPath !== null) setD4ActiveFolder(follow(d4ActiveFolderRelPath));
}

export function applyD4ActiveFolderClass(folderRelPath: string | null): void {
  for (const header of els.navTree.querySelectorAll<HTMLElement>(".group-header")) {
    const isActive = Boolean(folderRelPath) && header.dataset.toggle === folderRelPath;
    header.classList.toggle("active-folder", isActive);
  }
}

/** Called once, when the page loads. */
export function wireSidebar(): void {
  els.burgerBtn.addEventListener("click", toggleSidebar);
  els.overlay.addEventListener("click", closeSidebar);
  window.addEventListener("resize", updateBurgerButtonLabel);
}

export function isSidebarFullyVisible(): boolean {
  if (isDrawer()) return els.sidebar.classList.contains("open");
  return !document.body.classList.contains("sidebar-collapsed");
}

/** For whoever has chosen something in it: only where it covers the content. */
export function closeSidebar(): void {
  setDrawerOpen(false);
  const isMenu = document.body.dataset.packLayout === "sidebar-top";
  if (isMenu && isSidebarFullyVisible()) setSidebarCollapsed(true).catch(() => {});
}

/** Completes when the wiki remembers it. */
export async function setSidebarCollapsed(collapsed: boolean): Promise<void> {
  document.body.classList.toggle("sidebar-collapsed", collapsed);
  updateBurgerButtonLabel();
  await setProjectSetting("sidebarCollapsed", collapsed);
}

/** Also after a change of language: the texts depend on what a click would do. */
export function updateBurgerButtonLabel(): void {
  const isVisible = isSidebarFullyVisible();
  const label = isVisible ? t("sidebar.collapse") : t("sidebar.expand");
  els.burgerBtn.title = label;
  els.burgerBtn.setAttribute("aria-label", label);
  els.titlebarSidebarBtn.classList.toggle("is-active", isVisible);
  els.titlebarSidebarBtn.setAttribute("aria-pressed", String(isVisible));
}

function toggleSidebar(): void {
  const isVisible = isSidebarFullyVisible();
  if (isDrawer()) setDrawerOpen(!isVisible);
  else setSidebarCollapsed(isVisible).catch(() => {});
}

export function showSidebar(): void {
  if (!isSidebarFullyVisible()) toggleSidebar();
}

const isDrawer = (): boolean => window.innerWidth <= DRAWER_WINDOW_WIDTH;

function setDrawerOpen(open: boolean): void {
  els.sidebar.classList.toggle("open", open);
  els.overlay.classList.toggle("show", open);
  updateBurgerButtonLabel();
}

export async function setSidebarWidth(px: number): Promise<void> {
  await setProjectSetting("sidebarWidth", features.navigation.applySidebarWidth(px));
}

export async function setD4NotesColumnWidth(px: number): Promise<void> {
  await setProjectSetting("d4NotesColumnWidth", features.navigation.applyD4NotesColumnWidth(px));
}

export function showIncomingLink(visible: boolean): void {
  const item = els.incomingLink.closest("li");
  if (item) item.hidden = !visible;
}

export function showLockButton(visible: boolean): void {
  const button = document.getElementById("btnLockWiki");
  if (button) button.hidden = !visible;
}
