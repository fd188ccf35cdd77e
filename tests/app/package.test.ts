// The application as one file: with nothing else of it around, and where the system lacks packages.
import { execFileSync, spawnSync } from "node:child_process";
import {
  chmodSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { packApplication } from "../../scripts/package.mjs";
import { startApplication } from "./application";

const folder = mkdtempSync(join(tmpdir(), "vrelka-package-"));
const unpacked = join(folder, "unpacked");
let file: string;

beforeAll(async () => {
  mkdirSync(unpacked);
  file = await packApplication({ version: "1.0.0", folder });
});
afterAll(() => rmSync(folder, { recursive: true }));

test("the file alone starts the application, with its plugins, and takes clips from browsers", async () => {
  const application = await startApplication({
    binary: file,
    environment: { TMPDIR: unpacked },
    notes: { "Haus/Rosen.md": "# Rosen\n" },
    prepare: (wiki) => mkdirSync(join(wiki, "../config/chromium"), { recursive: true }),
  });
  const { driver, find, wait } = application;
  await find(".nav-top");
  const plugins = await driver.executeScript("return vrelkaAPI.pluginsApi.list()");
  expect(JSON.stringify(plugins)).toContain("aufgaben-kalender");

  const host = join(application.folder, "config/chromium/NativeMessagingHosts");
  const manifest = join(host, "de.vrelka_wiki.web_clipper.json");
  const { path } = JSON.parse(readFileSync(manifest, "utf8"));
  const clip = (title: string) => {
    const message = Buffer.from(
      JSON.stringify({
        type: "webpage",
        title,
        url: "https://a.example",
        content: "x",
        captureMode: "selection",
      }),
    );
    const length = Buffer.alloc(4);
    length.writeUInt32LE(message.length);
    const input = Buffer.concat([length, message]);
    return execFileSync(path, ["chrome-extension://x/"], { input, env: { TMPDIR: unpacked } })
      .subarray(4)
      .toString();
  };
  expect(JSON.parse(clip("Eins"))).toMatchObject({ ok: true });
  expect(readdirSync(join(application.wiki, "incoming"))).not.toEqual([]);

  await application.stop({ keepFolder: true });
  expect(clip("Zwei")).toContain("Vrelka-Wiki ist nicht geöffnet.");
  await wait(() => readdirSync(unpacked).length === 0, "nothing unpacked is left");
  rmSync(application.folder, { recursive: true, force: true, maxRetries: 10 });
});

test("without the system's packages the file shows the command that installs them", () => {
  const message = join(folder, "message");
  const program = join(folder, "zenity");
  writeFileSync(program, `#!/bin/sh\nprintf '%s\\n' "$@" > ${message}\n`);
  chmodSync(program, 0o755);
  const env = { ...process.env, PATH: folder, XDG_CONFIG_HOME: folder };
  expect(spawnSync(file, { env }).status).toBe(1);
  expect(readFileSync(message, "utf8")).toMatch(/--entry-text=sudo apt-get install gjs gir1.2-gtk/);
});
