// Shows the update status in the main window: at the foot of the sidebar, in the status bar and in the
// update toast. What the user does with it is wired in the frame.
import { vrelkaAPI } from "../../bridge/page/api";
import {
  showToastProgress,
  showUpdateToast,
  type ToastOptions,
} from "../../frame/page/dialogs/toast";
import {
  installDownloadedUpdate,
  updateToastKey,
  updateToastState,
} from "../../frame/page/dialogs/update-toast";
import { els } from "../../frame/page/state";
import { t } from "../../i18n/page/i18n";
import type { UpdateStatus } from "../common/update-status";
import {
  fetchUpdateStatus,
  onUpdateStatusChanged,
  renderUpdateStatus,
  requestUpdateCheck,
} from "./update-check";

/** Of two statuses only the later one may still be drawn after a wait. */
let latestDrawing = 0;

/** Called once, when the page loads. */
export function followUpdateStatus(): void {
  onUpdateStatusChanged((status) => applyCentralUpdateStatus(status));
}

export async function checkForUpdateAndRender(): Promise<void> {
  applyCentralUpdateStatus(await fetchUpdateStatus());
}

/** What the user asked for is answered by a toast, also when the same one was dismissed before. */
export async function checkForUpdateOnRequest(): Promise<void> {
  const status = await requestUpdateCheck();
  updateToastState.dismissedUpdateToastKey = null;
  applyCentralUpdateStatus(status, { isAsked: true });
}

export function applyCentralUpdateStatus(status: UpdateStatus, { isAsked = false } = {}): void {
  // An installation that cannot update itself says so at the sidebar's foot, and aloud when asked.
  if (!isAsked && status.phase === "unavailable") {
    updateToastState.dismissedUpdateToastKey = updateToastKey(status);
  }
  updateToastState.currentSidebarUpdateStatus = status;
  const version = status.currentVersion ? `v${status.currentVersion}` : "";
  els.updateStatusCurrent.textContent = version;
  els.globalStatusUpdateCurrent.textContent = version;
  renderUpdateStatus(els.updateDot, els.updateStatusLabel, status, "update-status-label");
  renderUpdateStatus(
    els.globalStatusUpdateDot,
    els.globalStatusUpdateLabel,
    status,
    "global-status-item",
  );
  els.globalStatusUpdate.hidden = !(version || els.globalStatusUpdateLabel.textContent);
  showIndicatorAction(status);
  void renderUpdateToastFromStatus(status);
}

export async function renderUpdateToastFromStatus(status: UpdateStatus): Promise<void> {
  latestDrawing += 1;
  const drawing = latestDrawing;
  const phase = status.phase ?? "idle";
  const key = updateToastKey(status);
  if (key === updateToastState.dismissedUpdateToastKey && phase !== "installing") {
    // What still stands there tells of a status that has passed.
    removeUpdateToasts((toast) => toast.dataset.updateToastKey !== key);
    return;
  }
  if (phase === "upToDate") {
    removeUpdateToasts();
    updateToastState.lastRenderedUpdateToastKey = null;
    updateToastState.dismissedUpdateToastKey = null;
    return;
  }
  const shown = document.querySelector<HTMLElement>(`.update-toast[data-update-phase="${phase}"]`);
  if (phase === "downloading" && shown) {
    showToastProgress(shown, percentOf(status));
    updateToastState.lastRenderedUpdateToastKey = key;
    return;
  }
  if (shown && key === updateToastState.lastRenderedUpdateToastKey) return;
  const options = await toastOptions(status);
  // An offer to undo has the place for a moment, and gives it back to the status.
  const isTaken = document.querySelector(".update-toast[data-transient-toast]") !== null;
  if (!options || drawing !== latestDrawing || isTaken) return;
  const toast = showUpdateToast({
    ariaMode: "status",
    onDismiss() {
      updateToastState.dismissedUpdateToastKey = key;
    },
    ...options,
  });
  toast.dataset.updatePhase = phase;
  toast.dataset.updateToastKey = key;
  updateToastState.lastRenderedUpdateToastKey = key;
}

function removeUpdateToasts(isOver: (toast: HTMLElement) => boolean = () => true): void {
  const toasts = document.querySelectorAll<HTMLElement>(".update-toast[data-update-phase]");
  for (const toast of toasts) if (isOver(toast)) toast.remove();
}

/** The status bar's item never acts on a click. */
function showIndicatorAction({ phase, releaseUrl, installReady }: UpdateStatus): void {
  const indicator = els.updateStatusTop;
  const opensRelease = phase === "updateAvailable";
  const installs = phase === "downloaded" || (phase === "error" && installReady);
  const clickable = installs || (opensRelease && Boolean(releaseUrl));
  indicator.classList.toggle("clickable", clickable);
  indicator.setAttribute("aria-disabled", String(!clickable));
  indicator.tabIndex = clickable ? 0 : -1;
  indicator.title = "";
  if (phase === "downloaded") indicator.title = t("app.update.titleInstall");
  if (opensRelease) indicator.title = t("app.update.titleOpenRelease");
}

/** Null for a status that shows no toast. */
async function toastOptions(status: UpdateStatus): Promise<ToastOptions | null> {
  const { phase, errorType, errorMessage, errorDetails, installReady } = status;
  const install = {
    onPrimary: installDownloadedUpdate,
    primaryBusyLabel: t("app.update.installing"),
    removeOnPrimary: false,
  };
  const failure = {
    details: errorDetails,
    dismissLabel: t("app.update.close"),
    ariaMode: "error",
  } as const;
  switch (phase) {
    case "updateAvailable":
      return offerDownload(status);
    case "downloading":
      return {
        message: t("app.update.downloading"),
        showProgress: true,
        progress: percentOf(status),
      };
    case "downloaded":
      return {
        message: t("app.update.downloaded"),
        primaryLabel: t("app.update.restartNow"),
        ...install,
      };
    case "installing":
      return { message: t("app.update.installing"), dismissible: false };
    case "error":
      // A failed check shows in the labels alone.
      if (errorType === "check") return null;
      return {
        message: errorMessage || t("app.update.failed"),
        ...failure,
        ...(installReady && { primaryLabel: t("app.update.installAgain"), ...install }),
      };
    case "unavailable":
      return { message: errorMessage || t("app.update.unavailable"), ...failure };
    default:
      return null;
  }
}

/** Asks only where the download does not start by itself. */
async function offerDownload(status: UpdateStatus): Promise<ToastOptions | null> {
  const version = status.availableVersion ?? "?";
  const settings = await vrelkaAPI.getUpdateSettings().catch(() => null);
  if (!settings) return null;
  if (settings.autoDownload && !settings.confirmBeforeDownload) {
    return { message: t("app.update.availableAuto", { version }) };
  }
  return {
    message: t("app.update.available", { version }),
    primaryLabel: t("app.update.downloadNow"),
    primaryBusyLabel: t("app.update.downloadStarting"),
    onPrimary: () => vrelkaAPI.downloadUpdate(),
  };
}

function percentOf({ downloadPercent }: UpdateStatus): number {
  return Math.min(100, Math.max(0, Number(downloadPercent) || 0));
}
