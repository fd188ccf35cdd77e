// The sidebar's visibility and what the configuration shows in it. In narrow windows it is a drawer
// over the content, in wide ones it collapses and frees its space.

import type { ProjectConfig } from "../../wiki/common/records";
import { features } from "./features";
import { els, state } from "./state";

/** The folder whose notes the notes column of design4 shows. */
export let d4ActiveFolderRelPath: string | null = null;

export function setD4ActiveFolder(relPath: string | null): void {
  d4ActiveFolderRelPath = relPath;
}

export function closeSidebar(): void {
  els.sidebar.classList.remove("open");
  els.overlay.classList.remove("show");
  features.navigation.updateBurgerButtonLabel();
}

export function applyIncomingSidebarVisibility(
  config: ProjectConfig | null = state.project.config,
) {
  const incoming = config?.incoming as { showInSidebar?: unknown } | undefined;
  const item = els.incomingLink.closest("li");
  if (item) item.hidden = incoming?.showInSidebar === false;
}

export function syncLockWikiButtonVisibility(config: ProjectConfig | null = state.project.config) {
  const appLock = config?.appLock as { enabled?: unknown } | undefined;
  const button = document.getElementById("btnLockWiki");
  if (button) button.hidden = !appLock?.enabled;
}
