// How every page learns of the application's updates: the back end's status, and its label.
import { vrelkaAPI } from "../../bridge/page/api";
import { type MessageKey, t } from "../../i18n/page/i18n";
import type { UpdatePhase, UpdateStatus } from "../common/update-status";

/** Phases in which there is something to do or under way; the others look neutral. */
const AVAILABLE_PHASES: ReadonlySet<UpdatePhase> = new Set([
  "updateAvailable",
  "downloading",
  "downloaded",
  "installing",
]);

const LABELS: Partial<Record<UpdatePhase, MessageKey>> = {
  checking: "app.updateLabel.checking",
  upToDate: "app.updateLabel.upToDate",
  updateAvailable: "app.updateLabel.available",
  downloading: "app.updateLabel.downloading",
  downloaded: "app.updateLabel.ready",
  installing: "app.updateLabel.installing",
  unavailable: "app.updateLabel.unavailable",
};

/** Never fails: without an answer the status says that there is none. */
export async function fetchUpdateStatus(): Promise<UpdateStatus> {
  try {
    return await vrelkaAPI.getUpdateStatus();
  } catch {
    return {
      phase: "unavailable",
      currentVersion: null,
      availableVersion: null,
      downloadPercent: null,
      lastCheckAt: null,
      errorType: "unavailable",
      errorMessage: t("settingsWin.updates.statusUnknown"),
      errorDetails: null,
      errorCategory: "unavailable",
      updaterAvailable: false,
      installReady: false,
      releaseUrl: null,
    };
  }
}

/** Answers the status after the check, and never fails. */
export async function requestUpdateCheck(): Promise<UpdateStatus> {
  try {
    return await vrelkaAPI.checkForUpdate();
  } catch {
    return fetchUpdateStatus();
  }
}

/** Returns the function that ends the subscription. */
export function onUpdateStatusChanged(handler: (status: UpdateStatus) => void): () => void {
  return vrelkaAPI.onUpdateStatusChanged(handler);
}

export function renderUpdateStatus(
  dotEl: HTMLElement,
  labelEl: HTMLElement,
  status: UpdateStatus,
  labelBaseClass = "",
): void {
  const look = AVAILABLE_PHASES.has(status.phase) ? "available" : "neutral";
  dotEl.className = `update-dot dot-${look}`;
  labelEl.className = `${labelBaseClass} label-${look}`.trim();
  labelEl.textContent = updateLabel(status);
}

function updateLabel({ phase, downloadPercent, errorType }: UpdateStatus): string {
  if (phase === "downloading" && Number.isFinite(downloadPercent)) {
    return t("app.updateLabel.downloadingPercent", { percent: Number(downloadPercent) });
  }
  if (phase === "error" && errorType === "download") return t("app.updateLabel.downloadFailed");
  if (phase === "error" && errorType === "install") return t("app.updateLabel.installFailed");
  return t(LABELS[phase] ?? "app.updateLabel.notChecked");
}
