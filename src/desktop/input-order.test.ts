/*
 * Drives a real window with xdotool and checks that presses, keys and wheel turns which a busy
 * page hears late still act as if heard in time. The page notes what it hears in `events`, and the
 * tests read that list, the selection or the scrolled rows back through `run`. Input arrives some
 * time after `hands` returns, so most checks are repeated by `eventually`. One window serves all
 * tests: `beforeEach` clears its traces, and the test that blocks the page for good has to stay
 * last.
 */
import { execFileSync } from "node:child_process";
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test } from "vitest";
import type { Desktop, DesktopWindow } from "./desktop";
import { eventually, openPage, prepareDesktop, type TestDesktop } from "./test-desktop";

let prepared: TestDesktop;
let desktop: Desktop;
let window: DesktopWindow;

const PRELOAD = `
import { createChildViews } from "./page/child-views";
import { connectWindowDrag } from "./page/window-drag";
const views = createChildViews();
const events = [];
views.listen((event) => event.kind === "message" && events.push("view: " + event.message));
addEventListener("dragstart", ({ dataTransfer }) => dataTransfer.setData("text/plain", "piece"));
addEventListener("dragover", (event) => event.target.id !== "title" && event.preventDefault());
addEventListener("drop", ({ target }) => events.push("dropped on " + target.id));
addEventListener("click", ({ target }) => events.push("clicked " + target.id));
addEventListener("DOMContentLoaded", connectWindowDrag);
Object.assign(window, { views, events });`;

const ROWS = Array.from({ length: 50 }, (_, row) => `<div id="row ${row}">${row}</div>`).join("");
const PAGE = `<!doctype html><style>
  body { margin: 0 300px 0 0; font: 20px/40px monospace }
  body > * { display: block; box-sizing: border-box; height: 40px; margin: 0 }
  #text { padding-left: 40px }
  #close { position: fixed; top: 20px; right: 310px; width: 40px }
  #rows { height: 200px; overflow-y: scroll }
</style>
<div id="title" data-window-drag>title</div>
<button id="close" data-window-close></button>
<input id="field">
<p id="text">one two three</p>
<div id="rows">${ROWS}</div>
<div id="piece" draggable="true">piece</div>
<div id="place">place</div>`;
/**
 * Heights at the middle of each line. Blocks are 40 high except the rows, which take 120 to 320,
 * so the piece's middle is 320 + 20 = 340.
 */
const [TITLE, FIELD, TEXT, ROW, PIECE, PLACE] = ["20", "60", "100", "140", "340", "380"];

const PLUGIN = `<!doctype html><input style="height: 200px"><script>
addEventListener("input", ({ target }) => parent.postMessage(target.value, "*"));
parent.postMessage("here", "*");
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
  window = await openPage(desktop, prepared, { x: 0, y: 0, width: 800, height: 600 });
  await run("views.open('one', 'a-plugin://one/index.html')");
  // The view takes x from 500 to 800, the margin that the page leaves free; the case with two
  // words clicks at 600 to reach it.
  await run("views.place('one', { top: 0, right: 0, bottom: 0, width: 300 }, [])");
  await eventually(async () => expect(await run("events")).toContain("view: here"));
});
// Empties the list in place, as the page's listeners hold this very array.
beforeEach(() => run("events.splice(0), getSelection().empty(), (rows.scrollTop = 0)"));
afterAll(async () => {
  await desktop?.shutDown();
  await prepared?.remove();
});

const run = (source: string) => window.runScript(source);
const hands = (...actions: string[]) =>
  execFileSync(
    "xdotool",
    actions.flatMap((action) => action.split(" ")),
  );

/**
 * The loop starts 20 ms later so that `run` still gets its answer. After 50 ms it is under way,
 * with some 470 of its 500 ms left for input to pile up.
 */
async function keepBusy(): Promise<void> {
  await run("setTimeout(() => { for (const end = Date.now() + 500; Date.now() < end; ); }, 20), 0");
  await delay(50);
}

/** With steps between, as a hand does it. */
const drag = (y: string, [from, ...steps]: number[], endY = y) =>
  [`mousemove ${from} ${y} mousedown 1`, ...steps.map((x) => `mousemove ${x} ${endY} sleep 0.02`)]
    .concat("mouseup 1")
    .join(" ");

const TURNS = "click --repeat 5 --delay 5 5";
const FIRST_ROW = `mousemove 60 ${ROW}`;
/** The row that is under the pointer at last. */
const SHOWN_ROW = `events.concat(document.elementFromPoint(60, ${ROW}).id)`;

/**
 * What the hands do, what is then read from the page, and what that must be. The places in the
 * text count on characters about 12 pixels wide: it starts at 40, so "one two" ends near 40 + 7 *
 * 12 = 124, and 100 lies in "two".
 */
const CASES: Record<string, [actions: string, source: string, expected: unknown]> = {
  "a double click": [
    `mousemove 100 ${TEXT} click --repeat 2 --delay 20 1`,
    "String(getSelection())",
    "two",
  ],
  "a selection": [drag(TEXT, [40, 60, 80, 100, 125]), "String(getSelection())", "one two"],
  "a click after the wheel": [
    `${FIRST_ROW} ${TURNS} sleep 0.3 click 1`,
    SHOWN_ROW,
    ["clicked row 9", "row 9"],
  ],
  "a click before the wheel": [
    `${FIRST_ROW} click 1 ${TURNS}`,
    SHOWN_ROW,
    ["clicked row 0", "row 9"],
  ],
  "a drag": [drag(PIECE, [20, 30, 40, 50, 60], PLACE), "events", ["dropped on place"]],
  "a click after a drag that nothing took": [
    `${drag(PIECE, [20, 30, 40, 50, 60], TITLE)} sleep 3 click 1 ${FIRST_ROW} click 1`,
    "events",
    ["clicked title", "clicked row 0"],
  ],
  "a word here and one in another view": [
    `mousemove 60 ${FIELD} click 1 key a b mousemove 600 60 click 1 key c d`,
    "[field.value, events.at(-1)]",
    ["ab", "view: cd"],
  ],
};

test.each(Object.entries(CASES))(
  "%s comes to a busy page as it was done",
  async (_what, [actions, source, expected]) => {
    await keepBusy();
    // What comes first keeps the page from hearing the rest at once.
    hands("key Shift_L", actions);
    await eventually(async () => expect(await run(source)).toEqual(expected));
  },
);

test("a click after the wheel means what lies there once a page that is busy again and again has scrolled", async () => {
  // Busy for 300 of every 420 ms, so input can fall into a pause or into a loop; the eight turns
  // below meet different moments.
  const busy =
    "setInterval(() => { for (const end = Date.now() + 300; Date.now() < end; ); }, 420)";
  await run(`window.busy = ${busy}, 0`);
  // Without this the following tests would get a page that is still busy.
  onTestFinished(() => void run("clearInterval(busy), 0"));
  for (let turn = 0; turn < 8; turn += 1) {
    await run("events.splice(0), (rows.scrollTop = 0)");
    hands(FIRST_ROW, TURNS, "sleep 0.2 click 1");
    await eventually(async () => expect(await run("events")).toHaveLength(1));
    expect(await run(SHOWN_ROW)).toEqual(["clicked row 9", "row 9"]);
  }
});

test("the window follows the pointer only while the button is held", async () => {
  const held = drag(TITLE, [100, 110, 120, 130]);
  await keepBusy();
  hands(held);
  // Outlasts the loop of 500 ms, so the page hears the press only when the button is long up.
  await delay(700);
  hands("mousemove 200 60");
  // A press at the edge that the host comes to late.
  process.kill(host(), "SIGSTOP");
  hands(`mousemove 2 ${TEXT} click 1`);
  process.kill(host(), "SIGCONT");
  await delay(200);
  hands(`mousemove 60 ${ROW} click 1`);
  // Waits for the last click, so that the bounds are read after the earlier presses had their
  // chance to move or resize the window.
  await eventually(async () => expect(await run("events")).toContain("clicked row 0"));
  expect(window.bounds).toEqual({ x: 0, y: 0, width: 800, height: 600 });

  // A machine that is busy may come to it late again.
  await eventually(() => {
    hands(held);
    expect(window.bounds.x).toBeGreaterThan(0);
  });
});

test("a press on the close button closes the window by itself only when the page doesn't hear it", async () => {
  let requests = 0;
  window.on("close-request", (request) => {
    requests += 1;
    request.prevent();
  });
  const pressClose = () => {
    const { x, y } = window.bounds;
    // The bounds count because the test before has moved the window. Within it the button spans
    // 450 to 490 across and 20 to 60 down, so its middle is at 470 and 40.
    hands(`mousemove ${x + 800 - 330} ${y + 40} click 1`);
  };
  await keepBusy();
  pressClose();
  await delay(3500);
  expect([requests, await run("events")]).toEqual([0, ["clicked close"]]);

  // The page hears nothing more after this. The timer lets the script itself end first, so that
  // `run` returns.
  await run("setTimeout(() => { for (;;); }), 0");
  pressClose();
  await eventually(() => expect(requests).toBe(1));
});

/**
 * Looks through the children of this process's main thread in Linux's `/proc`. With no match the
 * result is NaN, which `process.kill` refuses.
 */
function host(): number {
  const children = readFileSync(`/proc/${process.pid}/task/${process.pid}/children`, "utf8");
  const isHost = (id: string) => readFileSync(`/proc/${id}/cmdline`, "utf8").includes("host.js");
  return Number(children.trim().split(" ").find(isHost));
}
