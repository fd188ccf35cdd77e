import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { Desktop, DesktopWindow } from "./desktop";
import { eventually, prepareDesktop, type TestDesktop } from "./test-desktop";

let prepared: TestDesktop;
let desktop: Desktop;
let window: DesktopWindow;

const PRELOAD = `
import { createChildViews } from "./page/child-views";
const views = createChildViews();
const events = [];
views.listen((event) => events.push(event));
Object.assign(window, { views, events });`;

/** Answers every message with itself; what it is told to run, it runs. */
const PLUGIN = `<!doctype html><script>
addEventListener("message", ({ data }) => {
  if (data.run) new Function(data.run)();
  else parent.postMessage({ heard: data }, "*");
});
parent.postMessage("here", "*");
</script>`;

beforeAll(async () => {
  prepared = await prepareDesktop(PRELOAD, {
    segments: {},
    schemes: {
      "a-plugin": async () => ({ status: 200, contentType: "text/html", body: PLUGIN }),
    },
  });
  writeFileSync(join(prepared.pages, "page.html"), "<!doctype html><input>");
  desktop = await prepared.start();
  window = desktop.createWindow({
    page: "page.html",
    preload: prepared.preload,
    background: "#ffffff",
  });
  window.on("ready", () => window.show());
  await new Promise<void>((resolve) => window.on("loaded", resolve));
}, 30_000);

afterAll(async () => {
  await desktop?.shutDown();
  await prepared?.remove();
});

const run = (source: string) => window.runScript(`${source}, 0`);
const events = () => window.runScript("events") as Promise<unknown[]>;

test("a page in a view of its own and the window's page exchange messages", async () => {
  await run("views.open('one', 'a-plugin://one/index.html')");
  await eventually(async () =>
    expect(await events()).toEqual([{ key: "one", kind: "message", message: "here", size: 6 }]),
  );
  await run("views.post('one', { text: 'Grüße' })");
  const message = { heard: { text: "Grüße" } };
  await eventually(async () =>
    expect(await events()).toContainEqual(expect.objectContaining({ key: "one", message })),
  );
  const [page] = await window.childPages();
  expect(page).toMatchObject({ address: "a-plugin://one/index.html", process: expect.any(Number) });
  expect(page?.memory).toBeGreaterThan(1e6);
  await run("views.close('one')");
  await eventually(async () => expect(await window.childPages()).toEqual([]));
  await eventually(() => expect(() => process.kill(page?.process ?? 0, 0)).toThrow("ESRCH"));
});
