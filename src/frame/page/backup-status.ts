// Shows when the wiki was last backed up, and warns once backups keep failing.
import { type MessageKey, t } from "../../i18n/page/i18n";
import { element } from "./element";
import { type BackupStatus, features } from "./features";
import { compactRelativeTime, formatRelativeTime } from "./format";
import { els } from "./state";

const FAILURES_BEFORE_WARNING = 3;
const MINUTE = 60_000;

const ERROR_TEXTS = new Map<string, MessageKey>([
  ["ENOENT", "app.backupError.ioENOENT"],
  ["EACCES", "app.backupError.ioEACCES"],
  ["EPERM", "app.backupError.ioEACCES"],
  ["ENOSPC", "app.backupError.ioENOSPC"],
  ["EBUSY", "app.backupError.ioEBUSY"],
  ["ENOTDIR", "app.backupError.ioENOTDIR"],
  ["EROFS", "app.backupError.ioEROFS"],
]);

let shownStatus: BackupStatus | null = null;
let ageTimer: ReturnType<typeof setInterval> | undefined;

export function applyBackupStatus(status: BackupStatus): void {
  shownStatus = status;
  const warning = document.getElementById("btnBackupWarning");
  if (!warning) return;
  showLastBackup(status.lastSuccessAt);

  const failures = status.consecutiveFailures ?? 0;
  const warns = failures >= FAILURES_BEFORE_WARNING;
  warning.hidden = !warns;
  // The button takes room in the title bar, which moves the search field.
  features.search.resyncOpenSearchOverlays();
  warning.onclick = warns ? () => features.backup.showBackupErrorModal(status) : null;
  if (warns) {
    warning.title = t("app.ui.backupFailedTooltip", {
      count: failures,
      when: formatRelativeTime(status.lastErrorAt) || t("app.fmt.timeUnavailable"),
    });
  } else {
    warning.removeAttribute("title");
  }
}

/** The bar speaks of a new backup, but not of each minute that it grows older. */
function showLastBackup(at: string | null | undefined): void {
  clearInterval(ageTimer);
  const age = element("span", { "aria-live": "off" }, compactRelativeTime(at));
  els.globalStatusBackup.replaceChildren(...(age.textContent ? ["Backup ", age] : []));
  ageTimer = setInterval(() => {
    age.textContent = compactRelativeTime(at);
  }, MINUTE);
}

/** After a change of language. */
export function repaintBackupStatus(): void {
  if (shownStatus) applyBackupStatus(shownStatus);
}

export function friendlyBackupErrorText(code?: string | null, message?: string | null): string {
  const key = ERROR_TEXTS.get(code ?? "");
  if (key) return t(key);
  return message
    ? t("app.backupError.unknownWithMessage", { message })
    : t("app.backupError.unknown");
}
