// Brings a backup back as a wiki of its own, and opens the folder of the backups. A restore takes
// minutes: it goes on when the section is drawn anew or the settings are closed, and says how it ended.

import { escapeHtml } from "../../basics/common/escape-html";
import { vrelkaAPI } from "../../bridge/page/api";
import { showConfirmDialog, showMessageDialog } from "../../frame/page/dialogs/dialog";
import { t } from "../../i18n/page/i18n";
import type { RestoreResult } from "../common/channels";
import { block, button2, group, inlineGroup } from "./settings-controls";
import type { SectionContext } from "./settings-section";
import { find, onClick, setFeedback } from "./settings-wiring";

/** The line below the state. It outlives drawings, until the next action clears it. */
export interface BackupFeedback {
  clear(): void;
  show(message: string, isError?: boolean): void;
}

type RestoredWiki = Extract<RestoreResult, { ok: true }>;

/** Of the running restore. It has no percent yet while the user still chooses files. */
let running: { percent?: number } | undefined;

export function restoreGroup(hasFolder: boolean): string {
  const actions = [
    button2("stRestoreBackup", restoreLabel(), { isBusy: running !== undefined }),
    button2("stOpenBackupFolder", t("settingsWin.backup.openFolder"), { disabled: !hasFolder }),
  ];
  return group(
    t("settingsWin.backup.groupRestore"),
    block(
      `<p>${escapeHtml(t("settingsWin.backup.restoreNote"))}</p>${inlineGroup(actions.join(""))}`,
    ),
  );
}

export function wireRestore(
  el: HTMLElement,
  context: SectionContext,
  feedback: BackupFeedback,
): void {
  onClick(el, "stRestoreBackup", async () => {
    if (running) return;
    feedback.clear();
    try {
      const wiki = await restoreChosenBackup(context);
      if (wiki) await offerToOpen(wiki, context);
    } catch (error) {
      console.error("[Vrelka Wiki] Backup wurde nicht wiederhergestellt:", error);
      await showFailure((error as Error).message, context);
    }
  });
  onClick(el, "stOpenBackupFolder", async () => {
    feedback.clear();
    const answer = await vrelkaAPI.openBackupFolder().catch(() => null);
    if (!answer?.opened) feedback.show(t("settingsWin.backup.openFailed"), true);
  });
}

/** Nothing when the user has cancelled. */
async function restoreChosenBackup(context: SectionContext): Promise<RestoredWiki | undefined> {
  const progress: { percent?: number } = {};
  running = progress;
  showProgress();
  const stopListening = vrelkaAPI.onRestoreProgress((percent) => {
    progress.percent = percent;
    showProgress();
  });
  try {
    // Unsaved text comes first, as before every other wiki; nothing of it is given up yet.
    let mayLeave = false;
    await context.leaveForWikiSwitch(async () => {
      mayLeave = true;
      return false;
    });
    if (!mayLeave) return undefined;
    const result = await vrelkaAPI.restoreBackup();
    if ("canceled" in result) return undefined;
    if (result.ok) return result;
    throw new Error(result.message);
  } finally {
    stopListening();
    running = undefined;
    showProgress();
  }
}

/** Asks first: the user may be writing in the open wiki again. */
async function offerToOpen({ path, notices }: RestoredWiki, context: SectionContext) {
  const opens = await showConfirmDialog({
    title: t("settingsWin.backup.restoredTitle"),
    message: [t("settingsWin.backup.restoreDone", { path }), ...notices].join("\n\n"),
    confirmLabel: t("settingsWin.backup.openRestored"),
    cancelLabel: t("app.ed.stayHere"),
  });
  if (!opens) return;
  await context.leaveForWikiSwitch(async () => {
    await vrelkaAPI.openExistingProject(path);
    return true;
  });
}

/** In the section's line where it is in sight, else in a dialog. */
async function showFailure(reason: string, { backupUiState }: SectionContext): Promise<void> {
  const message = t("settingsWin.backup.restoreFailed", { reason }).trim();
  if (find(document, "stBackupFeedback")) {
    backupUiState.feedback = { type: "error", message };
    setFeedback(document, "stBackupFeedback", message, true);
  } else {
    await showMessageDialog({ message });
  }
}

function restoreLabel(): string {
  const percent = running?.percent;
  return percent === undefined
    ? t("settingsWin.backup.restoreButton")
    : t("settingsWin.backup.restoring", { percent });
}

/** The button of whichever drawing is on the screen now. */
function showProgress(): void {
  const button = find<HTMLButtonElement>(document, "stRestoreBackup");
  if (!button) return;
  button.disabled = running !== undefined;
  button.ariaBusy = running ? "true" : null;
  button.textContent = restoreLabel();
}
