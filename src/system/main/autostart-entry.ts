// The desktop entry that starts the application at log-in: what it says, and how the application's own
// entries are told from everybody else's. When in doubt an entry is somebody else's and stays.
import { basename, isAbsolute } from "node:path";
import { type DesktopEntry, parseExecArgvStrict } from "./desktop-entry";

/** Name of the installed executable, and of the launcher and the icon that come with it. */
export const LINUX_DESKTOP_ID = "vrelka-wiki";
export const DESKTOP_ENTRY_NAME = "Vrelka-Wiki";
/** Earlier versions named the file so. */
export const LEGACY_DESKTOP_ID = DESKTOP_ENTRY_NAME;
export const OWNED_MARKER_KEY = "X-Vrelka-Wiki-Autostart";
export const OWNED_MARKER_VALUE = "true";
const OWNED_COMMENT = "Vrelka-Wiki Autostart";

/** The program that runs the application; some systems add its version to the name. */
const RUNTIME = /^node(?:js)?[-.\d]*(?:\.exe)?$/i;

export function buildAutostartArgs(startMinimized: boolean): string[] {
  return startMinimized ? ["--hidden", "--autostart"] : ["--autostart"];
}

export function buildDesktopFileContent({
  execValue,
  tryExec,
  iconName,
}: {
  execValue: string;
  tryExec?: string | null;
  iconName?: string | null;
}): string {
  const lines = [
    "[Desktop Entry]",
    "Type=Application",
    "Version=1.0",
    `Name=${DESKTOP_ENTRY_NAME}`,
    `Comment=${OWNED_COMMENT}`,
    `Exec=${execValue}`,
    ...(tryExec ? [`TryExec=${tryExec}`] : []),
    "StartupNotify=false",
    "Terminal=false",
    ...(iconName ? [`Icon=${iconName}`] : []),
    "Categories=Office;Utility;",
    "X-GNOME-Autostart-enabled=true",
    `${OWNED_MARKER_KEY}=${OWNED_MARKER_VALUE}`,
  ];
  return `${lines.join("\n")}\n`;
}

/** True only when everything in the entry has a form that some version of the application writes. */
export function isOwnedVrelkaWikiEntry(entry: DesktopEntry): boolean {
  if (entry.get("Type") !== "Application") return false;
  if (entry.get("Name") !== DESKTOP_ENTRY_NAME || entry.get("Comment") !== OWNED_COMMENT) {
    return false;
  }
  const argv = parseExecArgvStrict(entry.get("Exec") ?? "");
  if (argv?.pop() !== "--autostart") return false;
  if (argv.at(-1) === "--hidden") argv.pop();
  if (!argv.every((part) => isAbsolute(part))) return false;

  const marker = entry.get(OWNED_MARKER_KEY)?.trim().toLowerCase();
  const isMarked = marker === OWNED_MARKER_VALUE;
  const [command = "", folder = ""] = argv;
  if (argv.length === 1) return isMarked || isLegacyVrelkaWikiExecutable(command);
  if (argv.length !== 2 || !RUNTIME.test(basename(command))) return false;
  return isMarked || basename(folder).toLowerCase() === LINUX_DESKTOP_ID;
}

/** The installed executable, or an AppImage under the name that it was published with. */
export function isLegacyVrelkaWikiExecutable(token: string): boolean {
  const name = basename(token);
  return name === LINUX_DESKTOP_ID || /^vrelka-wiki(?:[-_.].*)?\.appimage$/is.test(name);
}
