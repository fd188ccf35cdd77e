// Keeps apart the AppImage that this application is, and one that it was merely started from.
import { existsSync, realpathSync } from "node:fs";

/** A terminal hands the settings of its own AppImage down to everything that is started in it. */
export function forgetForeignAppImage(applicationFolder: string, env = process.env): void {
  const { APPDIR: folder = "" } = env;
  if (existsSync(folder) && realpathSync(folder) === realpathSync(applicationFolder)) return;
  delete env.APPIMAGE;
  delete env.APPDIR;
}
