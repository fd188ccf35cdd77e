export interface SettingsRequests {
  "settings:get": () => unknown;
  "settings:update": (patch: unknown) => unknown;
  "settings:setAppLockPassword": (request: unknown) => unknown;
}
