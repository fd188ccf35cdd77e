// Tells browsers which program their extension may speak to. A browser starts it with an environment of
// its own, so a small script names every path in full; each start of the application renews it.
import { chmodSync, readFileSync, statSync } from "node:fs";
import { dirname, join } from "node:path";
import { messageOf } from "../../basics/common/errors";
import { atomicWriteFileSync } from "../../basics/main/atomic-write";
import { makeFolder } from "../../basics/main/make-folder";
import { isFolder } from "../../wiki/main/known-projects";
import {
  type BrowserPlace,
  flatpakPlace,
  refuseLinksInSandbox,
  systemClipperFolder,
  systemPlace,
  type UserFolders,
} from "./browser-places";
import { CHROMIUM_BROWSERS } from "./browser-table";

/** The extension asks for it by this name. */
const HOST_NAME = "de.vrelka_wiki.web_clipper";
const HOST_SCRIPT = "native-host";

export interface NativeHostOptions extends UserFolders {
  extensionId: string;
  socketPath: string;
  /** The application's own executable, a script for Node.js. */
  executable: string;
}

/** For every browser that has settings of its own. One that refuses keeps none of the others from it. */
export function registerNativeHosts(options: NativeHostOptions): void {
  const failures: string[] = [];
  for (const place of placesOf(options).filter(({ browserFolder }) => isFolder(browserFolder))) {
    try {
      registerAt(place, options);
    } catch (error) {
      failures.push(`${place.label}: ${messageOf(error)}`);
    }
  }
  if (failures.length > 0) throw new Error(failures.join("\n"));
}

/** For the one browser that has this label. */
export function registerNativeHost(label: string, options: NativeHostOptions): void {
  for (const place of placesOf(options)) if (place.label === label) registerAt(place, options);
}

const placesOf = (folders: UserFolders): BrowserPlace[] =>
  CHROMIUM_BROWSERS.flatMap((browser) => [
    systemPlace(browser, folders),
    flatpakPlace(browser, folders) ?? [],
  ]).flat();

function registerAt(place: BrowserPlace, options: NativeHostOptions): void {
  const { extensionId, socketPath } = options;
  const hostScript = join(systemClipperFolder(options), HOST_SCRIPT);
  const manifestPath = join(place.browserFolder, "NativeMessagingHosts", `${HOST_NAME}.json`);
  const path = place.sandbox ? join(place.clipperFolder, HOST_SCRIPT) : hostScript;
  for (const target of [manifestPath, path]) refuseLinksInSandbox(place, target);
  writeScript(hostScript, [...applicationCommand(options), "--native-host", socketPath]);
  if (place.sandbox) writeScript(path, ["flatpak-spawn", "--host", hostScript]);
  const manifest = {
    name: HOST_NAME,
    description: "Vrelka-Wiki Web Clipper",
    path,
    type: "stdio",
    allowed_origins: [`chrome-extension://${extensionId}/`],
  };
  writeIfChanged(manifestPath, `${JSON.stringify(manifest, null, 2)}\n`, 0o644);
}

/** What an AppImage has unpacked ends with the application, the file itself stays. */
function applicationCommand({ env, executable }: NativeHostOptions): string[] {
  return env.APPIMAGE ? [env.APPIMAGE] : [process.execPath, executable];
}

function writeScript(path: string, command: readonly string[]): void {
  const words = command.map((word) => `'${word.replaceAll("'", "'\\''")}'`).join(" ");
  writeIfChanged(path, `#!/bin/sh\nexec ${words} "$@"\n`, 0o755);
}

function writeIfChanged(path: string, content: string, mode: number): void {
  makeFolder(dirname(path));
  if (readText(path) !== content) atomicWriteFileSync(path, content, { mode });
  chmodSync(path, mode);
}

/** Only of a real file: a browser in a sandbox could put a pipe there, on which each start would wait. */
function readText(path: string): string | null {
  try {
    return statSync(path).isFile() ? readFileSync(path, "utf8") : null;
  } catch {
    return null;
  }
}
