// The narrow set of window actions that the page's title bar may ask for.

import type { RequestChannel, Result } from "../../bridge/common/contract";
import type { RequestEvent, RequestRegistry } from "../../bridge/main/registry";
import type { DesktopWindow, MenuItem, MenuRole } from "../../desktop/desktop";
import type { AppMenuGroup, MenuInvocation } from "../common/channels";
import { liveWindow } from "./shell";

/**
 * The window, the menu and the lock come as functions, so that a request sees their state at that
 * moment and not the one at registration.
 */
export interface WindowIpcOptions {
  registry: RequestRegistry;
  getMainWindow: () => DesktopWindow | undefined;
  getMenu: () => MenuItem[];
  isAppLocked: () => boolean;
  resetQuitState: () => void;
}

/**
 * Throws unless the request comes from the main frame of the live main window. A missing window,
 * another window and an embedded frame are all turned away alike.
 */
export function requireMainWindow(
  event: RequestEvent,
  mainWindow: DesktopWindow | undefined,
): DesktopWindow {
  const window = liveWindow(mainWindow);
  if (!window || event.window !== window || !event.mainFrame) {
    throw new Error("IPC-Aufruf stammt nicht aus dem Hauptfenster.");
  }
  return window;
}

export function registerWindowIpc(options: WindowIpcOptions): void {
  const { registry, getMainWindow, getMenu, isAppLocked, resetQuitState } = options;

  function handle<C extends RequestChannel>(
    channel: C,
    answer: (window: DesktopWindow, ...args: unknown[]) => Result<C>,
  ): void {
    // The check is an argument of the answer, so it runs first: if it throws, the answer never
    // starts.
    registry.handle(channel, (event, ...args) =>
      answer(requireMainWindow(event, getMainWindow()), ...args),
    );
  }

  handle("window:minimize", (window) => void window.minimize());
  handle("window:toggleMaximize", (window) => {
    if (window.state.maximized) window.unmaximize();
    else window.maximize();
    return undefined;
  });
  handle("window:close", (window) => void window.close());
  handle("window:cancelQuit", () => void resetQuitState());
  handle("window:isMaximized", (window) => window.state.maximized);
  handle("window:popupMenu", (window, label, x, y) => {
    // A missing coordinate becomes NaN, which the check for finite numbers below stops; the text
    // "12" passes as 12.
    const point = [Number(x), Number(y)] as const;
    if (isAppLocked() || typeof label !== "string" || !label) return undefined;
    if (!point.every(Number.isFinite)) return undefined;
    // Looks at the top level only, and the first entry whose id or label matches wins.
    const entry = getMenu().find((item) => item.id === label || item.label === label);
    if (entry?.submenu) {
      window.popUpMenu(entry.submenu, Math.round(point[0]), Math.round(point[1]));
    }
    return undefined;
  });
  handle("window:getMenuStructure", () => serializeMenu(getMenu()));
  handle("window:invokeMenuItem", (window, id) => {
    // The lock comes before the id is looked at, so a locked application does not reveal which ids
    // exist.
    if (isAppLocked()) return refuse("locked");
    if (typeof id !== "string" || getMenu().length === 0) return refuse("unknown");
    const item = findItem(getMenu(), id);
    // An id that a filled menu does not have is answered with "disabled" too; "unknown" is kept
    // for an id that is no text and for an empty menu.
    if (!item || item.enabled === false) return refuse("disabled");
    // A role wins over a click handler where an item has both.
    if (item.role) runRole(window, item.role);
    else if (item.click) item.click();
    else return refuse("no-action");
    return { invoked: true };
  });
}

/**
 * Click handlers and roles stay behind; the page gets ids and sends one back to
 * window:invokeMenuItem. Items of a deeper submenu are not passed on.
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

/**
 * Searches depth first, an item before its children, so the first of two equal ids is taken.
 */
function findItem(items: MenuItem[], id: string): MenuItem | undefined {
  for (const item of items) {
    const found = item.id === id ? item : findItem(item.submenu ?? [], id);
    if (found) return found;
  }
  return undefined;
}

function runRole(window: DesktopWindow, role: MenuRole): void {
  if (role === "reload") window.reload();
  else if (role === "toggleDevTools") window.setDeveloperTools(!window.state.developerTools);
  else if (role === "toggleFullScreen") window.setFullScreen(!window.state.fullScreen);
  else window.runEditCommand(role);
}
