// Opens the settings window, and hands it what it asks of the running page.
import { t } from "../../i18n/page/i18n";
import { showAboutDialog } from "./dialogs/about-dialog";
import { showMessageDialog } from "./dialogs/dialog";
import { features, type SettingsContext } from "./features";
import { readNote } from "./filesystem";
import { leaveCurrentRoute } from "./routes/leave-guard";
import { noteRoute } from "./routes/route";
import { navigateTo } from "./routes/router";
import { els, setProject, state } from "./state";

/** Set by the build; empty where the package names none. */
declare const APPLICATION_HOMEPAGE: string;

/** Called once, when the page loads. */
export function wireSettingsAndHelpButtons(): void {
  document
    .getElementById("btnSettings")
    ?.addEventListener("click", () => void openSettingsWindow());
  els.btnAbout.addEventListener("click", () => void showAboutDialog());
  // Reports go to the home page's repository.
  els.btnBugReport.hidden = !APPLICATION_HOMEPAGE;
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
    leaveForWikiSwitch: leaveCurrentRoute,
    onProjectPathChange(path) {
      if (state.project.path) setProject({ ...state.project, path });
    },
    onShowShortcuts: () => features.system.showShortcutsCheatsheet(),
    onOpenNote: openNoteOfLog,
  };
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
