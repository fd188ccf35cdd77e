import type { OpenProject } from "../../wiki/common/records";

export type CloseBehavior = "ask" | "tray" | "quit";
export type WindowStartBehavior = "maximized" | "restore" | "centered";

export interface CloseDialogResult {
  choice: "quit" | "tray" | "cancel";
  /** Store the choice as the new close behaviour. */
  remember: boolean;
}

export interface PlatformInfo {
  platform: string;
  arch: string;
  /** Versions of the desktop shell, its web engine and its script runtime. */
  shellVersion: string;
  engineVersion: string;
  runtimeVersion: string;
  /** A panel shows the application's icon, so that its window can be hidden. */
  hasTray: boolean;
}

export interface AppMenuItem {
  id: string | null;
  label: string;
  accelerator: string | null;
  enabled: boolean;
}

export interface AppMenuGroup {
  id: string | null;
  label: string;
  enabled: boolean;
  items: (AppMenuItem | { type: "separator" })[];
}

export interface MenuInvocation {
  invoked: boolean;
  reason?: "locked" | "unknown" | "disabled" | "no-action";
}

export interface AppLockVerifyResult {
  ok: boolean;
  rateLimited?: true;
}

/** Without a new path and an error the user has cancelled. */
export interface ProjectMoveResult {
  moved: boolean;
  newPath?: string;
  oldPath?: string;
  error?: string;
}

export interface ShellRequests {
  "app:getVersion": () => string;
  "app:getPlatformInfo": () => PlatformInfo;
  "app:moveProjectFolder": () => ProjectMoveResult;
  "app:verifyAppLock": (password: string) => AppLockVerifyResult;
  "app:lockNow": () => { locked: true };
  "dialog:selectDirectory": () => string | null;
  "project:getCurrent": () => OpenProject;
  /** A stored value outside the three is answered as it stands. */
  "app:getCloseBehavior": () => string;
  "app:setCloseBehavior": (value: CloseBehavior) => undefined;
  "app:getWindowStartBehavior": () => WindowStartBehavior;
  "app:setWindowStartBehavior": (value: WindowStartBehavior) => WindowStartBehavior;
  "app:resolveCloseDialog": (result: CloseDialogResult) => undefined;
  "app:setSpellCheckEnabled": (enabled: boolean) => { enabled: boolean };
  "clipboard:writeText": (text: string) => undefined;
  "clipboard:readText": () => string;
  "window:minimize": () => undefined;
  "window:toggleMaximize": () => undefined;
  "window:close": () => undefined;
  "window:isMaximized": () => boolean;
  "window:popupMenu": (label: string, x: number, y: number) => undefined;
  "window:getMenuStructure": () => AppMenuGroup[];
  "window:invokeMenuItem": (id: string) => MenuInvocation;
  "window:cancelQuit": () => undefined;
}

export interface ShellEvents {
  "menu:open-project": undefined;
  "app:show-close-dialog": { hasTray: boolean };
  "menu:go-home": undefined;
  "menu:check-for-updates": undefined;
  "menu:open-settings": undefined;
  "menu:show-shortcuts": undefined;
  "menu:show-about": undefined;
  "menu:open-find-replace": undefined;
  "window:maximizedChanged": boolean;
  "window:unsavedChangesBlockedQuit": undefined;
  /** Whether the end of the application waits for work that goes on. */
  "window:quitWaits": boolean;
}
