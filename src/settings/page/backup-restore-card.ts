// Brings a backup back as a wiki of its own, and opens the folder of the backups.
import { vrelkaAPI } from "../../bridge/page/api";
import { escapeHtml } from "../../editor/common/escape-html";
import { t } from "../../i18n/page/i18n";
import { block, button1, button2, group, inlineGroup } from "./settings-controls";
import type { SectionContext, SectionLifecycle } from "./settings-section";
import { onClick, whileBusy } from "./settings-wiring";

/** The line below the state. It outlives drawings, until the next action clears it. */
export interface BackupFeedback {
  clear(): void;
  show(message: string, isError?: boolean): void;
}

export function restoreGroup(hasFolder: boolean): string {
  const actions = [
    button1("stRestoreBackup", t("settingsWin.backup.restoreButton")),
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
  { isCurrent }: SectionLifecycle,
): void {
  const showFailure = (reason: string) => {
    feedback.show(t("settingsWin.backup.restoreFailed", { reason }).trim(), true);
  };
  /** Answers whether the restored wiki opens in place of this one. */
  const restore = async () => {
    const result = await vrelkaAPI.restoreBackup();
    if (!isCurrent() || "canceled" in result) return false;
    if (!result.ok) {
      showFailure(result.message);
      return false;
    }
    const done = t("settingsWin.backup.restoreDone", { path: result.path });
    feedback.show([done, ...result.notices].join(" "));
    await vrelkaAPI.openExistingProject(result.path);
    return true;
  };
  onClick(el, "stRestoreBackup", async (button) => {
    feedback.clear();
    try {
      await whileBusy(button, null, () => context.leaveForWikiSwitch(restore));
    } catch (error) {
      console.error("[Vrelka Wiki] Backup wurde nicht wiederhergestellt:", error);
      showFailure((error as Error).message);
    }
  });
  onClick(el, "stOpenBackupFolder", async () => {
    feedback.clear();
    const answer = await vrelkaAPI.openBackupFolder().catch(() => null);
    if (!answer?.opened) feedback.show(t("settingsWin.backup.openFailed"), true);
  });
}
