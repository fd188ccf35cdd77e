// Channels that pages know and the back end does not answer yet. Whoever builds a piece deletes its
// lines: a channel that is answered and still stands here does not compile.
export type NotBuiltYet = WebClipper;

type WebClipper =
  | "webclip:detectBrowsers"
  | "webclip:installBrave"
  | "webclip:prepareChromiumSystem"
  | "webclip:prepareBraveSystem"
  | "webclip:getBraveFlatpakPermissionStatus"
  | "webclip:grantBraveFlatpakPermission"
  | "webclip:revokeBraveFlatpakPermission"
  | "webclip:prepareBraveOriginSystem"
  | "webclip:prepareBrowserFlatpak"
  | "webclip:getBrowserFlatpakPermissionStatus"
  | "webclip:grantBrowserFlatpakPermission"
  | "webclip:revokeBrowserFlatpakPermission"
  | "webclip:prepareBrowserSystem"
  | "webclip:installBraveOrigin"
  | "webclip:getBraveOriginFlatpakPermissionStatus"
  | "webclip:grantBraveOriginFlatpakPermission"
  | "webclip:revokeBraveOriginFlatpakPermission";
