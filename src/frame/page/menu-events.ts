// What the application menu, the tray and the closing of the window ask of the page.

import { vrelkaAPI } from "../../bridge/page/api";
import { openDocumentSearch } from "../../editor/page/editor";
import { showAboutDialog } from "./about-dialog";
import { showCloseDialog } from "./close-dialog";
import { features } from "./features";
import { isPageLocked } from "./page-lock";
import { navigateTo } from "./router";
import { openSettingsWindow } from "./settings-opener";
import { showShortcutsCheatsheet } from "./shortcut-sheet";

/** Called once, when the page loads. */
export function followMenuEvents(): void {
  // The window can be closed at any time.
  vrelkaAPI.onShowCloseDialog(({ hasTray }) => void showCloseDialog(hasTray));

  vrelkaAPI.onMenuOpenProject(
    unlessLocked(() => features.navigation.handleMenuOpenProjectRequest()),
  );
  vrelkaAPI.onOpenFindReplaceRequested(unlessLocked(openDocumentSearch));
  vrelkaAPI.onShowShortcutsRequested(unlessLocked(showShortcutsCheatsheet));
  vrelkaAPI.onShowAboutRequested(unlessLocked(showAboutDialog));
  vrelkaAPI.onGoHome(unlessLocked(() => navigateTo("#home")));
  vrelkaAPI.onCheckForUpdatesRequested(unlessLocked(() => features.system.requestUpdateCheck()));
  vrelkaAPI.onOpenSettingsRequested(unlessLocked(() => openSettingsWindow()));
}

/** The back end disables these entries while locked; no dialog may ever open behind the lock. */
function unlessLocked(run: () => unknown): () => void {
  return () => {
    if (!isPageLocked()) void run();
  };
}
