// The narrow set of window actions that the page's title bar may ask for.

import { type AnswersTo, anyValue, askingWindow, fromMainWindow } from "../../bridge/main/registry";
import type { DesktopWindow, MenuItem, MenuRole } from "../../desktop/desktop";
import type { AppMenuGroup, MenuInvocation } from "../common/channels";
import { resetQuitState } from "./quit";
import type { Shell } from "./shell";

/**
 * Each entry pairs a list of arguments with its answer: askingWindow stands for the window, and
 * anyValue for a value from the page that still has to be checked. The menu is read from the shell
 * inside the answers, so a menu that is replaced later is seen at the next request.
 */
export function windowRequests(shell: Shell): AnswersTo<`window:${string}`> {
  return {
    "window:minimize": fromMainWindow([askingWindow], (window) => void window.minimize()),
    "window:toggleMaximize": fromMainWindow([askingWindow], (window) => {
      if (window.state.maximized) window.unmaximize();
      else window.maximize();
      return undefined;
    }),
    "window:close": fromMainWindow([askingWindow], (window) => void window.close()),
    "window:cancelQuit": fromMainWindow([], () => void resetQuitState(shell)),
    "window:isMaximized": fromMainWindow([askingWindow], (window) => window.state.maximized),
    "window:popupMenu": fromMainWindow(
      [askingWindow, anyValue, anyValue, anyValue],
      (window, label, x, y) => void popUpMenu(window, shell.menu, label, Number(x), Number(y)),
      { whileLocked: () => undefined },
    ),
    "window:getMenuStructure": fromMainWindow([], () => serializeMenu(shell.menu)),
    "window:invokeMenuItem": fromMainWindow(
      [askingWindow, anyValue],
      (window, id) => invokeMenuItem(window, shell.menu, id),
      { whileLocked: () => refuse("locked") },
    ),
  };
}

/**
 * Has no check of the lock, since the whileLocked option in the table above holds the answer for
 * that case.
 */
function popUpMenu(
  window: DesktopWindow,
  menu: MenuItem[],
  label: unknown,
  x: number,
  y: number,
): void {
  // An undefined label has to stop here, as it would equal the missing id of an entry that has
  // none. A coordinate of 0 is valid, so only the numbers' finiteness is tested.
  if (!label || !Number.isFinite(x) || !Number.isFinite(y)) return;
  const entry = menu.find((item) => item.id === label || item.label === label);
  if (entry?.submenu) window.popUpMenu(entry.submenu, Math.round(x), Math.round(y));
}

function invokeMenuItem(window: DesktopWindow, menu: MenuItem[], id: unknown): MenuInvocation {
  // The type check also narrows the id to the string that findItem needs.
  if (typeof id !== "string" || menu.length === 0) return refuse("unknown");
  const item = findItem(menu, id);
  if (!item || item.enabled === false) return refuse("disabled");
  if (item.role) runRole(window, item.role);
  else if (item.click) item.click();
  else return refuse("no-action");
  // Tells that the action was started; what a click handler returns is not looked at.
  return { invoked: true };
}

/**
 * Fills every gap, so that the page need not tell a missing field from an empty one: an entry with
 * only the label "A" and a separator below it becomes id null, label "A", enabled true and one
 * separator. Only an explicit false disables.
 */
export function serializeMenu(menu: MenuItem[]): AppMenuGroup[] {
  return menu
    .filter((entry) => entry.submenu)
    .map(({ id, label, enabled, submenu = [] }) => ({
      id: id ?? null,
      label: label ?? "",
      enabled: enabled !== false,
      items: submenu.map((item) =>
        item.type === "separator"
          ? { type: "separator" as const }
          : {
              id: item.id ?? null,
              label: item.label ?? "",
              accelerator: item.accelerator ?? null,
              enabled: item.enabled !== false,
            },
      ),
    }));
}

function refuse(reason: MenuInvocation["reason"]): MenuInvocation {
  return { invoked: false, reason };
}

function findItem(items: MenuItem[], id: string): MenuItem | undefined {
  for (const item of items) {
    // The empty list for an item without a submenu ends the recursion there.
    const found = item.id === id ? item : findItem(item.submenu ?? [], id);
    if (found) return found;
  }
  return undefined;
}

/**
 * Both toggles turn round the window's present state, so nothing has to be remembered here. Roles
 * not named here go on as edit commands.
 */
function runRole(window: DesktopWindow, role: MenuRole): void {
  if (role === "reload") window.reload();
  else if (role === "toggleDevTools") window.setDeveloperTools(!window.state.developerTools);
  else if (role === "toggleFullScreen") window.setFullScreen(!window.state.fullScreen);
  else window.runEditCommand(role);
}
