/*
 * Opens real windows with plugin views in them and checks who gets the mouse, the keys, the
 * messages and the screen. The page and the view both report into the page's `events` list, which
 * the tests read by running scripts in the window. Input comes from xdotool and colours are read
 * with gjs, so a display is needed on which both work. All tests share one desktop, but each gets
 * a new window whose view "one" has already said "here". Since input and messages take time, most
 * checks are repeated until they hold.
 */
import { execFileSync } from "node:child_process";
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from "vitest";
import type { Desktop, DesktopWindow } from "./desktop";
import { eventually, openPage, prepareDesktop, type TestDesktop } from "./test-desktop";

let prepared: TestDesktop;
let desktop: Desktop;
let window: DesktopWindow;

/**
 * Small messages are noted bare, so a test can wait for "here" itself. Messages of size 100 or
 * more and all other events are noted whole, with key, kind and size.
 */
const PRELOAD = `
import { createChildViews } from "./page/child-views";
const views = createChildViews();
const events = [];
const note = (event) => events.push(event);
views.listen(() => {});
views.listen((event) => note(event.kind === "message" && event.size < 100 ? event.message : event));
addEventListener("resize", () => note("page: resized"));
addEventListener("click", ({ clientX, clientY }) => note("page: click " + clientX + " " + clientY));
addEventListener("keydown", ({ key }) => note("page: " + key));
Object.assign(window, { views, events });`;

/**
 * `#rest` leaves the right 300 pixels free for the view. In a window 800 wide the notice covers x
 * 550 to 750 and y 250 to 350, so it lies over the view's hole.
 */
const PAGE = `<!doctype html><style>
  #rest { position: fixed; inset: 0 300px 0 0; background: white }
  #notice { position: fixed; top: 250px; right: 50px; width: 200px; height: 100px; background: blue }
</style>
<div id="rest"><input autofocus></div><div id="notice" hidden></div>`;

/** Runs what it is told to, and reports what the user does. */
const PLUGIN = `<!doctype html><button></button><input id="input"><script>
let odd = false;
const say = (what) => parent.postMessage(what, "*");
addEventListener("message", ({ data }) => new Function(data)());
addEventListener("click", ({ clientX, clientY }) => say("view: click " + clientX + " " + clientY));
addEventListener("keydown", ({ key }) => say("view: " + key + " in " + document.activeElement.localName));
say("here");
</script>`;

beforeAll(async () => {
  prepared = await prepareDesktop(PRELOAD, {
    segments: {},
    schemes: {
      "a-plugin": async () => ({ status: 200, contentType: "text/html", body: PLUGIN }),
    },
  });
  writeFileSync(join(prepared.pages, "page.html"), PAGE);
  desktop = await prepared.start();
});

// The view says "here" after adding its message listener, so from then on `tell` reaches it.
beforeEach(async () => {
  window = await openPage(desktop, prepared, { x: 0, y: 0, width: 800, height: 600 });
  await run("views.open('one', 'a-plugin://one/index.html')");
  await happens("here");
});

afterEach(() => window.destroy());

afterAll(async () => {
  await desktop?.shutDown();
  await prepared?.remove();
});

/**
 * The script's value is 0, whatever the source yields. The source must be an expression, so
 * several steps are joined by commas.
 */
const run = (source: string) => window.runScript(`${source}, 0`);
/**
 * Quoted as a string literal for the page's script; the view then runs the text as a function
 * body.
 */
const tell = (source: string) => run(`views.post('one', ${JSON.stringify(source)})`);
/**
 * In a window of 800 by 600 the hole spans x 500 to 800 and y 50 to 550. `covered` is source text:
 * a list of rectangles in page coordinates, or 'all'.
 */
const place = (covered: string) =>
  run(`views.place('one', { top: 50, right: 0, bottom: 50, width: 300 }, ${covered})`);
const press = (action: string) => execFileSync("xdotool", action.split(" "));
const latest = () => window.runScript("events.at(-1) ?? null");

/**
 * Looks only at the last event, so it fails if something else is noted after the expected one.
 */
const happens = (what: unknown) => eventually(async () => expect(await latest()).toEqual(what));

/** What was asked for just before may still be on its way, so the user tries again. */
const answers = (action: string, what: string) =>
  eventually(async () => {
    // Pressed anew at each try, so the action must be one that may be repeated.
    press(action);
    expect(await latest(), action).toBe(what);
  });

/**
 * Takes the first child page, so it is meant for a window with one view.
 */
async function processOfView(): Promise<number> {
  const [page] = await window.childPages();
  expect(page?.address).toBe("a-plugin://one/index.html");
  expect(page?.memory).toBeGreaterThan(1e6);
  return page?.process ?? 0;
}

/**
 * Signal 0 does nothing to the process and only asks whether it exists; ESRCH says that it does
 * not.
 */
const ends = (id: number) => eventually(() => expect(() => process.kill(id, 0)).toThrow("ESRCH"));

test("the mouse belongs to the view in its hole, but for what the page covers there", async () => {
  await place("[]");
  // The view counts from the corner of its hole at 500, 50, so 600, 100 becomes 100, 50.
  await answers("mousemove 600 100 click 1", "view: click 100 50");
  await answers("mousemove 600 40 click 1", "page: click 600 40");
  // The hole keeps its distance from the right and bottom edges and now spans x 700 to 1000 and y
  // 50 to 650. So 600 belongs to the page, and 900, 640 becomes 200, 590 in the view.
  window.setContentSize(1000, 700);
  await answers("mousemove 600 100 click 1", "page: click 600 100");
  await answers("mousemove 900 640 click 1", "view: click 200 590");
  // Covers x 850 to 900 and y 100 to 150. The point 860, 110 lies inside it, while 910, 110 is
  // just to its right.
  await place("[{ x: 850, y: 100, width: 50, height: 50 }]");
  await answers("mousemove 860 110 click 1", "page: click 860 110");
  await answers("mousemove 910 110 click 1", "view: click 210 60");
  await place("'all'");
  await answers("mousemove 910 110 click 1", "page: click 910 110");
});

test("a long message arrives whole, and before the next one", async () => {
  // Each emoji takes four bytes in UTF-8, so the text has 400,000 bytes. The comparison is sent
  // right after it and is true only if the text has arrived first and whole.
  await tell(`odd = ${JSON.stringify("😀".repeat(100_000))}`);
  await tell("say(odd === '😀'.repeat(100_000))");
  await happens(true);

  await tell("addEventListener('message', ({ data }) => data.text && say(data))");
  const post = (pieces: string) =>
    `views.postLong('one', { id: 1 }, 'text', (async function* () { ${pieces} })())`;
  // The pieces break off after an opening quote. The next message has the same id, so a leftover
  // of this one would show in its text.
  await run(
    `${post(`yield '"a'; throw new Error("gone")`)}.catch(({ message }) => events.push(message))`,
  );
  await happens("gone");
  await run(post(`yield '"a'; yield 'b"'`));
  await happens({ id: 1, text: "ab" });

  await tell(`say({ id: 2, params: ['"😀'.repeat(60_000)] }); say("next")`);
  await happens("next");
  // Long `params` arrive as the bytes of their JSON, apart from the message, which keeps only its
  // id. They are at -2 because "next" must come after them.
  const isWhole = `JSON.parse(new TextDecoder().decode(events.at(-2).params))[0] === '"😀'.repeat(60_000)`;
  expect(await window.runScript(`[events.at(-2).message, ${isWhole}]`)).toEqual([{ id: 2 }, true]);
});

test("long messages arrive whole when Tab leads out of the view among their pieces", async () => {
  await place("[]");
  await answers("mousemove 600 100 click 1", "view: click 100 50");
  const ids = [1, 2, 3];
  // The input is the last element that can have the focus, so Tab from there leaves the view.
  await tell(
    `input.focus(); for (const id of [${ids}]) say({ id, params: "x".repeat(1_000_000) })`,
  );
  const lengths = () =>
    window.runScript("events.flatMap(({ params }) => (params ? [params.length] : []))");
  // Once the first message is in, the others may still be on their way, and Tab is pressed among
  // them.
  await eventually(async () => expect(await lengths()).not.toEqual([]));
  press("key Tab");
  // A million letters and the two quotes of their JSON.
  await eventually(async () => expect(await lengths()).toEqual(ids.map(() => 1_000_002)));
  expect(await window.runScript("events.some(({ kind }) => kind === 'left')")).toBe(true);
});

test("the view fills its hole, whatever the page shows above it for a while", async () => {
  // Repaints the view every 20 milliseconds in two shades, both of which `colorsAt` calls yellow.
  await tell(
    "setInterval(() => { document.body.style.background = (odd = !odd) ? '#ff0' : '#fe0' }, 20)",
  );
  await place("[]");
  await run("views.redraw()");
  await eventually(() => expect(colorsAt(600, 300)).toEqual(["yellow"]));
  window.setContentSize(780, 580);
  // Checked at once and without another try: all 20 pictures after the resize must be yellow, so a
  // single flash of the page's white fails.
  expect(colorsAt(600, 300, 20)).toEqual(["yellow"]);

  await run("notice.hidden = false, views.redraw()");
  await eventually(() => expect(colorsAt(600, 300)).toEqual(["blue"]));
  expect(colorsAt(600, 200)).toEqual(["yellow"]);
  // Emptied so that the last check proves that hiding the notice caused no event at all, not even
  // a resize of the page.
  await run("events.splice(0), (notice.hidden = true), views.redraw()");
  await eventually(() => expect(colorsAt(600, 300)).toEqual(["yellow"]));
  expect(await window.runScript("events")).toEqual([]);
});

/** The different colours that the display shows at this place in a row of pictures. */
function colorsAt(x: number, y: number, pictures = 1): string[] {
  const source = [COLORS, String(x), String(y), String(pictures)];
  const colors = execFileSync("gjs", ["-c", ...source], { encoding: "utf8" })
    .trim()
    .split("\n");
  const names = colors.map((color) => {
    const [red = 0, green = 0, blue = 0] = color.split(",").map(Number);
    if (red === 255 && green >= 238 && blue === 0) return "yellow";
    return red === 0 && green === 0 && blue === 255 ? "blue" : color;
  });
  // Equal colours fall together, so one name in the result means that no picture differed.
  return [...new Set(names)];
}

/**
 * Reads one pixel of the whole display per picture, with 20 milliseconds between them; 20 pictures
 * take at least 0.4 seconds.
 */
const COLORS = `
imports.gi.versions.Gtk = "3.0";
const { Gdk, GLib, Gtk } = imports.gi;
Gtk.init(null);
const [x, y, pictures] = ARGV.map(Number);
for (let count = 0; count < pictures; count += 1) {
  const picture = Gdk.pixbuf_get_from_window(Gdk.get_default_root_window(), x, y, 1, 1);
  print(picture.get_pixels().slice(0, 3).join());
  GLib.usleep(20_000);
}`;

test("keys reach a view only by the user's will, and Tab leads in and out", async () => {
  await place("[]");
  // The view tries to take the keyboard every 5 milliseconds while the user types into the page.
  await tell("grab = setInterval(() => { focus(); input.focus(); }, 5); say('grabs')");
  await happens("grabs");
  press("mousemove 100 100 click 1");
  await happens("page: click 100 100");
  press("key --delay 50 a b c d");
  await happens("page: d");
  // The view reports each key it gets as text with "view" in it, so an empty list means that none
  // of the letters went there.
  expect(
    await window.runScript("events.filter((event) => String(event).includes('view'))"),
  ).toEqual([]);

  await tell("clearInterval(grab); input.blur(); say('rests')");
  await happens("rests");
  // 'before' puts the focus ahead of the first element: the letter lands in the body and the next
  // Tab reaches the button. Two more Tabs pass the input and lead out.
  await run("views.focus('one', 'before')");
  await answers("key a", "view: a in body");
  await run("views.hasFocus('one').then((has) => events.push(has))");
  await happens(true);
  press("key Tab a");
  await happens("view: a in button");
  press("key Tab Tab");
  await answers("key a", "page: a");
  // 'after' is the other end, from which shift+Tab reaches the input, the last element.
  await run("views.focus('one', 'after')");
  press("key shift+Tab");
  await answers("key a", "view: a in input");
  // Covering the whole view also takes the keyboard from it.
  await place("'all'");
  await answers("key a", "page: a");
  await run("views.hasFocus('one').then((has) => events.push(has))");
  await happens(false);
});

test("a view can neither swamp the window's page nor hold it up", async () => {
  await tell("say({ type: 'request', id: 'r1', text: 'x'.repeat(1048576) })");
  // The page gets the message without its long text, but `size` still counts the full JSON: the
  // length with an empty text plus 1,048,576.
  const size = JSON.stringify({ type: "request", id: "r1", text: "" }).length + 1048576;
  await happens({ key: "one", kind: "message", message: { type: "request", id: "r1" }, size });
  // An object that contains itself has no JSON, so its size is given as the largest safe integer.
  await tell("const loop = { id: 'r2' }; loop.loop = loop; say(loop)");
  await happens(expect.objectContaining({ message: { id: "r2" }, size: Number.MAX_SAFE_INTEGER }));

  // JSON leaves out named properties of an array, so this message counts as small and is noted
  // bare.
  await tell("say(Object.assign(['list'], { params: 'x'.repeat(1048576) }))");
  await happens(["list"]);

  await tell("for (let i = 0; i < 10_000; i += 1) say(i)");
  await happens({ key: "one", kind: "flooded" });

  const id = await processOfView();
  // The stopped process can answer nothing. Placing, posting, focusing and closing must still not
  // hold up the page, and closing must end the process.
  process.kill(id, "SIGSTOP");
  await place("[]");
  const start = Date.now();
  await run("views.post('one', 'x'), views.focus('one', 'before'), views.close('one')");
  await answers("key a", "page: a");
  expect(Date.now() - start).toBeLessThan(5000);
  await ends(id);
});

test("views together get half of the window's time, and none is ended for what others send", async () => {
  await run("['two', 'three'].map((key) => views.open(key, 'a-plugin://one/index.html'))");
  const count = (what: string) =>
    window.runScript(`events.filter((event) => event === "${what}").length`) as Promise<number>;
  // One "here" was noted before the test began, and two come from the new views.
  await eventually(async () => expect(await count("here")).toBe(3));
  // Alone, each of them would be done in six seconds.
  const flood = JSON.stringify("for (let i = 0; i < 3000; i += 1) say('flood')");
  await run(`['one', 'two', 'three'].map((key) => views.post(key, ${flood}))`);
  await happens("flood");
  const start = Date.now();
  await delay(2000);
  const heard = await count("flood");
  // Each has a burst at the beginning.
  expect(heard).toBeLessThan((Date.now() - start) / 2 + 150);
  expect(heard).toBeGreaterThan(150);
  expect(await window.runScript("events.some(({ kind }) => kind === 'flooded')")).toBe(false);
});

test("a view ends with its process, with the page that opened it and with the window", async () => {
  process.kill(await processOfView(), "SIGKILL");
  await happens({ key: "one", kind: "ended" });
  await run("views.open('one', 'a-plugin://one/index.html')");
  await happens("here");
  const first = await processOfView();
  window.reload({ force: true });
  await ends(first);
  expect(await window.childPages()).toEqual([]);
  // Tried again because the page is still loading after the reload and may not have `views` yet.
  await eventually(() => run("views.open('one', 'a-plugin://one/index.html')"));
  await happens("here");
  // The view is now caught in an endless loop and cannot help in closing, yet destroying the
  // window must end its process.
  await tell("for (;;);");
  const second = await processOfView();
  window.destroy();
  await ends(second);
});

test("a hidden view that must stay awake keeps the pace of its timers", async () => {
  // Opened without a place, so it stays hidden. The events are emptied first, so that "here" can
  // only come from the newly opened view.
  await run("events.splice(0), views.open('one', 'a-plugin://one/index.html', { awake: true })");
  await happens("here");
  await tell("let n = 0; setInterval(() => { n += 1; }, 20); setTimeout(() => say({ n }), 1500)");
  await happens({ n: expect.any(Number) });
  // Full pace would give about 75 in 1.5 seconds, while a timer slowed to once a second would give
  // 1 or 2. The low bound leaves room for a busy machine.
  expect(await window.runScript("events.at(-1).n")).toBeGreaterThan(3);
});
