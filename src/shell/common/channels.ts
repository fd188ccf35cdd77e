export interface ShellRequests {
  "app:getVersion": () => unknown;
  "app:getPlatformInfo": () => unknown;
  "app:moveProjectFolder": () => unknown;
  "app:verifyAppLock": (password: string) => unknown;
  "app:lockNow": () => unknown;
  "dialog:selectDirectory": () => unknown;
  "project:getCurrent": () => unknown;
  "app:getCloseBehavior": () => unknown;
  "app:setCloseBehavior": (value: string) => unknown;
  "app:getWindowStartBehavior": () => unknown;
  "app:setWindowStartBehavior": (value: string) => unknown;
  "app:resolveCloseDialog": (result: unknown) => unknown;
  "app:setSpellCheckEnabled": (enabled: boolean) => unknown;
  "clipboard:writeText": (text: string) => unknown;
  "clipboard:readText": () => unknown;
  "window:minimize": () => unknown;
  "window:toggleMaximize": () => unknown;
  "window:close": () => unknown;
  "window:isMaximized": () => unknown;
  "window:popupMenu": (label: string, x: number, y: number) => unknown;
  "window:getMenuStructure": () => unknown;
  "window:invokeMenuItem": (id: string) => unknown;
  "window:cancelQuit": () => unknown;
}

export interface ShellEvents {
  "menu:open-project": undefined;
  "app:show-close-dialog": undefined;
  "menu:go-home": undefined;
  "menu:check-for-updates": undefined;
  "menu:open-settings": undefined;
  "menu:show-shortcuts": undefined;
  "menu:show-about": undefined;
  "menu:open-find-replace": undefined;
  "window:maximizedChanged": unknown;
  "window:unsavedChangesBlockedQuit": undefined;
}
