// Keeps unsaved work from being lost when the page is unloaded or the application quits.
import { vrelkaAPI } from "../../bridge/page/api";
import { holdsUnsavedWork, leaveCurrentRoute } from "./leave-guard";
import { storeTypedField } from "./text-entry";

let blockedQuitInProgress = false;

export function guardUnloading(): void {
  window.addEventListener("beforeunload", (event) => {
    storeTypedField();
    if (!holdsUnsavedWork()) return;
    event.preventDefault();
    event.returnValue = "";
  });
  vrelkaAPI.windowControls.onUnsavedChangesBlockedQuit(() => void resolveBlockedQuit());
}

/** The back end waits in its quitting state: it is told to go on or to stay. */
async function resolveBlockedQuit(): Promise<void> {
  if (blockedQuitInProgress) return;
  blockedQuitInProgress = true;
  try {
    const closes = await leaveCurrentRoute(async () => {
      await vrelkaAPI.windowControls.close();
      return true;
    });
    if (!closes) await vrelkaAPI.windowControls.cancelQuit();
  } finally {
    blockedQuitInProgress = false;
  }
}
