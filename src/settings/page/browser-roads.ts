// How the settings bring the web clipper into each kind of browser: the requests, and what is said.
import { vrelkaAPI } from "../../bridge/page/api";
import { t } from "../../i18n/page/i18n";
import type {
  DetectedBrowser,
  FlatpakHostPermissionStatus,
  PreparedBrowser,
} from "../../inbox/common/records";

/**
 * Turns a detected browser into the set of requests and texts with which the settings can prepare
 * it for the web clipper. roadFor picks the requests by browser and install type, and systemRoad
 * or flatpakRoad puts them together with the element ids and the messages. Nothing is requested
 * while a road is built: its functions run when the caller calls them. A road with a permission
 * also carries the question to ask before that permission is granted.
 */
export interface BrowserRoad {
  /** Of the row's elements. */
  ids: Record<"prepare" | "feedback" | "revoke", string>;
  prepare(): Promise<PreparedBrowser>;
  done: string;
  /** Where the failure has no words of its own. */
  failed: string;
  /** A browser in a sandbox needs it to reach the application. */
  permission?: HostPermission;
}

/**
 * Holds everything about one permission: the question for the user, and the requests that read,
 * give and take it back. The object itself doesn't enforce that the question comes before grant;
 * the caller has to keep that order.
 */
export interface HostPermission {
  question: { title: string; message: string };
  status(): Promise<FlatpakHostPermissionStatus>;
  grant(): Promise<unknown>;
  revoke(): Promise<unknown>;
}

/** Null where there is nothing that can be prepared. */
export function roadFor(browser: DetectedBrowser): BrowserRoad | null {
  const isFlatpak = browser.installType === "flatpak";
  const { webClipper } = vrelkaAPI;
  const { id } = browser;
  // Tested before the switch, so a browser with this mark goes through the general requests, which
  // take its id, even if the id also has a case below.
  if (browser.tableBrowser) {
    return isFlatpak
      ? flatpakRoad(id, t("settingsWin.browsers.preparedWithPrompt", { browser: browser.name }), {
          prepare: () => webClipper.prepareBrowserFlatpak(id),
          question: {
            title: t("settingsWin.browsers.consentTitleGeneric", { browser: browser.name }),
            message: t("settingsWin.browsers.consentMessageGeneric", { browser: browser.name }),
          },
          status: () => webClipper.getBrowserFlatpakPermissionStatus(id),
          grant: () => webClipper.grantBrowserFlatpakPermission(id),
          revoke: () => webClipper.revokeBrowserFlatpakPermission(id),
        })
      : systemRoad(browser, () => webClipper.prepareBrowserSystem(id));
  }
  // Both parts decide: id "brave" with type "flatpak" gives "brave/flatpak" and the road with a
  // permission, while "chromium/flatpak" has no case and ends in null.
  switch (`${id}/${browser.installType}`) {
    case "brave/system":
      return systemRoad(browser, () => webClipper.prepareBraveSystem());
    case "brave-origin/system":
      return systemRoad(browser, () => webClipper.prepareBraveOriginSystem());
    case "chromium/system":
      return systemRoad(browser, () => webClipper.prepareChromiumSystem());
    case "brave/flatpak":
      return flatpakRoad(id, t("settingsWin.browsers.preparedBrave"), {
        prepare: () => webClipper.installBrave(),
        question: {
          title: t("settingsWin.browsers.consentTitle"),
          message: t("settingsWin.browsers.consentMessage"),
        },
        status: () => webClipper.getBraveFlatpakPermissionStatus(),
        grant: () => webClipper.grantBraveFlatpakPermission(),
        revoke: () => webClipper.revokeBraveFlatpakPermission(),
      });
    case "brave-origin/flatpak":
      return flatpakRoad(id, t("settingsWin.browsers.preparedBraveOrigin"), {
        prepare: () => webClipper.installBraveOrigin(),
        question: {
          title: t("settingsWin.browsers.consentTitleOrigin"),
          message: t("settingsWin.browsers.consentMessageOrigin"),
        },
        status: () => webClipper.getBraveOriginFlatpakPermissionStatus(),
        grant: () => webClipper.grantBraveOriginFlatpakPermission(),
        revoke: () => webClipper.revokeBraveOriginFlatpakPermission(),
      });
    default:
      return null;
  }
}

/**
 * Leaves permission out, and callers go by that: no question is asked and no link for revoking is
 * drawn.
 */
function systemRoad({ id, name }: DetectedBrowser, prepare: BrowserRoad["prepare"]): BrowserRoad {
  return {
    ids: idsFor(id, "System"),
    prepare,
    done: t("settingsWin.browsers.preparedWithPrompt", { browser: name }),
    failed: t("settingsWin.browsers.prepareIncomplete"),
  };
}

/**
 * Takes prepare out of the third argument; what remains (question, status, grant, revoke) becomes
 * the permission as it is.
 */
function flatpakRoad(
  id: string,
  done: string,
  { prepare, ...permission }: Pick<BrowserRoad, "prepare"> & HostPermission,
): BrowserRoad {
  const failed = t("settingsWin.browsers.prepareFailed");
  return { ids: idsFor(id, "Flatpak"), prepare, done, failed, permission };
}

/**
 * Kind and browser id together keep the rows apart when one browser is installed both ways:
 * "brave" gives stPrepareSystem_brave and stPrepareFlatpak_brave. Drawing and wiring both take the
 * ids from here, so they can't drift apart.
 */
function idsFor(id: string, kind: "System" | "Flatpak"): BrowserRoad["ids"] {
  return {
    prepare: `stPrepare${kind}_${id}`,
    feedback: `st${kind}Feedback_${id}`,
    revoke: `stRevoke${kind}_${id}`,
  };
}
