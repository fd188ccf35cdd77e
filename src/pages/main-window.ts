// The main window's composition root: hands the features to the frame and starts the page.

import { showBackupErrorModal } from "../backup/page/backup-error-dialog";
import { runBackupBeforeTagBatch } from "../backup/page/backup-gate";
import { followRunningWork } from "../backup/page/running-work";
import { giveWayToKeys } from "../basics/common/steps";
import { createChildViews } from "../desktop/page/child-views";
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
import { inboxFeatures, inboxViews } from "../inbox/page/inbox-features";
import { entryFeatures, wireEntryControls } from "../navigation/page/entry-features";
import { sidebarFeatures, wireSidebarControls } from "../navigation/page/sidebar-features";
import { resolveIconLibraryPath } from "../note/common/icon-ids";
import { archiveNoteFlow, restoreNoteFlow } from "../note/page/archive-note";
import { showIconPicker } from "../note/page/icon-picker/icon-picker";
import { showBausteinePicker } from "../note/page/insert-pickers";
import { createNoteInSubCategory, wireNewNoteButtons } from "../note/page/new-note";
import {
  prepareNote,
  rehearseNotePage,
  renderNote,
  saveShownTextElsewhere,
} from "../note/page/note-page";
import { wirePreviewActions } from "../note/page/preview-actions";
import { showTemplatePickerModal } from "../note/page/template-picker";
import { overviewFeatures, overviewViews } from "../overview/page/overview-features";
import { pluginFeatures, wirePlugins } from "../plugins/page/plugin-wiring";
import { searchFeatures, wireTitleBarSearch } from "../search/page/title-bar-search";
import { waitForUnlock } from "../settings/page/lock-screen";
import { showSettingsWindow } from "../settings/page/settings-window";
import { openSyncSettingsModal } from "../sync/page/sync-dialog";
import { followSyncStatus, relabelSync, updateTitlebarSync } from "../sync/page/sync-indicators";
import { showBugReportModal } from "../system/page/bug-report";
import { showPendingDiagnosticNotice } from "../system/page/diagnostic-notice";
import { showDiagnosticsDialog } from "../system/page/diagnostics-ui";
import * as updateStatus from "../system/page/update-status";

connectEditor({ readNote, saveNote, keepUnsavedText, forgetUnsavedText });
connectFeatures({
  views: {
    ...overviewViews,
    ...inboxViews,
    "note/": { classic: renderNote, prepare: prepareNote },
  },
  navigation: {
    ...sidebarFeatures,
    ...entryFeatures,
  },
  note: {
    rehearseNotePage,
    saveTextElsewhere: saveShownTextElsewhere,
    archiveNoteFlow,
    restoreNoteFlow,
    createNoteInSubCategory,
    showTemplatePickerModal,
    wirePreviewActions,
    showIconPicker,
    showBausteinePicker,
    resolveIconLibraryPath,
  },
  overview: { ...overviewFeatures, runBackupBeforeTagBatch },
  backup: { showBackupErrorModal },
  inbox: inboxFeatures,
  plugins: pluginFeatures,
  lock: { waitForUnlock },
  search: searchFeatures,
  settings: { showSettingsWindow },
  sync: { openSyncSettingsModal, relabelSync, updateTitlebarSync },
  system: {
    ...updateStatus,
    requestUpdateCheck: updateStatus.checkForUpdateOnRequest,
    showPendingDiagnosticNotice,
    showBugReportModal,
    showDiagnosticsDialog,
  },
});

connectWindowDrag();
keepFocus();
initEllipsisTooltips();
giveWayToKeys();
wireTitleBar();
wireAppMenu();
wireLanguageMenu();
wireDropDowns({ most: MOST_WITHOUT_SEARCH, openSearched: openSearchedChoices });
wireSettingsAndHelpButtons();
wireEditorAnnouncements();
wireSidebar();
wireSidebarControls();
wireEntryControls();
wireNewNoteButtons();
wireUpdateControls();
updateStatus.followUpdateStatus();
followSyncStatus();
followRunningWork();
offerCommands(() => WINDOW_COMMANDS);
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

wirePlugins(createChildViews(), init());
