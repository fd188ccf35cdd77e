// Installs what a fresh machine lacks, and does nothing at once where everything is there.
import { spawnSync } from "node:child_process";
import { existsSync, readdirSync, statSync } from "node:fs";
import { dirname, join } from "node:path";
import { fileURLToPath } from "node:url";

const root = dirname(dirname(fileURLToPath(import.meta.url)));

/** Debian packages with a file that shows that each is installed; "~" stands for the library folder. */
const APPLICATION = {
  gjs: "/usr/bin/gjs",
  "gir1.2-gtk-3.0": "~/girepository-1.0/Gtk-3.0.typelib",
  "gir1.2-webkit2-4.1": "~/girepository-1.0/WebKit2-4.1.typelib",
  "gir1.2-secret-1": "~/girepository-1.0/Secret-1.typelib",
  "fonts-noto-color-emoji": "/usr/share/fonts/truetype/noto/NotoColorEmoji.ttf",
  "hunspell-de-de": "/usr/share/hunspell/de_DE.dic",
  "hunspell-en-us": "/usr/share/hunspell/en_US.dic",
};

const TESTS = {
  "webkit2gtk-driver": "/usr/bin/WebKitWebDriver",
  xvfb: "/usr/bin/Xvfb",
  xauth: "/usr/bin/xauth",
  xdotool: "/usr/bin/xdotool",
  dbus: "/usr/bin/dbus-daemon",
  "gnome-keyring": "/usr/bin/gnome-keyring-daemon",
  openssl: "/usr/bin/openssl",
  "poppler-utils": "/usr/bin/pdftotext",
  "apache2-bin": "/usr/sbin/apache2",
  chromium: "/usr/bin/chromium",
  "chromium-driver": "/usr/bin/chromedriver",
};

export function setUp({ tests = false } = {}) {
  // First, because they may need the user.
  installSystemPackages(tests ? { ...APPLICATION, ...TESTS } : APPLICATION);
  installNodePackages();
}

function installNodePackages() {
  const installed = join(root, "node_modules/.package-lock.json");
  const wanted = join(root, "package-lock.json");
  if (existsSync(installed) && statSync(installed).mtimeMs >= statSync(wanted).mtimeMs) return;
  console.log("Die Node-Pakete werden installiert …");
  run("npm", ["ci", "--no-fund", "--no-audit", "--loglevel=error"]);
}

function installSystemPackages(packages) {
  const missing = Object.keys(packages).filter((name) => !isInstalled(packages[name]));
  if (missing.length === 0) return;
  const install = ["apt-get", "install", "-y", "--no-install-recommends", ...missing];
  const isRoot = process.getuid?.() === 0;
  const canAsk = process.stdin.isTTY && existsSync("/usr/bin/sudo");
  if (!existsSync("/usr/bin/apt-get") || !(isRoot || canAsk)) {
    console.error(
      `Es fehlen Systempakete. Bitte einmal installieren:\n\n  sudo ${install.join(" ")}\n`,
    );
    process.exit(1);
  }
  console.log(`Systempakete werden installiert: ${missing.join(", ")}`);
  const [first, ...rest] = isRoot ? [] : ["sudo"];
  const asRoot = (command) =>
    run(first ?? command[0], first ? [...rest, ...command] : command.slice(1));
  asRoot(["apt-get", "update", "-q"]);
  asRoot(install);
}

function isInstalled(file) {
  if (!file.startsWith("~")) return existsSync(file);
  const folders = ["/usr/lib", "/usr/lib64"];
  for (const entry of readdirSync("/usr/lib")) {
    if (entry.endsWith("-linux-gnu")) folders.push(`/usr/lib/${entry}`);
  }
  return folders.some((folder) => existsSync(folder + file.slice(1)));
}

function run(command, args) {
  const { status, error } = spawnSync(command, args, {
    cwd: root,
    stdio: "inherit",
    env: { ...process.env, DEBIAN_FRONTEND: "noninteractive" },
  });
  if (error || status !== 0) {
    console.error(
      `Fehlgeschlagen: ${command} ${args.join(" ")}${error ? ` (${error.message})` : ""}`,
    );
    process.exit(1);
  }
}
