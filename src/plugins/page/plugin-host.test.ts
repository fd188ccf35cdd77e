/*
 * Tests how the plugin host runs the pages of plugins: what a page may ask for, when it is ended
 * and what may start it again. The desktop's views are replaced by a map from a page's key to the
 * messages posted to it, and `tell` plays the events that the desktop would send. A background
 * page has the plugin's id as its key, a panel "id/panel". Time is faked, so a test moves it on
 * with `wait`, which also lets pending promises settle. The variables for focus, lock and typing
 * are shared by all tests and reset after each.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { ChildViewEvent } from "../../desktop/page/child-views";
import type { PluginInvokeResult, PluginListEntry } from "../common/records";
import { createPluginHost, type PluginHost } from "./plugin-host";

// vitest moves these mocks above the imports. That works because the variables are read only when
// the inner functions are called, which is after they were set.
vi.mock("../../frame/page/attention", () => ({ watchWriting: () => () => hasWritten }));
vi.mock("../../frame/page/page-lock", () => ({ isPageLocked: () => isLocked }));

const SECOND = 1000;
const MINUTE = 60 * SECOND;

/** The open views, each with what was posted to it. */
let views: Map<string, Record<string, unknown>[]>;
/** Answers no ping. */
let hanging = "";
/** Has the user's keys. */
let focused = "";
let isLocked = false;
let hasWritten = false;
/**
 * The listener that the host registered; calling it is how an event reaches the host.
 */
let tell: (event: ChildViewEvent) => void;
let host: PluginHost;
const container = { show: vi.fn(), hide: vi.fn() };
const invoke = vi.fn(async (): Promise<PluginInvokeResult> => ({ ok: true, result: 7 }));
const onKey = vi.fn();
const onEnded = vi.fn();
const onUnresponsive = vi.fn();
const onSuspended = vi.fn();

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, "warn").mockReturnValue();
  views = new Map();
  const memory = new Map<string, string>();
  host = createPluginHost({
    views: {
      // A Map keeps the order of insertion, so the keys also show in which order the pages were
      // opened.
      open: (key) => views.set(key, []),
      close: (key) => views.delete(key),
      post(key, message) {
        const { name } = message as { name?: string };
        views.get(key)?.push(message as Record<string, unknown>);
        // Every page answers a ping at once, except the one named in `hanging`.
        if (name === "ping" && key !== hanging) say(key, { type: "pong" });
      },
      postLong: async () => {},
      label() {},
      place() {},
      redraw() {},
      focus() {},
      // Answers asynchronously, so a request that depends on the focus is decided only after a
      // `wait`.
      hasFocus: async (key) => key === focused,
      listen(listener) {
        tell = listener;
        return () => {};
      },
    },
    container,
    started: Promise.resolve(),
    memory: {
      getItem: (key) => memory.get(key) ?? null,
      setItem: (key, value) => memory.set(key, value),
    },
    invoke,
    providers: { "notes.getCurrent": () => ({ note: "the open one" }) },
    onKey,
    onEnded,
    onUnresponsive,
    onSuspended,
    getTheme: () => ({ mode: "dark", tokens: {} }),
    labelOf: ({ key }) => key,
    textsOf: (id) => ({ locale: "fr-FR", texts: { hello: `bonjour ${id}` } }),
  });
});
afterEach(() => {
  // Must come before the real timers return, while the host's own timers are still the faked ones.
  host.stopAll();
  focused = "";
  isLocked = false;
  hasWritten = false;
  // Tests replace the implementation and queue single answers; the reset drops both, and the
  // default has to be set again.
  invoke.mockReset().mockResolvedValue({ ok: true, result: 7 });
  vi.useRealTimers();
  vi.restoreAllMocks();
  vi.clearAllMocks();
});

/**
 * The size is given apart from the message, so a test can claim a huge one without building it.
 * The parameters travel as JSON text.
 */
const say = (key: string, message: unknown, size = 1, params = "null") =>
  tell({ kind: "message", key, message, size, params });
const ask = (key: string, id: unknown, method: unknown, params: unknown = null) =>
  say(key, { type: "request", id, method }, 1, JSON.stringify(params));
const answers = (key: string) => views.get(key)?.filter(({ type }) => type === "response") ?? [];
const events = (key: string) =>
  views.get(key)?.flatMap(({ type, name }) => (type === "event" ? [name] : [])) ?? [];
/**
 * Looks only at the first running page, so it suits tests with a single plugin.
 */
const strikes = () => host.getRunning()[0]?.strikes;
const wait = (time = 0) => vi.advanceTimersByTimeAsync(time);

/**
 * The page must report before `ready` is awaited, as the start settles only after that.
 */
async function start(id: string) {
  const ready = host.start(id, { userInitiated: true });
  say(id, { type: "ready" });
  await ready;
}

/**
 * The promise rejects when the panel is ended early, which would otherwise fail the test as an
 * unhandled rejection.
 */
const open = (pluginId: string) => void host.openPanel(panel(pluginId)).catch(() => {});
const panel = (pluginId: string, id = "board") => ({ pluginId, id, title: id, page: "panel.html" });
const listed = (id: string, keepRunning = true, status = "enabled") =>
  ({ id, status, keepRunning, background: true }) as PluginListEntry;

// The last two columns are the code of the answer and the violations counted. An identifier of 65
// characters costs a violation and gets no answer, as there is no usable name to answer to. A
// method of 81 characters is refused under its identifier and costs nothing.
test.each([
  ["no record", "hello", undefined, 1],
  ["a type that is no text", { type: 1 }, undefined, 1],
  [
    "an identifier that is too long",
    { type: "request", id: "x".repeat(65), method: "a" },
    undefined,
    1,
  ],
  [
    "a method that is too long",
    { type: "request", id: "a", method: "x".repeat(81) },
    "BAD_REQUEST",
    0,
  ],
  ["another type", { type: "hello" }, undefined, 0],
])("%s gets no further", async (_name, message, code, expected) => {
  await start("one");
  say("one", message);
  await wait();
  expect(answers("one").map(({ error }) => (error as { code: string }).code)).toEqual(
    code ? [code] : [],
  );
  expect(strikes()).toBe(expected);
  expect(invoke).not.toHaveBeenCalled();
});

test("a request may have the largest size and not one character more", async () => {
  await start("one");
  say("one", { type: "request", id: "a", method: "notes.list" }, 1_048_576);
  say("one", { type: "request", id: "b", method: "notes.list" }, 1_048_577);
  await wait();
  // The refusal of b comes first because it is given at once, while a has to wait for `invoke`.
  expect(answers("one")).toMatchObject([
    { id: "b", ok: false, error: { code: "TOO_LARGE", message: "Ungültige Aktion." } },
    { id: "a", ok: true, result: 7 },
  ]);
  expect(strikes()).toBe(1);
});

test("sixteen requests may be open, each under its own name", async () => {
  invoke.mockReturnValue(new Promise(() => {}));
  await start("one");
  // Sixteen stay open because `invoke` never settles, and the 17th is refused. "constructor"
  // exists on every plain object, so looking up a provider by name must not find it.
  for (let id = 1; id <= 17; id += 1) ask("one", `r${id}`, "constructor");
  // A name in use is reported as such even though the limit is reached as well.
  ask("one", "r1", "plan.propose");
  // That costs nobody time.
  ask("one", "r18", "host.log", { message: "a" });
  expect(answers("one")).toMatchObject([
    { id: "r17", error: { code: "TOO_MANY_REQUESTS" } },
    { id: "r1", error: { code: "DUPLICATE_ID" } },
    { id: "r18", ok: true },
  ]);
  expect(strikes()).toBe(1);
});

test("a late answer is never taken for that of a later request", async () => {
  let answerLate = (_answer: PluginInvokeResult) => {};
  invoke.mockReturnValueOnce(new Promise((resolve) => (answerLate = resolve)));
  invoke.mockReturnValueOnce(new Promise(() => {}));
  await start("one");
  ask("one", "r1", "plan.propose");
  // The user may take ten minutes for a plan.
  await wait(10 * MINUTE);
  expect(answers("one")).toEqual([]);
  await wait(MINUTE);
  expect(answers("one")).toMatchObject([{ id: "r1", error: { code: "TIMEOUT" } }]);
  // The same name is free again after the timeout. The old result that arrives now must not be
  // passed off as the answer to this request, so the count of answers stays at one.
  ask("one", "r1", "plan.propose");
  answerLate({ ok: true, result: "old" });
  await wait();
  expect(answers("one")).toHaveLength(1);
  expect(strikes()).toBe(0);
});

test("a question that took too long to be answered is a violation", async () => {
  invoke.mockResolvedValueOnce({ ok: false, error: { code: "TIMEOUT", message: "Zu lang." } });
  await start("one");
  ask("one", "r1", "notes.list");
  await wait();
  expect(answers("one")).toMatchObject([{ id: "r1", error: { message: "Zu lang." } }]);
  // The page still gets the message, but the violation is counted too, unlike for a plan on which
  // the user takes too long.
  expect(strikes()).toBe(1);
});

test("what the window knows takes the place of what the plugin sent", async () => {
  await start("one");
  ask("one", "a", "notes.getCurrent", { note: "forged" });
  await wait();
  const given = JSON.stringify({ note: "the open one" });
  expect(invoke).toHaveBeenCalledWith("one", "notes.getCurrent", given);
});

test("the open note is sent once at a time, however often a page asks for it", async () => {
  let answer = (_answer: PluginInvokeResult) => {};
  invoke.mockImplementation(() => new Promise((resolve) => (answer = resolve)));
  await start("one");
  // The first request occupies `invoke`; the other four wait, and each answer lets just one more
  // through.
  for (let id = 1; id <= 5; id += 1) ask("one", `r${id}`, "notes.getCurrent");
  await wait();
  expect(invoke).toHaveBeenCalledTimes(1);
  answer({ ok: true, result: 7 });
  await wait();
  expect(answers("one")).toMatchObject([{ id: "r1", result: 7 }]);
  expect(invoke).toHaveBeenCalledTimes(2);
});

test("three violations end a plugin until the user starts it", async () => {
  await start("one");
  // Plain numbers are no records, so each one is a violation, and the third closes the page.
  for (const message of [1, 2, 3]) say("one", message);
  expect(views.has("one")).toBe(false);
  expect(onSuspended.mock.calls).toEqual([["one", "ungültige Nachrichten"]]);
  expect(host.whySuspended("one")).toBe("ungültige Nachrichten");
  // Neither a new list nor a command brings the page back. Opening a panel does, as only the user
  // can do that.
  host.followList([listed("one")]);
  await wait();
  expect(views.has("one")).toBe(false);
  await expect(host.runCommand("one", "go")).rejects.toMatchObject({ code: "PLUGIN_SUSPENDED" });
  open("one");
  expect([...views.keys()]).toEqual(["one/board"]);
});

test("a command ends with what the page reports, or with the page", async () => {
  await start("one");
  // Two runs of the same command are told apart by their run ids, c1 and c2.
  const [first, second] = [host.runCommand("one", "go"), host.runCommand("one", "go")];
  await wait();
  expect(views.get("one")?.at(-1)).toEqual({
    type: "event",
    name: "command",
    payload: { id: "go", runId: "c2" },
  });
  // Only c1 is reported, and its message is cut from 600 to 500 characters. c2 is left open and
  // fails when the page is stopped.
  ask("one", "a", "host.commandResult", { runId: "c1", ok: true, message: "x".repeat(600) });
  expect(await first).toEqual({ ok: true, message: "x".repeat(500) });
  host.stop("one");
  await expect(second).rejects.toMatchObject({ code: "STOPPED" });
});

const codes = (key: string) =>
  answers(key).map(({ ok, error }) => ok || (error as { code: string }).code);

// The first two requests fail for want of focus, the third because the page is locked, even though
// the focus is there.
test("a panel opens notes and dialogs while it has the focus, and none for a while after a cancel", async () => {
  open("one");
  say("one/board", { type: "ready" });
  ask("one/board", "a", "notes.open");
  ask("one/board", "b", "files.save");
  await wait();
  focused = "one/board";
  isLocked = true;
  ask("one/board", "c", "files.save");
  await wait();
  isLocked = false;
  expect(codes("one/board")).toEqual(["NOT_IN_USE", "NOT_IN_USE", "NOT_IN_USE"]);
  expect(invoke).not.toHaveBeenCalled();
  expect(host.mayOpenNote("one")).toBe(false);
  ask("one/board", "0", "notes.open");
  await wait();
  expect(host.mayOpenNote("one")).toBe(true);
  // Once the user has typed, the permission that came with the request before is void.
  hasWritten = true;
  expect(host.mayOpenNote("one")).toBe(false);
  invoke.mockClear();

  // One after the other, until the user has had enough.
  let decide = (_result: unknown) => {};
  invoke.mockImplementation(
    () => new Promise((resolve) => (decide = (result) => resolve({ ok: true, result }))),
  );
  // Only d reaches `invoke` at first. It is saved, so e gets its turn; e is cancelled, and f and g
  // are refused without a dialog.
  for (const id of ["d", "e", "f", "g"]) ask("one/board", id, "files.save");
  await wait();
  expect(invoke).toHaveBeenCalledTimes(1);
  decide({ saved: true });
  await wait();
  expect(invoke).toHaveBeenCalledTimes(2);
  decide({ saved: false });
  await wait();
  // The first four answers are those to a, b, c and 0.
  expect(codes("one/board").slice(4)).toEqual([true, true, "DENIED_RECENTLY", "DENIED_RECENTLY"]);
  await wait(10 * SECOND);
  // Ten seconds after the cancel a dialog may be asked for again, which makes the third call.
  ask("one/board", "h", "files.save");
  await wait();
  expect(invoke).toHaveBeenCalledTimes(3);
});

test("one run of a command opens one dialog and one note, whatever else it tries", async () => {
  const missing: PluginInvokeResult = { ok: false, error: { code: "NOT_FOUND", message: "" } };
  await start("one");
  // No command runs yet, and a background page has no focus to go by, so this one is refused.
  ask("one", "a", "notes.open");
  const run = host.runCommand("one", "go");
  await wait();
  // A note that isn't found doesn't use up the one that the run may open: b fails, c succeeds, d
  // is refused.
  invoke.mockResolvedValueOnce(missing);
  for (const id of ["b", "c", "d"]) {
    ask("one", id, "notes.open");
    await wait();
  }
  // The run's single dialog is spent on e, even though the user cancels it, so f is refused.
  invoke.mockResolvedValue({ ok: true, result: { saved: false } });
  for (const id of ["e", "f"]) ask("one", id, "files.save");
  await wait();
  const used = "NOT_IN_USE";
  expect(codes("one")).toEqual([used, "NOT_FOUND", true, used, true, used]);
  ask("one", "g", "host.commandResult", { runId: "c1", ok: true });
  await run;
  ask("one", "h", "files.save");
  await wait();
  expect(codes("one").at(-1)).toBe(used);
  // Whoever has cancelled may call the command again at once.
  void host.runCommand("one", "go").catch(() => {});
  // A new run brings a new allowance, and the earlier cancel doesn't block it.
  await wait();
  ask("one", "i", "files.save");
  await wait();
  expect(codes("one").at(-1)).toBe(true);
});

test("a page that never reports is ended five seconds after its process runs, and no other panel with it", async () => {
  const opening = host.openPanel(panel("one"));
  // The expectation is attached before time moves on, so the rejection is never without a handler.
  const failure = expect(opening).rejects.toMatchObject({ code: "READY_TIMEOUT" });
  // These 20 seconds don't count, since the page's process isn't reported as running yet. The five
  // begin with the "standing" event.
  await wait(20 * SECOND);
  tell({ kind: "standing", key: "one/board" });
  open("two");
  say("two/board", { type: "ready" });
  tell({ kind: "standing", key: "two/board" });
  await wait(4 * SECOND);
  expect([...views.keys()]).toEqual(["one/board", "two/board"]);
  await wait(SECOND);
  await failure;
  expect(host.getOpenPanel()).toMatchObject({ pluginId: "two" });
  expect([...views.keys()]).toEqual(["two/board"]);
});

// Each request starts the five seconds anew. With the last one at 8 s, the page is still there at
// 12 s and gone at 13 s.
test("a page that has much to say before it is ready gets the time for it", async () => {
  open("one");
  for (const id of ["a", "b"]) {
    await wait(4 * SECOND);
    ask("one/board", id, "notes.list");
  }
  await wait(4 * SECOND);
  expect(views.has("one/board")).toBe(true);
  await wait(SECOND);
  expect(views.has("one/board")).toBe(false);
});

test("a page that stopped answering is ended, and starts by itself no more", async () => {
  host.followList([listed("one"), listed("two")]);
  for (const id of ["one", "two"]) {
    await wait();
    say(id, { type: "ready" });
  }
  hanging = "one";
  await wait(MINUTE);
  hanging = "";
  expect(onUnresponsive).toHaveBeenCalledOnce();
  // The plugin is still listed as kept running, yet the list doesn't restart it. A start by the
  // user does.
  host.followList([listed("one"), listed("two")]);
  await wait();
  expect([...views.keys()]).toEqual(["two"]);
  await start("one");
  expect(host.isRunning("one")).toBe(true);
});

test("a page that is kept running and never reports is started twice and no more", async () => {
  // `open` in the fake views goes through `set`, so the spy counts every start, also those whose
  // page is gone by now.
  const open = vi.spyOn(views, "set");
  for (let refresh = 0; refresh < 2; refresh += 1) {
    host.followList([listed("one")]);
    await wait(MINUTE);
  }
  expect(open).toHaveBeenCalledTimes(2);
});

// Answers to pings don't count as activity. The page outlives the five minutes by less than 30
// seconds.
test("a page that rests is ended after five minutes, however often it answers", async () => {
  await start("one");
  await wait(5 * MINUTE);
  expect(host.isRunning("one")).toBe(true);
  await wait(30 * SECOND);
  expect(host.isRunning("one")).toBe(false);
});

test("pages that the user keeps running never push each other out", async () => {
  const plugins = ["one", "two", "three", "four"].map((id) => listed(id));
  for (let refresh = 0; refresh < 2; refresh += 1) {
    // The pages start one after the other, so each has to report before the next key appears. The
    // second round must change nothing.
    host.followList(plugins);
    for (const { id } of plugins) {
      await wait();
      say(id, { type: "ready" });
    }
  }
  expect([...views.keys()]).toEqual(["one", "two", "three", "four"]);
  // A plugin that the list no longer shows as enabled is ended, though it is marked as kept
  // running.
  host.followList([listed("one", true, "disabled"), ...plugins.slice(1)]);
  expect(views.has("one")).toBe(false);
});

test("after all were stopped only what the user calls runs", async () => {
  const plugins = ["one", "two"].map((id) => listed(id));
  host.followList(plugins);
  await wait();
  // The second one would be next.
  host.stopAll();
  host.followList(plugins);
  await wait(MINUTE);
  expect([...views.keys()]).toEqual([]);
  void host.runCommand("one", "go").catch(() => {});
  open("two");
  expect([...views.keys()]).toEqual(["one", "two/board"]);
});

test("what rested longest makes room, but never the panel that is seen", async () => {
  open("seen");
  say("seen/board", { type: "ready" });
  for (const id of ["one", "two", "three"]) {
    await wait(SECOND);
    await start(id);
  }
  // Four pages would be open, and one has to go. "seen" is the oldest but on show, so "one" is
  // ended instead.
  expect([...views.keys()]).toEqual(["seen/board", "two", "three"]);
});

test("a panel hears when it is shown and hidden, and only the shown one passes on keys", async () => {
  host.setLanguage("fr");
  open("one");
  expect(events("one/board")).toEqual([]);
  // Nothing is posted before the page reports. The second report must not send the greeting again.
  for (const _time of [1, 2]) say("one/board", { type: "ready" });
  expect(events("one/board")).toEqual(["theme", "language", "panel-shown"]);
  expect(views.get("one/board")?.[1]?.payload).toEqual({
    language: "fr",
    locale: "fr-FR",
    texts: { hello: "bonjour one" },
  });
  open("two");
  expect(events("one/board").at(-1)).toBe("panel-hidden");
  focused = "two/board";
  // Neither request counts: the first panel is hidden, and the second is shown but doesn't have
  // the focus at that time.
  ask("one/board", "a", "host.key", { key: "escape" });
  focused = "";
  ask("two/board", "a", "host.key", { key: "escape" });
  await wait();
  expect(onKey).not.toHaveBeenCalled();
  focused = "two/board";
  ask("two/board", "a", "host.key", { key: "escape" });
  await wait();
  expect(onKey).toHaveBeenCalledWith("escape");
  host.stop("two");
  expect(container.hide).toHaveBeenCalledOnce();
  expect(host.getOpenPanel()).toBeNull();
});

test("with the last page of a plugin ends what it has asked for", async () => {
  await start("one");
  open("one");
  say("one/board", { type: "ready" });
  // The resting background page has been ended by now. The plugin itself hasn't, as its panel is
  // still open, so `onEnded` stays silent until that goes too.
  await wait(6 * MINUTE);
  expect([...views.keys()]).toEqual(["one/board"]);
  expect(onEnded).not.toHaveBeenCalled();
  host.stop("one");
  expect(onEnded.mock.calls).toEqual([["one"]]);
});

// A step out of the folder, an empty part, a leading dot and a wrong ending are each enough to
// refuse the page.
test.each(["../secret.html", "a//b.html", ".hidden.html", "panel.htm"])(
  "%s is no page of a panel",
  async (page) => {
    await expect(host.openPanel({ ...panel("one"), page })).rejects.toMatchObject({
      code: "BAD_PAGE",
    });
  },
);
