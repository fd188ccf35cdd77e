// The one record of the application's updates. Pages get copies of it and work out nothing of their
// own.
import { sendEvent } from "../../bridge/main/window-bridge";
import type { DesktopWindow } from "../../desktop/desktop";
import { tMain } from "../../i18n/main/i18n-main";
import { readAppState } from "../../wiki/main/app-state";
import type { UpdateErrorCategory, UpdateStatus } from "../common/update-status";
import { getUpdateReleaseUrl } from "./release-address";

export const UPDATE_ERROR_MESSAGE_KEYS = {
  unavailable: "err.update.unavailable",
  integrity: "err.update.integrity",
  permission: "err.update.permission",
  network: "err.update.network",
  server: "err.update.server",
  http: "err.update.http",
  download: "err.update.download",
  install: "err.update.install",
  check: "err.update.checkFailed",
} as const satisfies Record<UpdateErrorCategory, string>;

export interface UpdateStatusRecord {
  /** A copy for a page, its message in the language of the moment. */
  getUpdateStatusSnapshot(): UpdateStatus;
  /** Merges the patch and tells every window. */
  setUpdateStatus(patch: Partial<UpdateStatus>): UpdateStatus;
  /** Without a window, all of them are told. */
  broadcastUpdateStatus(window?: DesktopWindow): void;
}

interface UpdateStatusOptions {
  version: string;
  /** Why there is no updater in this run; null when there is one. */
  updaterFailure: string | null;
  getWindows: () => (DesktopWindow | undefined)[];
}

export function createUpdateStatus(options: UpdateStatusOptions): UpdateStatusRecord {
  const { version, updaterFailure, getWindows } = options;
  const updaterAvailable = updaterFailure === null;
  let updateStatus: UpdateStatus = {
    phase: updaterAvailable ? "idle" : "unavailable",
    currentVersion: version,
    availableVersion: null,
    downloadPercent: null,
    lastCheckAt: readLastCheck(),
    ...(updaterAvailable ? NO_UPDATE_ERROR : unavailableError(updaterFailure)),
    updaterAvailable,
    installReady: false,
    releaseUrl: getUpdateReleaseUrl(),
  };

  function getUpdateStatusSnapshot(): UpdateStatus {
    const { errorCategory, errorMessage } = updateStatus;
    if (!errorCategory || !errorMessage) return { ...updateStatus };
    return { ...updateStatus, errorMessage: tMain(UPDATE_ERROR_MESSAGE_KEYS[errorCategory]) };
  }

  function broadcastUpdateStatus(window?: DesktopWindow): void {
    const snapshot = getUpdateStatusSnapshot();
    for (const target of window ? [window] : getWindows()) {
      sendEvent(target, "update:statusChanged", snapshot);
    }
  }

  return {
    getUpdateStatusSnapshot,
    broadcastUpdateStatus,
    setUpdateStatus(patch) {
      updateStatus = { ...updateStatus, ...patch, currentVersion: version, updaterAvailable };
      // Nothing can be installed without the updater, whatever a patch says.
      if (!updaterAvailable) {
        updateStatus = { ...updateStatus, phase: "unavailable", installReady: false };
      }
      broadcastUpdateStatus();
      return getUpdateStatusSnapshot();
    },
  };
}

export const NO_UPDATE_ERROR = {
  errorType: null,
  errorMessage: null,
  errorDetails: null,
  errorCategory: null,
} satisfies Partial<UpdateStatus>;

export function unavailableError(details: string) {
  return {
    errorType: "unavailable",
    errorMessage: tMain("err.update.unavailable"),
    errorDetails: details,
    errorCategory: "unavailable",
  } satisfies Partial<UpdateStatus>;
}

export function readLastCheck(): string | null {
  const stored = readAppState().lastUpdateCheckAt;
  return typeof stored === "string" && stored !== "" ? stored : null;
}
