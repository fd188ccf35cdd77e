// The core requests: facts about the application, its windows, the clipboard, the lock and the open wiki.
import { tMain } from "../../i18n/main/i18n-main";
import { registerLanguageRequests } from "../../i18n/main/language-requests";
import { readAppState, writeAppState } from "../../wiki/main/app-state";
import { cloneProjectConfigForRenderer } from "../../wiki/main/project";
import { createFailureCounter, setMainProcessLockState, verifyAppLock } from "./app-lock";
import { authorizeDialogPath } from "./authorized-folders";
import { getCloseBehavior, hasTray, resolveCloseDialog, setCloseBehavior } from "./close-request";
import { moveProjectFolder } from "./move-project";
import { resetQuitState } from "./quit";
import { liveWindow, type Shell } from "./shell";
import {
  getWindowStartBehavior,
  rememberMainWindowState,
  WINDOW_START_BEHAVIORS,
} from "./window-bounds";
import { registerWindowIpc, requireMainWindow } from "./window-ipc";

/** In UTF-16 code units. */
const CLIPBOARD_LIMIT = 10 * 1024 * 1024;

/**
 * The handlers look up window, wiki and lock state on the shell at each request, so later changes
 * are seen; only registry and desktop are taken once.
 */
export function registerCoreIpc(shell: Shell): void {
  const { registry, desktop } = shell;

  registry.handle("app:getVersion", () => shell.version);
  registerLanguageRequests(registry, { readAppState, writeAppState });
  registry.handle("app:setSpellCheckEnabled", (_event, value) => {
    // Any truthy value switches it on, the text "false" included. Without a live window nothing is
    // set, yet the answer still repeats the wish.
    const enabled = Boolean(value);
    liveWindow(shell.mainWindow)?.setSpellCheck(enabled);
    return { enabled };
  });
  registry.handle("app:getPlatformInfo", () => ({
    platform: process.platform,
    arch: process.arch,
    shellVersion: desktop.versions.shell,
    engineVersion: desktop.versions.engine,
    runtimeVersion: desktop.versions.runtime,
    hasTray: hasTray(shell),
  }));

  registry.handle("app:getCloseBehavior", () => getCloseBehavior());
  registry.handle("app:setCloseBehavior", (_event, value) => {
    setCloseBehavior(value);
    return undefined;
  });
  registry.handle("app:resolveCloseDialog", (_event, result) => {
    resolveCloseDialog(shell, result);
    return undefined;
  });
  registry.handle("app:getWindowStartBehavior", () => getWindowStartBehavior());
  registry.handle("app:setWindowStartBehavior", (_event, value) => {
    // Checked first, so an unknown value throws before any state is touched.
    if (!WINDOW_START_BEHAVIORS.has(value)) throw new Error(tMain("err.window.invalidStart"));
    rememberMainWindowState(shell);
    writeAppState({ windowStartBehavior: value });
    // Answers what is read back, not the value passed in.
    return getWindowStartBehavior();
  });
  registerWindowIpc({
    registry,
    // Passed as functions, since plain values would stay those from the time of registration.
    getMainWindow: () => shell.mainWindow,
    getMenu: () => shell.menu,
    isAppLocked: () => shell.appLocked,
    resetQuitState: () => resetQuitState(shell),
  });

  registry.handle("clipboard:writeText", async (_event, text) => {
    // Anything but text, or text above the limit, is dropped without an error, and the caller gets
    // undefined either way.
    if (typeof text === "string" && text.length <= CLIPBOARD_LIMIT) {
      await desktop.clipboard.writeText(text);
    }
    return undefined;
  });
  registry.handle("clipboard:readText", () => desktop.clipboard.readText());

  // Kept outside the handler so that failures can add up over requests; a counter made inside
  // would start afresh with each password.
  const unlockFailures = createFailureCounter();
  registry.handle("app:verifyAppLock", (_event, password) =>
    verifyAppLock(shell, unlockFailures, password),
  );
  registry.handle("app:lockNow", () => {
    setMainProcessLockState(shell, true);
    return { locked: true } as const;
  });

  registry.handle("dialog:selectDirectory", async () => {
    const parent = liveWindow(shell.mainWindow);
    const folder = await desktop.chooseFolder({
      ...(parent ? { parent } : {}),
      title: tMain("dialog.selectProjectTitle"),
    });
    // Cancelling answers null and authorizes nothing; only a folder chosen in the system's dialog
    // gets past this line.
    if (!folder) return null;
    authorizeDialogPath(folder);
    return folder;
  });
  // As an argument, requireMainWindow runs first, so if it throws, no move begins.
  registry.handle("app:moveProjectFolder", (event) =>
    moveProjectFolder(shell, requireMainWindow(event, shell.mainWindow)),
  );
  registry.handle("project:getCurrent", () => {
    const { path, config } = shell.currentProject;
    // A missing config is passed through as it is, so the clone function is only called with a
    // real one.
    return { path, config: config && cloneProjectConfigForRenderer(config) };
  });
}
