import type {
  IncomingDeleteResult,
  IncomingEntry,
  IncomingImagePreview,
  WebClipperStatus,
} from "./records";

export interface InboxRequests {
  "incoming:list": () => IncomingEntry[];
  "incoming:get": (id: string) => IncomingEntry;
  "incoming:receiveWebClip": (data: unknown) => IncomingEntry;
  "incoming:getImagePreview": (id: string) => IncomingImagePreview;
  "incoming:delete": (id: string) => IncomingDeleteResult;
  "app:getWebClipperStatus": () => WebClipperStatus;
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
  "incoming:created": IncomingEntry;
  "webclip:statusUpdated": WebClipperStatus;
}
