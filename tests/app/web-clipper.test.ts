import { execFileSync, spawnSync } from "node:child_process";
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync } from "node:fs";
import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { Builder, By, type WebDriver } from "selenium-webdriver";
import { Options, ServiceBuilder } from "selenium-webdriver/chrome";
import { afterAll, beforeAll, expect, onTestFinished, test } from "vitest";
import type { PreparedBrowser } from "../../src/inbox/common/records";
import { type Application, ROOT, startApplication } from "./application";

/** The image belongs to another website, which lets nobody else read it. */
const page = (port: number) => `<!doctype html><meta charset="utf-8"><title>Rosen schneiden</title>
<p id="marked">Im Frühjahr 🌹</p><p>Sonst nichts.</p>
<img alt="Rose" width="200" height="100" src="http://localhost:${port}/rose.svg">`;
const ROSE = `<svg xmlns="http://www.w3.org/2000/svg"><rect width="999" height="999" fill="#c00"/></svg>`;
/** In lines: a browser takes minutes to lay out one word of some megabytes. */
function longPage(length: number): string {
  const lines = `${"x".repeat(99)}\n`.repeat(length / 100);
  return `<title>Rosen schneiden</title><pre>${lines.slice(0, length - 1).padEnd(length, "x")}`;
}

let application: Application;
let prepared: PreparedBrowser;
let browser: WebDriver;
let website: Server;
let address: string;

beforeAll(async () => {
  website = createServer(({ url = "", socket }, response) => {
    const isImage = url === "/rose.svg";
    response.setHeader("content-type", isImage ? "image/svg+xml" : "text/html");
    const length = Number(/^\/text-(\d+)$/.exec(url)?.[1]);
    if (length) response.end(longPage(length));
    else response.end(isImage ? ROSE : page(socket.localPort ?? 0));
  });
  await new Promise<void>((resolve) => website.listen(0, resolve));
  address = `http://127.0.0.1:${(website.address() as AddressInfo).port}/rosen`;
  application = await startApplication({ notes: { "Haus/Garten/Beet.md": "# Beet\n" } });
  await application.find(".nav-top");
  prepared = await inApplication("webClipper.prepareChromiumSystem()");
  browser = await startBrowser();
  await application.wait(
    () =>
      browser.get(`chrome-extension://${prepared.extensionId}/manifest.json`).then(
        () => true,
        () => false,
      ),
    "the browser has installed the extension",
  );
});
afterAll(async () => {
  await browser?.quit();
  await application.stop();
  website.close();
});

const inApplication = <Value>(call: string) =>
  application.driver.executeScript<Value>(`return vrelkaAPI.${call}`);

/** Whatever the user's own browser would find in this home. */
async function startBrowser(): Promise<WebDriver> {
  const { folder } = application;
  const environment = {
    ...process.env,
    HOME: folder,
    XDG_CONFIG_HOME: join(folder, "config"),
    XDG_DATA_HOME: join(folder, "data"),
    XDG_CACHE_HOME: join(folder, "cache"),
    // As a launcher may start it: without the folder of Node.js.
    PATH: "/usr/bin:/bin",
  } as unknown as { [name: string]: string };
  const options = new Options();
  // The driver's own switches keep announced extensions out.
  options.excludeSwitches("disable-default-apps");
  options.setChromeBinaryPath("/usr/bin/chromium");
  options.addArguments(
    "--no-sandbox",
    "--disable-gpu",
    "--no-first-run",
    "--disable-background-networking",
    "--disable-component-update",
    "--password-store=basic",
    `--user-data-dir=${join(folder, "config/chromium")}`,
  );
  return new Builder()
    .forBrowser("chrome")
    .setChromeService(new ServiceBuilder("/usr/bin/chromedriver").setEnvironment(environment))
    .setChromeOptions(options)
    .build();
}

/** Marks the sentence on the page, presses the shortcut and answers what the browser then says. */
async function clipPage(page = address): Promise<string> {
  await browser.get(page);
  const [window = ""] = execFileSync(
    "xdotool",
    ["search", "--onlyvisible", "--name", "Rosen schneiden"],
    { encoding: "utf8" },
  ).split("\n");
  execFileSync("xdotool", ["windowfocus", "--sync", window]);
  await browser.executeScript("getSelection().selectAllChildren(window.marked ?? document.body)");
  execFileSync("xdotool", ["key", "alt+shift+k"]);
  const notice = By.css("html > [role=status]");
  return application.wait(
    async () => (await browser.findElements(notice))[0]?.getText(),
    "the browser answers the shortcut",
  );
}

function entries(): Record<string, unknown>[] {
  const inbox = join(application.wiki, "incoming");
  const files = existsSync(inbox) ? readdirSync(inbox) : [];
  return files
    .filter((name) => name.endsWith(".json"))
    .map((name) => JSON.parse(readFileSync(join(inbox, name), "utf8")));
}

test("a clip arrives whole, however long it is", async () => {
  for (const length of [10, 65_533, 8_000_000]) {
    const answer = await clipPage(new URL(`/text-${length}`, address).href);
    expect(answer).toContain("Vrelka-Wiki");
    const lengths = entries().map(({ content }) => String(content).length);
    rmSync(join(application.wiki, "incoming"), { recursive: true });
    expect(lengths).toEqual([length]);
  }
});

test("the program between them ends when the browser goes in the middle of a clip", () => {
  const input = Buffer.from([9, 0, 0, 0, 1]);
  const host = [join(ROOT, "bin/vrelka-wiki"), "--native-host", "/nowhere"];
  const { signal } = spawnSync(process.execPath, host, { input, timeout: 20_000 });
  expect(signal).toBeNull();
});

test("marked text goes from the browser into the inbox, and into none that is locked or closed", async () => {
  expect(prepared).toMatchObject({ prepared: true, nativeHostRefreshed: true });
  expect(await clipPage()).toContain("Vrelka-Wiki");
  const clip = { title: "Rosen schneiden", url: address, content: "Im Frühjahr 🌹" };
  expect(entries()).toEqual([expect.objectContaining({ ...clip, captureMode: "selection" })]);

  await inApplication("settings.update({ webClipper: { defaultCaptureMode: 'images' } })");
  await clipPage();
  const image = entries().find(({ type }) => type === "image");
  expect(image).toMatchObject({ fileName: "Rose.png", pageTitle: clip.title, sourceUrl: address });

  await inApplication("settings.setAppLockPassword({ newPassword: 'ß' })");
  await inApplication("lockAppNow()");
  expect(await clipPage()).toBe("Vrelka-Wiki ist gesperrt.");
  await application.stop({ keepFolder: true });
  expect(await clipPage()).toBe("Vrelka-Wiki ist nicht geöffnet.");
  expect(entries()).toHaveLength(2);
});

test("a start switch prepares a browser in its sandbox, and needs no display for it", () => {
  const home = mkdtempSync(join(tmpdir(), "vrelka-test-"));
  onTestFinished(() => rmSync(home, { recursive: true }));
  const prepare = () =>
    spawnSync(join(ROOT, "bin/vrelka-wiki"), ["--install-brave-web-clipper"], {
      encoding: "utf8",
      env: { PATH: process.env.PATH, HOME: home },
    });
  const refused = prepare();
  expect(refused.status).toBe(1);
  expect(refused.stderr).toContain("Brave-Flatpak wurde im erwarteten Benutzerbereich nicht");
  const sandbox = join(home, ".var/app/com.brave.Browser");
  mkdirSync(sandbox, { recursive: true });
  const { status, stdout } = prepare();
  expect(status).toBe(0);
  const [, registration = ""] = /Registrierung: (.*)/.exec(stdout) ?? [];
  expect(registration.startsWith(sandbox) && existsSync(registration)).toBe(true);
});
