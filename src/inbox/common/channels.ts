/*
 * Pairs the names of the inbox's requests and events with the types they carry, so that the asking
 * and the answering side are checked against the same list. It exists for the compiler alone: at
 * run time nothing here tests an argument, so the answering side has to narrow what arrives, as
 * `browserId` in the browser setup does.
 */
import type {
  BrowserDetectionResult,
  FlatpakHostPermissionStatus,
  IncomingDeleteResult,
  IncomingEntry,
  IncomingImagePreview,
  KeptDraft,
  PreparedBrowser,
  WebClipperStatus,
} from "./records";

/**
 * The prefix of a name matters: the browser setup has to answer exactly the names that begin with
 * `webclip:`. The signatures give the plain result even where the answer comes as a promise, as
 * with `webclip:detectBrowsers`.
 */
export interface InboxRequests {
  "incoming:list": () => IncomingEntry[];
  "incoming:get": (id: string) => IncomingEntry;
  /** Kept in memory until it is saved or given up, and written when the page ends before that. */
  "incoming:keepDraft": (id: string, draft: KeptDraft) => undefined;
  "incoming:receiveWebClip": (data: unknown) => IncomingEntry;
  "incoming:getImagePreview": (id: string) => IncomingImagePreview;
  "incoming:delete": (id: string) => IncomingDeleteResult;
  "app:getWebClipperStatus": () => WebClipperStatus;
  "webclip:detectBrowsers": () => BrowserDetectionResult;
  "webclip:installBrave": () => PreparedBrowser;
  "webclip:prepareChromiumSystem": () => PreparedBrowser;
  "webclip:prepareBraveSystem": () => PreparedBrowser;
  "webclip:getBraveFlatpakPermissionStatus": () => FlatpakHostPermissionStatus;
  "webclip:grantBraveFlatpakPermission": () => { granted: true };
  "webclip:revokeBraveFlatpakPermission": () => { granted: false };
  "webclip:prepareBraveOriginSystem": () => PreparedBrowser;
  "webclip:prepareBrowserFlatpak": (browserId: string) => PreparedBrowser;
  "webclip:getBrowserFlatpakPermissionStatus": (browserId: string) => FlatpakHostPermissionStatus;
  "webclip:grantBrowserFlatpakPermission": (browserId: string) => { granted: true };
  "webclip:revokeBrowserFlatpakPermission": (browserId: string) => { granted: false };
  "webclip:prepareBrowserSystem": (browserId: string) => PreparedBrowser;
  "webclip:installBraveOrigin": () => PreparedBrowser;
  "webclip:getBraveOriginFlatpakPermissionStatus": () => FlatpakHostPermissionStatus;
  "webclip:grantBraveOriginFlatpakPermission": () => { granted: true };
  "webclip:revokeBraveOriginFlatpakPermission": () => { granted: false };
}

/**
 * Each name stands with what its event carries; unlike a request, it has no answer.
 */
export interface InboxEvents {
  "incoming:created": IncomingEntry;
  "webclip:statusUpdated": WebClipperStatus;
}
