// What the start says on the console: where the application lies, and why no window can open.
import { existsSync } from "node:fs";
import { join } from "node:path";

const FAILURES: Record<string, string> = {
  DESKTOP_NO_DISPLAY:
    "Kein Bildschirm erreichbar. Vrelka-Wiki braucht eine grafische Sitzung (DISPLAY oder WAYLAND_DISPLAY). Ohne eine hilft ein virtueller Bildschirm: xvfb-run -a, vor denselben Befehl gesetzt.",
  DESKTOP_PACKAGES_MISSING:
    "Es fehlen Systempakete für die Fenster. Bitte einmal installieren: sudo apt-get install gjs gir1.2-gtk-3.0 gir1.2-webkit2-4.1 gir1.2-secret-1",
};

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

/** Raises errors that have another reason again. */
export function reportStartFailure(error: unknown): undefined {
  const reason = FAILURES[(error as { code?: string }).code ?? ""];
  if (!reason) throw error;
  console.error(`[Vrelka Wiki] ${reason}`);
  process.exitCode = 1;
}

/** Nothing can be shown any more; the next start finds everything that was saved. */
export function endWithoutDesktop(): void {
  console.error("[Vrelka Wiki] Der Fensterprozess ist unerwartet beendet.");
  process.exit(1);
}
