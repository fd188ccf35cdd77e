// Names the operating system and the kind of installation, as reports tell them.
import { readFileSync } from "node:fs";
import { release, type } from "node:os";
import { tMain } from "../../i18n/main/i18n-main";

export function readOperatingSystemLabel(): string {
  const name = process.platform === "linux" ? readPrettyName() : undefined;
  return name ? `${name} · Kernel ${release()}` : `${type()} ${release()}`;
}

export function getInstallType(packaged: boolean): string {
  if (!packaged) return tMain("diagnostics.developmentRun");
  if (process.env.APPIMAGE) return "AppImage";
  if (process.env.FLATPAK_ID) return "Flatpak";
  if (process.platform === "win32") return tMain("diagnostics.windowsPackage");
  if (process.platform === "darwin") return tMain("diagnostics.macPackage");
  return tMain("diagnostics.packaged");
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
