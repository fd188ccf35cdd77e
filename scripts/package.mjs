// `npm run package`: makes the one file that people download. It holds the application with its own
// Node.js; GTK and the web engine come from the system.
import { spawnSync } from "node:child_process";
import { createHash, createPrivateKey, createPublicKey, sign } from "node:crypto";
import { existsSync } from "node:fs";
import { chmod, cp, mkdir, mkdtemp, readFile, rename, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { basename, dirname, join } from "node:path";
import { pathToFileURL } from "node:url";
import { PACKAGING, root, setUp } from "./set-up.mjs";

const ARCHITECTURES = { x64: "x86_64", arm64: "aarch64" };
/** What the start program contains, in the order in which the linker needs it. */
const LIBRARIES = ["squashfuse", "zstd", "z", "lzma", "lz4", "lzo2"];
const LIBRARY_PACKAGES = Object.keys(PACKAGING).filter((name) => name.endsWith("-dev"));
const NODE_LICENCES = ["LICENSE", "share/doc/nodejs/LICENSE"].map((path) =>
  join(dirname(dirname(process.execPath)), path),
);

/** Why nothing can be packed with this Node.js; empty when it can. */
export function packingObstacle() {
  if (process.config.variables.node_shared) {
    return "Dieses Node.js steckt zum Teil in Bibliotheken des Systems und läuft nur hier.";
  }
  return NODE_LICENCES.some(existsSync)
    ? ""
    : `Die Lizenz von Node.js fehlt: ${NODE_LICENCES.join(", ")}`;
}

/** Updates look for the file by this name. */
export function packageName(version) {
  return `Vrelka-Wiki-${version}-${ARCHITECTURES[process.arch]}.AppImage`;
}

/**
 * Packs the built application into `folder` and answers the path of its file. `settings` are those that
 * the build takes from the environment.
 */
export async function packApplication({ version, folder, settings }) {
  const obstacle = packingObstacle();
  if (obstacle) throw new Error(obstacle);
  const work = await mkdtemp(join(tmpdir(), "vrelka-package-"));
  try {
    const content = join(work, "content");
    await writeContent(content, version);
    if (settings) {
      const { rebuildBackEnd } = await import("./build.mjs");
      await rebuildBackEnd(join(content, "dist"), { ...settings, VRELKA_VERSION: version });
    }
    const image = join(work, "image");
    run(
      "mksquashfs",
      content,
      image,
      "-comp",
      "zstd",
      "-Xcompression-level",
      "6",
      "-root-owned",
      "-noappend",
      "-quiet",
      "-no-progress",
      "-wildcards",
      "-e",
      "... *.map",
    );
    const file = join(folder, packageName(version));
    await mkdir(folder, { recursive: true });
    await writeFile(`${file}.part`, [await startProgram(work), await readFile(image)]);
    await chmod(`${file}.part`, 0o755);
    // Beside another file an old signature makes every update fail.
    await rm(`${file}.sig`, { force: true });
    await rename(`${file}.part`, file);
    return file;
  } finally {
    await rm(work, { recursive: true, force: true });
  }
}

/** Vouches for the file under its name, so that an older one can't pass for a newer one. */
export async function signPackage(file, privateKey) {
  const digest = createHash("sha512")
    .update(await readFile(file))
    .digest("hex");
  const statement = Buffer.from(`${basename(file)}\n${digest}\n`);
  await writeFile(`${file}.sig`, `${sign(null, statement, privateKey).toString("base64")}\n`);
}

async function writeContent(content, version) {
  await mkdir(join(content, "assets"), { recursive: true });
  for (const part of ["bin", "dist", "package.json", "assets/icons"]) {
    await cp(join(root, part), join(content, part), { recursive: true });
  }
  await cp(process.execPath, join(content, "node"));
  run("strip", join(content, "node"));
  await writeLicences(join(content, "licences"));
  // The second name is where file managers look for the picture of the file.
  for (const name of ["vrelka-wiki.png", ".DirIcon"]) {
    await cp(join(root, "assets/icons/256x256.png"), join(content, name));
  }
  await writeFile(join(content, "vrelka-wiki.desktop"), launcher(version));
  const start = '#!/bin/sh\nexec "$APPDIR/node" "$APPDIR/bin/vrelka-wiki" "$@"\n';
  await writeFile(join(content, "AppRun"), start, { mode: 0o755 });
}

function launcher(version) {
  return `[Desktop Entry]
Type=Application
Name=Vrelka-Wiki
Comment=Persönliches Wiki aus Markdown-Dateien
Comment[en]=Personal wiki made of Markdown files
Exec=vrelka-wiki
Icon=vrelka-wiki
Categories=Office;Utility;
StartupNotify=true
StartupWMClass=vrelka-wiki
X-AppImage-Version=${version}
`;
}

/** Those of the packages in `dist` are there already. */
async function writeLicences(folder) {
  await mkdir(folder);
  await cp(NODE_LICENCES.find(existsSync), join(folder, "node.txt"));
  for (const name of LIBRARY_PACKAGES) {
    await cp(`/usr/share/doc/${name}/copyright`, join(folder, `${name}.txt`));
  }
}

async function startProgram(work) {
  const program = join(work, "start");
  run(
    "gcc",
    "-O2",
    "-static",
    "-s",
    "-D_FILE_OFFSET_BITS=64",
    "-I/usr/include/squashfuse",
    "-o",
    program,
    join(root, "scripts/start-packaged.c"),
    ...LIBRARIES.map((name) => `-l${name}`),
  );
  const bytes = await readFile(program);
  // Desktops know such a file by this mark, in bytes that the format leaves free.
  bytes.write("AI\x02", 8, "latin1");
  return bytes;
}

/**
 * VRELKA_SIGNING_KEY names the file with the private key of releases, which lies with the maker alone.
 * Answers null without it. What would make the release useless is refused here, before anything is built.
 */
async function readSigningKey(updateKey) {
  const { VRELKA_SIGNING_KEY: keyFile, VRELKA_EXTENSION_KEY: extensionKey } = process.env;
  if (!keyFile) return null;
  if (!extensionKey) {
    throw new Error(
      "VRELKA_EXTENSION_KEY fehlt: Mit einem anderen Schlüssel verlöre jeder Browser seine Erweiterung.",
    );
  }
  const readKey = async (path) => createPrivateKey(await readFile(path));
  const [key] = await Promise.all([keyFile, extensionKey].map(readKey));
  const publicKey = createPublicKey(key).export({ type: "spki", format: "der" }).toString("base64");
  if (publicKey !== updateKey) throw new Error("package.json nennt einen anderen updateKey.");
  return key;
}

function run(command, ...args) {
  const { status, error, stderr } = spawnSync(command, args, { encoding: "utf8" });
  if (status !== 0) throw new Error(`${command}: ${error?.message ?? stderr}`);
}

if (process.argv[1] && import.meta.url === pathToFileURL(process.argv[1]).href) {
  const { version, updateKey } = JSON.parse(await readFile(join(root, "package.json"), "utf8"));
  const { VRELKA_VERSION = version, VRELKA_UPDATE_KEY = updateKey } = process.env;
  const signingKey = await readSigningKey(VRELKA_UPDATE_KEY);
  setUp({ packaging: true });
  // Needs the packages that the set-up installs.
  const { build } = await import("./build.mjs");
  await build();
  const folder = join(root, "release");
  const file = await packApplication({ version: VRELKA_VERSION, folder });
  console.log(`Gepackt: ${file}`);
  // Settings for one package are not for the application that starts from here.
  const isSetting = (name) => /^VRELKA_(VERSION|UPDATE_|DESIGN_|LANGUAGE_)/.test(name);
  if (Object.keys(process.env).some(isSetting)) await build({});
  if (signingKey) {
    await signPackage(file, signingKey);
    console.log(`Unterschrieben: ${file}.sig`);
  } else {
    console.log("Ohne Unterschrift (VRELKA_SIGNING_KEY): als Update wird die Datei abgelehnt.");
  }
}
