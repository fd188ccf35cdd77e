// Names the operating system and the kind of installation, as reports tell them.
import { existsSync, readFileSync, realpathSync } from "node:fs";
import { release, type } from "node:os";

export function readOperatingSystemLabel(): string {
  const name = process.platform === "linux" ? readPrettyName() : undefined;
  return name ? `${name} · Kernel ${release()}` : `${type()} ${release()}`;
}

/** A terminal hands the settings of its own AppImage down to everything that is started in it. */
export function forgetForeignAppImage(applicationFolder: string, env = process.env): void {
  const { APPDIR: folder = "" } = env;
  if (existsSync(folder) && realpathSync(folder) === realpathSync(applicationFolder)) return;
  delete env.APPIMAGE;
  delete env.APPDIR;
}

export function getInstallType(packaged: boolean): string {
  if (!packaged) return "Entwicklungsstart";
  if (process.env.APPIMAGE) return "AppImage";
  if (process.env.FLATPAK_ID) return "Flatpak";
  if (process.platform === "win32") return "Windows-Paket";
  if (process.platform === "darwin") return "macOS-Paket";
  return "Paketierte Anwendung";
}

/** Without double quotes around the whole value, it counts as it stands. */
export function prettyNameOf(osRelease: string): string | undefined {
  const [, quoted, plain] = /^PRETTY_NAME=(?:"(.+)"$|(.+)$)/m.exec(osRelease) ?? [];
  return quoted ?? plain;
}

function readPrettyName(): string | undefined {
  try {
    return prettyNameOf(readFileSync("/etc/os-release", "utf8"));
  } catch {
    return undefined;
  }
}
