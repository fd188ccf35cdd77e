// The permission by which a browser in a Flatpak sandbox may start programs outside it, and so reach the
// application. It opens the sandbox for good, so it is given only after the user has agreed.
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { messageOf } from "../../basics/common/errors";
import { tMain } from "../../i18n/main/i18n-main";
import { isFolder } from "../../wiki/main/known-projects";
import type { FlatpakHostPermissionStatus } from "../common/records";
import { dataFolder, type UserFolders } from "./browser-places";
import type { Browser } from "./browser-table";
import { requireFlatpak, requireInstalledFlatpak } from "./extension-registration";
import { runFlatpak } from "./flatpak-command";

/**
 * Both the command line option and the search in the overrides file use this name, so what is
 * granted is also what is looked for.
 */
const FLATPAK_HOST_TALK_NAME = "org.freedesktop.Flatpak";

export interface PermissionOptions extends UserFolders {
  platform: NodeJS.Platform;
}

/**
 * A browser without a Flatpak place throws on every platform. For the others, a platform other
 * than Linux gets a plain "not supported" without a look at the disk.
 */
export function getHostPermission(
  browser: Browser,
  options: PermissionOptions,
): FlatpakHostPermissionStatus {
  const { sandbox } = requireFlatpak(browser, options);
  if (options.platform !== "linux") return { supported: false, installed: false, granted: false };
  const installed = isFolder(sandbox);
  // Flatpak keeps the user's overrides in one file for each application, named after its id.
  const overrides = join(dataFolder(options), "flatpak/overrides", String(browser.flatpakId));
  // The overrides file can outlive the browser, so a permission without a sandbox folder is not
  // reported as granted.
  return {
    supported: true,
    installed,
    granted: installed && overridesFileHasHostTalkName(overrides),
  };
}

export async function grantHostPermission(
  browser: Browser,
  options: PermissionOptions,
): Promise<{ granted: true }> {
  // Both checks come before the command, which would otherwise write an override for a browser
  // that isn't there.
  requireLinux(options);
  requireInstalledFlatpak(browser, options);
  await override("--talk-name", browser, options);
  return { granted: true };
}

/** Takes back this permission alone; what else the user has set for the browser stays. */
export async function revokeHostPermission(
  browser: Browser,
  options: PermissionOptions,
): Promise<{ granted: false }> {
  // Unlike granting, this doesn't ask for the sandbox folder: a permission can be taken back after
  // the browser is gone.
  requireFlatpak(browser, options);
  requireLinux(options);
  await override("--no-talk-name", browser, options);
  return { granted: false };
}

/** The command writes a policy line; the list of names is an older form. */
export function overridesFileHasHostTalkName(path: string): boolean {
  let text: string;
  try {
    text = readFileSync(path, "utf8");
  } catch {
    // Without an overrides file nothing has been granted.
    return false;
  }
  let section = "";
  let policy = "";
  const names: string[] = [];
  for (const line of text.split("\n").map((line) => line.trim())) {
    // In a line without "=" indexOf gives -1, so the value is the whole line. That does no harm,
    // as both uses below require the "=".
    const value = line.slice(line.indexOf("=") + 1).trim();
    if (line.startsWith("[") && line.endsWith("]")) section = line;
    else if (section === "[Context]" && line.startsWith("talk-name=")) {
      // "talk-name=a.b;org.freedesktop.Flatpak;" gives three names, the last one empty, which
      // matches nothing.
      names.push(...value.split(";").map((name) => name.trim()));
    } else if (
      section === "[Session Bus Policy]" &&
      line.startsWith(`${FLATPAK_HOST_TALK_NAME}=`)
    ) {
      // The last line wins: "talk" followed by "none" leaves "none", which grants nothing by
      // itself.
      policy = value;
    }
  }
  return policy === "talk" || policy === "own" || names.includes(FLATPAK_HOST_TALK_NAME);
}

async function override(
  option: "--talk-name" | "--no-talk-name",
  { flatpakId }: Browser,
  { env }: PermissionOptions,
): Promise<void> {
  // Gives, for example, "--talk-name=org.freedesktop.Flatpak". With --user the change goes to the
  // user's own overrides, not to those of the whole system.
  const change = `${option}=${FLATPAK_HOST_TALK_NAME}`;
  try {
    await runFlatpak(["override", "--user", change, String(flatpakId)], env);
  } catch (error) {
    // runFlatpak fails with an empty message if the command printed no complaint. The sentence
    // then ends with a full stop instead of a colon and the details.
    const details = messageOf(error);
    const isGrant = option === "--talk-name";
    const message = tMain(isGrant ? "err.browser.grantFailed" : "err.browser.revokeFailed");
    throw new Error(message + (details ? `: ${details}` : "."));
  }
}

function requireLinux({ platform }: PermissionOptions): void {
  if (platform === "linux") return;
  throw new Error(tMain("err.browser.permissionLinux"));
}
