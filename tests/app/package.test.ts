// The application as one file: with nothing else of it around, replaced by its successor, and where the
// system lacks packages.
import { execFileSync, spawnSync } from "node:child_process";
import { generateKeyPairSync } from "node:crypto";
import {
  chmodSync,
  copyFileSync,
  createReadStream,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  rmSync,
  statSync,
  truncateSync,
  utimesSync,
  writeFileSync,
} from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { basename, join } from "node:path";
import { afterAll, beforeAll, expect, test as packageTest } from "vitest";
import {
  packApplication,
  packageName,
  packingObstacle,
  signPackage,
} from "../../scripts/package.mjs";
import { ROOT, readNoteFile, startApplication } from "./application";

const ROSES = "Haus/Garten/Rosen.md";
const LAUNCHER = "[Desktop Entry]\nName=Vrelka-Wiki\nExec=";
const obstacle = packingObstacle();
if (obstacle) console.warn(`Die eine Datei bleibt ungeprüft. ${obstacle}`);
/**
 * An obstacle is truthy and skips the tests below in one place, which is why the real `test` is
 * imported under another name.
 */
const test = packageTest.skipIf(obstacle);
const folder = mkdtempSync(join(tmpdir(), "vrelka-package-"));
const unpacked = join(folder, "unpacked");
const { publicKey, privateKey } = generateKeyPairSync("ed25519");
/**
 * Looks the request path up below `published`, so `/releases/latest` is answered from the file of
 * that name. Until publish() has run there is nothing to find and a request gets a 404.
 */
const server = createServer((request, response) => {
  const path = join(folder, "published", request.url ?? "");
  if (existsSync(path)) createReadStream(path).pipe(response);
  else response.writeHead(404).end();
});
let settings: Record<string, string>;
let file: string;

beforeAll(async () => {
  mkdirSync(unpacked);
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  // Can only be filled in now, because the port is chosen when the server starts to listen on port
  // 0. The key is the public half of the pair whose private half signs in publish().
  settings = {
    VRELKA_UPDATE_FEED: `http://127.0.0.1:${(server.address() as AddressInfo).port}/releases`,
    VRELKA_UPDATE_KEY: publicKey.export({ type: "spki", format: "der" }).toString("base64"),
  };
  const apps = join(folder, "apps");
  mkdirSync(apps);
  // Lies there before the package is made, under the name its signature would have. The last test
  // expects it to be gone.
  writeFileSync(join(apps, `${packageName("0.1.0")}.sig`), "of an earlier file");
  file = await packApplication({ version: "0.1.0", folder: apps, settings });
});
afterAll(() => {
  server.close();
  rmSync(folder, { recursive: true });
});

/**
 * Packs, signs and announces a version, in this order, because the announcement states the sizes
 * of both finished files. It works once per run: `mkdirSync` without `recursive` throws when
 * `releases` already exists.
 */
async function publish(version: string): Promise<void> {
  const published = join(folder, "published");
  const next = await packApplication({ version, folder: published, settings });
  await signPackage(next, privateKey);
  // The feed address without `/releases` is the root of the server, and there a request for a bare
  // file name leads to the file in `published`.
  const address = settings.VRELKA_UPDATE_FEED?.replace("/releases", "");
  const assets = [next, `${next}.sig`].map((asset) => ({
    name: basename(asset),
    size: statSync(asset).size,
    browser_download_url: `${address}/${basename(asset)}`,
  }));
  mkdirSync(join(published, "releases"));
  writeFileSync(
    join(published, "releases/latest"),
    JSON.stringify({ tag_name: `v${version}`, assets }),
  );
}

/** The end of a session asks every process to end, those that tidy up too. */
function endStartPrograms(path: string): void {
  for (const id of readdirSync("/proc").filter((name) => /^\d+$/.test(name))) {
    try {
      // Compares the executable itself, so a program running from an unpacked folder has another
      // path and gets no signal.
      if (readlinkSync(`/proc/${id}/exe`) === path) process.kill(Number(id), "SIGTERM");
    } catch {
      // It has ended.
    }
  }
}

test("the file alone starts the application, takes clips, and gives way to a newer one", async () => {
  const leftover = join(unpacked, ".mount_vrelkaOLD");
  mkdirSync(join(leftover, "dist"), { recursive: true });
  // Sets both times to one second after the start of 1970, so the folder looks long abandoned. It
  // has to be gone at the end, when `unpacked` must be empty.
  utimesSync(leftover, 1, 1);
  const application = await startApplication({
    binary: file,
    environment: { TMPDIR: unpacked },
    notes: { [ROSES]: "# Rosen\n" },
    config: { categoryStartupBehavior: "allOpen" },
    prepare(wiki) {
      mkdirSync(join(wiki, "../config/chromium"), { recursive: true });
      mkdirSync(join(wiki, "../data/applications"), { recursive: true });
      writeFileSync(join(wiki, "../data/applications/wiki.desktop"), LAUNCHER.concat(file));
    },
  });
  const { driver, find, click, wait, wiki } = application;
  const profile = join(application.folder, "config");
  await find(".nav-top");
  const plugins = await driver.executeScript("return vrelkaAPI.pluginsApi.list()");
  expect(JSON.stringify(plugins)).toContain("aufgaben-kalender");

  const manifest = join(profile, "chromium/NativeMessagingHosts/de.vrelka_wiki.web_clipper.json");
  // Plays the browser's side of native messaging: four bytes of length, then the JSON, and the
  // answer is framed the same way. The manifest is read anew on each call, so the second clip
  // starts whatever program is entered there after the update.
  const clip = (title: string) => {
    const page = { type: "webpage", title, url: "https://a.example", captureMode: "selection" };
    const message = Buffer.from(JSON.stringify({ ...page, content: "x" }));
    const length = Buffer.alloc(4);
    length.writeUInt32LE(message.length);
    const input = Buffer.concat([length, message]);
    const { path } = JSON.parse(readFileSync(manifest, "utf8"));
    const answer = execFileSync(path, [], { input, env: { TMPDIR: unpacked } });
    return JSON.parse(answer.subarray(4).toString());
  };
  // However long it has been running, no other start may take its files for leftovers.
  const running = readdirSync(unpacked).map((name) => join(unpacked, name));
  // Makes the folders in use look as old as the leftover above. Age alone must therefore not
  // decide what the start made by `clip` clears away.
  for (const path of running) utimesSync(path, 1, 1);
  expect(clip("Eins")).toMatchObject({ ok: true });
  expect(running.every(existsSync)).toBe(true);
  expect(readdirSync(join(wiki, "incoming"))).not.toEqual([]);

  // Has to come before the check for updates, since the server knows of no release until then.
  await publish("0.2.0");
  await driver.executeScript("void vrelkaAPI.checkForUpdate()");
  await find('.update-toast[data-update-phase="downloaded"]');
  await click(`.nav-link[data-relpath="${ROSES}"]`);
  await find(".cm-content:focus");
  // Typed and not saved by the test, right before the restart. The text must still be in the file
  // once the new version runs.
  await driver.actions().sendKeys("Sie blühen.").perform();
  const before = application.backEnd();
  await click('.update-toast [data-action="primary"]');
  const next = join(folder, "apps", basename(file).replace("0.1.0", "0.2.0"));
  // A new process id alone could belong to the old version. Entries in `environ` end with a NUL,
  // so including it in the search demands exactly this path and not a longer one that begins
  // alike.
  await wait(() => {
    const id = application.backEnd();
    if (!id || id === before) return false;
    return readFileSync(`/proc/${id}/environ`, "utf8").includes(`APPIMAGE=${next}\0`);
  }, "the new version runs");
  expect(readNoteFile(application, ROSES)).toContain("Sie blühen.");
  // The old path has become a link to the new file, so whatever still names the old one reaches
  // the new version. `readlinkSync` would throw on an ordinary file.
  expect(readlinkSync(file)).toBe(next);
  const launcher = join(application.folder, "data/applications/wiki.desktop");
  expect(readFileSync(launcher, "utf8")).toBe(LAUNCHER.concat(next));

  endStartPrograms(next);
  // The folder is kept because `clip` still reads the manifest in it; the last line of the test
  // removes it instead.
  await application.stop({ keepFolder: true });
  expect(clip("Zwei")).toMatchObject({ ok: false, error: "Vrelka-Wiki ist nicht geöffnet." });
  await wait(() => readdirSync(unpacked).length === 0, "nothing unpacked is left");
  rmSync(application.folder, { recursive: true, force: true, maxRetries: 10 });
});

/** What the file tells a user who sees no console. */
function messageOf(path: string, language = "de"): string {
  const message = join(folder, "message");
  const program = join(folder, "zenity");
  // Stands in for the dialog program and writes its arguments, one per line, to `message`. Since
  // PATH holds nothing but this folder, the file finds this `zenity` and none of the system's
  // programs. The script itself needs no PATH: its shell has an absolute path.
  writeFileSync(program, `#!/bin/sh\nprintf '%s\\n' "$@" > ${message}\n`);
  chmodSync(program, 0o755);
  const env = { ...process.env, LANGUAGE: language, PATH: folder, XDG_CONFIG_HOME: folder };
  expect(spawnSync(path, { env }).status).toBe(1);
  return readFileSync(message, "utf8");
}

test("without the system's packages the file shows the command that installs them", () => {
  expect(messageOf(file)).toMatch(/--entry-text=sudo apt-get install gjs gir1.2-gtk/);
});

test("a file that was not downloaded to its end says so in the system's language", () => {
  const part = join(folder, "part");
  // After the first test `file` is a link. Copying follows it, so `part` is a file of its own and
  // cutting it leaves the package whole.
  copyFileSync(file, part);
  truncateSync(part, statSync(part).size - 1_000_000);
  expect(messageOf(part)).toContain("noch einmal herunter");
  // LANGUAGE is a list in order of preference, separated by colons.
  expect(messageOf(part, "en_GB:en")).toContain("download it again");
});

test("a release takes no signature of an earlier file, nor another key for the extension", () => {
  expect(existsSync(`${file}.sig`)).toBe(false);
  // An empty value has to count as missing. The signing key names a path that leads nowhere, yet
  // the message must be about the extension key.
  const env = { ...process.env, VRELKA_SIGNING_KEY: "/nowhere", VRELKA_EXTENSION_KEY: "" };
  const script = join(ROOT, "scripts/package.mjs");
  const { status, stderr } = spawnSync(process.execPath, [script], { env, encoding: "utf8" });
  expect(status).toBe(1);
  expect(stderr).toContain("VRELKA_EXTENSION_KEY fehlt");
});
