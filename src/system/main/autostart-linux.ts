// Start at log-in on Linux: one desktop entry in the user's autostart folder. Files of others, and
// files that can't be read, are never changed.
import { existsSync, lstatSync, readFileSync } from "node:fs";
import { basename, dirname, isAbsolute, join, sep } from "node:path";
import { messageOf } from "../../basics/common/errors";
import { atomicWriteFileSync } from "../../basics/main/atomic-write";
import { makeFolder } from "../../basics/main/make-folder";
import { deps } from "./autostart-deps";
import {
  buildAutostartArgs,
  buildDesktopFileContent,
  isOwnedVrelkaWikiEntry,
  LEGACY_DESKTOP_ID,
  LINUX_DESKTOP_ID,
} from "./autostart-entry";
import {
  buildExecValue,
  extractExecCommand,
  parseDesktopEntry,
  parseExecArgvStrict,
} from "./desktop-entry";

/**
 * The reasons stand in the order in which `findObstacle` tests them, and the first that applies is
 * reported. `enabled` is true for "ok" alone.
 */
export interface AutostartInspection {
  enabled: boolean;
  reason:
    | "missing"
    | "unreadable"
    | "bad-type"
    | "no-name"
    | "no-exec"
    | "hidden"
    | "gnome-disabled"
    | "unrelated"
    | "no-command"
    | "tryexec-missing"
    | "exec-transient"
    | "exec-missing"
    | "ok";
}

/** The entry is on, but what it starts is gone. */
const OUTDATED: ReadonlySet<AutostartInspection["reason"]> = new Set([
  "tryexec-missing",
  "exec-transient",
  "exec-missing",
]);

/**
 * `prefixArgs` go between the command and the application's own flags: the script or source folder
 * that the runtime has to run, or nothing for an AppImage, which starts by itself.
 */
interface LaunchTarget {
  command: string;
  prefixArgs: string[];
}

const ICON_SIZES = ["scalable", "512x512", "256x256", "128x128", "64x64", "48x48", "32x32"];
const NO_STABLE_PATH = "Kein stabiler ausführbarer Pfad für den Autostart auflösbar";

/** Raises on every failure, and then leaves the entries as they were. */
export function updateLinuxAutostart(enabled: boolean, startMinimized: boolean): void {
  // Raises when there is neither a usable config folder nor a home, so switching off fails then
  // too instead of reporting success.
  const path = getAutostartDesktopFilePath();
  if (enabled) switchOn(path, startMinimized);
  else switchOff();
}

/** Does nothing where the user switched it off; a development run leaves a working entry alone. */
export function renewLinuxAutostart(startMinimized: boolean): void {
  const reasons = candidates().map((path) => inspectAutostartEntry(path).reason);
  // A working entry is written again as well, so that it follows a changed program path or a
  // changed `startMinimized`.
  const isOn = reasons.includes("ok") && deps.isPackaged;
  // One working entry is enough to count as not broken. With "missing" and "exec-missing" the
  // entry is written anew, in a development run too; with "missing" and "hidden" nothing happens.
  const isBroken = !reasons.includes("ok") && reasons.some((reason) => OUTDATED.has(reason));
  if (isOn || isBroken) switchOn(getAutostartDesktopFilePath(), startMinimized);
}

export function isLinuxAutostartEnabled(): boolean {
  return getActiveOwnedEntry() !== null;
}

/**
 * The current file name comes before the earlier one, so with both active the answer is the
 * current one.
 */
export function getActiveOwnedEntry(): string | null {
  return candidates().find((path) => inspectAutostartEntry(path).enabled) ?? null;
}

/** Tells whether the desktop would really start the application by this entry. */
export function inspectAutostartEntry(path: string | null | undefined): AutostartInspection {
  const reason = findObstacle(path);
  return { enabled: reason === "ok", reason };
}

/**
 * An unset, empty or relative XDG_CONFIG_HOME is passed over in favour of `.config` in the home
 * folder. Null means that there is no absolute path to build on.
 */
export function resolveConfigHome(): string | null {
  const { XDG_CONFIG_HOME: configured = "" } = deps.env;
  if (isAbsolute(configured)) return configured;
  const home = homeFolder();
  return home && join(home, ".config");
}

export function getAutostartDesktopFilePath(): string {
  const path = entryPath(LINUX_DESKTOP_ID);
  if (path) return path;
  throw new Error(
    "Kein gültiger HOME-/XDG_CONFIG_HOME-Pfad auflösbar — Autostart-Datei wird nicht angerührt.",
  );
}

/**
 * Answers null where `getAutostartDesktopFilePath` raises; `removeOwnedEntry` takes null as
 * "absent".
 */
export function getLegacyDesktopFilePath(): string | null {
  return entryPath(LEGACY_DESKTOP_ID);
}

/** Only an icon that stays in its place; one inside an AppImage is gone after the session. */
export function resolveInstalledIconName(): string | null {
  const { XDG_DATA_HOME: configured = "" } = deps.env;
  const home = homeFolder();
  const userData = isAbsolute(configured) ? configured : home && join(home, ".local/share");
  const isInstalled = [userData, "/usr/share", "/usr/local/share"].some(
    (folder) =>
      folder !== null &&
      ICON_SIZES.some((size) =>
        ["png", "svg"].some((extension) =>
          existsSync(
            join(folder, "icons/hicolor", size, "apps", `${LINUX_DESKTOP_ID}.${extension}`),
          ),
        ),
      ),
  );
  // The bare name, not the path of the file found: the desktop looks it up in its icon theme and
  // chooses the size.
  return isInstalled ? LINUX_DESKTOP_ID : null;
}

/** The key knows no quotes, and with a wrong value the desktop takes the program for missing. */
export function tryExecFor(command: string): string | null {
  // For `/opt/my app/run` the answer is null and the entry gets no TryExec line, while Exec still
  // holds the path in quotes.
  return isAbsolute(command) && !/[\s"'`$\\%=]/.test(command) ? command : null;
}

/**
 * The order carries the promise to leave entries as they were: whatever can be refused (a foreign
 * file, no lasting program path) is found out before the first write, and the old entry goes only
 * once the new one is in place.
 */
function switchOn(path: string, startMinimized: boolean): void {
  const previous = readOwnEntry(path);
  const { command, prefixArgs } = resolveLinuxLaunch();
  const content = buildDesktopFileContent({
    execValue: buildExecValue(command, [...prefixArgs, ...buildAutostartArgs(startMinimized)]),
    tryExec: tryExecFor(command),
    iconName: resolveInstalledIconName(),
  });
  try {
    makeFolder(dirname(path));
    // An entry that already says the same isn't written again, which spares the disk a write at
    // each renewal.
    if (previous?.toString("utf8") !== content) atomicWriteFileSync(path, content, "utf8");
  } catch (error) {
    throw new Error(`Autostart-Eintrag konnte nicht geschrieben werden: ${messageOf(error)}`);
  }
  try {
    // A foreign or unreadable file under the earlier name is passed over without an error; a
    // failing deletion is what leads to the roll-back.
    removeOwnedEntry(getLegacyDesktopFilePath());
  } catch (error) {
    // Two entries would start the application twice.
    takeBack(path, previous, error);
  }
}

/** The bytes of an own entry, for a later roll-back; raises for any other file. */
function readOwnEntry(path: string): Buffer | null {
  // Null tells `takeBack` to delete the new entry, as there was none to restore.
  if (!isPresent(path)) return null;
  let content: Buffer;
  try {
    // Read without an encoding, so that a roll-back restores the exact bytes even if they aren't
    // valid UTF-8.
    content = readFileSync(path);
  } catch (error) {
    throw new Error(
      `Vorhandener kanonischer Autostart-Eintrag ist nicht lesbar und wird NICHT überschrieben: ${path}: ${messageOf(error)}`,
    );
  }
  if (isOwnedVrelkaWikiEntry(parseDesktopEntry(content.toString("utf8")))) return content;
  throw new Error(
    `Am kanonischen Autostart-Pfad liegt ein fremder/uneindeutiger Eintrag — er wird bewahrt und NICHT überschrieben: ${path}`,
  );
}

/**
 * Ends in an error in either case. `rollbackSucceeded` tells the caller whether the previous state
 * is back, and the causes travel along as properties.
 */
function takeBack(path: string, previous: Buffer | null, migrationError: unknown): never {
  const reason = messageOf(migrationError);
  try {
    if (previous) atomicWriteFileSync(path, previous);
    else deps.unlink(path);
  } catch (rollbackError) {
    throw Object.assign(
      new Error(
        `Migration des Legacy-Autostart-Eintrags fehlgeschlagen UND Rücknahme des kanonischen Eintrags fehlgeschlagen. Migration: ${reason}; Rücknahme: ${messageOf(rollbackError)}`,
      ),
      { migrationError, rollbackError, rollbackSucceeded: false },
    );
  }
  throw Object.assign(
    new Error(
      `Migration des Legacy-Autostart-Eintrags fehlgeschlagen — kanonischer Eintrag wurde zurückgenommen: ${reason}`,
    ),
    { migrationError, rollbackSucceeded: true },
  );
}

function switchOff(): void {
  const failures: unknown[] = [];
  for (const path of candidates()) {
    try {
      removeOwnedEntry(path);
    } catch (error) {
      // A failure at the first file must not keep the second from being removed; the first error
      // is raised after both were tried.
      failures.push(error);
    }
  }
  if (failures.length > 0) throw failures[0];
  // `removeOwnedEntry` skips some files silently, so the result is checked by what counts: whether
  // an entry would still start the application.
  const active = getActiveOwnedEntry();
  if (active) {
    throw new Error(
      `Autostart-Eintrag konnte nicht entfernt werden: ${active} ist weiterhin aktiv.`,
    );
  }
}

/**
 * Raises only when the deletion itself fails. The other outcomes are answers, since a file of
 * somebody else is no reason to stop.
 */
function removeOwnedEntry(path: string | null): "absent" | "unreadable" | "foreign" | "removed" {
  if (!path || !isPresent(path)) return "absent";
  const text = readText(path);
  if (text === null) return "unreadable";
  if (!isOwnedVrelkaWikiEntry(parseDesktopEntry(text))) return "foreign";
  try {
    deps.unlink(path);
  } catch (error) {
    throw new Error(
      `Autostart-Eintrag konnte nicht entfernt werden (${basename(path)}): ${messageOf(error)}`,
    );
  }
  return "removed";
}

function findObstacle(path: string | null | undefined): AutostartInspection["reason"] {
  if (!path || !isPresent(path)) return "missing";
  const text = readText(path);
  if (text === null) return "unreadable";
  const entry = parseDesktopEntry(text);
  const exec = entry.get("Exec");
  const tryExec = entry.get("TryExec") ?? "";
  if (entry.get("Type") !== "Application") return "bad-type";
  if (!entry.get("Name")) return "no-name";
  if (!exec) return "no-exec";
  // Both switches are looked at before ownership, so a foreign entry that is switched off is
  // reported as "hidden" or "gnome-disabled", not as "unrelated".
  if (entry.get("Hidden")?.toLowerCase() === "true") return "hidden";
  if (entry.get("X-GNOME-Autostart-enabled")?.toLowerCase() === "false") return "gnome-disabled";
  if (!isOwnedVrelkaWikiEntry(entry)) return "unrelated";
  if (extractExecCommand(exec) === "") return "no-command";
  // A TryExec that is a bare name or absent isn't checked, because it would have to be searched
  // for in the log-in session's path.
  if (isAbsolute(tryExec) && !existsSync(tryExec)) return "tryexec-missing";
  // The program, and the script that it runs.
  const files = (parseExecArgvStrict(exec) ?? []).filter(isAbsolute);
  // Comes before the check for existence: while the AppImage runs, its mounted files do exist, and
  // the entry would pass as "ok".
  if (files.some(isTransient)) return "exec-transient";
  return files.every((file) => existsSync(file)) ? "ok" : "exec-missing";
}

/**
 * APPIMAGE goes first because inside a running AppImage the runtime lies in the mount and is
 * refused as transient. Otherwise the runtime is given the installed script or, in a development
 * run, the application folder.
 */
function resolveLinuxLaunch(): LaunchTarget {
  const { env, execPath, isPackaged } = deps;
  if (isUsable(env.APPIMAGE)) return { command: env.APPIMAGE, prefixArgs: [] };
  const folder = deps.getAppPath();
  if (isPackaged) {
    const script = join(folder, "bin", LINUX_DESKTOP_ID);
    if (isUsable(execPath) && isUsable(script)) return { command: execPath, prefixArgs: [script] };
    throw new Error(`${NO_STABLE_PATH} (installierte App, execPath unbrauchbar oder transient).`);
  }
  if (isUsable(execPath) && folder && existsSync(folder)) {
    return { command: execPath, prefixArgs: [folder] };
  }
  throw new Error(`${NO_STABLE_PATH} (Entwicklungsmodus ohne nutzbare Runtime-/App-Pfade).`);
}

function isUsable(path: string | undefined): path is string {
  return path !== undefined && isAbsolute(path) && !isTransient(path) && existsSync(path);
}

/** Inside the mount of a running AppImage, which ends with it. */
function isTransient(path: string): boolean {
  // The empty default isn't absolute and so matches nothing; joined with the separator it would
  // become "/" and make every absolute path transient.
  const { APPDIR: mount = "" } = deps.env;
  if (path.includes(`${sep}.mount_`)) return true;
  // The separator at the end keeps neighbours apart: the mount `/tmp/app` covers `/tmp/app/bin/x`
  // but not `/tmp/app2/x`.
  return isAbsolute(mount) && (path === mount || path.startsWith(join(mount, sep)));
}

/**
 * Empty when no config folder can be found; then nothing counts as switched on and there is
 * nothing to remove.
 */
function candidates(): string[] {
  return [entryPath(LINUX_DESKTOP_ID), getLegacyDesktopFilePath()].filter((path) => path !== null);
}

function entryPath(id: string): string | null {
  const configHome = resolveConfigHome();
  return configHome && join(configHome, "autostart", `${id}.desktop`);
}

function homeFolder(): string | null {
  const home = deps.getHome();
  return home && isAbsolute(home) ? home : null;
}

/** So is a link that leads nowhere, and what the folder hides from us. */
function isPresent(path: string): boolean {
  try {
    return lstatSync(path, { throwIfNoEntry: false }) !== undefined;
  } catch {
    // Counting it as present makes `readOwnEntry` go on to read the file and raise, instead of
    // taking the place for free and writing there.
    return true;
  }
}

/**
 * Null stands for a failed read and "" for an empty file, so callers have to compare with null
 * rather than test for a falsy value.
 */
function readText(path: string): string | null {
  try {
    return readFileSync(path, "utf8");
  } catch {
    return null;
  }
}
