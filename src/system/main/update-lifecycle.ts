// Looks for updates, loads and installs them. Nothing is loaded that the user's preferences or a click
// don't ask for, and nothing is installed without a click.
import { accessSync, constants } from "node:fs";
import { dirname } from "node:path";
import { messageOf } from "../../basics/common/errors";
import { sendEvent } from "../../bridge/main/window-bridge";
import { tMain } from "../../i18n/main/i18n-main";
import { quitCleanly } from "../../shell/main/quit";
import type { Shell } from "../../shell/main/shell";
import { readAppState, writeAppState } from "../../wiki/main/app-state";
import type { UpdateSettings, UpdateStart } from "../common/update-status";
import { syncAppImageDesktopIntegration } from "./appimage-desktop";
import {
  findObstacle,
  findUpdate,
  isGenuine,
  loadUpdate,
  type Offer,
  replaceApplication,
  startFile,
} from "./application-updater";
import { getUpdateReleaseUrl } from "./release-address";
import { NO_UPDATE_ERROR, updateError } from "./update-errors";
import { createUpdateStatus, readLastCheck, type UpdateStatusRecord } from "./update-status";

export interface Updates extends UpdateStatusRecord {
  /** Joins a check that is running; does nothing while an update is being loaded or installed. */
  runUpdateCheck(options?: { silent?: boolean }): Promise<void>;
  /** Resolves when all is loaded or the reason is known why not; never fails. */
  startUpdateDownload(): Promise<UpdateStart>;
  /**
   * Resolves once quitting has been tried or the reason for a refusal is known. The application's
   * file is not touched here; startSuccessor replaces it at the very end.
   */
  installUpdateAndRestart(): Promise<UpdateStart>;
  /** The user stays: the update waits for another click. */
  quitCanceled(): void;
  /** The last act of a process that ends for an update. */
  startSuccessor(): void;
}

interface UpdatesOptions {
  version: string;
  /**
   * A function, because the shell may not exist yet when the updates are created.
   */
  getShell: () => Shell | undefined;
}

/**
 * Keeps the state of one run in its closure: the offer, the loaded file and the promises of work
 * under way. What pages may know is in the status record, and the decisions below read the phase
 * and installReady from there.
 */
export function createUpdates({ version, getShell }: UpdatesOptions): Updates {
  const { APPIMAGE: appImage = "" } = process.env;
  // Found once for the whole run. It is a message key, translated when told, and while it is set
  // no check, download or installation begins.
  const obstacle = findObstacle(appImage);
  const status = createUpdateStatus({
    version,
    updaterFailure: obstacle,
    getWindows: () => [getShell()?.mainWindow, getShell()?.wizardWindow],
  });
  const { getUpdateStatusSnapshot, setUpdateStatus } = status;
  const mainWindow = () => getShell()?.mainWindow;

  // Present while a check runs, so that further callers share it instead of asking the server
  // again.
  let pendingCheck: Promise<void> | undefined;
  let isCheckSilent = true;
  let pendingDownload: Promise<UpdateStart> | undefined;
  let offer: Offer | null = null;
  /** Lies beside the application and waits for the click that installs it. */
  let loadedFile = "";
  // True from the moment an installation begins to quit until that quit is canceled. It tells an
  // end for an update from an ordinary one.
  let isRestarting = false;

  /** What is being loaded or installed counts for more than any answer to a check. */
  function isBusy(): boolean {
    // installReady counts even in the phase "error": after a failed installation the loaded file
    // is still there for another click.
    const { phase, installReady } = getUpdateStatusSnapshot();
    return phase === "downloading" || phase === "installing" || installReady;
  }

  async function check(): Promise<void> {
    if (isBusy()) return;
    // Kept so that a silent check that fails can undo "checking" and leave the status as it was.
    const before = getUpdateStatusSnapshot();
    setUpdateStatus({ phase: "checking", ...NO_UPDATE_ERROR });
    try {
      const found = await findUpdate(version);
      const lastCheckAt = new Date().toISOString();
      writeAppState({ lastUpdateCheckAt: lastCheckAt });
      // A click may have started a download while the server was asked. Its offer must stay,
      // because the loaded file is checked against it later, so just the time of the check is
      // recorded.
      if (isBusy()) {
        setUpdateStatus({ lastCheckAt });
        return;
      }
      offer = found;
      setUpdateStatus({
        phase: found ? "updateAvailable" : "upToDate",
        availableVersion: found?.version ?? null,
        releaseUrl: getUpdateReleaseUrl(found?.version),
        downloadPercent: null,
        lastCheckAt,
      });
    } catch (error) {
      if (!isBusy()) {
        setUpdateStatus(
          isCheckSilent ? before : { phase: "error", ...updateError(error, "check") },
        );
      }
      // Goes to silent callers too. They decide what to do with it; the status has been settled
      // above.
      throw error;
    }
    if (!offer) return;
    sendEvent(mainWindow(), "update:available", { version: offer.version });
    const { autoDownload, confirmBeforeDownload } = getUpdateSettings();
    // Not awaited, so the check ends while the download goes on. The promise may be dropped
    // because download() turns its failures into an answer.
    if (autoDownload && !confirmBeforeDownload) void startUpdateDownload();
  }

  async function download(): Promise<UpdateStart> {
    setUpdateStatus({ phase: "downloading", downloadPercent: 0, ...NO_UPDATE_ERROR });
    try {
      // Uses what a check has found, and asks the server if there was none or the last attempt
      // failed.
      offer ??= await findUpdate(version);
      if (!offer) {
        setUpdateStatus({ phase: "upToDate", availableVersion: null, downloadPercent: null });
        return { started: false, reason: "no-update" };
      }
      const { version: availableVersion } = offer;
      setUpdateStatus({ availableVersion, releaseUrl: getUpdateReleaseUrl(availableVersion) });
      loadedFile = await loadUpdate(offer, appImage, (percent) => {
        setUpdateStatus({ downloadPercent: percent });
        sendEvent(mainWindow(), "update:download-progress", { percent });
      });
      // From here on isBusy() holds, so no later check can replace the offer that belongs to the
      // loaded file.
      setUpdateStatus({ phase: "downloaded", downloadPercent: 100, installReady: true });
      sendEvent(mainWindow(), "update:downloaded");
      return { started: true };
    } catch (error) {
      // The next attempt asks anew what there is.
      offer = null;
      console.error("[Vrelka Wiki] Update-Download fehlgeschlagen:", messageOf(error));
      return { started: false, reason: "download-failed", ...fail(error, "download") };
    }
  }

  // After a failed installation the update stays ready and another click may try again. After a
  // failed download, or a loaded file found damaged, installReady is false, which lets
  // startUpdateDownload begin anew.
  function fail(error: unknown, stage: "download" | "install") {
    const failure = updateError(error, stage);
    const installReady = stage === "install";
    setUpdateStatus({ phase: "error", downloadPercent: null, installReady, ...failure });
    const { errorMessage: message, errorDetails: details } = failure;
    sendEvent(mainWindow(), "update:error", { stage, message, details });
    return { error: message, details };
  }

  function startUpdateDownload(): Promise<UpdateStart> {
    const { phase, installReady } = getUpdateStatusSnapshot();
    const refuse = async (reason: string): Promise<UpdateStart> => ({ started: false, reason });
    if (obstacle) return Promise.resolve(refuseWithoutUpdater());
    if (phase === "installing") return refuse("installation-in-progress");
    if (installReady) return refuse("update-ready");
    // A second click gets the promise of the running download. It is cleared when that settles,
    // whatever the result, so the next click starts a new one.
    pendingDownload ??= download().finally(() => {
      pendingDownload = undefined;
    });
    return pendingDownload;
  }

  async function install(shell: Shell, update: Offer): Promise<UpdateStart> {
    setUpdateStatus({ phase: "installing", ...NO_UPDATE_ERROR });
    let stage: "install" | "download" = "install";
    try {
      // The new file goes beside the old one, so a folder without write permission is noticed
      // here, before any window closes. This failure keeps the stage "install" and the loaded
      // file.
      accessSync(dirname(appImage), constants.W_OK);
      // It may have lain there for days. A damaged one has to be loaded anew.
      if (!(await isGenuine(loadedFile, update))) {
        // Changes the stage before throwing, so that fail() withdraws installReady. The offer goes
        // too, and the next download asks for the latest release.
        stage = "download";
        offer = null;
        throw new Error("signature mismatch");
      }
    } catch (error) {
      console.error(
        "[Vrelka Wiki] Update-Installation konnte nicht gestartet werden:",
        messageOf(error),
      );
      return { started: false, reason: "install-start-failed", ...fail(error, stage) };
    }
    // Must be set before quitting begins: quitCanceled and startSuccessor, which may run during
    // the quit, do nothing without it.
    isRestarting = true;
    await quitCleanly(shell);
    return { started: true };
  }

  return {
    ...status,
    // Sets the silence of the shared check before starting or joining it. A silent start gives
    // true; a click that joins gives false; a further silent call then gives true && (false ||
    // false), so the failure stays visible to whoever clicked.
    async runUpdateCheck({ silent = false } = {}) {
      if (obstacle) {
        if (!silent) setUpdateStatus(updateError(obstacle, "unavailable"));
        // Rejects even for a silent call, while the status changes only for one who asked.
        throw Object.assign(new Error(tMain(obstacle)), { code: "UPDATER_UNAVAILABLE" });
      }
      // A click during the silent check at start wants to see its failure.
      isCheckSilent = silent && (isCheckSilent || !pendingCheck);
      pendingCheck ??= check().finally(() => {
        pendingCheck = undefined;
      });
      return pendingCheck;
    },

    startUpdateDownload,

    async installUpdateAndRestart() {
      const shell = getShell();
      const { phase, installReady } = getUpdateStatusSnapshot();
      const refuse = (reason: string, error: string): UpdateStart => ({
        started: false,
        reason,
        error,
      });
      if (obstacle || !shell) return refuseWithoutUpdater();
      if (phase === "installing") {
        return refuse("installation-in-progress", tMain("err.update.installing"));
      }
      if (!installReady || !offer) return refuse("update-not-ready", tMain("err.update.notReady"));
      // installReady is set shortly before download() returns, but pendingDownload is cleared only
      // after that, so both can hold for a moment.
      if (pendingDownload) {
        return refuse("download-in-progress", tMain("err.update.stillDownloading"));
      }
      return install(shell, offer);
    },

    quitCanceled() {
      // A canceled quit that had nothing to do with an update must not change the status.
      if (!isRestarting) return;
      isRestarting = false;
      setUpdateStatus({ phase: "downloaded", installReady: true });
    },

    startSuccessor() {
      // Does nothing at an ordinary end. The offer is needed to replace the file, and it is still
      // the one that install() checked the file against.
      if (!isRestarting || !offer) return;
      // Starts with the old path, so a failed replacement starts the old application. If only the
      // desktop entries fail, current already names the new file.
      let current = appImage;
      try {
        current = replaceApplication(loadedFile, offer, appImage);
        syncAppImageDesktopIntegration({ currentAppImagePath: current, oldAppImagePath: appImage });
      } catch (error) {
        console.error("[Vrelka Wiki] Update nicht installiert:", messageOf(error));
      }
      // Whatever happened, the user gets the application back.
      startFile(current);
    },
  };
}

/**
 * Checking and loading are on unless stored as false; the question before a download is off unless
 * stored as true. With nothing stored, a found update is therefore loaded without asking.
 */
export function getUpdateSettings(): UpdateSettings {
  const state = readAppState();
  return {
    checkOnStart: state.updateCheckOnStart !== false,
    autoDownload: state.updateAutoDownload !== false,
    confirmBeforeDownload: state.updateConfirmBeforeDownload === true,
    lastCheckAt: readLastCheck(),
  };
}

/**
 * Shared by download and installation, and translated at each call.
 */
function refuseWithoutUpdater(): UpdateStart {
  return {
    started: false,
    reason: "updater-unavailable",
    error: tMain("err.update.unavailable"),
  };
}
