// Announces the browser extension that comes with the application to a browser, which installs it at its
// next complete start. This happens only when the user asks for it.
import { chmodSync, readdirSync, readFileSync, rmSync } from "node:fs";
import { dirname, isAbsolute, join } from "node:path";
import { isRecord } from "../../basics/common/objects";
import { atomicCopyFileSync, atomicWriteFileSync } from "../../basics/main/atomic-write";
import { makeFolder } from "../../basics/main/make-folder";
import { tMain } from "../../i18n/main/i18n-main";
import { isFolder } from "../../wiki/main/known-projects";
import type { WebClipperPrepareResult } from "../common/records";
import {
  type BrowserPlace,
  flatpakPlace,
  refuseLinksInSandbox,
  systemPlace,
  type UserFolders,
} from "./browser-places";
import {
  BRAVE_ORIGIN,
  type Browser,
  type BrowserTableEntry,
  getTableBrowser,
} from "./browser-table";
import { type ExtensionIdentity, filesHaveSameContent, inspectCrxFile } from "./extension-package";

/**
 * The package has this name both below resourcesPath, where it is read, and in the "chromium"
 * folder, where the copy for the browser lies.
 */
export const CRX_FILENAME = "vrelka-wiki-web-clipper.crx";
const READABLE_BY_ALL = 0o644;

export interface ClipperInstallation extends UserFolders {
  /** Holds the packed extension. */
  resourcesPath: string;
  /**
   * The id names the registration file, the version is written into it, and the package is
   * inspected against the whole identity before it is copied.
   */
  extension: ExtensionIdentity;
  platform: NodeJS.Platform;
}

/**
 * The platform is checked before the place is worked out, so on another system nothing is looked
 * up or written.
 */
export function prepareSystemBrowser(
  browser: Browser,
  installation: ClipperInstallation,
): WebClipperPrepareResult {
  requireLinux(installation);
  return registerExtension(systemPlace(browser, installation), installation);
}

export function prepareFlatpakBrowser(
  browser: Browser,
  installation: ClipperInstallation,
): WebClipperPrepareResult {
  requireLinux(installation);
  return registerExtension(requireInstalledFlatpak(browser, installation), installation);
}

/**
 * Two refusals are told apart: a browser for which there is no Flatpak place at all, and one whose
 * sandbox folder is not on this disk. The second message names the folder that was expected.
 */
export function requireInstalledFlatpak(
  browser: Browser,
  folders: Pick<UserFolders, "homePath">,
): BrowserPlace {
  const place = requireFlatpak(browser, folders);
  if (isFolder(place.sandbox)) return place;
  const name = browser === BRAVE_ORIGIN ? "Brave-Origin" : browser.name;
  throw new Error(tMain("err.browser.noFlatpak", { name, path: place.sandbox }));
}

/**
 * Says only that a Flatpak place is known for the browser, not that it is installed. The return
 * type promises a sandbox path, so callers need not test for it.
 */
export function requireFlatpak(
  browser: Browser,
  folders: Pick<UserFolders, "homePath">,
): BrowserPlace & { sandbox: string } {
  const place = flatpakPlace(browser, folders);
  if (place) return place;
  throw new Error(tMain("err.browser.flatpakUnsupported"));
}

export function requireTableBrowser(browserId: string): BrowserTableEntry {
  const browser = getTableBrowser(browserId);
  if (browser) return browser;
  throw new Error(tMain("err.browser.unknown"));
}

/**
 * Hands back the same entry with its own type, so the check can stand around an expression.
 */
export function requireNotBlocked<Entry extends BrowserTableEntry>(browser: Entry): Entry {
  if (!browser.blocked) return browser;
  throw new Error(tMain("err.browser.blocked", { name: browser.name }));
}

function requireLinux({ platform }: ClipperInstallation): void {
  if (platform === "linux") return;
  throw new Error(tMain("err.browser.onlyLinux"));
}

/** Whatever is refused, is refused before the first file or folder is made. */
function registerExtension(
  place: BrowserPlace,
  { resourcesPath, extension }: ClipperInstallation,
): WebClipperPrepareResult {
  const registrationPath = join(place.browserFolder, "External Extensions", `${extension.id}.json`);
  const crxPath = join(place.clipperFolder, "chromium", CRX_FILENAME);
  // Both targets are checked before the first folder is made, as making folders along a linked
  // path would already write elsewhere.
  for (const path of [registrationPath, crxPath]) refuseLinksInSandbox(place, path);
  // A relative path would be resolved against whatever working directory the process has.
  if (!isAbsolute(resourcesPath)) {
    throw new Error(tMain("err.browser.resources"));
  }
  const sourcePath = join(resourcesPath, CRX_FILENAME);
  // The source is inspected, not the copy. Its hash can still be reported as that of the copy,
  // because below the copy is replaced whenever its content differs.
  const { sha256 } = inspectCrxFile(sourcePath, extension);

  makeFolder(dirname(crxPath));
  const crxUpdated = !filesHaveSameContent(sourcePath, crxPath);
  if (crxUpdated) atomicCopyFileSync(sourcePath, crxPath);
  // Runs even if nothing was copied: a file with the right content may still have the wrong
  // permissions.
  chmodSync(crxPath, READABLE_BY_ALL);

  // The registration follows the package, so that a browser starting in between never finds an
  // announcement of a file that is not there yet.
  makeFolder(dirname(registrationPath));
  const registration = { external_crx: crxPath, external_version: extension.version };
  atomicWriteFileSync(registrationPath, `${JSON.stringify(registration, null, 2)}\n`, {
    mode: READABLE_BY_ALL,
  });
  return {
    prepared: true,
    browser: place.label,
    extensionId: extension.id,
    extensionVersion: extension.version,
    crxPath,
    registrationPath,
    removedLegacyRegistrationPaths: removeFormerRegistrations(registrationPath, crxPath),
    crxUpdated,
    browserRestartRequired: true,
    crxSha256: sha256,
  };
}

/** A version that was signed with another key announced the same file under another identifier. */
function removeFormerRegistrations(registrationPath: string, crxPath: string): string[] {
  // The folder is sure to exist, because registerExtension has just written the new registration
  // into it; readdirSync would throw otherwise.
  const folder = dirname(registrationPath);
  const others = readdirSync(folder, { withFileTypes: true })
    // A browser in a sandbox could leave something there whose reading never ends.
    .filter((entry) => entry.isFile())
    .map(({ name }) => join(folder, name))
    .filter((path) => path !== registrationPath && announces(path, crxPath));
  // Only registrations that point to exactly our package path go. Those of other extensions stay.
  for (const path of others) rmSync(path);
  return others;
}

/**
 * A file that can't be read or is no JSON counts as someone else's and so is kept, instead of
 * stopping the registration.
 */
function announces(path: string, crxPath: string): boolean {
  try {
    const registration: unknown = JSON.parse(readFileSync(path, "utf8"));
    return isRecord(registration) && registration.external_crx === crxPath;
  } catch {
    return false;
  }
}
