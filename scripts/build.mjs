// Builds the application into dist/. `isBuilt` tells at once whether that is needed.
import { cp, mkdir, readdir, readFile, rm, stat, utimes, writeFile } from "node:fs/promises";
import { basename, join, relative } from "node:path";
import { pathToFileURL } from "node:url";
import { ICON_PACKAGES, writeIconLibrary } from "./icon-library.mjs";
import { packExtension, readExtensionKey } from "./pack-extension.mjs";
import { installNodePackages, root } from "./set-up.mjs";

const dist = join(root, "dist");
const stamp = join(dist, ".built");

/** The font files that are shipped, by package. */
const FONTS = {
  // Whole, because smaller files lack the ß that German readers know.
  "@expo-google-fonts/ibm-plex-mono": /^IBMPlexMono_(400Regular|500Medium|700Bold)\.ttf$/,
  "@fontsource-variable/inter": /^inter-latin(-ext)?-wght-normal\.woff2$/,
  "@fontsource/barlow": /^barlow-latin-((400|500|600|700)-normal|400-italic)\.woff2$/,
  "@fontsource/barlow-condensed": /^barlow-condensed-latin-(500|600)-normal\.woff2$/,
};

/** The newest change below `folder`, which is enough to see that the built files are old. */
async function newestChange(folder) {
  let newest = 0;
  for (const entry of await readdir(folder, { recursive: true, withFileTypes: true })) {
    const path = join(entry.parentPath, entry.name);
    newest = Math.max(newest, (await stat(path)).mtimeMs);
  }
  return newest;
}

export async function isBuilt() {
  try {
    const built = (await stat(stamp)).mtimeMs;
    const scripts = ["build", "icon-library", "pack-extension"].map(
      (name) => `scripts/${name}.mjs`,
    );
    const files = ["package.json", "package-lock.json", ...scripts];
    const changes = await Promise.all([
      newestChange(join(root, "src")),
      newestChange(join(root, "assets")),
      newestChange(join(root, "default-plugins")),
      newestChange(join(root, "docs")),
      newestChange(join(root, "extension")),
      ...files.map(async (file) => (await stat(join(root, file))).mtimeMs),
    ]);
    return Math.max(...changes) < built;
  } catch {
    return false;
  }
}

const shared = {
  absWorkingDir: root,
  bundle: true,
  sourcemap: "linked",
  logLevel: "warning",
  metafile: true,
};

/** `environment` may hold settings that differ from those of package.json. */
export async function build(environment = process.env) {
  const { build: bundle, stop } = await import("esbuild");
  const started = new Date();
  await rm(dist, { recursive: true, force: true });
  await mkdir(join(dist, "pages"), { recursive: true });
  const extension = await readExtension();
  await writeFile(join(dist, "vrelka-wiki-web-clipper.crx"), extension.bytes);
  const define = await settings(extension, environment);
  const results = await Promise.all([
    bundleBackEnd(dist, define),
    bundle({
      ...shared,
      entryPoints: ["src/desktop/host/main.ts"],
      outfile: "dist/host.js",
      platform: "neutral",
      format: "esm",
      target: "firefox102",
      external: ["gi://*", "system", "gettext", "cairo"],
    }),
    bundle({
      ...shared,
      sourcemap: false,
      entryPoints: {
        relay: "src/desktop/host/relay.ts",
        "child-relay": "src/desktop/host/child-relay.ts",
        "main-window-bridge": "src/bridge/page/main-window-bridge.ts",
        "wizard-bridge": "src/bridge/page/wizard-bridge.ts",
        dialog: "src/pages/dialog.ts",
        "plugin-sdk": "src/plugins/sdk/plugin-sdk.ts",
      },
      outdir: "dist",
      format: "iife",
      target: "safari17",
    }),
    bundle({
      ...shared,
      define,
      entryPoints: await pageEntries(),
      outdir: "dist/pages",
      format: "esm",
      splitting: true,
      // Less to read at every start; names stay for the reports of failures.
      minifyWhitespace: true,
      minifySyntax: true,
      chunkNames: "chunks/[name]-[hash]",
      target: "safari17",
    }),
    copyPages(),
  ]);
  await writeLicences(results.flatMap((result) => Object.keys(result?.metafile?.inputs ?? {})));
  await writeFile(stamp, "");
  // What changed while this ran may be missing.
  await utimes(stamp, started, started);
  // Its process would stay as long as the application that starts from here.
  await stop();
  return Date.now() - started;
}

/** The back end alone, for a test that needs one with other settings. */
export async function rebuildBackEnd(folder, environment) {
  await bundleBackEnd(folder, await settings(await readExtension(), environment));
}

async function bundleBackEnd(outdir, define) {
  const { build: bundle } = await import("esbuild");
  return bundle({
    ...shared,
    define,
    entryPoints: {
      start: "src/start.ts",
      main: "src/main.ts",
      "native-host": "src/inbox/main/native-host.ts",
      "note-reader": "src/plugins/main/calls/note-reader.ts",
    },
    outdir,
    platform: "node",
    format: "esm",
    splitting: true,
    target: "node20",
    // Bundled CommonJS packages ask for Node's own modules this way.
    banner: {
      js: 'import { createRequire } from "node:module"; const require = createRequire(import.meta.url);',
    },
  });
}

/** What the code is told of the application: package.json says it, the environment may differ. */
async function settings(extension, environment) {
  const { version, homepage, catalogues, firefoxAddon, updateKey } = JSON.parse(
    await readFile(join(root, "package.json"), "utf8"),
  );
  const setting = (name, value = "") => JSON.stringify(environment[name] ?? value);
  return {
    APPLICATION_EXTENSION: JSON.stringify({ id: extension.id, version: extension.version }),
    APPLICATION_VERSION: setting("VRELKA_VERSION", version),
    APPLICATION_HOMEPAGE: JSON.stringify(homepage ?? ""),
    APPLICATION_FIREFOX_ADDON: JSON.stringify(firefoxAddon ?? ""),
    // Folders of the catalogues, each ending in "/".
    APPLICATION_DESIGN_CATALOGUE: setting("VRELKA_DESIGN_CATALOGUE", catalogues?.designs),
    APPLICATION_LANGUAGE_CATALOGUE: setting("VRELKA_LANGUAGE_CATALOGUE", catalogues?.languages),
    // Where releases are announced, else the repository that the home page names.
    APPLICATION_UPDATE_FEED: setting("VRELKA_UPDATE_FEED"),
    // The public half of the key that signs releases.
    APPLICATION_UPDATE_KEY: setting("VRELKA_UPDATE_KEY", updateKey),
  };
}

/** The browser extension, as the application hands it to browsers. */
async function readExtension() {
  const icons = join(root, "assets/icons");
  return packExtension(join(root, "extension"), icons, await readExtensionKey());
}

async function pageEntries() {
  const files = await readdir(join(root, "src/pages"));
  const isEntry = (file) => /(?<!\.test)\.ts$/.test(file) && file !== "dialog.ts";
  return files.filter(isEntry).map((file) => `src/pages/${file}`);
}

/** The licence texts of every package that the built application contains. */
async function writeLicences(inputs) {
  const packages = new Set([...Object.keys(FONTS), ...ICON_PACKAGES]);
  for (const input of inputs) {
    const name = /.*node_modules\/((?:@[^/]+\/)?[^/]+)/.exec(input);
    if (name)
      packages.add(name[0].slice(name[0].indexOf("node_modules/") + "node_modules/".length));
  }
  const texts = [];
  for (const name of [...packages].sort()) {
    const folder = join(root, "node_modules", name);
    const { version, license } = JSON.parse(await readFile(join(folder, "package.json"), "utf8"));
    const files = (await readdir(folder)).filter((file) =>
      /^(licen[cs]e|copying|notice)/i.test(file),
    );
    const parts = await Promise.all(files.map((file) => readFile(join(folder, file), "utf8")));
    texts.push([`${name} ${version} (${license})`, ...parts].join("\n\n"));
  }
  await writeFile(join(dist, "LICENCES.txt"), texts.join(`\n\n${"-".repeat(80)}\n\n`));
}

async function copyPages() {
  await cp(join(root, "src/plugins/sdk/plugin-theme.css"), join(dist, "plugin-theme.css"));
  await cp(join(root, "default-plugins"), join(dist, "default-plugins"), { recursive: true });
  await writeHandbooks();
  const pages = join(dist, "pages");
  const packages = join(root, "node_modules");
  for (const file of await readdir(join(root, "src/pages"))) {
    if (file.endsWith(".html")) await cp(join(root, "src/pages", file), join(pages, file));
  }
  for (const folder of ["css", "assets"]) {
    await cp(join(root, "src/pages", folder), join(pages, folder), { recursive: true });
  }
  await writeIconLibrary(root, join(pages, "assets/icon-library"));
  await writeFile(join(pages, "css/components.css"), await componentRules());
  await addPrefixes(join(pages, "css"));

  await mkdir(join(pages, "assets/fonts"), { recursive: true });
  for (const [name, pattern] of Object.entries(FONTS)) {
    for (const path of await readdir(join(packages, name), { recursive: true })) {
      const file = basename(path);
      if (pattern.test(file)) {
        await cp(join(packages, name, path), join(pages, "assets/fonts", file));
      }
    }
  }

  const katex = join(packages, "katex/dist");
  await cp(join(katex, "katex.min.css"), join(pages, "css/katex.css"));
  await cp(join(katex, "fonts"), join(pages, "css/fonts"), {
    recursive: true,
    filter: (path) => !/\.(ttf|woff)$/.test(path),
  });
}

/** As pages too: a file opened by its type must land in the browser. */
async function writeHandbooks() {
  const { marked } = await import("marked");
  const style = await readFile(join(root, "docs/handbook.css"), "utf8");
  await mkdir(join(dist, "docs"), { recursive: true });
  for (const file of await readdir(join(root, "docs"))) {
    if (!file.endsWith(".md")) continue;
    const text = await readFile(join(root, "docs", file), "utf8");
    const title = /^# (.*)/.exec(text)?.[1] ?? file;
    const page = `<!doctype html>
<html lang="de">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>${title}</title>
<style>
${style}</style>
${(await marked.parse(text)).replaceAll('.md">', '.html">')}</html>
`;
    await writeFile(join(dist, "docs", file), text);
    await writeFile(join(dist, "docs", file.replace(/\.md$/, ".html")), page);
  }
}

/** The engine knows some properties, such as `user-select`, only under a name of its own. */
async function addPrefixes(folder) {
  const { transform } = await import("esbuild");
  const sheets = (await readdir(folder)).filter((file) => file.endsWith(".css"));
  await Promise.all(
    sheets.map(async (file) => {
      const path = join(folder, file);
      const sheet = await readFile(path, "utf8");
      const { code } = await transform(sheet, { loader: "css", target: "safari17" });
      await writeFile(path, code);
    }),
  );
}

/** The rules that stand beside the components, in one sheet. */
async function componentRules() {
  const sheets = [];
  for (const feature of (await readdir(join(root, "src"))).sort()) {
    const folder = join(root, "src", feature, "page");
    const files = await readdir(folder, { recursive: true }).catch(() => []);
    for (const file of files.filter((file) => file.endsWith(".css")).sort()) {
      const path = join(folder, file);
      sheets.push(`/* ${relative(root, path)} */\n${await readFile(path, "utf8")}`);
    }
  }
  return sheets.join("\n");
}

if (process.argv[1] && import.meta.url === pathToFileURL(process.argv[1]).href) {
  installNodePackages();
  console.log(`Gebaut in ${await build()} ms.`);
}
