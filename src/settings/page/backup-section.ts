// The wiki's backups: when and where they are made, what they hold, and how to get a wiki back.

import type { BackupRunResult, BackupStatus } from "../../backup/common/channels";
import { escapeHtml } from "../../basics/common/escape-html";
import { vrelkaAPI } from "../../bridge/page/api";
import { t } from "../../i18n/page/i18n";
import { readSetting } from "../../wiki/common/settings";
import { type BackupFeedback, restoreGroup, wireRestore } from "./backup-restore-card";
import { diagnosticsGroup, wireDiagnostics } from "./diagnostics-card";
import { onSelectChange } from "./select-list";
import {
  block,
  button1,
  button2,
  feedbackLine,
  group,
  pane,
  readonlyValue,
  row,
  select,
  stateRow,
  textAction,
} from "./settings-controls";
import type { BackupUiState, RenderSection } from "./settings-section";
import { formatFuture, formatRelative } from "./settings-texts";
import { find, onClick, setFeedback } from "./settings-wiring";

/** Checking a large backup takes seconds; the section doesn't wait for it. */
const STATUS_PATIENCE_MS = 150;

/**
 * Draws the section with the status if it is known quickly, else with a placeholder that
 * `showLateState` fills in. The handlers share `backupUiState`, which belongs to the context and
 * so keeps the outcome of a backup for the next drawing.
 */
export const renderBackupSection: RenderSection = async (
  el,
  config,
  updateSetting,
  context,
  lifecycle,
) => {
  const { backupUiState } = context;
  // A status the context already has is used as it is; otherwise it is requested. The promise is
  // kept, because a slow answer is awaited a second time further down.
  const reading = context.backupStatus
    ? Promise.resolve(context.backupStatus)
    : vrelkaAPI.getBackupStatus();
  // Null means that 150 ms went by without an answer; the reading itself goes on. If it fails
  // within that time, the error leaves this function, while a later failure is handled in
  // `showLateState`.
  const status = await Promise.race([reading, pause(STATUS_PATIENCE_MS)]);
  // During the wait the user may have opened another section, whose content must not be
  // overwritten.
  if (!lifecycle.isCurrent()) return;
  const path = readSetting(config, "backupPath");
  el.innerHTML = pane(
    `<div id="stBackupStatus" class="vks-col">${status ? stateOf(status, path, backupUiState) : readingState()}</div>` +
      locationGroup(path, readSetting(config, "backupIntervalDays")) +
      scopeGroup(),
    restoreGroup(path !== "") + diagnosticsGroup(),
  );

  const feedback: BackupFeedback = {
    clear() {
      // The stored message has to go as well, or the next drawing would bring it back.
      backupUiState.feedback = null;
      setFeedback(el, "stBackupFeedback");
    },
    show: (message, isError) => setFeedback(el, "stBackupFeedback", message, isError),
  };
  // Cancelling or an unusable folder ends it before anything is saved. After saving, the section
  // is drawn anew because `path` here still holds the old folder.
  const chooseFolder = async () => {
    feedback.clear();
    const backupPath = await askForFolder(feedback);
    if (!backupPath) return;
    await updateSetting({ backupPath });
    await context.redraw();
  };
  onClick(el, "stChangeBackupPath", chooseFolder);
  // A function because the state block may be replaced by the late status. The new button then has
  // no listener and needs this again.
  const wireState = () =>
    onClick(el, "stRunBackupNow", async (button) => {
      // Without a folder the same button is labelled as the choice of one, and does that instead
      // of a backup.
      if (!path) return chooseFolder();
      feedback.clear();
      // Set by hand, since no redraw is requested before the backup has ended. It also stops a
      // second click from starting another one.
      button.disabled = true;
      button.ariaBusy = "true";
      button.textContent = t("settingsWin.backup.running");
      await runBackup(backupUiState);
      // Unlike `redraw`, this waits until no click is under way and no list is open. The outcome
      // lies in `backupUiState` until then.
      context.redrawWhenFree();
    });
  wireState();
  onSelectChange(el, "stBackupInterval", async (days) => {
    feedback.clear();
    // Stored as a number of days, so "7" becomes 7.
    await updateSetting({ backupIntervalDays: Number(days) });
    // The next backup may be due on another day now.
    await context.redraw();
  });
  wireRestore(el, context, feedback);
  wireDiagnostics(el, lifecycle);
  if (!status) void showLateState();

  async function showLateState(): Promise<void> {
    // The same promise as above, so the status isn't read twice. A failure becomes null and leaves
    // the rest of the section usable.
    const late = await reading.catch((error) => {
      console.error("[Vrelka Wiki] Backup-Stand wurde nicht gelesen:", error);
      return null;
    });
    const place = find(el, "stBackupStatus");
    // The late answer belongs to this drawing. If another one has taken its place, it is dropped.
    if (!place || !lifecycle.isCurrent()) return;
    if (late) place.innerHTML = stateOf(late, path, backupUiState);
    else feedback.show(t("settingsWin.sectionLoadFailed"), true);
    // Connects the button that has come with the new markup.
    wireState();
    // The text of the block has changed, so a search in the settings has to look at it again.
    context.refreshSearchFilter();
  }
};

function readingState(): string {
  const title = t("settingsWin.backup.reading");
  // Uses the same ids as the finished state, so that messages find their line even while the
  // status is still being read. There is no backup button yet.
  return (
    stateRow({ id: "stBackupState", needsAction: false, title }) + feedbackLine("stBackupFeedback")
  );
}

function stateOf(status: BackupStatus, path: string, uiState: BackupUiState): string {
  const { lastSuccessAt, nextScheduledAt, isFolderMissing } = status;
  // A backup due at this very moment counts as overdue. Without a date nothing is overdue, as with
  // automatic backups switched off.
  const isOverdue = Boolean(nextScheduledAt) && Date.parse(nextScheduledAt ?? "") <= Date.now();
  // Any one of these is enough: no backup so far, no folder, an overdue backup or a missing
  // folder. It also decides which of the two button styles is used below.
  const needsAction = !lastSuccessAt || !path || isOverdue || isFolderMissing;
  const last = lastSuccessAt
    ? t("settingsWin.backup.last", { when: formatRelative(lastSuccessAt) })
    : t("settingsWin.backup.none");
  const next = t("settingsWin.backup.next", { when: formatFuture(nextScheduledAt) });
  // Where the folder is away, nobody knows what lies in it.
  const [title, sub] = isFolderMissing
    ? [t("settingsWin.backup.folderMissing"), lastSuccessAt ? last : ""]
    : [last, next];
  const button = needsAction ? button1 : button2;
  const label = path ? t("settingsWin.backup.now") : t("settingsWin.backup.chooseFolder");
  // The status tells of a backup that was running when it was read, the window's own flag of one
  // started by the button. Either shows the button as busy.
  const isRunning = status.inProgress || uiState.manualInProgress;
  const { message, isError } = messageOf(status, uiState);
  return (
    stateRow({
      id: "stBackupState",
      needsAction,
      title: path ? title : t("settingsWin.backup.noFolder"),
      sub: path ? sub : t("settingsWin.backup.chooseFirst"),
      action: isRunning
        ? button2("stRunBackupNow", t("settingsWin.backup.running"), { isBusy: true })
        : button("stRunBackupNow", label),
    }) + feedbackLine("stBackupFeedback", message, isError)
  );
}

/** Trouble comes before good news, and what has just happened before what the status remembers. */
function messageOf(status: BackupStatus, { feedback }: BackupUiState) {
  // A warning is shown like an error; only success waits for the checks below.
  if (feedback && feedback.type !== "success") return { message: feedback.message, isError: true };
  const { lastErrorAt, lastErrorCode, lastErrorUserMessage, lastErrorMessage } = status;
  // The state above says it already.
  const isSaid = status.isFolderMissing && lastErrorCode === "BACKUP_PATH_UNAVAILABLE";
  // A remembered error outranks a success message from this window, as long as the status still
  // reports it.
  if (lastErrorAt && !isSaid) {
    // The `||` also passes over empty texts, down to a general sentence. The time of the error
    // follows in brackets.
    const reason = lastErrorUserMessage || lastErrorMessage || t("settingsWin.backup.lastFailed");
    return { message: `${reason} (${formatRelative(lastErrorAt)})`, isError: true };
  }
  return { message: feedback?.message ?? "", isError: false };
}

function locationGroup(path: string, intervalDays: number): string {
  const folder = readonlyValue({
    id: "stBackupPath",
    text: path || t("settingsWin.backup.notSelected"),
    className: path ? "is-mono" : "is-placeholder",
  });
  // The values are days between two backups, and 0 switches them off. They go into the settings as
  // they are.
  const interval = select({
    id: "stBackupInterval",
    value: intervalDays,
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
  // Plain text up to here; `paragraph` escapes it once when it builds the markup.
  const notes = [
    t("settingsWin.backup.scopeContains", { items }),
    t("settingsWin.backup.scopeNote"),
  ];
  return group(t("settingsWin.backup.groupScope"), block(notes.map(paragraph).join("")));
}

/** Answers a folder that can be used; everything else has been said. */
async function askForFolder(feedback: BackupFeedback): Promise<string | null> {
  try {
    const chosen = await vrelkaAPI.chooseBackupFolder();
    // Cancelled by the user, so nothing is said.
    if (!chosen) return null;
    const check = await vrelkaAPI.validateBackupFolder(chosen);
    // Hands on the path from the check, not the one from the dialog, so the stored path is the one
    // that was checked.
    if (check.valid) return check.path;
    feedback.show(check.message || t("settingsWin.backup.folderUnusable"), true);
  } catch (error) {
    console.error("[Vrelka Wiki] Backup-Ordner wurde nicht geprüft:", error);
    feedback.show(t("settingsWin.backup.folderCheckFailed"), true);
  }
  // Reached after an unusable folder or a failed check, with the message already on the screen.
  // The caller treats it like a cancelled choice.
  return null;
}

/** Leaves what came of it in the window's state, where the next drawing finds it. */
async function runBackup(uiState: BackupUiState): Promise<void> {
  // Set before the wait, so that a drawing made during the backup shows the button as busy.
  uiState.manualInProgress = true;
  try {
    uiState.feedback = feedbackOf(await vrelkaAPI.runBackupNow());
  } catch (error) {
    console.error("[Vrelka Wiki] Backup wurde nicht erstellt:", error);
    // The error ends here. The flag below is therefore reset after a failure too, and the caller
    // goes on to its redraw.
    uiState.feedback = { type: "error", message: t("settingsWin.backup.createFailed") };
  }
  uiState.manualInProgress = false;
}

function feedbackOf(run: BackupRunResult): BackupUiState["feedback"] {
  // Another backup is already running. That isn't a failure, so it gets a warning of its own
  // before the general case below.
  if (!run.started && run.reason === "busy") {
    return { type: "warning", message: t("settingsWin.backup.busy") };
  }
  if (!run.started || !run.success) {
    // Only a run that has started carries an error with a text. Everything else, and an empty
    // text, falls back to the general sentence.
    const reason = run.started ? run.error.userMessage : "";
    return { type: "error", message: reason || t("settingsWin.backup.createFailed") };
  }
  // The backup itself was made even if cleaning up had trouble: with 2 warnings the type stays
  // "success" and just the text differs.
  const hasWarnings = run.cleanupWarnings > 0;
  const key = hasWarnings ? "settingsWin.backup.createdWithWarnings" : "settingsWin.backup.created";
  return { type: "success", message: t(key) };
}

/**
 * Resolves with null, which the renderer takes as the sign that the status didn't come in time.
 */
const pause = (ms: number) => new Promise<null>((resolve) => setTimeout(resolve, ms, null));
const paragraph = (text: string) => `<p>${escapeHtml(text)}</p>`;
