// Opens the settings window and carries its changes into the running page.
import {
  setAutoCloseBracketsEnabled,
  setHighlightActiveLineEnabled,
  setLineNumbersEnabled,
} from "../../editor/page/editor";
import { t } from "../../i18n/page/i18n";
import type { ProjectConfig } from "../../wiki/common/records";
import { showAboutDialog } from "./about-dialog";
import { setProject, setProjectConfig } from "./app-state";
import { showMessageDialog } from "./dialog";
import { applyEditorPreferences } from "./editor-preferences";
import { features, type SettingsContext } from "./features";
import { readNote } from "./filesystem";
import { leaveCurrentRoute } from "./leave-guard";
import { applyAccent, updateAppBranding } from "./live-config";
import { noteRoute } from "./route";
import { navigateTo } from "./router";
import { showShortcutsCheatsheet } from "./shortcut-sheet";
import { applyIncomingSidebarVisibility, syncLockWikiButtonVisibility } from "./sidebar";
import { els, setViewMode, state } from "./state";

/** Called once, when the page loads. */
export function wireSettingsAndHelpButtons(): void {
  document
    .getElementById("btnSettings")
    ?.addEventListener("click", () => void openSettingsWindow());
  els.btnAbout.addEventListener("click", () => void showAboutDialog());
  els.btnBugReport.addEventListener("click", () => void features.system.showBugReportModal());
}

/** Anything but the id of a section opens the first one. */
export function openSettingsWindow(initialSection: unknown = null): Promise<void> {
  const section = typeof initialSection === "string" ? initialSection : null;
  return features.settings.showSettingsWindow(settingsContext(section));
}

function settingsContext(initialSection: string | null): SettingsContext {
  return {
    initialSection,
    projectPath: state.project.path,
    onConfigChange: adoptConfig,
    onEditorLineNumbersChange: setLineNumbersEnabled,
    onEditorHighlightLineChange: setHighlightActiveLineEnabled,
    onEditorAutoCloseBracketsChange: setAutoCloseBracketsEnabled,
    onDefaultViewModeChange(mode) {
      setViewMode(mode);
      features.note.applyViewMode();
    },
    leaveForWikiSwitch: leaveCurrentRoute,
    onProjectPathChange(path) {
      if (state.project.path) setProject({ ...state.project, path });
    },
    onShowShortcuts: showShortcutsCheatsheet,
    onWikiNameChange: updateAppBranding,
    onOpenNote: openNoteOfLog,
  };
}

function adoptConfig(config: ProjectConfig): void {
  if (state.project.path) setProjectConfig(config);
  applyAccent();
  applyEditorPreferences(config);
  applyIncomingSidebarVisibility(config);
  syncLockWikiButtonVisibility(config);
  updateAppBranding();
}

/** The log of the plugins also names notes that are gone. */
async function openNoteOfLog(relPath: string): Promise<void> {
  try {
    await readNote(relPath);
  } catch {
    await showMessageDialog({
      title: t("app.noteNotFound.title"),
      message: t("app.noteNotFound.body"),
    });
    return;
  }
  await navigateTo(noteRoute(relPath));
}
