// The one record of the application's updates. Pages get copies of it and work out nothing of their
// own.
import { sendEvent } from "../../bridge/main/window-bridge";
import type { DesktopWindow } from "../../desktop/desktop";
import { type MainMessageKey, tMain } from "../../i18n/main/i18n-main";
import { readAppState } from "../../wiki/main/app-state";
import type { UpdateStatus } from "../common/update-status";
import { getUpdateReleaseUrl } from "./release-address";
import { NO_UPDATE_ERROR, UPDATE_ERROR_MESSAGE_KEYS, updateError } from "./update-errors";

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
  updaterFailure: MainMessageKey | null;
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
    ...(updaterAvailable ? NO_UPDATE_ERROR : updateError(updaterFailure, "unavailable")),
    updaterAvailable,
    installReady: false,
    releaseUrl: getUpdateReleaseUrl(),
  };

  function getUpdateStatusSnapshot(): UpdateStatus {
    const { errorCategory, errorMessage } = updateStatus;
    if (!errorCategory || !errorMessage) return { ...updateStatus };
    return {
      ...updateStatus,
      errorMessage: tMain(UPDATE_ERROR_MESSAGE_KEYS[errorCategory]),
      ...(updaterFailure && { errorDetails: tMain(updaterFailure) }),
    };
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

export function readLastCheck(): string | null {
  const stored = readAppState().lastUpdateCheckAt;
  return typeof stored === "string" && stored !== "" ? stored : null;
}
