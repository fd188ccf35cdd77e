// The application menu: the one model for accelerators, the native pop-up and the page's own menu.

import type { EventChannel } from "../../bridge/common/contract";
import { sendEvent } from "../../bridge/main/window-bridge";
import type { MenuItem } from "../../desktop/desktop";
import { tMain } from "../../i18n/main/i18n-main";
import { explainError } from "../../i18n/main/system-errors";
import { applyMenuLockState } from "./app-lock";
import { messageBoxThemed } from "./consent-window";
import { quitCleanly } from "./quit";
import { liveWindow, revealExistingWindow, type Shell } from "./shell";

/**
 * One object for all places in the menus; group() copies it for each of them.
 */
const SEPARATOR: MenuItem = { type: "separator" };

/**
 * Lets the compiler reject a channel that is not in the contract or doesn't begin with "menu:".
 */
type MenuEvent = Extract<EventChannel, `menu:${string}`>;

/** Texts are those of the language in force now; a change of language builds the menu anew. */
export function buildMenu(shell: Shell): void {
  // The window is looked up at the click and not when the menu is built, so the items keep working
  // after the main window was replaced.
  const send = (channel: MenuEvent) => () => sendEvent(liveWindow(shell.mainWindow), channel);
  // For items whose answer the user must see: the window is brought up first, and without one
  // nothing is sent.
  const revealAndSend = (channel: MenuEvent) => () => {
    if (revealExistingWindow(shell.mainWindow)) sendEvent(shell.mainWindow, channel);
  };
  // The whole model is replaced, so references to items of the former menu are out of date after
  // this.
  shell.menu = [
    group("menu.file", [
      {
        id: "file.openProject",
        label: tMain("menu.openProject"),
        accelerator: "CmdOrCtrl+O",
        click: send("menu:open-project"),
      },
      SEPARATOR,
      {
        id: "file.exportZip",
        label: tMain("menu.exportZip"),
        // A click handler can't wait for the promise; exportWikiAsZip reports a failed export
        // itself.
        click: () => void exportWikiAsZip(shell),
      },
      SEPARATOR,
      {
        id: "file.quit",
        label: tMain("menu.quit"),
        accelerator: "CmdOrCtrl+Q",
        click: () => void quitCleanly(shell),
      },
    ]),
    group("menu.edit", [
      { id: "edit.undo", label: tMain("menu.undo"), role: "undo" },
      { id: "edit.redo", label: tMain("menu.redo"), role: "redo" },
      SEPARATOR,
      { id: "edit.cut", label: tMain("menu.cut"), role: "cut" },
      { id: "edit.copy", label: tMain("menu.copy"), role: "copy" },
      { id: "edit.paste", label: tMain("menu.paste"), role: "paste" },
      { id: "edit.selectAll", label: tMain("menu.selectAll"), role: "selectAll" },
      SEPARATOR,
      {
        id: "edit.findReplace",
        label: tMain("menu.findReplace"),
        click: send("menu:open-find-replace"),
      },
    ]),
    group("menu.view", [
      { id: "view.reload", label: tMain("menu.reload"), role: "reload" },
      ...(shell.dev
        ? [{ id: "view.devTools", label: tMain("menu.devTools"), role: "toggleDevTools" } as const]
        : []),
      SEPARATOR,
      { id: "view.fullscreen", label: tMain("menu.fullscreen"), role: "toggleFullScreen" },
    ]),
    group("menu.help", [
      {
        id: "help.shortcuts",
        label: tMain("menu.shortcuts"),
        click: revealAndSend("menu:show-shortcuts"),
      },
      SEPARATOR,
      { id: "help.about", label: tMain("menu.about"), click: revealAndSend("menu:show-about") },
    ]),
  ];
  // Must follow the assignment, since the new items know nothing yet of a lock that is in force.
  applyMenuLockState(shell);
}

/**
 * The id is also the key of the label's text. Each item is copied, so that changing one, such as a
 * separator, doesn't change the same object in another group. The copy is shallow: a nested
 * submenu would still be shared.
 */
function group(id: string, submenu: MenuItem[]): MenuItem {
  return { id, label: tMain(id), submenu: submenu.map((item) => ({ ...item })) };
}

/**
 * Stays silent if nothing was saved, and otherwise tells the user of the success or the failure.
 */
async function exportWikiAsZip(shell: Shell): Promise<void> {
  // Taken before the export, so both dialogs belong to the window that was there when it began.
  const { mainWindow, desktop } = shell;
  try {
    const { saved, filePath = "" } = await shell.services.exportProjectZip();
    if (!saved) return;
    await messageBoxThemed(shell, mainWindow, {
      kind: "info",
      title: tMain("dialog.exportDoneTitle"),
      message: tMain("dialog.exportDone", { path: filePath }),
    });
  } catch (error) {
    // The end of the application has stopped it, and a question would stop that end.
    if (shell.quitInProgress) return;
    // The themed dialog shows this text as title and message, with the explanation as detail. The
    // plain one handed over as a callback has no detail, so there the explanation becomes the
    // message.
    const title = tMain("dialog.exportFailedTitle");
    const detail = explainError(error);
    const options = { kind: "error", title, message: title, detail } as const;
    await messageBoxThemed(shell, mainWindow, options, async () => ({
      response: await desktop.showMessage({
        kind: "error",
        title,
        message: detail,
        buttons: ["OK"],
      }),
    }));
  }
}
