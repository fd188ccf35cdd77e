// Brings the web clipper into the user's browsers: the requests of the settings page, the native host that
// each start renews, and the start switch for one browser.
import { homedir } from "node:os";
import { messageOf } from "../../basics/common/errors";
import { type AnswersTo, fromMainWindow } from "../../bridge/main/registry";
import { tMain } from "../../i18n/main/i18n-main";
import { explainError } from "../../i18n/main/system-errors";
import type { DetectedBrowser, PreparedBrowser, WebClipperPrepareResult } from "../common/records";
import { detectBrowsers } from "./browser-detection";
import { BRAVE, BRAVE_ORIGIN, type Browser, CHROMIUM } from "./browser-table";
import type { ExtensionIdentity } from "./extension-package";
import {
  type ClipperInstallation,
  prepareFlatpakBrowser,
  prepareSystemBrowser,
  requireNotBlocked,
  requireTableBrowser,
} from "./extension-registration";
import { getHostPermission, grantHostPermission, revokeHostPermission } from "./flatpak-permission";
import { registerNativeHost, registerNativeHosts } from "./native-host-registration";
import { getWebClipSocketPath } from "./webclip-transport";

/** What the built application brings. */
export interface ClipperFiles {
  /**
   * Its id is handed on to the native host registration.
   */
  extension: ExtensionIdentity;
  /** Holds the packed extension. */
  resourcesPath: string;
  executable: string;
  /**
   * The path of the web clip socket is derived from this folder.
   */
  userDataFolder: string;
}

export interface BrowserSetup {
  /**
   * The template type demands an answer to every channel with this prefix, so a new one in
   * `InboxRequests` fails to compile until it is added here.
   */
  requests: AnswersTo<`webclip:${string}`>;
  /** Keeps what browsers start in step with where the application lies. */
  renewNativeHost(): void;
  /** For the start switch. Answers whether it succeeded. */
  prepareBraveFlatpak(): boolean;
}

/**
 * The shape shared by the preparations for system and Flatpak, which lets both take the same way
 * through `prepareWith`.
 */
type Prepare = (browser: Browser, installation: ClipperInstallation) => WebClipperPrepareResult;

/**
 * Call it only once this module has loaded: the table of requests reads `browserId`, a constant
 * set at the end of the file.
 */
export function createBrowserSetup(files: ClipperFiles): BrowserSetup {
  const { env, platform } = process;
  // The home folder is read once, while `env` remains the live environment of the process, so
  // later changes to it are seen.
  const installation = { ...files, env, platform, homePath: homedir() };

  const hostOptions = () => ({
    ...installation,
    extensionId: files.extension.id,
    socketPath: getWebClipSocketPath(files.userDataFolder),
  });

  /** The preparation makes the folder in which the browser looks for the native host. */
  function prepareWith(prepare: Prepare, browser: Browser): PreparedBrowser {
    // An error here goes to the caller, and no native host is registered. It stands outside the
    // `try` for that reason.
    const prepared = prepare(browser, installation);
    try {
      registerNativeHost(prepared.browser, hostOptions());
      return { ...prepared, nativeHostRefreshed: true, nativeHostError: "" };
    } catch (error) {
      // The browser is prepared by now, so a failed registration is reported within the result
      // instead of thrown. Callers have to look at `nativeHostRefreshed`; a returned result alone
      // doesn't mean full success.
      return { ...prepared, nativeHostRefreshed: false, nativeHostError: explainError(error) };
    }
  }

  const prepareDetected = async (
    prepare: Prepare,
    installType: DetectedBrowser["installType"],
    browserId: string,
  ) => {
    // Detection runs anew for each request, since the list that the page shows may be out of date.
    const { browsers } = await detectBrowsers();
    // Id and kind must match together: a browser that is there only as a Flatpak is not found for
    // "system". A blocked browser passes this test and is refused by `requireNotBlocked` below.
    const isThere = browsers.some(
      (found) => found.id === browserId && found.installType === installType && found.tableBrowser,
    );
    if (!isThere) throw new Error(tMain("err.browser.notFound"));
    return prepareWith(prepare, requireNotBlocked(requireTableBrowser(browserId)));
  };

  // For channels whose browser is fixed. These skip the detection and prepare the browser without
  // asking whether it was found.
  const prepares = (prepare: Prepare, browser: Browser) =>
    fromMainWindow([], () => prepareWith(prepare, browser));
  const status = (browser: Browser) => getHostPermission(browser, installation);
  const grant = (browser: Browser) => grantHostPermission(browser, installation);
  // The channels for a browser id check for blocked browsers before granting, but not before
  // revoking, so a permission can still be withdrawn from a browser that is blocked.
  const revoke = (browser: Browser) => revokeHostPermission(browser, installation);

  return {
    renewNativeHost() {
      try {
        // A failure is only logged, so it can't stop the caller.
        registerNativeHosts(hostOptions());
      } catch (error) {
        console.error(
          `[Vrelka Wiki] Native Host konnte nicht vorbereitet werden: ${messageOf(error)}`,
        );
      }
    },
    requests: {
      "webclip:detectBrowsers": fromMainWindow([], () => detectBrowsers()),
      "webclip:prepareChromiumSystem": prepares(prepareSystemBrowser, CHROMIUM),
      "webclip:prepareBraveSystem": prepares(prepareSystemBrowser, BRAVE),
      "webclip:prepareBraveOriginSystem": prepares(prepareSystemBrowser, BRAVE_ORIGIN),
      "webclip:installBrave": prepares(prepareFlatpakBrowser, BRAVE),
      "webclip:installBraveOrigin": prepares(prepareFlatpakBrowser, BRAVE_ORIGIN),
      "webclip:prepareBrowserSystem": fromMainWindow([browserId], (id) =>
        prepareDetected(prepareSystemBrowser, "system", id),
      ),
      "webclip:prepareBrowserFlatpak": fromMainWindow([browserId], (id) =>
        prepareDetected(prepareFlatpakBrowser, "flatpak", id),
      ),

      "webclip:getBraveFlatpakPermissionStatus": fromMainWindow([], () => status(BRAVE)),
      "webclip:grantBraveFlatpakPermission": fromMainWindow([], () => grant(BRAVE)),
      "webclip:revokeBraveFlatpakPermission": fromMainWindow([], () => revoke(BRAVE)),
      "webclip:getBraveOriginFlatpakPermissionStatus": fromMainWindow([], () =>
        status(BRAVE_ORIGIN),
      ),
      "webclip:grantBraveOriginFlatpakPermission": fromMainWindow([], () => grant(BRAVE_ORIGIN)),
      "webclip:revokeBraveOriginFlatpakPermission": fromMainWindow([], () => revoke(BRAVE_ORIGIN)),
      "webclip:getBrowserFlatpakPermissionStatus": fromMainWindow([browserId], (id) =>
        status(requireTableBrowser(id)),
      ),
      "webclip:grantBrowserFlatpakPermission": fromMainWindow([browserId], (id) =>
        grant(requireNotBlocked(requireTableBrowser(id))),
      ),
      "webclip:revokeBrowserFlatpakPermission": fromMainWindow([browserId], (id) =>
        revoke(requireTableBrowser(id)),
      ),
    },
    prepareBraveFlatpak() {
      try {
        const result = prepareWith(prepareFlatpakBrowser, BRAVE);
        // The settings page can show a half success, but the start switch answers only yes or no.
        // A missing native host therefore counts as failure and goes to the `catch` below.
        if (!result.nativeHostRefreshed) throw new Error(result.nativeHostError);
        const lines = [
          "Brave Web Clipper zur Installation vorbereitet.",
          `ID: ${result.extensionId}`,
          `Version: ${result.extensionVersion}`,
          `CRX: ${result.crxPath}`,
          `Registrierung: ${result.registrationPath}`,
        ];
        // Printed only after both steps succeeded.
        for (const line of lines) console.log(`[Vrelka Wiki] ${line}`);
        console.log("[Vrelka Wiki] Brave muss jetzt vollständig neu gestartet werden.");
        return true;
      } catch (error) {
        console.error(
          "[Vrelka Wiki] Brave Web Clipper konnte nicht zur Installation vorbereitet werden:",
          messageOf(error),
        );
        // The error ends here as a message on the console, and the caller learns of it through
        // this value alone.
        return false;
      }
    },
  };
}

/** Anything but a text names no browser. */
const browserId = (value: unknown): string => (typeof value === "string" ? value : "");
