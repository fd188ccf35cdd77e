// The whole road between a page's bridge object and the back end's handlers, without a window.
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import type { DesktopWindow } from "../desktop/desktop";
import { describeFailure } from "../i18n/main/system-errors";
import type { SearchDocument, TreeNode } from "../wiki/common/records";
import { MAIN_WINDOW_MEMBERS } from "./common/main-window-members";
import { channelsOf } from "./common/member";
import { WIZARD_MEMBERS } from "./common/wizard-members";
import {
  anyValue,
  createRequestRegistry,
  fromAnyWindow,
  fromMainWindow,
  fromWizard,
  inWiki,
  type RequestRegistry,
} from "./main/registry";
import { connectWindow, exchangeBytes, sendEvent } from "./main/window-bridge";
import { askAhead, createBridgeObject, listenForEvents } from "./page/bridge-object";
import { cleanIpcError } from "./page/request-error";

/**
 * vi.mock runs before the imports, so the state its factory uses has to be hoisted with it. Until
 * a window is connected, `send` rejects and `post` drops its text.
 */
const page = vi.hoisted(() => ({
  send: (_text: string): Promise<string> => Promise.reject(new Error("no back end")),
  post: (_text: string): void => {},
  sent: [] as string[],
}));

// Both functions go through `page` at the moment of the call, so each test can put its own window
// behind the same mocked module.
vi.mock("../desktop/page/transport", () => ({
  sendMessage: (text: string) => {
    page.sent.push(text);
    return page.send(text);
  },
  // A later listener replaces the earlier one: listening again before each test does not deliver
  // an event twice.
  onPosted: (listener: (text: string) => void) => {
    page.post = listener;
  },
}));

const EMPTY = new Uint8Array();
/**
 * One bridge object serves all tests, while registry and window are made anew before each of them.
 */
const api = createBridgeObject(MAIN_WINDOW_MEMBERS);
let registry: RequestRegistry;
let window: DesktopWindow;
/**
 * Read anew for each message, so a test can change the sending frame between two calls.
 */
let mainFrame: boolean;
let locked: boolean;
/**
 * Only its identity counts: no page is connected to it, and tests name it as the asking window.
 */
const wizard = { destroyed: false } as DesktopWindow;

beforeEach(() => {
  page.sent = [];
  mainFrame = true;
  locked = false;
  // The callback runs when the bridge registers its message handler, not here. Connecting the
  // window a second time therefore replaces the handler that the page reaches.
  window = fakeWindow((handler) => {
    page.send = (text) => handler(text, { mainFrame });
  });
  // The registry gets functions instead of values, so that a later change of `locked` reaches it.
  registry = createRequestRegistry({
    getMainWindow: () => window,
    getWizardWindow: () => wizard,
    isAppLocked: () => locked,
    requireOpenWiki: () => "/wiki",
    describeFailure,
  });
  connectWindow(window, registry, channelsOf(MAIN_WINDOW_MEMBERS));
  listenForEvents();
  // Bytes go straight to the back end's exchange and leave no entry in `page.sent`, which counts
  // messages alone. `window` is read at each call and so belongs to the running test.
  vi.stubGlobal("fetch", async (path: string, { method = "GET", body = EMPTY } = {}) => {
    const request = { scheme: "vrelka", host: "app", path, query: "", method, window, body };
    const response = await exchangeBytes(request);
    return new Response(response.body as BodyInit);
  });
});

function fakeWindow(connect: (handler: Parameters<DesktopWindow["onMessage"]>[0]) => void) {
  return {
    destroyed: false,
    onMessage: connect,
    // Looks up `page.post` only when posting, because the window is made before the page starts to
    // listen.
    post: (text: string) => page.post(text),
  } as unknown as DesktopWindow;
}

test("hands over exactly the declared arguments, and values that JSON would lose", async () => {
  const received: unknown[][] = [];
  registry.add({
    "fs:setProjectSetting": fromMainWindow([anyValue, anyValue, anyValue], (...args) => {
      received.push(args);
      return { saved: true, config: { wide: Number.NaN, absent: undefined, $: "kept" } };
    }),
  });
  const value = { list: [1, undefined, null], bytes: new Uint8Array([1, 2, 255]) };
  const call = api.fs.setProjectSetting as (...args: unknown[]) => Promise<{ config: unknown }>;
  const answer = await call("sidebarWidth", value, "too much");
  // The handler declares three arguments and the page sends two: "too much" stays behind and the
  // third arrives as undefined.
  expect(received).toEqual([["sidebarWidth", value, undefined]]);
  // NaN travels as a record with "$": "number". The config has a "$" of its own and is wrapped as
  // "record"; unwrapped, its "kept" would be read as a kind of value.
  expect(answer.config).toEqual({ wide: Number.NaN, $: "kept" });
});

test("refuses plugin frames, channels of other windows and changes to the object", async () => {
  const handler = vi.fn(() => "1.0.0");
  registry.add({ "app:getVersion": fromMainWindow([], handler) });
  mainFrame = false;
  await expect(api.getVersion()).rejects.toThrow(
    'IPC-Aufruf "app:getVersion" stammt nicht aus einem Fenster der App.',
  );
  expect(handler).not.toHaveBeenCalled();

  mainFrame = true;
  // The handler stays registered and the frame is the main one again; the call now fails because
  // the wizard's table does not list this channel.
  connectWindow(window, registry, channelsOf(WIZARD_MEMBERS));
  await expect(api.getVersion()).rejects.toMatchObject({ channel: "app:getVersion" });
  expect(handler).not.toHaveBeenCalled();
  // Object.assign throws where a member cannot be set. The nested `fs` is tried, since protecting
  // the outer object alone would leave it open.
  expect(() => Object.assign(api.fs, { readNote: null })).toThrow(TypeError);
});

test("each answer names who may ask, what the lock allows and what it needs", async () => {
  const add = () =>
    registry.add({
      any: fromAnyWindow([], () => "any"),
      main: fromMainWindow([], () => "main"),
      wizard: fromWizard([], () => "wizard"),
      wiki: inWiki([anyValue], (path, name) => `${path}/${name}`, { whileLocked: () => "locked" }),
    });
  add();
  expect(add).toThrow("has an answer already");
  // Asks the registry directly, so the channel list of a connected window plays no part here.
  const ask = (channel: string, asking = window) =>
    registry.invoke(channel, { window: asking, mainFrame: true }, ["a.md"]);
  expect(await ask("wiki")).toBe("/wiki/a.md");
  locked = true;
  // The lock changes only the `inWiki` answer, which now comes from `whileLocked`; the other two
  // do not look at it.
  expect(await Promise.all([ask("wiki"), ask("main"), ask("any")])).toEqual([
    ...["locked", "main", "any"],
  ]);
  expect(await Promise.all([ask("any", wizard), ask("wizard", wizard)])).toEqual(["any", "wizard"]);
  await expect(ask("wizard")).rejects.toThrow("nicht aus dem Einrichtungsfenster");
  for (const channel of ["main", "wiki"]) {
    await expect(ask(channel, wizard)).rejects.toMatchObject({ code: "IPC_SENDER_INVALID" });
  }
  // Has the same shape as the wizard window but is another object, so windows must be told apart
  // by identity.
  const stranger = { destroyed: false } as DesktopWindow;
  await expect(ask("any", stranger)).rejects.toThrow("nicht aus einem Fenster der App");
});

test("says in the user's language what the system refused, and keeps its own text", async () => {
  const folder = mkdtempSync(join(tmpdir(), "bridge-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  // The flag "wx" refuses an existing file: the first call creates a.md, the second fails with
  // EEXIST.
  const write = (name: string) => writeFileSync(join(folder, name), "x", { flag: "wx" });
  registry.add({
    "fs:deleteEntry": fromMainWindow([anyValue], (name) => write(String(name))),
    "fs:emptyTrash": fromMainWindow([], () => {
      try {
        write("gone/a.md");
      } catch (error) {
        // The system's error is only the cause here. The page still has to get three parts in
        // order: this sentence, the explanation of ENOENT and the system's own text.
        throw new Error("Der Papierkorb wurde nicht geleert.", { cause: error });
      }
    }),
  });
  await api.fs.deleteEntry("a.md");
  await expect(api.fs.deleteEntry("a.md")).rejects.toMatchObject({
    message: expect.stringMatching(/^Unter diesem Namen gibt es .*\n\nDetails: EEXIST: .*a\.md'$/s),
    code: "EEXIST",
  });
  await expect(api.fs.emptyTrash()).rejects.toThrow(
    /^Der Papierkorb wurde nicht geleert\.\n\nDie Datei .* ist nicht mehr da\..*ENOENT/s,
  );
});

// Each row holds the raw text, the expected message and the expected code. Leading class names go,
// even several in a row, and so does space at the end; if nothing would remain, the text stays
// untouched.
test.each([
  ["Error: ENOENT: no such file", "ENOENT: no such file", "ENOENT"],
  ["TypeError: Error: kaputt\nzweite Zeile ", "kaputt\nzweite Zeile", undefined],
  ["ENO: kurz", "ENO: kurz", undefined],
  ["EACCESs", "EACCESs", undefined],
  ["Error:  ", "Error:  ", undefined],
  ["VRELKA_WIKI_NOTE_CONFLICT: geändert", "VRELKA_WIKI_NOTE_CONFLICT: geändert", undefined],
])("cleans the failure %j", (text, message, code) => {
  const error = cleanIpcError("fs:readNote", text);
  expect([error.message, error.code, error.channel]).toEqual([message, code, "fs:readNote"]);
});

test("calls each subscription once, with the payload alone, until it ends", () => {
  const listener = vi.fn();
  const silent = vi.fn();
  const end = api.pluginsApi.onChanged(listener);
  // The same function a second time is a subscription of its own, so one event calls it twice.
  api.pluginsApi.onChanged(listener);
  api.designs.onPluginsChanged(silent);
  sendEvent(window, "plugins:changed", { id: "a" });
  expect(listener.mock.calls).toEqual([[{ id: "a" }], [{ id: "a" }]]);
  expect(silent.mock.calls).toEqual([[]]);
  end();
  // Ending twice must not take the other subscription along: two calls for "a" and one for "b"
  // make three.
  end();
  sendEvent(window, "plugins:changed", { id: "b" });
  expect(listener).toHaveBeenCalledTimes(3);
});

test("after the first time only changed notes travel, and the others stay the same objects", async () => {
  // 300 bodies of 50,000 two-byte letters are about 30 MB in UTF-8, enough to need several
  // portions.
  let documents = Array.from({ length: 300 }, (_, index) => ({
    relPath: `A/B/${index}.md`,
    body: "ü".repeat(50_000),
  })) as SearchDocument[];
  registry.add({ "fs:getSearchDocuments": fromMainWindow([], () => documents) });
  const first = await api.fs.getSearchDocuments();
  expect(first).toEqual(documents);
  expect(page.sent.length).toBeGreaterThan(2);

  page.sent = [];
  const changed = { ...documents[7], body: "neu" } as SearchDocument;
  // Document 299 moves to the front and also stays at the end, 7 is changed and 8 is dropped: 1 +
  // 7 + 1 + 291 are 300 again.
  documents = [documents[299], ...documents.slice(0, 7), changed, ...documents.slice(9)].map(
    (document) => document as SearchDocument,
  );
  const second = await api.fs.getSearchDocuments();
  expect(second).toEqual(documents);
  // Document 0 has moved from place 0 to 1 and must still be the object that the page already
  // held.
  expect(second[1]).toBe(first[0]);
  expect(page.sent).toHaveLength(1);
});

test("a tree asked for ahead is taken once, and not when it has become old", async () => {
  const note = (name: string): TreeNode[] => [
    { type: "note", name, relPath: name, frontmatter: {} },
  ];
  const answers = ["1.md", "2.md", "3.md", "4.md", "5.md"].map(note);
  // Each request uses up one name, so the name received tells how often the back end was asked.
  registry.add({ "fs:listTree": fromMainWindow([], () => answers.shift() ?? []) });
  askAhead("fs:listTree");
  expect([await api.fs.listTree(), await api.fs.listTree()]).toEqual([note("1.md"), note("2.md")]);

  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  askAhead("fs:listTree");
  vi.advanceTimersByTime(60_000);
  // The request ahead used up 3.md, which is too old after a minute; a fresh one brings 4.md.
  expect(await api.fs.listTree()).toEqual(note("4.md"));
});

test("a locked wiki answers no request ahead of its page", async () => {
  const tree: TreeNode[] = [{ type: "note", name: "a.md", relPath: "a.md", frontmatter: {} }];
  const listTree = vi.fn(() => tree);
  registry.add({ "fs:listTree": fromMainWindow([], listTree) });
  locked = true;
  askAhead("fs:listTree");
  // Gives the request time to reach the back end; without the wait the next check would pass too
  // early.
  await new Promise((resolve) => setTimeout(resolve));
  expect(listTree).not.toHaveBeenCalled();
  locked = false;
  expect(await api.fs.listTree()).toEqual(tree);
});

test("a tree arrives as it was, and stays the same object until something changes", async () => {
  const note = (relPath: string): TreeNode => ({
    type: "note",
    name: relPath.split("/").at(-1) ?? "",
    relPath,
    frontmatter: { title: relPath },
  });
  // Names that plain objects inherit must work as ordinary folder names and paths.
  const tree: TreeNode[] = [
    {
      type: "folder",
      name: "__proto__",
      relPath: "__proto__",
      icon: "🌱",
      children: [
        { type: "folder", name: "constructor", relPath: "__proto__/constructor", children: [] },
        note("__proto__/a.md"),
      ],
    },
    note("b.md"),
  ];
  let present = tree;
  registry.add({ "fs:listTree": fromMainWindow([], () => present) });
  const first = await api.fs.listTree();
  expect(first).toEqual(tree);
  // The back end makes lists and folders anew each time.
  present = tree.map((node) => ({ ...node }));
  // Notes are compared by identity, folder rows by path, name and icon. A copied note would count
  // as changed, and the page would not keep its tree.
  present[1] = tree[1] as TreeNode;
  expect(await api.fs.listTree()).toBe(first);
  present = present.slice(0, 1);
  expect(await api.fs.listTree()).toEqual(present);
});
