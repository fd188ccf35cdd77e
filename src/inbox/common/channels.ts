export interface InboxRequests {
  "incoming:list": () => unknown;
  "incoming:get": (id: string) => unknown;
  "incoming:receiveWebClip": (data: unknown) => unknown;
  "incoming:getImagePreview": (id: string) => unknown;
  "incoming:delete": (id: string) => unknown;
  "app:getWebClipperStatus": () => unknown;
  "webclip:detectBrowsers": () => unknown;
  "webclip:installBrave": () => unknown;
  "webclip:prepareChromiumSystem": () => unknown;
  "webclip:prepareBraveSystem": () => unknown;
  "webclip:getBraveFlatpakPermissionStatus": () => unknown;
  "webclip:grantBraveFlatpakPermission": () => unknown;
  "webclip:revokeBraveFlatpakPermission": () => unknown;
  "webclip:prepareBraveOriginSystem": () => unknown;
  "webclip:prepareBrowserFlatpak": (browserId: string) => unknown;
  "webclip:getBrowserFlatpakPermissionStatus": (browserId: string) => unknown;
  "webclip:grantBrowserFlatpakPermission": (browserId: string) => unknown;
  "webclip:revokeBrowserFlatpakPermission": (browserId: string) => unknown;
  "webclip:prepareBrowserSystem": (browserId: string) => unknown;
  "webclip:installBraveOrigin": () => unknown;
  "webclip:getBraveOriginFlatpakPermissionStatus": () => unknown;
  "webclip:grantBraveOriginFlatpakPermission": () => unknown;
  "webclip:revokeBraveOriginFlatpakPermission": () => unknown;
}

export interface InboxEvents {
  "incoming:created": unknown;
  "webclip:statusUpdated": unknown;
}
