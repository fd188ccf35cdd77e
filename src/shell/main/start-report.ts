// What the start says on the console: where the application lies, and why no window can open.
import { spawnSync } from "node:child_process";
import { existsSync } from "node:fs";
import { join } from "node:path";
import type { Desktop } from "../../desktop/desktop";
import { missingPackages, SYSTEM_PACKAGES } from "../../desktop/system-packages.mjs";
import { setMainLanguage, tMain } from "../../i18n/main/i18n-main";
import { explainError } from "../../i18n/main/system-errors";
import { readAppState } from "../../wiki/main/app-state";

/** Programs that desktops bring along; the first ones offer the command for copying. */
const MESSAGE_PROGRAMS: ((text: string, command: string) => [string, ...string[]])[] = [
  (text, command) => ["zenity", "--entry", `--text=${text}`, `--entry-text=${command}`, ...TITLE],
  (text, command) => ["kdialog", ...TITLE, "--inputbox", text, command],
  (text, command) => ["x-terminal-emulator", "-e", "sh", "-c", READ, `${text}\n\n${command}`],
  (text, command) => ["xmessage", "-center", `${text}\n\n${command}`.replace(/.{60,}? /g, "$&\n")],
];
const TITLE = ["--title", "Vrelka-Wiki"];
const READ = 'printf "%s\\n\\n" "$0"; exec "$SHELL"';

export function reportInstallation(application: string, pagesFolder: string): void {
  const page = join(pagesFolder, "main-window.html");
  console.log(`[Vrelka Wiki] App-Ordner: ${application}`);
  console.log(`[Vrelka Wiki] Hauptseite: ${page}`);
  if (existsSync(page)) {
    console.log("[Vrelka Wiki] Hauptseite gefunden.");
    return;
  }
  console.error(
    `[Vrelka Wiki] FEHLER: Datei nicht gefunden! Prüfe, ob der komplette Projektordner (inkl. dist/-Unterordner) korrekt an diesem Ort liegt: ${application}`,
  );
}

/** Nothing could be remembered: neither the open wiki nor a single setting. */
export async function reportMissingProfile(
  desktop: Desktop,
  folder: string,
  error: unknown,
): Promise<void> {
  const message = tMain("start.noProfile", { folder });
  console.error(`[Vrelka Wiki] ${message}`, error);
  const detail = explainError(error);
  await desktop.showMessage({
    kind: "error",
    title: "Vrelka-Wiki",
    message,
    detail,
    buttons: ["OK"],
  });
  await desktop.shutDown();
  process.exitCode = 1;
}

/** Raises errors that have another reason again. */
export function reportStartFailure(error: unknown): undefined {
  const { code } = error as { code?: string };
  setMainLanguage(String(readAppState().language ?? ""));
  if (code === "DESKTOP_PACKAGES_MISSING") reportMissingPackages();
  else if (code === "DESKTOP_NO_DISPLAY")
    console.error(`[Vrelka Wiki] ${tMain("start.noDisplay")}`);
  else throw error;
  process.exitCode = 1;
}

/** After a double click nobody sees the console. */
function reportMissingPackages(): void {
  const missing = missingPackages();
  const packages = missing.length > 0 ? missing : Object.keys(SYSTEM_PACKAGES);
  const text = tMain("start.packagesMissing");
  const command = `sudo apt-get install ${packages.join(" ")}`;
  console.error(`[Vrelka Wiki] ${text}\n\n  ${command}\n`);
  for (const program of MESSAGE_PROGRAMS) {
    const [name, ...args] = program(text, command);
    if (!spawnSync(name, args, { stdio: "ignore" }).error) return;
  }
}

/** Nothing can be shown any more; the next start finds everything that was saved. */
export function endWithoutDesktop(): void {
  console.error("[Vrelka Wiki] Der Fensterprozess ist unerwartet beendet.");
  process.exit(1);
}
