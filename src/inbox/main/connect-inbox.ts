// Connects the inbox with the application: the open wiki, the lock, the main window and the quit.
import { type AnswersOf, fromMainWindow } from "../../bridge/main/registry";
import { sendEvent } from "../../bridge/main/window-bridge";
import type { Shell, ShellServices } from "../../shell/main/shell";
import type { WebClipperStatus } from "../common/records";
import { type BrowserSetup, type ClipperFiles, createBrowserSetup } from "./browser-setup";
import { INCOMING_REQUESTS } from "./incoming-requests";
import { NO_RECEIVER_STATUS, startWebClipReceiver, type WebClipReceiver } from "./webclip-receiver";

export interface Inbox {
  services: Pick<ShellServices, "closeClipReceiver">;
  getClipReceiverStatus(): WebClipperStatus;
  requests: AnswersOf<"inbox">;
  /** Raises an error when the socket can't be prepared; the application then runs without it. */
  startReceiver(): void;
  browsers: BrowserSetup;
}

export function connectInbox(getShell: () => Shell, clipper: ClipperFiles): Inbox {
  // Shared by the functions below. It is null before the start and after closing, and the status
  // then falls back to `NO_RECEIVER_STATUS`.
  let receiver: WebClipReceiver | null = null;
  const browsers = createBrowserSetup(clipper);
  const getClipReceiverStatus = () => receiver?.getStatus() ?? NO_RECEIVER_STATUS;
  return {
    services: {
      closeClipReceiver() {
        receiver?.close();
        // Letting go of the receiver makes a second call do nothing and keeps the status from
        // being asked of a closed one.
        receiver = null;
      },
    },
    getClipReceiverStatus,
    browsers,
    requests: {
      ...INCOMING_REQUESTS,
      ...browsers.requests,
      "app:getWebClipperStatus": fromMainWindow([], getClipReceiverStatus),
    },
    startReceiver() {
      // If this raises an error, `receiver` is not assigned and the status stays that of no
      // receiver. The shell must exist by now, as its user data folder is read at once.
      receiver = startWebClipReceiver({
        userDataFolder: getShell().paths.userData,
        // Asked through `getShell` at each call, so that a wiki opened or a lock set after the
        // start counts.
        getCurrentProject: () => getShell().currentProject,
        isAppLocked: () => getShell().appLocked,
        onCreated: (entry) => sendEvent(getShell().mainWindow, "incoming:created", entry),
        onStatusChanged: (status) =>
          sendEvent(getShell().mainWindow, "webclip:statusUpdated", status),
      });
    },
  };
}
