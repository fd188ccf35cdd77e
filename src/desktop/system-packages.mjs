// The system packages that the application runs on. The set-up reads this too, before anything is built.
import { existsSync, readdirSync } from "node:fs";

/** Debian packages with a file that shows that each is installed; "~" stands for the library folder. */
export const SYSTEM_PACKAGES = {
  gjs: "/usr/bin/gjs",
  "gir1.2-gtk-3.0": "~/girepository-1.0/Gtk-3.0.typelib",
  "gir1.2-webkit2-4.1": "~/girepository-1.0/WebKit2-4.1.typelib",
  "gir1.2-secret-1": "~/girepository-1.0/Secret-1.typelib",
  "fonts-noto-color-emoji": "/usr/share/fonts/truetype/noto/NotoColorEmoji.ttf",
  "hunspell-de-de": "/usr/share/hunspell/de_DE.dic",
  "hunspell-en-us": "/usr/share/hunspell/en_US.dic",
};

export function missingPackages(packages = SYSTEM_PACKAGES) {
  return Object.keys(packages).filter((name) => !isInstalled(packages[name]));
}

function isInstalled(file) {
  if (!file.startsWith("~")) return existsSync(file);
  const folders = ["/usr/lib", "/usr/lib64"];
  for (const entry of readdirSync("/usr/lib")) {
    if (entry.endsWith("-linux-gnu")) folders.push(`/usr/lib/${entry}`);
  }
  return folders.some((folder) => existsSync(folder + file.slice(1)));
}
