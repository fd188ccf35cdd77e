/*
 * Tests the web clipper from a real Chromium to the files in the wiki's inbox. A small website
 * serves the pages, the application prepares the browser in its own test folder, and the browser
 * started there picks up the extension. Clips are made with real key presses, then judged by the
 * notice in the browser and by the JSON entries on disk. Application, browser and website are
 * shared by the tests, which run in order: each leaves the inbox empty for the next, and the one
 * that locks and stops the application comes after those that need it open.
 */
import { execFileSync, spawnSync } from "node:child_process";
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { Builder, By, type WebDriver } from "selenium-webdriver";
import { Options, ServiceBuilder } from "selenium-webdriver/chrome";
import { afterAll, beforeAll, expect, onTestFinished, test } from "vitest";
import type { IncomingImagePreview, PreparedBrowser } from "../../src/inbox/common/records";
import { type Application, ROOT, startApplication } from "./application";

/** The image belongs to another website, which lets nobody else read it. */
const page = (port: number) => `<!doctype html><meta charset="utf-8"><title>Rosen schneiden</title>
<img alt="Rose" style="width: 100%; height: 100px" src="http://localhost:${port}/rose.svg">
<p id="marked">Im Frühjahr 🌹</p><p>Sonst nichts.</p>`;
/**
 * One flat colour that fills the whole picture; #c00 is 204,0,0, the value a stored image is
 * compared with.
 */
const ROSE = `<svg xmlns="http://www.w3.org/2000/svg"><rect width="999" height="999" fill="#c00"/></svg>`;
const FRAME = '<title>Rosen schneiden</title><iframe src="/rosen"></iframe>';
/** In lines: a browser takes minutes to lay out one word of some megabytes. */
function longPage(length: number): string {
  // Gives exactly the wanted number of characters. For 65,533, repeat takes the whole part of
  // 13.1, so 13 lines make 65,000, and the padding adds 533. For 10 there is no line, only
  // padding. For 8,000,000 the 1600 lines fit exactly, and the cut replaces the last line break
  // with an "x", so the text never ends in one.
  const lines = `${"x".repeat(4_999)}\n`.repeat(length / 5_000);
  return `<title>Rosen schneiden</title><pre>${lines.slice(0, length - 1).padEnd(length, "x")}`;
}

let application: Application;
let prepared: PreparedBrowser;
let browser: WebDriver;
let website: Server;
let address: string;

beforeAll(async () => {
  // True until the extension has asked for the image once; that single request is never answered.
  let isSilent = true;
  website = createServer(({ url = "", socket, headers }, response) => {
    const isImage = url === "/rose.svg";
    // Pages get the image; the extension, which asks by itself, waits in vain the first time.
    if (isImage && isSilent && headers["sec-fetch-dest"] === "empty") {
      isSilent = false;
      return;
    }
    response.setHeader("content-type", isImage ? "image/svg+xml" : "text/html");
    // For any other address the match is missing, Number gives NaN, and the next branches decide.
    const length = Number(/^\/text-(\d+)$/.exec(url)?.[1]);
    if (length) response.end(longPage(length));
    else if (url === "/frame") response.end(FRAME);
    else response.end(isImage ? ROSE : page(socket.localPort ?? 0));
  });
  // Port 0 lets the system choose a free one, so the address can only be built after this wait.
  await new Promise<void>((resolve) => website.listen(0, resolve));
  address = `http://127.0.0.1:${(website.address() as AddressInfo).port}/rosen`;
  application = await startApplication({ notes: { "Haus/Garten/Beet.md": "# Beet\n" } });
  await application.find(".nav-top");
  // This must come before the browser starts, so that it finds the extension already announced in
  // its folders.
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
  // The browser is missing if the set-up failed before it was started; the rest is still cleaned
  // up then.
  await browser?.quit();
  await application.stop();
  website.close();
});

/**
 * Takes a call without its "vrelkaAPI." and answers its result; the driver waits if that is a
 * promise.
 */
const inApplication = <Value>(call: string) =>
  application.driver.executeScript<Value>(`return vrelkaAPI.${call}`);

/** Whatever the user's own browser would find in this home. */
async function startBrowser(): Promise<WebDriver> {
  const { folder } = application;
  // The environment goes to the driver, and the browser inherits it. All its folders point into
  // the test's own, where the application has prepared things.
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
  // The profile folder given above is the one Chromium would choose itself under this
  // XDG_CONFIG_HOME.
  return new Builder()
    .forBrowser("chrome")
    .setChromeService(new ServiceBuilder("/usr/bin/chromedriver").setEnvironment(environment))
    .setChromeOptions(options)
    .build();
}

/** Marks the sentence on the page, presses the shortcut and answers what the browser then says. */
async function clipPage(page = address, presses = 1): Promise<string> {
  await browser.get(page);
  // The window is found by its title, which is why every page served here is called "Rosen
  // schneiden".
  const [window = ""] = execFileSync(
    "xdotool",
    ["search", "--onlyvisible", "--name", "Rosen schneiden"],
    { encoding: "utf8" },
  ).split("\n");
  execFileSync("xdotool", ["windowfocus", "--sync", window]);
  // Works in the first frame if there is one, else in the page itself. An element with an id is a
  // property of its window, so page.marked is the sentence; the long pages have none, and their
  // whole body is selected.
  await browser.executeScript(`
    const page = frames[0] ?? window;
    page.focus();
    page.getSelection().selectAllChildren(page.marked ?? page.document.body);`);
  // The keys come from the window system because those sent by the driver go to the page and would
  // not set off a shortcut of the browser.
  pressShortcut(presses);
  const notice = By.css("html > [role=status]");
  // No notice, or one without text yet, counts as not there, so the wait goes on until there are
  // words.
  return application.wait(
    async () => (await browser.findElements(notice))[0]?.getText(),
    "the browser answers the shortcut",
  );
}

const pressShortcut = (times = 1) =>
  execFileSync("xdotool", ["key", "--repeat", String(times), "alt+shift+k"]);

/**
 * Reads the stored clips straight from the disk. A missing inbox gives an empty list, which the
 * tests rely on after deleting the folder.
 */
function entries(): Record<string, unknown>[] {
  const inbox = join(application.wiki, "incoming");
  const files = existsSync(inbox) ? readdirSync(inbox) : [];
  return files
    .filter((name) => name.endsWith(".json"))
    .map((name) => JSON.parse(readFileSync(join(inbox, name), "utf8")));
}

/** Of all pixels of a stored image, as its page shows it. */
async function coloursOf({ id }: Record<string, unknown>): Promise<string[]> {
  const preview = `incoming.getImagePreview(${JSON.stringify(id)})`;
  const { dataUrl } = await inApplication<IncomingImagePreview>(preview);
  // The picture is decoded and drawn in the browser. Its data holds four bytes a pixel; the first
  // three are joined to a key such as "204,0,0", and the set keeps each colour once. The script
  // ends when it calls the last argument, here answer.
  return browser.executeAsyncScript(
    `
    const [address, answer] = arguments;
    const image = new Image();
    image.onload = () => {
      const canvas = new OffscreenCanvas(image.width, image.height).getContext("2d");
      canvas.drawImage(image, 0, 0);
      const { data } = canvas.getImageData(0, 0, image.width, image.height);
      const colours = new Set();
      for (let i = 0; i < data.length; i += 4) colours.add(data.slice(i, i + 3).join());
      answer([...colours]);
    };
    image.src = address;`,
    dataUrl,
  );
}

test("a clip arrives whole, however long it is", async () => {
  for (const length of [10, 65_533, 8_000_000]) {
    const answer = await clipPage(new URL(`/text-${length}`, address).href);
    expect(answer).toContain("Vrelka-Wiki");
    const lengths = entries().map(({ content }) => String(content).length);
    // The inbox is emptied before the check, so a failure leaves nothing behind for later tests.
    rmSync(join(application.wiki, "incoming"), { recursive: true });
    // Comparing the whole list also shows that a long clip arrives as one entry, not in pieces.
    expect(lengths).toEqual([length]);
  }
});

test("the program between them ends when the browser goes in the middle of a clip", () => {
  // In native messaging four bytes give the length of the message. Here they promise nine bytes,
  // but only one follows before the input closes.
  const input = Buffer.from([9, 0, 0, 0, 1]);
  const host = [join(ROOT, "bin/vrelka-wiki"), "--native-host", "/nowhere"];
  const { signal } = spawnSync(process.execPath, host, { input, timeout: 20_000 });
  // A signal would mean that the time limit of 20 seconds had to kill the program; null means it
  // ended by itself.
  expect(signal).toBeNull();
});

test("text marked in a frame is clipped once, however often the shortcut is pressed", async () => {
  const frame = new URL("/frame", address).href;
  // Three quick presses must make one clip and the second call another, so exactly two are
  // expected. Their address is that of the outer page, although the text stands in the frame.
  await clipPage(frame, 3);
  // Whatever else was on its way has come before this one.
  await clipPage(frame);
  const clip = { url: frame, content: "Im Frühjahr 🌹" };
  const found = entries();
  rmSync(join(application.wiki, "incoming"), { recursive: true });
  expect(found).toEqual([expect.objectContaining(clip), expect.objectContaining(clip)]);
});

test("a page that is closed to extensions gets a window that says so", async () => {
  // The browser's debugging address lists all its pages, also those that the driver does not show.
  const { debuggerAddress } = (await browser.getCapabilities()).get("goog:chromeOptions");
  /** The driver leaves out windows of extensions. */
  const notices = async (): Promise<string[]> => {
    const pages = await (await fetch(`http://${debuggerAddress}/json`)).json();
    return pages.map(({ url }: { url: string }) => url).filter((url: string) => /notice/.test(url));
  };
  await browser.get("chrome://version");
  pressShortcut();
  const [notice = ""] = await application.wait(async () => {
    const found = await notices();
    return found.length > 0 ? found : null;
  }, "the window opens");
  // Opened in the driver's own tab, the notice can be read. That tab then counts as a notice as
  // well, so the one in the window has to close for the count to come down to one.
  await browser.get(notice);
  expect(await browser.findElement(By.css("[role=alert]")).getText()).toMatch(/browser/i);
  await application.wait(async () => (await notices()).length === 1, "the newest window is enough");
});

test("marked text goes from the browser into the inbox, and into none that is locked or closed", async () => {
  expect(prepared).toMatchObject({ prepared: true, nativeHostRefreshed: true });
  expect(await clipPage()).toContain("Vrelka-Wiki");
  const clip = { title: "Rosen schneiden", url: address, content: "Im Frühjahr 🌹" };
  expect(entries()).toEqual([expect.objectContaining({ ...clip, captureMode: "selection" })]);

  await inApplication("settings.update({ webClipper: { defaultCaptureMode: 'images' } })");
  // This is the extension's first own request for the image, the one the website leaves
  // unanswered. The answer then speaks of what is visible, yet an image still has to be stored.
  expect(await clipPage()).toMatch(/sichtbar|visible/);
  // The browser's own notice lies over the image now.
  pressShortcut();
  const images = await application.wait(() => {
    const found = entries().filter(({ type }) => type === "image");
    return found.length === 2 ? found : null;
  }, "both images are there");
  for (const image of images) {
    expect(image).toMatchObject({
      fileName: "Rose.png",
      pageTitle: clip.title,
      sourceUrl: address,
    });
    // One single colour shows that neither the page around the image nor the notice above it got
    // into the picture.
    expect(await coloursOf(image)).toEqual(["204,0,0"]);
  }

  await inApplication("settings.setAppLockPassword({ newPassword: 'ß' })");
  await inApplication("lockAppNow()");
  expect(await clipPage()).toBe("Vrelka-Wiki ist gesperrt.");
  // The folder is kept because the entries are counted after the application has ended.
  await application.stop({ keepFolder: true });
  expect(await clipPage()).toBe("Vrelka-Wiki ist nicht geöffnet.");
  // One selection and two images; the attempts while locked and while closed added nothing.
  expect(entries()).toHaveLength(3);
});

test("a start switch prepares a browser in its sandbox, and needs no display for it", () => {
  const home = mkdtempSync(join(tmpdir(), "vrelka-test-"));
  onTestFinished(() => rmSync(home, { recursive: true }));
  const prepare = () =>
    spawnSync(join(ROOT, "bin/vrelka-wiki"), ["--install-brave-web-clipper"], {
      encoding: "utf8",
      env: { PATH: process.env.PATH, HOME: home },
    });
  // The home is still empty, so there is no folder of the browser to prepare and the start must
  // refuse.
  const refused = prepare();
  expect(refused.status).toBe(1);
  expect(refused.stderr).toContain("Brave-Flatpak wurde im erwarteten Benutzerbereich nicht");
  const sandbox = join(home, ".var/app/com.brave.Browser");
  const hosts = join(sandbox, "config/BraveSoftware/Brave-Browser/NativeMessagingHosts");
  mkdirSync(dirname(hosts), { recursive: true });
  // A file stands where a folder is needed, so nothing can be written below it, and the message
  // has to name that place.
  writeFileSync(hosts, "");
  const unreachable = prepare();
  expect(unreachable.status).toBe(1);
  expect(unreachable.stderr).toContain(hosts);
  rmSync(hosts);
  const { status, stdout } = prepare();
  expect(status).toBe(0);
  const [, registration = ""] = /Registrierung: (.*)/.exec(stdout) ?? [];
  // If the output names no file, registration is empty and both conditions fail. Otherwise the
  // file must exist and lie inside the sandbox, not elsewhere in the home.
  expect(registration.startsWith(sandbox) && existsSync(registration)).toBe(true);
});
