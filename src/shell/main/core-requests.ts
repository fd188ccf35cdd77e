// The core requests: facts about the application, its windows, the clipboard, the lock and the open wiki.
import {
  type AnswersOf,
  anyValue,
  askingWindow,
  fromAnyWindow,
  fromMainWindow,
} from "../../bridge/main/registry";
import { getMainLanguage, tMain } from "../../i18n/main/i18n-main";
import { chooseLanguage } from "../../i18n/main/language-requests";
import { SETTINGS_ABOUT_NOTES } from "../../wiki/common/settings";
import { readAppState, writeAppState } from "../../wiki/main/app-state";
import { cloneProjectConfigForRenderer } from "../../wiki/main/project";
import { createFailureCounter, setMainProcessLockState, verifyAppLock } from "./app-lock";
import { authorizeDialogPath } from "./authorized-folders";
import { getCloseBehavior, hasTray, resolveCloseDialog, setCloseBehavior } from "./close-request";
import { moveProjectFolder } from "./move-project";
import type { Shell } from "./shell";
import {
  getWindowStartBehavior,
  rememberMainWindowState,
  WINDOW_START_BEHAVIORS,
} from "./window-bounds";
import { windowRequests } from "./window-requests";

/** In UTF-16 code units. */
const CLIPBOARD_LIMIT = 10 * 1024 * 1024;

/**
 * Builds a table from request names to answers. Each entry lists how its arguments are obtained,
 * then the function that receives them in that order; some add a whileLocked answer.
 */
export function shellRequests(shell: Shell): AnswersOf<"shell"> {
  const { desktop } = shell;
  // One counter for the life of this table: made within the request, it would forget earlier
  // failures at each try.
  const unlockFailures = createFailureCounter();
  const openWiki = () => {
    const { path, config } = shell.currentProject;
    // The locked answer deletes keys from this result, so config has to be a copy; on the shell's
    // own object those settings would be lost to the rest of the application.
    return { path, config: config && cloneProjectConfigForRenderer(config) };
  };
  // The window requests are spread in first, so an entry below with the same name would replace
  // theirs.
  return {
    ...windowRequests(shell),
    "app:getVersion": fromMainWindow([], () => shell.version),
    "app:getPlatformInfo": fromMainWindow([], () => ({
      platform: process.platform,
      arch: process.arch,
      shellVersion: desktop.versions.shell,
      engineVersion: desktop.versions.engine,
      runtimeVersion: desktop.versions.runtime,
      hasTray: hasTray(shell),
    })),
    "app:setSpellCheckEnabled": fromMainWindow([askingWindow, anyValue], (window, value) => {
      // Undefined, 0 and empty text switch the check off, while all other text switches it on.
      const enabled = Boolean(value);
      window.setSpellCheck(enabled);
      return { enabled };
    }),

    "app:getCloseBehavior": fromMainWindow([], getCloseBehavior),
    "app:setCloseBehavior": fromMainWindow([anyValue], (value) => void setCloseBehavior(value)),
    "app:resolveCloseDialog": fromMainWindow(
      [anyValue],
      (result) => void resolveCloseDialog(shell, result),
    ),
    "app:getWindowStartBehavior": fromMainWindow([], getWindowStartBehavior),
    "app:setWindowStartBehavior": fromMainWindow([anyValue], (value) => {
      // An unknown value stops here, before the window's state is remembered or anything is
      // written.
      if (!WINDOW_START_BEHAVIORS.has(value)) throw new Error(tMain("err.window.invalidStart"));
      rememberMainWindowState(shell);
      writeAppState({ windowStartBehavior: value });
      return getWindowStartBehavior();
    }),

    "clipboard:writeText": fromMainWindow([anyValue], async (text) => {
      // Exactly 10,485,760 units are still accepted; longer texts and other types leave the
      // clipboard as it was.
      if (typeof text === "string" && text.length <= CLIPBOARD_LIMIT) {
        await desktop.clipboard.writeText(text);
      }
      return undefined;
    }),
    "clipboard:readText": fromMainWindow([], () => desktop.clipboard.readText()),

    "app:verifyAppLock": fromMainWindow([anyValue], (password) =>
      verifyAppLock(shell, unlockFailures, password),
    ),
    "app:lockNow": fromMainWindow([], () => {
      setMainProcessLockState(shell, true);
      return { locked: true };
    }),

    "dialog:selectDirectory": fromMainWindow([askingWindow], async (parent) => {
      const title = tMain("dialog.selectProjectTitle");
      const folder = await desktop.chooseFolder({ parent, title });
      // A cancelled choice ends here. A chosen folder is authorized before the page learns its
      // path, so a request that follows at once finds it registered.
      if (!folder) return null;
      authorizeDialogPath(folder);
      return folder;
    }),
    "app:moveProjectFolder": fromMainWindow(
      [askingWindow],
      (window) => moveProjectFolder(shell, window),
      { whileLocked: () => ({ moved: false, error: tMain("err.noProject") }) },
    ),
    "project:getCurrent": fromMainWindow([], openWiki, {
      whileLocked() {
        const { path, config } = openWiki();
        // Config may be missing, hence the optional access. The path and the remaining settings
        // are still answered.
        for (const key of SETTINGS_ABOUT_NOTES) delete config?.[key];
        return { path, config };
      },
    }),
  };
}

/**
 * Needs no shell, so it is a constant and not a function. It is built with fromAnyWindow, where
 * the entries written out above use fromMainWindow.
 */
export const languageRequests: AnswersOf<"i18n"> = {
  "i18n:getLanguage": fromAnyWindow([], getMainLanguage),
  "i18n:setLanguage": fromAnyWindow([anyValue], (language) =>
    chooseLanguage(language, { readAppState, writeAppState }),
  ),
};
