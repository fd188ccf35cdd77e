/*
 * Walks through the set-up wizard in a real window and checks what it leaves on disk and on a
 * WebDAV server. One test uses nothing but keys and the defaults; the other runs into a refused
 * certificate, a wrong password and a folder that is taken before it gets through. The
 * application, the server and the keychain sit in shared variables that a test fills and the hook
 * after it stops. The helpers read the application from there, so they work only once it has
 * started.
 */
import { spawn, spawnSync } from "node:child_process";
import { once } from "node:events";
import {
  appendFileSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { By, Key } from "selenium-webdriver";
import { afterEach, expect, test } from "vitest";
import { startTestServer, TEST_USER, type TestServer } from "../../src/sync/main/test-server";
import { createSecureWebDavClient } from "../../src/sync/main/webdav-client";
import { type Application, startApplication } from "./application";

let application: Application;
let server: TestServer | undefined;
let keychain: Keychain | undefined;

// The reverse of the order in which they start, so the application never runs without its server
// or its bus.
afterEach(async () => {
  await application?.stop();
  await server?.stop();
  keychain?.stop();
});

const readConfig = () => JSON.parse(readFileSync(configFile(), "utf8"));
const configFile = () => join(application.wiki, ".wiki-config.json");

/** The set-up window closes by itself once the wiki is open. */
async function enterMainWindow(): Promise<void> {
  const { driver, wait } = application;
  await wait(async () => {
    // Fetched anew at each try, because the handle that the driver was on goes away with the
    // set-up window.
    const [window = "", ...others] = await driver.getAllWindowHandles();
    await driver.switchTo().window(window);
    return others.length === 0 && driver.findElement(By.css(".nav-top"));
  }, "only the main window is open");
}

/** Before that nobody listens to keys and clicks. */
const wizardRuns = () => application.find("#wzCounter[aria-live]");

/**
 * Looked up at each call, so a status element that was replaced meanwhile is not read through a
 * stale reference.
 */
const statusText = async () => (await application.find("#syncTestStatus")).getText();

test("Enter alone leads from the first start into the main window", async () => {
  application = await startApplication({ answers: (folder) => [join(folder, "wiki")] });
  const { driver, find, wait } = application;
  // Keys go to whatever has the focus, not to an element, so each step must place the focus
  // itself.
  const press = (...keys: string[]) =>
    driver
      .actions()
      .sendKeys(...keys)
      .perform();
  const isStep = (step: number) =>
    wait(
      async () => (await (await find("#wzCounter")).getText()) === `${step} / 3`,
      `step ${step} shows`,
    );
  await wizardRuns();
  await isStep(1);
  await press(Key.ENTER);
  // A second Enter before the button is enabled would be lost.
  await wait(async () => (await find("#btnNext")).isEnabled(), "the folder is accepted");
  await press(Key.ENTER);
  await isStep(2);
  await press(Key.TAB, "Anna", Key.ENTER);
  await isStep(3);
  await press(Key.ENTER);
  await enterMainWindow();

  // The first backup may have run by now.
  const { wikiId: _, ...config } = readConfig();
  // Entries instead of the object also fix the order of the keys. wikiId is taken out above
  // because its presence depends on that backup.
  expect(Object.entries(config)).toEqual([
    ["version", "1.0.0"],
    ["created", expect.stringMatching(/^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\.\d{3}Z$/)],
    ["wikiName", "Anna"],
    ["uiDesign", "classic"],
    ["accentKey", "custom"],
    ["appLock", { enabled: false }],
    ["editor", { tabSize: 2, autoSave: 30 }],
    ["backupPath", join(application.folder, ".local/share/vrelka-wiki/backups")],
    ["language", "de"],
    ["customAccentColor", "#C8834A"],
    ["sync", { enabled: false }],
    ["schemaVersion", 1],
  ]);
  // The mask cuts off the file type: 0o100600 becomes 0o600, which lets only the owner read and
  // write.
  expect(statSync(configFile()).mode & 0o777).toBe(0o600);
  expect(readdirSync(config.backupPath)).toContain(".vrelka-wiki-backup-target");
});

test("a server that fails keeps everything, and one that works is synchronised with from then on", async () => {
  // The bus must answer before the application starts, since its address goes into the
  // environment.
  keychain = await startKeychain();
  server = await startTestServer();
  application = await startApplication({
    answers: (folder) => [join(folder, "wiki")],
    environment: { DBUS_SESSION_BUS_ADDRESS: keychain.bus },
  });
  const { driver, folder, find, click, wait } = application;
  const { username, password: accepted } = TEST_USER;
  // Reaches the server without the application, as a second device would.
  const client = createSecureWebDavClient(server.url, username, accepted, true);
  // WebDAV refuses a file whose folder does not exist, so the folders come first.
  await client.createDirectory("Haus/Garten", { recursive: true });
  await client.putFileContents("Haus/Garten/Rosen.md", "Rosen");
  await wizardRuns();
  await click("#btnSelectFolder");
  await wait(async () => (await find("#btnNext")).isEnabled(), "the folder is accepted");
  await click("#btnNext");
  await click("#btnNext");
  // The step slides in.
  await click("#syncUrl");
  await (await find("#syncUrl")).sendKeys(server.url);
  await (await find("#syncUser")).sendKeys(TEST_USER.username);
  const password = await find("#syncPass");
  // Certificate and password are both wrong here. The TLS handshake comes before any login, so the
  // certificate is refused first, and the password only once the certificate is accepted.
  await password.sendKeys("falsch", Key.ENTER);
  await wait(async () => (await statusText()).startsWith("✕"), "the certificate is refused");
  await click("label:has(> #wizardSyncSelfSigned)");
  await click("#btnConnect");
  await wait(async () => (await statusText()).includes("Anmeldung"), "the password is refused");
  // sendKeys appends, so without this the field would hold both passwords in a row.
  await password.clear();
  await password.sendKeys(TEST_USER.password, Key.ENTER);
  await wait(async () => (await statusText()).startsWith("✓"), "the server answers");
  await click("#wizardRememberLabel");
  await click("#wizardAutoLabel");

  // Another program has made a wiki of the folder meanwhile.
  writeFileSync(configFile(), "{}");
  await click("#btnFinish");
  await wait(
    async () => (await (await find(".dialog-message")).getText()).includes("vorhanden"),
    "the other wiki is seen",
  );
  const credentials = join(application.folder, "config/vrelka-wiki/sync-credentials.json");
  // Nothing may be stored for a folder that was refused.
  expect(readFileSync(credentials, "utf8")).toBe("{}");
  // With the folder free again, the second attempt must succeed without anything being typed anew.
  rmSync(configFile());
  await click(".prompt-actions .btn");
  await click("#btnFinish");
  await enterMainWindow();
  // The row looked for next exists only on the server until a sync has brought it.
  const opened = Date.now();
  await find('[data-relpath="Haus"]');
  // The timer would take a minute.
  expect(Date.now() - opened).toBeLessThan(30_000);

  // A further field, such as a password, would fail here too.
  expect(readConfig().sync).toEqual({
    enabled: false,
    url: server.url,
    username: TEST_USER.username,
    autoSync: { enabled: true, intervalMinutes: 15 },
    allowSelfSignedCertificate: true,
  });
  const stored = readFileSync(credentials, "utf8");
  // The stored logins are keyed by the path of the wiki.
  expect(Object.keys(JSON.parse(stored))).toEqual([application.wiki]);
  expect(stored + readFileSync(configFile(), "utf8")).not.toContain(TEST_USER.password);

  const moved = join(folder, "moved");
  mkdirSync(moved);
  // Each try adds an answer of its own, as a refused one may have used up the last.
  await wait(() => {
    appendFileSync(join(folder, "answers.jsonl"), `${JSON.stringify(moved)}\n`);
    return driver.executeScript("return vrelkaAPI.moveProjectFolder().then(({ moved }) => moved)");
  }, "it moves, once the first sync and the first backup are done");
  writeFileSync(join(moved, "Haus/Garten/Tulpen.md"), "Tulpen");
  // The scripts return nothing, so the driver does not wait for their promises; the wait at the
  // end covers them.
  const settings = { enabled: true, intervalMinutes: 15 };
  await driver.executeScript("vrelkaAPI.syncApi.saveAutoSyncSettings(arguments[0])", settings);
  await driver.executeScript("vrelkaAPI.syncApi.getStatus()");
  await wait(() => client.exists("Haus/Garten/Tulpen.md"), "the other devices get the new note");
});

interface Keychain {
  /** Address of the session bus that it answers on. */
  bus: string;
  stop(): void;
}

/** An open keychain on a bus of its own, since the one of the other tests has none. */
async function startKeychain(): Promise<Keychain> {
  const home = mkdtempSync(join(tmpdir(), "vrelka-keychain-"));
  // Services that start on this bus must not take the places of those that other tests use.
  const env = { ...process.env, HOME: home, XDG_CACHE_HOME: home, XDG_DATA_HOME: home };
  // Without a fork the child is the bus itself, so kill reaches it. The address comes through the
  // piped standard output.
  const daemon = spawn("dbus-daemon", ["--session", "--nofork", "--print-address=1"], {
    stdio: ["ignore", "pipe", "inherit"],
    env,
  });
  const [address] = await once(daemon.stdout, "data");
  const bus = String(address).trim();
  // It goes on in the background and ends with the bus.
  spawnSync("gnome-keyring-daemon", ["--unlock", "--components=secrets"], {
    input: "password of the keychain",
    stdio: ["pipe", "ignore", "ignore"],
    env: { ...env, DBUS_SESSION_BUS_ADDRESS: bus },
  });
  return {
    bus,
    stop() {
      daemon.kill();
      // The keychain may still be writing while it ends, hence the retries.
      rmSync(home, { recursive: true, force: true, maxRetries: 5 });
    },
  };
}
