// What the main window's start page does without: notes, overviews, inbox, plugins, settings and most dialogs.
// `main-window.ts` loads it once that page is drawn.
import { showBackupErrorModal } from "../backup/page/backup-error-dialog";
import { runBackupBeforeTagBatch } from "../backup/page/backup-gate";
import { createChildViews } from "../desktop/page/child-views";
import { followEditorSettings } from "../frame/page/editor-preferences";
import { addFeatures } from "../frame/page/features";
import { showShortcutsCheatsheet } from "../frame/page/menus/shortcut-sheet";
import { whenNavigated } from "../frame/page/routes/router";
import { inboxFeatures, inboxViews } from "../inbox/page/inbox-features";
import { entryFeatures } from "../navigation/page/entry-features";
import { archiveNoteFlow, restoreNoteFlow } from "../note/page/archive-note";
import { showIconPicker } from "../note/page/icon-picker/icon-picker";
import { showBausteinePicker } from "../note/page/insert-pickers";
import {
  prepareNote,
  rehearseNotePage,
  renderNote,
  saveShownTextElsewhere,
} from "../note/page/note-page";
import { wirePreviewActions } from "../note/page/preview-actions";
import { showTemplatePickerModal } from "../note/page/template-picker";
import { overviewViews } from "../overview/page/overview-features";
import { pluginFeatures, wirePlugins } from "../plugins/page/plugin-wiring";
import { showSettingsWindow } from "../settings/page/settings-window";
import { openSyncSettingsModal } from "../sync/page/sync-dialog";
import { showBugReportModal } from "../system/page/bug-report";
import { showDiagnosticsDialog } from "../system/page/diagnostics-ui";

/** Called once; `started` completes when the page shows the wiki. */
export function connectLaterFeatures(started: Promise<unknown>) {
  // Apart from `pluginRuns`, the names of these groups are the ones that `main-window.ts` passes
  // to `untilLoaded`, so a group renamed here has to be renamed there too. `search` and `lock` are
  // missing because the start page already has them in full. Building the object is not free of
  // effects: it creates the child views and wires the plugins, which therefore happens before
  // `addFeatures` runs. In `views`, a later spread would replace an earlier view of the same name.
  const later = {
    views: {
      ...overviewViews,
      ...inboxViews,
      "note/": { classic: renderNote, prepare: prepareNote },
    },
    navigation: entryFeatures,
    note: {
      saveTextElsewhere: saveShownTextElsewhere,
      archiveNoteFlow,
      restoreNoteFlow,
      showTemplatePickerModal,
      wirePreviewActions,
      showIconPicker,
      showBausteinePicker,
    },
    overview: { runBackupBeforeTagBatch },
    backup: { showBackupErrorModal },
    inbox: inboxFeatures,
    plugins: pluginFeatures,
    pluginRuns: wirePlugins(createChildViews(), started),
    settings: { showSettingsWindow },
    sync: { openSyncSettingsModal },
    system: { showShortcutsCheatsheet, showBugReportModal, showDiagnosticsDialog },
  };
  // Comes before the rehearsal of the note page, which is put off until `started` and then
  // `whenNavigated` have completed.
  addFeatures(later);
  followEditorSettings();
  // Whoever waits for a note already comes first.
  void started.then(whenNavigated).then(rehearseNotePage);
  // Handed back without waiting for that rehearsal, which doesn't take place at all if `started`
  // fails. The loader in `main-window.ts` passes the object on to `createLaterFeatures`.
  return later;
}
