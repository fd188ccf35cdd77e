// Keeps launchers and links of an AppImage working after an update gave the file a new name. It never
// makes a launcher, and nothing here may keep the application from starting.
import { spawn } from "node:child_process";
import {
  lstatSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  renameSync,
  rmSync,
  symlinkSync,
} from "node:fs";
import { homedir } from "node:os";
import { basename, dirname, isAbsolute, join } from "node:path";
import { messageOf } from "../../basics/common/errors";
import { atomicWriteFileSync } from "../../basics/main/atomic-write";
import { escapeDesktopExecArg, hasControlCharacters } from "./desktop-entry";

const STABLE_NAME = "Vrelka-Wiki.AppImage";
/** A launcher may also start something else, such as `env` with the AppImage behind it. */
const STARTS_APPIMAGE = /^(?:Try)?Exec=(?:"[^"]*|\S*)\.AppImage(?:["\s]|$)/;

interface RepairOptions {
  currentAppImagePath: string;
  /** In place of the user's applications folder. */
  appsDir?: string;
  /** In place of the desktop's own tool. */
  updateDatabaseFn?: (folder: string) => void;
}

export function syncAppImageDesktopIntegration({
  oldAppImagePath,
  ...options
}: RepairOptions & { oldAppImagePath?: string }): {
  symlinksCreated: string[];
  updatedDesktopFiles: string[];
} {
  const { symlinksCreated } = ensureAppImageCompatibilitySymlink({
    oldAppImagePath,
    newAppImagePath: options.currentAppImagePath,
  });
  const { updated } = repairAppImageDesktopEntries(options);
  return { symlinksCreated, updatedDesktopFiles: updated };
}

/** One link at the place of the old file, and one whose name never changes. */
export function ensureAppImageCompatibilitySymlink({
  oldAppImagePath,
  newAppImagePath,
}: {
  oldAppImagePath?: string | undefined;
  newAppImagePath: string;
}): { symlinksCreated: string[] } {
  const symlinksCreated: string[] = [];
  if (typeof newAppImagePath !== "string" || !isAbsolute(newAppImagePath)) {
    return { symlinksCreated };
  }
  if (oldAppImagePath && oldAppImagePath !== newAppImagePath) {
    try {
      if (replaceLink(oldAppImagePath, newAppImagePath)) symlinksCreated.push(oldAppImagePath);
    } catch (error) {
      console.warn(
        `[Vrelka Wiki] Kompatibilitäts-Symlink ${oldAppImagePath} konnte nicht angelegt werden:`,
        messageOf(error),
      );
    }
  }
  const stablePath = join(dirname(newAppImagePath), STABLE_NAME);
  if (stablePath === newAppImagePath) return { symlinksCreated };
  try {
    const target = linkTarget(stablePath);
    const isCurrent = target === newAppImagePath || target === basename(newAppImagePath);
    if (!isCurrent && replaceLink(stablePath, newAppImagePath)) symlinksCreated.push(stablePath);
  } catch {
    // A folder without write access has no such link.
  }
  return { symlinksCreated };
}

export function repairAppImageDesktopEntries(options: RepairOptions): { updated: string[] } {
  const { currentAppImagePath, appsDir, updateDatabaseFn = updateDesktopDatabase } = options;
  const folder = appsDir ?? applicationsFolder();
  const updated: string[] = [];
  if (!isSafePath(currentAppImagePath) || !isSafePath(folder)) return { updated };
  for (const name of listLaunchers(folder)) {
    const path = join(folder, name);
    try {
      if (repairLauncher(path, currentAppImagePath)) updated.push(path);
    } catch (error) {
      console.warn(
        `[Vrelka Wiki] Desktop-Datei ${path} konnte nicht aktualisiert werden:`,
        messageOf(error),
      );
    }
  }
  if (updated.length > 0) {
    try {
      updateDatabaseFn(folder);
    } catch {
      // The desktop finds the changes later.
    }
  }
  return { updated };
}

/** A line of any other form comes back as it was. */
export function updateDesktopExecLine(line: string, newAppImagePath: string): string {
  if (!newAppImagePath || hasControlCharacters(newAppImagePath)) return line;
  const parts = /^((?:Try)?Exec=)("(?:\\.|[^"\\])*"|\S+)(.*)$/s.exec(line);
  if (!parts) return line;
  const [, key, value = "", rest] = parts;
  const isQuoted = value.length > 1 && value.startsWith('"') && value.endsWith('"');
  const path = isQuoted
    ? `"${escapeDesktopExecArg(newAppImagePath)}"`
    : formatExecPath(newAppImagePath);
  return `${key}${path}${rest}`;
}

export function isVrelkaWikiDesktopEntry(content: string, fileName = ""): boolean {
  return (
    /^vrelka-wiki.*\.desktop$/is.test(fileName) ||
    content.includes("StartupWMClass=Vrelka-Wiki") ||
    content.includes("X-Vrelka-Wiki") ||
    // Other programs may speak of the application, in a comment for example.
    /^(?:Name=Vrelka-Wiki\b|(?:Try)?Exec=(?:"[^"\n]*|\S*)Vrelka-Wiki)/m.test(content)
  );
}

/** In quotes only where it needs them. */
export function formatExecPath(path: string): string {
  if (!path || hasControlCharacters(path)) return "";
  return /[\s"\\$`%]/.test(path) ? `"${escapeDesktopExecArg(path)}"` : path;
}

/** Answers whether the file was written. */
function repairLauncher(path: string, appImagePath: string): boolean {
  let content: string;
  try {
    content = readFileSync(path, "utf8");
  } catch {
    return false;
  }
  if (!isVrelkaWikiDesktopEntry(content, basename(path)) || !content.includes(".AppImage")) {
    return false;
  }
  const [version] = /\d+\.\d+\.\d+/.exec(basename(appImagePath)) ?? [];
  const lines = content.split(/\r?\n/);
  const repaired = lines.map((line) => {
    if (STARTS_APPIMAGE.test(line)) return updateDesktopExecLine(line, appImagePath);
    return version && line.startsWith("X-AppImage-Version=")
      ? `X-AppImage-Version=${version}`
      : line;
  });
  const isChanged = repaired.some((line, index) => line !== lines[index]);
  // A link could lead the write out of the folder.
  if (!isChanged || !lstatSync(path).isFile()) return false;
  atomicWriteFileSync(path, repaired.join("\n"), "utf8");
  return true;
}

function listLaunchers(folder: string): string[] {
  try {
    return readdirSync(folder).filter((name) => name.endsWith(".desktop"));
  } catch {
    return [];
  }
}

/** Only a link gives way. Answers whether the new one was made. */
function replaceLink(path: string, target: string): boolean {
  if (linkTarget(path) === null && lstatSync(path, { throwIfNoEntry: false })) return false;
  putLink(path, target);
  return true;
}

/** Takes the place of what lies there in one step, so that the name leads somewhere at any moment. */
export function putLink(path: string, target: string): void {
  const link = `${path}.${process.pid}.link`;
  symlinkSync(target, link);
  try {
    renameSync(link, path);
  } catch (error) {
    rmSync(link, { force: true });
    throw error;
  }
}

function linkTarget(path: string): string | null {
  const status = lstatSync(path, { throwIfNoEntry: false });
  return status?.isSymbolicLink() ? readlinkSync(path) : null;
}

function applicationsFolder(): string {
  const { XDG_DATA_HOME: configured = "" } = process.env;
  const data = isSafePath(configured) ? configured : join(homedir(), ".local/share");
  return join(data, "applications");
}

function isSafePath(path: unknown): path is string {
  return typeof path === "string" && isAbsolute(path) && !hasControlCharacters(path);
}

function updateDesktopDatabase(folder: string): void {
  const tool = spawn("update-desktop-database", ["--", folder], { stdio: "ignore" });
  // Not every desktop has it.
  tool.on("error", () => {});
  tool.unref();
}
