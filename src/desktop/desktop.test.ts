/*
 * Drives real windows through a running window host and checks what the page, the back end and the
 * system each get to see. One desktop is started before the tests and shared by most of them;
 * tests that kill the host, change its environment or read its log start their own. The page
 * collects what it hears in a global list, `seen`, which the tests fetch with `runScript` and poll
 * until the expected entry is there. Requests for addresses come back to this process, where the
 * handlers in `ADDRESSES` answer them.
 */
import { type ChildProcess, execFileSync, spawn } from "node:child_process";
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import type { AddressRequest, Desktop, DesktopAddresses, DesktopWindow } from "./desktop";
import { startHostProcess } from "./host-process";
import { startDesktop } from "./start-desktop";
import { eventually, openPage, prepareDesktop, type TestDesktop } from "./test-desktop";
import { blackPicture } from "./test-picture";

/**
 * Scripts and fetches fall under `default-src`, so they reach the page's own origin only; frames
 * may come from `plugin:` alone.
 */
const policy = "default-src 'self'; frame-src plugin:; style-src 'unsafe-inline'";
/**
 * Filled by the "~echo" handler and never emptied, so a test should look at the last entry only.
 */
const requests: AddressRequest[] = [];
let prepared: TestDesktop;
let desktop: Desktop;

beforeAll(async () => {
  prepared = await prepareDesktop(BRIDGE, ADDRESSES);
  const { folder, pages } = prepared;
  writeFileSync(join(folder, "outside.txt"), "outside");
  writeFileSync(join(pages, "file.json"), "{}");
  writeFileSync(join(pages, "page.js"), PAGE_SCRIPT);
  writeFileSync(
    join(pages, "page.html"),
    `<!doctype html><meta charset="utf-8"><meta http-equiv="Content-Security-Policy" content="${policy}">
    <textarea></textarea><div contenteditable></div>
    <script type="module" src="page.js"></script>`,
  );
  desktop = await prepared.start();
});

afterAll(async () => {
  // The optional calls let the folder be removed even when the desktop failed to start.
  await desktop?.shutDown();
  await prepared?.remove();
});

/**
 * A module's own variables are not global, so `seen`, `guard`, `ask` and `load` are set on
 * `window`, where `runScript` finds them. Every load of the page runs this anew, which empties
 * `seen` and lowers `guard`.
 */
const PAGE_SCRIPT = `
window.seen = [];
window.guard = false;
bridge.onPosted((text) => seen.push("posted " + text));
addEventListener("message", (event) => seen.push("frame " + event.data));
addEventListener("beforeunload", (event) => guard && event.preventDefault());
addEventListener("paste", ({ clipboardData }) => {
  const files = [...clipboardData.files].map((file) => file.type + " " + (file.size > 0));
  seen.push("pasted " + clipboardData.getData("text/plain") + files);
});
window.ask = (text) => bridge.sendMessage(text).then((answer) => seen.push(answer), (error) => seen.push(error.message));
// The frame speaks once, so it comes after the listener.
document.body.append(Object.assign(document.createElement("iframe"), { sandbox: "allow-scripts", src: "plugin://one/frame" }));
window.load = (address, init) => fetch(address, init).then(
  async (response) => seen.push([response.status, response.headers.get("content-type"), await response.text()].join(" ")),
  () => seen.push("refused"));
`;

const BRIDGE = `import * as transport from "./page/transport"; Object.assign(window, { bridge: transport });`;

/**
 * Reports from inside the frame which of the two objects exist there; "undefined undefined" means
 * neither does.
 */
const FRAME = `<script>parent.postMessage(typeof webkit + " " + typeof bridge, "*");</script>`;

const ADDRESSES: DesktopAddresses = {
  segments: {
    async "~echo"(request) {
      requests.push(request);
      // Length and sum show that a large body arrived without sending it back: three million bytes
      // of value 2 give "3000000 6000000".
      const sum = request.body.reduce((total, byte) => total + byte, 0);
      return { status: 201, contentType: "text/plain", body: `${request.body.length} ${sum}` };
    },
    "~huge": async () => ({
      status: 200,
      contentType: "",
      file: join(prepared.folder, "huge.png"),
    }),
    "~file": async () => ({
      status: 200,
      contentType: "text/plain",
      file: join(prepared.folder, "outside.txt"),
    }),
  },
  schemes: {
    async plugin({ path }) {
      // Lets a test make the load of a frame fail.
      if (path === "/broken") throw new Error("This document is broken.");
      return { status: 200, contentType: "text/html", body: FRAME };
    },
  },
};

/**
 * The default is read at each call, so it finds the desktop that `beforeAll` assigned.
 */
const open = (from = desktop) => openPage(from, prepared);

const seen = (window: DesktopWindow) => window.runScript("seen") as Promise<string[]>;

test("carries texts between a page and the back end", async () => {
  const window = await open();
  // The three characters take 2, 3 and 4 bytes in UTF-8, so the text has 2.7 million bytes but a
  // `length` of 1.2 million.
  const long = "ä€😀".repeat(300_000);
  window.onMessage(async (text) => {
    if (text === "fail") throw new Error("Das ging schief.");
    return text === "long" ? long : `${text}!`;
  });
  window.post("größer");
  // A script must end in plain data, and a promise is none. The closing 0 also lets the call
  // return before the answers are there.
  await window.runScript("ask('Grüße'), ask('fail'), 0");
  await window.runScript("bridge.sendMessage('long').then((text) => seen.push(text.length)), 0");
  await eventually(async () => {
    // The order of the answers is left open, and the list may also hold the frame's message.
    const expected = ["posted größer", "Grüße!", "Das ging schief.", long.length];
    expect(await seen(window)).toEqual(expect.arrayContaining(expected));
  });
  window.destroy();
});

test("keeps the native handlers from pages, and the bridge from their frames", async () => {
  const window = await open();
  await eventually(async () => expect(await seen(window)).toContain("frame undefined undefined"));
  expect(await window.runScript("typeof webkit")).toBe("undefined");
  window.destroy();
});

test("serves the pages folder and nothing beside it", async () => {
  const window = await open();
  // A plain `..` would be resolved by the page's URL parser before the request leaves. An encoded
  // slash gets through it and has to be refused later. The last case hands out the same outside
  // file on purpose, through a handler.
  const cases = {
    "/file.json": "200 application/json; charset=utf-8 {}",
    "/missing.txt": "refused",
    "/..%2foutside.txt": "refused",
    "/%2e%2e/outside.txt": "refused",
    "/x/..%2f..%2foutside.txt": "refused",
    "/~file/a": "200 text/plain outside",
  };
  for (const [address, answer] of Object.entries(cases)) {
    // The list is emptied for each case, or the "refused" of one would satisfy the next.
    await window.runScript(`seen = [], load("${address}"), 0`);
    await eventually(async () => expect(await seen(window), address).toContain(answer));
  }
  await window.runScript(
    `seen = [], load("/~echo/a%20b?c=d", { method: "POST", body: new Uint8Array(3e6).fill(2) }), 0`,
  );
  await eventually(async () =>
    expect(await seen(window)).toEqual(["201 text/plain 3000000 6000000"]),
  );
  // The handler gets the path decoded, with `%20` as a space, and the query without its question
  // mark.
  expect(requests.at(-1)).toMatchObject({
    path: "/~echo/a b",
    query: "c=d",
    method: "POST",
    window,
  });
  window.destroy();
});

test("a page gets a huge picture in a size that fits into memory", async () => {
  writeFileSync(join(prepared.folder, "huge.png"), blackPicture(7200));
  const window = await open();
  await window.runScript("picture = new Image(), picture.src = '/~huge/a.png', 0");
  // The width is 0 until the picture has loaded, hence the polling. 4096 instead of 7200 shows
  // that it was scaled down on its way.
  await eventually(async () => expect(await window.runScript("picture.naturalWidth")).toBe(4096));
  window.destroy();
});

test("lets no page leave its document or open a window", async () => {
  const window = await open();
  const asked: string[] = [];
  window.on("navigate", ({ url }) => asked.push(url));
  const address = await window.runScript("location.href");
  const targets = [
    "https://example.org/",
    "about:blank",
    "vrelka://app/file.json",
    "plugin://one/top",
  ];
  for (const target of targets) {
    // The timer lets the script answer before the navigation begins.
    await window.runScript(`setTimeout(() => { location.href = "${target}"; }), 0`);
    await eventually(() => expect(asked).toContain(target));
  }
  expect(await window.runScript("location.href")).toBe(address);
  window.destroy();
});

test("tells which document could not be loaded", async () => {
  const failures: [string, boolean][] = [];
  const missing = desktop.createWindow({ page: "missing.html", background: "#ffffff" });
  const ready = vi.fn();
  const loaded = vi.fn();
  missing.on("ready", ready);
  missing.on("loaded", loaded);
  missing.on("load-failed", ({ url, mainFrame }) => failures.push([url, mainFrame]));
  await eventually(() => expect(failures).toEqual([["vrelka://app/missing.html", true]]));
  // "ready" comes even though the document is missing, so such a window can still be shown.
  expect(ready).toHaveBeenCalledOnce();

  const window = await open();
  window.on("load-failed", ({ url, mainFrame }) => failures.push([url, mainFrame]));
  await window.runScript("document.querySelector('iframe').src = 'plugin://one/broken', 0");
  await eventually(() => expect(failures.at(-1)).toEqual(["plugin://one/broken", false]));
  // Checked only after the second window's failure, which leaves a mistaken "loaded" time to
  // arrive.
  expect(loaded).not.toHaveBeenCalled();
  missing.destroy();
  window.destroy();
});

test("asks the page before it closes or reloads", async () => {
  const window = await open();
  const events: string[] = [];
  window.on("unload-refused", () => events.push("refused"));
  window.on("loaded", () => events.push("loaded"));
  window.on("closed", () => events.push("closed"));
  // From here on the page's `beforeunload` listener objects, so both the close and the plain
  // reload are refused.
  await window.runScript("guard = true");
  window.close();
  await eventually(() => expect(events).toEqual(["refused"]));
  window.reload();
  await eventually(() => expect(events).toEqual(["refused", "refused"]));
  // Besides skipping the guard, this loads the page script again, which sets `guard` back to
  // false. The last close below depends on that.
  window.reload({ force: true });
  await eventually(() => expect(events.at(-1)).toBe("loaded"));
  // Listeners are called within `close()`, so this one can be removed right after it. The script
  // that still answers shows that the window stayed.
  const stop = window.on("close-request", (request) => request.prevent());
  window.close();
  stop();
  expect(await window.runScript("1 + 1")).toBe(2);
  window.close();
  await eventually(() => expect(events.at(-1)).toBe("closed"));
  expect(desktop.windows()).not.toContain(window);
});

test("closes a page that hangs", async () => {
  const window = await open();
  // The endless loop starts from a timer, so that `runScript` gets its answer first. After that
  // the page can't reply to any question about unloading.
  await window.runScript("setTimeout(() => { for (;;); }), 0");
  window.close();
  await eventually(() => expect(window.destroyed).toBe(true));
});

const ADDRESS = "https://example.org/";
const CELLS = ["image/png", "text/html", "UTF8_STRING"];

// Each row gives the types on the clipboard, the element with the focus, what the page's paste
// event reports, and the textarea's value afterwards. That value is read for the `div` too, where
// it stays empty. For cells pasted into a field the event carries neither text nor file, yet the
// address is typed.
test.each([
  ["a picture", ["image/png"], "textarea", "image/png true", ""],
  ["a picture with its caption", ["image/png", "text/html"], "div", "image/png true", ""],
  ["a text that has no other name", ["UTF8_STRING"], "textarea", ADDRESS, ADDRESS],
  ["cells, which come with a picture, into a field", CELLS, "textarea", "", ADDRESS],
  ["cells into an editor of the page's own", CELLS, "div", ADDRESS, ""],
])("pastes %s", async (_what, types, place, told, typed) => {
  const window = await open();
  const owner = spawn("gjs", ["-c", CLIPBOARD_OWNER, ...types], {
    stdio: ["ignore", "pipe", "inherit"],
  });
  // The owner prints a line once it has claimed the clipboard; a paste before that could find
  // other contents.
  await new Promise((resolve) => owner.stdout.once("data", resolve));
  await window.runScript(`document.querySelector("${place}").focus()`);
  window.runEditCommand("paste");
  await eventually(async () => {
    expect(await seen(window)).toContain(`pasted ${told}`);
    expect(await window.runScript("document.querySelector('textarea').value")).toBe(typed);
  });
  owner.kill();
  window.destroy();
});

/**
 * Offers exactly the types named as arguments. `set_pixbuf` and `set_text` succeed only for
 * targets of their kind, so "text/html" falls through to the raw bytes. The main loop must keep
 * running, because the contents are handed over only when somebody asks for them.
 */
const CLIPBOARD_OWNER = `
imports.gi.versions.Gtk = "3.0";
const { Gdk, GdkPixbuf, Gtk } = imports.gi;
Gtk.init(null);
const picture = GdkPixbuf.Pixbuf.new(GdkPixbuf.Colorspace.RGB, false, 8, 4, 4);
const owner = new Gtk.Invisible();
const clipboard = Gdk.Atom.intern("CLIPBOARD", false);
for (const type of ARGV) Gtk.selection_add_target(owner, clipboard, Gdk.Atom.intern(type, false), 0);
const address = "${ADDRESS}";
const html = new TextEncoder().encode("<td>" + address);
owner.connect("selection-get", (_owner, data) => {
  if (data.set_pixbuf(picture) || data.set_text(address, -1)) return;
  data.set(data.get_target(), 8, html);
});
owner.realize();
Gtk.selection_owner_set(owner, clipboard, Gdk.CURRENT_TIME);
print("ready");
Gtk.main();`;

test("a dialog that saves begins in the user's documents", async () => {
  const { folder } = prepared;
  writeFileSync(join(folder, "user-dirs.dirs"), `XDG_DOCUMENTS_DIR="${folder}/pages"`);
  // The host takes its environment from this process when it starts, so the variable is needed
  // only around `start`.
  vi.stubEnv("XDG_CONFIG_HOME", folder);
  const other = await prepared.start();
  vi.unstubAllEnvs();
  const chosen = vi.fn();
  void other.chooseSaveFile({ title: "", defaultPath: "new.txt" }).then(chosen);
  await eventually(() => {
    // Pressed again at every attempt, since the dialog may not be open yet at the first.
    execFileSync("xdotool", ["key", "Return"]);
    expect(chosen).toHaveBeenCalledWith(join(folder, "pages/new.txt"));
  });
  await other.shutDown();
});

test("no collection of the host's garbage is left half done, which could stop it for good", async () => {
  const log = join(prepared.folder, "garbage.txt");
  // Set only while this host starts, so that no other host writes to the same log.
  process.env.MOZ_GCTIMER = log;
  const other = await prepared.start();
  delete process.env.MOZ_GCTIMER;
  const window = await open(other);
  window.onMessage(async (text) => text);
  // Six characters but eight bytes in UTF-8 each time: 12 million characters, 16 million bytes.
  const text = "Größe ".repeat(2_000_000);
  await window.runScript(`text = "Größe ".repeat(2_000_000), 0`);
  const works = [
    "bridge.sendMessage(text)",
    "load('/~echo/', { method: 'POST', body: text })",
    "Promise.all(Array.from({ length: 30 }, () => bridge.sendMessage(text.slice(0, 1e6))))",
  ];
  for (const work of works) {
    await window.runScript(`seen = [], ${work}.then(() => seen.push("done")), 0`);
    await eventually(async () => expect(await seen(window)).toContain("done"));
  }
  await other.clipboard.writeText(text);
  expect((await other.clipboard.readText()).length).toBe(text.length);
  for (let index = 0; index < 10; index += 1) window.post(text.slice(0, 1_000_000));
  // One "done" from the last of the works, which emptied the list, and the ten posted texts.
  await eventually(async () => expect((await seen(window)).length).toBe(11));
  await other.shutDown();
  // Takes from each slice its reason and the state it began in. The log is read after the
  // shutdown, when the host adds nothing more.
  const slices = readFileSync(log, "utf8").matchAll(/Reason: (\w+)\n[^-]*State: (\w+) ->/g);
  // A slice that doesn't begin in "NotActive" continues a collection that an earlier slice left
  // unfinished. Only those with the reason "API" may do so.
  const later = [...slices].filter(([, , state]) => state !== "NotActive");
  expect(later.map(([, reason]) => reason).filter((reason) => reason !== "API")).toEqual([]);
  // On a busy machine these texts take a while.
}, 240_000);

test("tells when the host is lost, and the host ends with the back end", async () => {
  const other = await prepared.start();
  const window = await open(other);
  const lost = vi.fn();
  other.onLost(lost);
  // The shared desktop's host is in the list as well; the last one is the host started just now.
  const [host] = hosts()
    .filter((pid) => pid !== undefined)
    .slice(-1);
  process.kill(Number(host), "SIGKILL");
  await eventually(() => expect(lost).toHaveBeenCalledOnce());
  expect(window.destroyed).toBe(true);

  const orphan = prepared.startProcess().child as ChildProcess;
  const ended = new Promise((resolve) => orphan.once("exit", resolve));
  // Closing this pipe is what the host would notice if the back end had died. It has to exit by
  // itself, with code 0 and without a signal.
  (orphan.stdio[4] as NodeJS.WritableStream).end();
  expect(await ended).toBe(0);
});

/** The window hosts that this test process started, oldest first. */
function hosts(): string[] {
  // The kernel lists the children of the main thread with a space after each, so the last piece is
  // empty. The folder in the command line tells hosts from other children.
  const children = readFileSync(`/proc/${process.pid}/task/${process.pid}/children`, "utf8");
  return children
    .split(" ")
    .filter((pid) => pid && readFileSync(`/proc/${pid}/cmdline`, "utf8").includes(prepared.folder));
}

test.each([
  ["DESKTOP_NO_DISPLAY", { DISPLAY: ":9999" }],
  ["DESKTOP_NO_DISPLAY", { DISPLAY: "" }],
  ["DESKTOP_PACKAGES_MISSING", { PATH: "/nowhere" }],
])("says with %s why it can't start", async (code, environment) => {
  const before = { ...process.env };
  Object.assign(process.env, environment);
  // The failure is kept as a value, so the environment is put back before an expectation can
  // throw.
  const failure = await prepared.start().then(
    () => undefined,
    (error) => error,
  );
  Object.assign(process.env, before);
  expect(failure).toMatchObject({ code });
});

test("what the host said before it ended is told, also when nobody listened yet", async () => {
  const options = { pagesFolder: "", dataFolder: "", automation: false };
  const broken = startHostProcess(join(prepared.folder, "nowhere.js"), options);
  // The host has ended before `startDesktop` sees it, and the spy is set only afterwards. What the
  // spy catches must therefore have been kept until then.
  await broken.end;
  const told = vi.spyOn(process.stderr, "write").mockReturnValue(true);
  await expect(startDesktop(broken, ADDRESSES)).rejects.toThrow("The window host ended");
  // Read before the spy is restored, which also clears its calls. Restoring comes before the last
  // expectation, so that a failure can be printed.
  const texts = told.mock.calls.join();
  told.mockRestore();
  expect(texts).toContain("nowhere.js");
});
