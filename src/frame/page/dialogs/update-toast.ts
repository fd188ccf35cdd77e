// What the page remembers of the application's updates, and the ways to act on them in the toast
// and in the sidebar. The status itself is painted by the feature that receives it.
import { vrelkaAPI } from "../../../bridge/page/api";
import { features } from "../features";
import { isPageLocked } from "../page-lock";
import { els } from "../state";

/** What this page reads of the back end's update status. */
export interface UpdateStatus {
  phase: string;
  availableVersion?: string | null;
  errorType?: string | null;
  errorMessage?: string | null;
  installReady?: boolean;
  releaseUrl?: string | null;
}

/** Shared with the painting of the status, which writes the first two. */
export const updateToastState = {
  /** The last status that the page received. */
  currentSidebarUpdateStatus: null as UpdateStatus | null,
  /** The toast that was last put on screen. */
  lastRenderedUpdateToastKey: null as string | null,
  /** The toast that the user dismissed last. It does not come back. */
  dismissedUpdateToastKey: null as string | null,
};

/** Statuses of one key have the same toast; the progress of a download does not count. */
export function updateToastKey(status: UpdateStatus): string {
  const { phase, availableVersion, errorType, errorMessage } = status;
  return [phase, availableVersion, errorType, errorMessage].map((part) => part ?? "").join(":");
}

export function installDownloadedUpdate(): Promise<unknown> {
  return vrelkaAPI.installUpdateAndRestart() as Promise<unknown>;
}

/** Brings back the update toast that a notice had replaced. */
export function restoreUpdateToastAfterTransientToast(): void {
  const status = updateToastState.currentSidebarUpdateStatus;
  if (!status || document.querySelector(".update-toast")) return;
  updateToastState.lastRenderedUpdateToastKey = null;
  features.system.renderUpdateToastFromStatus(status);
}

/** In another language the same status has another toast. */
export function relabelUpdateStatus(): void {
  const status = updateToastState.currentSidebarUpdateStatus;
  if (!status) return;
  takeDownUpdateToast();
  features.system.applyCentralUpdateStatus(status);
}

/** Called once, when the page loads. */
export function wireUpdateControls(): void {
  document.addEventListener("keydown", dismissUpdateToastByEscape);
  els.updateStatusTop.addEventListener("click", actOnUpdateStatus);
  els.updateStatusTop.addEventListener("keydown", (event) => {
    if (event.key !== "Enter" && event.key !== " ") return;
    if (!els.updateStatusTop.classList.contains("clickable")) return;
    event.preventDefault();
    if (!event.repeat) els.updateStatusTop.click();
  });
}

function actOnUpdateStatus(): void {
  const status = updateToastState.currentSidebarUpdateStatus;
  if (status?.phase === "updateAvailable" && status.releaseUrl) {
    // The page opens no windows: the back end hands the address to the user's browser.
    window.open(status.releaseUrl, "_blank");
  } else if (status?.phase === "downloaded" || (status?.phase === "error" && status.installReady)) {
    installDownloadedUpdate().catch((error) => {
      console.error("[Vrelka Wiki] Update-Aktion fehlgeschlagen:", error);
    });
  }
}

function dismissUpdateToastByEscape(event: KeyboardEvent): void {
  if (event.key !== "Escape" || event.defaultPrevented || event.repeat) return;
  if (isPageLocked() || features.search.isFilterPanelOpen()) return;
  const toast = shownUpdateToast();
  if (!toast || toast.dataset.updatePhase === "installing") return;
  event.preventDefault();
  event.stopPropagation();
  updateToastState.dismissedUpdateToastKey = toast.dataset.updateToastKey ?? null;
  takeDownUpdateToast();
}

const shownUpdateToast = () =>
  document.querySelector<HTMLElement>(".update-toast[data-update-phase]");

function takeDownUpdateToast(): void {
  shownUpdateToast()?.remove();
  updateToastState.lastRenderedUpdateToastKey = null;
}
