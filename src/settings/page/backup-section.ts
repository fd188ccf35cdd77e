// The wiki's backups: when and where they are made, what they hold, and how to get a wiki back.
import { vrelkaAPI } from "../../bridge/page/api";
import { escapeHtml } from "../../editor/common/escape-html";
import { features } from "../../frame/page/features";
import { t } from "../../i18n/page/i18n";
import { onSelectChange } from "./select-list";
import {
  block,
  button1,
  button2,
  feedbackLine,
  group,
  inlineGroup,
  pane,
  readonlyValue,
  row,
  select,
  stateRow,
  textAction,
} from "./settings-controls";
import type {
  BackupStatus,
  BackupUiState,
  RenderSection,
  SectionContext,
  SectionLifecycle,
  UpdateSetting,
} from "./settings-section";
import { formatFuture, formatRelative } from "./settings-texts";
import { onClick, setFeedback } from "./settings-wiring";

/** What the back end answers when a backup has ended, or was not started. */
interface BackupRun {
  started: boolean;
  reason?: string;
  success?: boolean;
  cleanupWarnings?: unknown;
  error?: { message?: string; userMessage?: string };
  status?: BackupStatus;
}

const STATE_FEEDBACK = "stBackupFeedback";

export const renderBackupSection: RenderSection = async (
  el,
  config,
  updateSetting,
  context,
  lifecycle,
) => {
  const status = context.backupStatus ?? ((await vrelkaAPI.getBackupStatus()) as BackupStatus);
  if (!lifecycle.isCurrent()) return;
  const path = typeof config.backupPath === "string" ? config.backupPath : "";
  el.innerHTML = pane(
    stateOf(status, path, context.backupUiState) +
      locationGroup(path, config.backupIntervalDays) +
      scopeGroup(),
    restoreGroup() + diagnosticsGroup(),
  );
  wireBackups(el, path, status, updateSetting, context, lifecycle);
  wireRestore(el, context, lifecycle);
  wireDiagnostics(el, lifecycle);
};

function stateOf(status: BackupStatus, path: string, uiState: BackupUiState): string {
  const { lastSuccessAt, nextScheduledAt } = status;
  const isOverdue = Boolean(nextScheduledAt) && Date.parse(nextScheduledAt ?? "") <= Date.now();
  const needsAction = !lastSuccessAt || !path || isOverdue;
  const title = lastSuccessAt
    ? t("settingsWin.backup.last", { when: formatRelative(lastSuccessAt) })
    : t("settingsWin.backup.none");
  const next = t("settingsWin.backup.next", { when: formatFuture(nextScheduledAt) });
  const button = needsAction ? button1 : button2;
  const label = path ? t("settingsWin.backup.now") : t("settingsWin.backup.chooseFolder");
  const isRunning = status.inProgress || uiState.manualInProgress;
  const { message, isError } = messageOf(status, uiState);
  return (
    stateRow({
      id: "stBackupState",
      needsAction,
      title: path ? title : t("settingsWin.backup.noFolder"),
      sub: path ? next : t("settingsWin.backup.chooseFirst"),
      action: isRunning
        ? button2("stRunBackupNow", t("settingsWin.backup.running"), { disabled: true })
        : button("stRunBackupNow", label),
    }) + feedbackLine(STATE_FEEDBACK, message, isError)
  );
}

/** Trouble comes before good news, and what has just happened before what the status remembers. */
function messageOf(status: BackupStatus, { feedback }: BackupUiState) {
  if (feedback && feedback.type !== "success") return { message: feedback.message, isError: true };
  const { lastErrorAt, lastErrorUserMessage, lastErrorMessage } = status;
  if (lastErrorAt) {
    const reason = lastErrorUserMessage || lastErrorMessage || t("settingsWin.backup.lastFailed");
    return { message: `${reason} (${formatRelative(lastErrorAt)})`, isError: true };
  }
  return { message: feedback?.message ?? "", isError: false };
}

function locationGroup(path: string, intervalDays: unknown): string {
  const folder = readonlyValue({
    id: "stBackupPath",
    text: path || t("settingsWin.backup.notSelected"),
    className: path ? "is-mono" : "is-placeholder",
  });
  const interval = select({
    id: "stBackupInterval",
    value: intervalDays ?? 1,
    options: [
      { value: 0, label: t("settingsWin.interval.off") },
      { value: 1, label: t("settingsWin.interval.daily") },
      { value: 3, label: t("settingsWin.interval.every3") },
      { value: 7, label: t("settingsWin.interval.weekly") },
      { value: 14, label: t("settingsWin.interval.every14") },
      { value: 30, label: t("settingsWin.interval.monthly") },
    ],
  });
  return group(
    t("settingsWin.backup.groupLocation"),
    row(
      t("settingsWin.backup.folderLabel"),
      "",
      folder + textAction("stChangeBackupPath", t("settingsWin.backup.chooseFolder")),
    ) + row(t("settingsWin.backup.autoLabel"), "", interval),
  );
}

function scopeGroup(): string {
  const items = [
    t("settingsWin.backup.scopeNotes"),
    t("settingsWin.backup.scopeAttachments"),
    t("settingsWin.backup.scopeSettings"),
  ].join(", ");
  const notes = [
    t("settingsWin.backup.scopeContains", { items }),
    t("settingsWin.backup.scopeNote"),
  ];
  return group(t("settingsWin.backup.groupScope"), block(notes.map(paragraph).join("")));
}

function restoreGroup(): string {
  const actions = [
    button1("stRestoreBackup", t("settingsWin.backup.restoreButton")),
    button2("stOpenBackupFolder", t("settingsWin.backup.openFolder")),
  ];
  return group(
    t("settingsWin.backup.groupRestore"),
    block(paragraph(t("settingsWin.backup.restoreNote")) + inlineGroup(actions.join(""))),
  );
}

function diagnosticsGroup(): string {
  const actions = [
    button2("stViewDiagnostics", t("settingsWin.backup.diagView")),
    button2("stCreateDiagnostics", t("settingsWin.backup.diagCreate")),
  ];
  return group(
    t("settingsWin.backup.groupDiagnostics"),
    row(
      t("settingsWin.backup.diagLabel"),
      t("settingsWin.backup.diagNote"),
      inlineGroup(actions.join("")) + feedbackLine("stDiagnosticsFeedback"),
    ),
  );
}

function wireBackups(
  el: HTMLElement,
  path: string,
  shownStatus: BackupStatus,
  updateSetting: UpdateSetting,
  context: SectionContext,
  { isCurrent }: SectionLifecycle,
): void {
  const uiState = context.backupUiState;
  const redraw = async () => {
    const fresh = await vrelkaAPI.getBackupStatus().catch(() => shownStatus);
    await context.redraw({ backupStatus: fresh as BackupStatus });
  };

  const chooseFolder = async () => {
    clearFeedback(el, uiState);
    try {
      const chosen = await vrelkaAPI.chooseBackupFolder();
      if (!chosen || !isCurrent()) return;
      const check = await vrelkaAPI.validateBackupFolder(chosen);
      if (!isCurrent()) return;
      if (!check.valid) {
        const reason = check.message || check.details || t("settingsWin.backup.folderUnusable");
        setFeedback(el, STATE_FEEDBACK, reason, true);
        return;
      }
      await updateSetting({ backupPath: check.path || chosen });
      await redraw();
    } catch (error) {
      console.error("[Vrelka Wiki] Backup-Ordner wurde nicht geprüft:", error);
      const reason = (error as Error).message || t("settingsWin.backup.folderCheckFailed");
      setFeedback(el, STATE_FEEDBACK, reason, true);
    }
  };

  const runBackup = async (button: HTMLButtonElement) => {
    clearFeedback(el, uiState);
    button.disabled = true;
    button.textContent = t("settingsWin.backup.running");
    uiState.manualInProgress = true;
    try {
      const run = (await vrelkaAPI.runBackupNow()) as BackupRun;
      uiState.manualInProgress = false;
      uiState.feedback = feedbackOf(run);
      if (run.status) await context.redraw({ backupStatus: run.status });
      else await redraw();
    } catch (error) {
      console.error("[Vrelka Wiki] Backup wurde nicht erstellt:", error);
      uiState.manualInProgress = false;
      uiState.feedback = { type: "error", message: t("settingsWin.backup.createFailed") };
      await redraw();
    }
  };

  onClick(el, "stChangeBackupPath", chooseFolder);
  onClick(el, "stRunBackupNow", (button) => (path ? runBackup(button) : chooseFolder()));
  onSelectChange(el, "stBackupInterval", async (days) => {
    clearFeedback(el, uiState);
    await updateSetting({ backupIntervalDays: Number(days) });
    // The next backup may be due on another day now.
    await redraw();
  });
}

function feedbackOf({ started, reason, success, cleanupWarnings, error, status }: BackupRun) {
  if (!started && reason === "busy") {
    return { type: "warning", message: t("settingsWin.backup.busy") } as const;
  }
  if (!started || !success) {
    const message = error?.userMessage || status?.lastErrorUserMessage || error?.message;
    return { type: "error", message: message || t("settingsWin.backup.createFailed") } as const;
  }
  const hasWarnings = Number(cleanupWarnings) > 0;
  return {
    type: "success",
    message: t(
      hasWarnings ? "settingsWin.backup.createdWithWarnings" : "settingsWin.backup.created",
    ),
  } as const;
}

function wireRestore(
  el: HTMLElement,
  context: SectionContext,
  { isCurrent }: SectionLifecycle,
): void {
  const showFailure = (reason: string) => {
    const message = t("settingsWin.backup.restoreFailed", { reason }).trim();
    setFeedback(el, STATE_FEEDBACK, message, true);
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
    setFeedback(el, STATE_FEEDBACK, [done, ...result.notices].join(" "));
    await vrelkaAPI.openExistingProject(result.path);
    return true;
  };
  onClick(el, "stRestoreBackup", async (button) => {
    clearFeedback(el, context.backupUiState);
    button.disabled = true;
    try {
      await context.leaveForWikiSwitch(restore);
    } catch (error) {
      console.error("[Vrelka Wiki] Backup wurde nicht wiederhergestellt:", error);
      showFailure((error as Error).message);
    }
    button.disabled = false;
  });
  onClick(el, "stOpenBackupFolder", async () => {
    clearFeedback(el, context.backupUiState);
    const answer = await vrelkaAPI.openBackupFolder().catch(() => null);
    if ((answer as { opened?: boolean } | null)?.opened) return;
    setFeedback(el, STATE_FEEDBACK, t("settingsWin.backup.openFailed"), true);
  });
}

function wireDiagnostics(el: HTMLElement, { isCurrent }: SectionLifecycle): void {
  onClick(el, "stViewDiagnostics", () => {
    setFeedback(el, "stDiagnosticsFeedback");
    void features.system.showDiagnosticsDialog();
  });
  onClick(el, "stCreateDiagnostics", async (button) => {
    setFeedback(el, "stDiagnosticsFeedback");
    button.disabled = true;
    const report = await vrelkaAPI.diagnostics.createManual().catch(() => null);
    button.disabled = false;
    if (!isCurrent()) return;
    if (report?.id) await features.system.showDiagnosticsDialog({ initialReportId: report.id });
    else setFeedback(el, "stDiagnosticsFeedback", t("settingsWin.saveFailed"), true);
  });
}

function clearFeedback(el: HTMLElement, uiState: BackupUiState): void {
  uiState.feedback = null;
  setFeedback(el, STATE_FEEDBACK);
}

const paragraph = (text: string) => `<p>${escapeHtml(text)}</p>`;
