// Where an installed browser looks for what the application prepares for it.
import { lstatSync } from "node:fs";
import { dirname, isAbsolute, join } from "node:path";
import { tMain } from "../../i18n/main/i18n-main";
import type { Browser } from "./browser-table";

/** The user's folders, as the application's process finds them. */
export interface UserFolders {
  homePath: string;
  env: NodeJS.ProcessEnv;
}

export interface BrowserPlace {
  label: string;
  /** Files of the application that the browser may read. */
  clipperFolder: string;
  /** The browser's own settings. */
  browserFolder: string;
  /** The only part of the disk that a browser in a sandbox sees, and where it can do as it likes. */
  sandbox: string | null;
}

/** All browsers of the system share one folder of the application. */
export function systemPlace(browser: Browser, folders: UserFolders): BrowserPlace {
  return {
    label: `${browser.id}-system`,
    clipperFolder: systemClipperFolder(folders),
    browserFolder: join(userFolder("XDG_CONFIG_HOME", ".config", folders), browser.configDir),
    sandbox: null,
  };
}

/** Null for a browser that is not served as a Flatpak. */
export function flatpakPlace(
  { id, flatpakId, configDir }: Browser,
  { homePath }: Pick<UserFolders, "homePath">,
): (BrowserPlace & { sandbox: string }) | null {
  if (!flatpakId) return null;
  const sandbox = join(requireHome(homePath), ".var/app", flatpakId);
  return {
    label: `${id}-flatpak`,
    clipperFolder: join(sandbox, "data/vrelka-wiki/web-clipper"),
    browserFolder: join(sandbox, "config", configDir),
    sandbox,
  };
}

export function systemClipperFolder(folders: UserFolders): string {
  return join(dataFolder(folders), "vrelka-wiki/web-clipper");
}

export function dataFolder(folders: UserFolders): string {
  return userFolder("XDG_DATA_HOME", ".local/share", folders);
}

/** The browser could lead the application out of its sandbox, to files that it may not write itself. */
export function refuseLinksInSandbox({ sandbox }: BrowserPlace, target: string): void {
  if (!sandbox) return;
  for (let path = target; path.length > sandbox.length; path = dirname(path)) {
    if (lstatSync(path, { throwIfNoEntry: false })?.isSymbolicLink()) {
      throw new Error(tMain("err.browser.link", { path }));
    }
  }
}

/** A setting that is blank or relative doesn't count. */
function userFolder(setting: string, usual: string, { homePath, env }: UserFolders): string {
  const home = requireHome(homePath);
  const chosen = env[setting] ?? "";
  return isAbsolute(chosen) ? chosen : join(home, usual);
}

function requireHome(path: unknown): string {
  if (typeof path === "string" && isAbsolute(path)) return path;
  throw new Error(tMain("err.browser.home"));
}
