// The main window's composition root: hands the features to the frame and starts the page. What the start page
// does without is connected by `main-window-later.ts`.

import { followRunningWork } from "../backup/page/running-work";
import { giveWayToKeys } from "../basics/common/steps";
import { connectWindowDrag } from "../desktop/page/window-drag";
import { connectEditor } from "../editor/page/open-text";
import { wireEditorAnnouncements } from "../frame/page/announce";
import { wireDesignExit } from "../frame/page/design-choice";
import { MOST_WITHOUT_SEARCH } from "../frame/page/dialogs/search-list";
import { wireUpdateControls } from "../frame/page/dialogs/update-toast";
import { connectFeatures } from "../frame/page/features";
import { forgetUnsavedText, keepUnsavedText, readNote, saveNote } from "../frame/page/filesystem";
import { keepFocus } from "../frame/page/focus-keeper";
import { followLanguagePacks } from "../frame/page/language";
import { createLaterFeatures } from "../frame/page/later-features";
import { followMenuEvents, wireAppMenu } from "../frame/page/menus/app-menu";
import { offerCommands, wireCommandKeys } from "../frame/page/menus/commands";
import { wireDropDowns } from "../frame/page/menus/drop-down";
import { wireLanguageMenu } from "../frame/page/menus/language-menu";
import { openSearchedChoices } from "../frame/page/menus/searched-choices";
import { WINDOW_COMMANDS } from "../frame/page/menus/window-commands";
import { refreshOnWindowFocus } from "../frame/page/refresh";
import { wireBreadcrumb } from "../frame/page/routes/breadcrumb";
import { guardUnloading } from "../frame/page/routes/leave-guard";
import { guardWikiLinkClicks, wireFixedLinks } from "../frame/page/routes/page-links";
import { listenForRouteChanges } from "../frame/page/routes/router";
import { wireSettingsAndHelpButtons } from "../frame/page/settings-opener";
import { wireSidebar } from "../frame/page/sidebar";
import { init } from "../frame/page/start-up";
import { wireTitleBar } from "../frame/page/title-bar";
import { initEllipsisTooltips } from "../frame/page/tooltip";
import { buildIncomingViewModel } from "../inbox/page/incoming-data";
import { sidebarFeatures, wireSidebarControls } from "../navigation/page/sidebar-features";
import { wireWikiSwitcher } from "../navigation/page/wiki-switcher";
import { resolveIconLibraryPath } from "../note/common/icon-ids";
import { createNoteInSubCategory, wireNewNoteButtons } from "../note/page/new-note";
import { homeViews, overviewFeatures } from "../overview/page/home-features";
import { renewPluginOffers, wirePluginOffers } from "../plugins/page/plugin-offers";
import { searchFeatures, wireTitleBarSearch } from "../search/page/title-bar-search";
import { waitForUnlock } from "../settings/page/lock-screen";
import { followSyncStatus, relabelSync, updateTitlebarSync } from "../sync/page/sync-indicators";
import { showPendingDiagnosticNotice } from "../system/page/diagnostic-notice";
import * as updateStatus from "../system/page/update-status";

/**
 * Declared up here because the loader below closes over it, though `init` can't be called until
 * the features are connected. The loader reads it only after its `await`, when the synchronous
 * part of this module has run and the promise has been assigned.
 */
let started: Promise<void>;
/**
 * The dynamic import keeps the later features out of the start: their module, and whatever only it
 * imports, is fetched when the loader is called. A static import of it here would undo that.
 */
const { untilLoaded, loadOnceDrawn } = createLaterFeatures("main-window-later.js", async () => {
  const { connectLaterFeatures } = await import("./main-window-later");
  return connectLaterFeatures(started);
});

// The editor gets its ways to read, save and keep text as arguments, so this is the place to
// exchange them.
connectEditor({ readNote, saveNote, keepUnsavedText, forgetUnsavedText });
// A group in `untilLoaded` names its counterpart in `connectLaterFeatures` and brings along what
// the start page already has of it; `backup` and `settings` start with nothing. `search` and
// `lock` are complete and need no counterpart. In `system`, all exports of `updateStatus` are
// spread, and `requestUpdateCheck` is a second name for its `checkForUpdateOnRequest`.
connectFeatures({
  views: untilLoaded("views", { home: homeViews }),
  navigation: untilLoaded("navigation", sidebarFeatures),
  search: searchFeatures,
  lock: { waitForUnlock },
  note: untilLoaded("note", { createNoteInSubCategory, resolveIconLibraryPath }),
  overview: untilLoaded("overview", overviewFeatures),
  inbox: untilLoaded("inbox", { buildIncomingViewModel }),
  backup: untilLoaded("backup", {}),
  settings: untilLoaded("settings", {}),
  sync: untilLoaded("sync", { relabelSync, updateTitlebarSync }),
  system: untilLoaded("system", {
    showPendingDiagnosticNotice,
    ...updateStatus,
    requestUpdateCheck: updateStatus.checkForUpdateOnRequest,
  }),
  plugins: untilLoaded("plugins", {
    // Asked again once they are loaded, and a failure is told then.
    refreshPluginUi: async () => void (await renewPluginOffers().catch(() => {})),
    // Does nothing in this first group, so a call before the plugins are loaded has no effect and
    // raises no error.
    relabelPanel() {},
  }),
});

// From here down to `init`, nothing is awaited: all these calls are made in one go, before the
// page starts. Something that has to be wired before the first view belongs in this stretch.
connectWindowDrag();
keepFocus();
initEllipsisTooltips();
giveWayToKeys();
wireTitleBar();
wireAppMenu();
wireLanguageMenu();
// The limit comes from the search list itself, so menus and dialogs share one number. The set-up
// window passes neither option.
wireDropDowns({ most: MOST_WITHOUT_SEARCH, openSearched: openSearchedChoices });
wireSettingsAndHelpButtons();
wireEditorAnnouncements();
wireSidebar();
wireSidebarControls();
wireWikiSwitcher();
wireNewNoteButtons();
wireUpdateControls();
updateStatus.followUpdateStatus();
followSyncStatus();
followRunningWork();
// Passes a function, so the list is read when that function is called and not at this point.
offerCommands(() => WINDOW_COMMANDS);
wirePluginOffers();
wireCommandKeys();
wireTitleBarSearch();
wireFixedLinks();
wireBreadcrumb();
guardWikiLinkClicks();
listenForRouteChanges();
guardUnloading();
refreshOnWindowFocus();
followMenuEvents();
followLanguagePacks();
wireDesignExit();

// Has to stay behind `connectFeatures` and the wiring: an async function runs at once up to its
// first `await`, and could already need them.
started = init();
// Gets the same promise that the loader hands to `connectLaterFeatures`, so both follow one start.
void loadOnceDrawn(started);
