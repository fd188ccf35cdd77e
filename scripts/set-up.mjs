// Installs what a fresh machine lacks, and does nothing at once where everything is there.
import { spawnSync } from "node:child_process";
import { existsSync, statSync } from "node:fs";
import { dirname, join } from "node:path";
import { fileURLToPath } from "node:url";
import { missingPackages, SYSTEM_PACKAGES } from "../src/desktop/system-packages.mjs";

export const root = dirname(dirname(fileURLToPath(import.meta.url)));

/** Each with a file that shows that it is installed. */
const TESTS = {
  "webkit2gtk-driver": "/usr/bin/WebKitWebDriver",
  xvfb: "/usr/bin/Xvfb",
  xauth: "/usr/bin/xauth",
  xdotool: "/usr/bin/xdotool",
  dbus: "/usr/bin/dbus-daemon",
  "gnome-keyring": "/usr/bin/gnome-keyring-daemon",
  openssl: "/usr/bin/openssl",
  "poppler-utils": "/usr/bin/pdftotext",
  zip: "/usr/bin/zip",
  "apache2-bin": "/usr/sbin/apache2",
  "nginx-light": "/usr/sbin/nginx",
  "libnginx-mod-http-dav-ext": "/usr/lib/nginx/modules/ngx_http_dav_ext_module.so",
  chromium: "/usr/bin/chromium",
  "chromium-driver": "/usr/bin/chromedriver",
};

/** Tools that make the one file, and the libraries that its start program contains. */
export const PACKAGING = {
  gcc: "/usr/bin/gcc",
  binutils: "/usr/bin/strip",
  "squashfs-tools": "/usr/bin/mksquashfs",
  "libc6-dev": "~/libc.a",
  "libsquashfuse-dev": "~/libsquashfuse.a",
  "libzstd-dev": "~/libzstd.a",
  "zlib1g-dev": "~/libz.a",
  "liblzma-dev": "~/liblzma.a",
  "liblz4-dev": "~/liblz4.a",
  "liblzo2-dev": "~/liblzo2.a",
};

const INSTALL = ["apt-get", "install", "-y", "--no-install-recommends"];
/** None of their services runs by itself. */
const INSTALL_FOR_TESTS = ["sh", "scripts/install-for-tests.sh"];

export function setUp({ tests = false, packaging = tests } = {}) {
  // First, because they may need the user.
  installSystemPackages([
    [INSTALL, { ...SYSTEM_PACKAGES, ...(packaging && PACKAGING) }],
    [INSTALL_FOR_TESTS, tests ? TESTS : {}],
  ]);
  installNodePackages();
}

export function installNodePackages() {
  const installed = join(root, "node_modules/.package-lock.json");
  const wanted = join(root, "package-lock.json");
  if (existsSync(installed) && statSync(installed).mtimeMs >= statSync(wanted).mtimeMs) return;
  console.log("Die Node-Pakete werden installiert …");
  run("npm", ["ci", "--no-fund", "--no-audit", "--loglevel=error"]);
}

function installSystemPackages(wanted) {
  const commands = wanted.flatMap(([install, packages]) => {
    const missing = missingPackages(packages);
    return missing.length > 0 ? [[...install, ...missing]] : [];
  });
  if (commands.length === 0) return;
  const isRoot = process.getuid?.() === 0;
  const canAsk = process.stdin.isTTY && existsSync("/usr/bin/sudo");
  if (!existsSync("/usr/bin/apt-get") || !(isRoot || canAsk)) {
    const lines = commands.map((command) => `  sudo ${command.join(" ")}\n`).join("");
    console.error(`Es fehlen Systempakete. Bitte einmal installieren:\n\n${lines}`);
    process.exit(1);
  }
  console.log("Fehlende Systempakete werden installiert …");
  for (const command of [["apt-get", "update", "-q"], ...commands]) {
    const [program, ...args] = isRoot ? command : ["sudo", ...command];
    run(program, args);
  }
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
