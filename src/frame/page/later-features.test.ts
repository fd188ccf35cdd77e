// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from "vitest";
import { addFeatures, connectFeatures, features, type RouteViews } from "./features";
import { createLaterFeatures } from "./later-features";
import { navigateAfterEntryMutation, navigateTo } from "./routes/router";
import "./test-features";
import { loadMainWindowPage } from "./test-page";

/**
 * Its promise resolves at once, so `tellFailure` goes on to throw the error again, as if the user
 * had closed the dialog.
 */
const { showMessageDialog } = vi.hoisted(() => ({ showMessageDialog: vi.fn(async () => {}) }));
vi.mock("./dialogs/dialog", () => ({ showMessageDialog }));

loadMainWindowPage();

const done: string[] = [];
/**
 * Records what is drawn instead of drawing it: "note " and the rest "a.md" become "note a.md".
 */
const view = (name: string): RouteViews => ({
  classic: async (rest) => void done.push(`${name}${rest}`),
});
/**
 * Settles the load of the current test: without an error it succeeds, with one it fails.
 */
let arrive: (error?: Error) => void;

beforeEach(async () => {
  const loaded = new Promise<void>((resolve, reject) => {
    arrive = (error) => (error ? reject(error) : resolve());
  });
  // Made anew for each test, because `loadOnce` keeps its first promise, a failed one too.
  const { untilLoaded } = createLaterFeatures("later.js", async () => {
    await loaded;
    const views = { ...features.views, home: view("home"), "note/": view("note ") };
    const settings = { showSettingsWindow: async () => void done.push("settings") };
    addFeatures({ views, settings, pluginRuns: features.pluginRuns });
    return { views, settings };
  });
  // Home is there from the start and loads nothing. The settings have no member yet, so calling
  // any of them starts the load.
  connectFeatures({
    ...features,
    views: untilLoaded("views", { home: view("home") }),
    settings: untilLoaded("settings", {}),
  });
  await navigateTo("#home");
  // Emptied in place, since the views hold on to this very array; the visit to home above has just
  // been recorded in it.
  done.length = 0;
});

test("what is clicked before it is loaded opens in the order of the clicks", async () => {
  const opened = [navigateTo("#note/a.md"), navigateTo("#note/b.md")];
  const settings = features.settings.showSettingsWindow({} as never);
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(done).toEqual([]);
  arrive();
  await Promise.all([...opened, settings]);
  // The first note was left for the second before the load arrived, so it is missing here.
  expect(done).toEqual(["settings", "note b.md"]);
});

test("a page that was left while it was loaded is not drawn over the next one", async () => {
  const first = navigateAfterEntryMutation("#note/a.md");
  // Home answers without the load, while the note still waits for it and must find itself outdated
  // afterwards.
  const next = navigateAfterEntryMutation("#home");
  arrive();
  await Promise.all([first, next]);
  expect(done).toEqual(["home"]);
});

test("who asks for what can't be loaded is told so", async () => {
  // The handler is attached before the load fails, so the rejection is never unhandled.
  const opened = navigateTo("#note/a.md").catch((error: Error) => error.message);
  arrive(new Error("gone"));
  expect(await opened).toBe("gone");
  expect(showMessageDialog).toHaveBeenCalledOnce();
  expect(location.hash).toBe("#home");
});

test("a failed load is told only after the time in which a page that is left is gone", async () => {
  const load = () => Promise.reject(new Error("gone"));
  const { loadOnceDrawn } = createLaterFeatures("later.js", load);
  const failed = vi.fn();
  // Must come before the call, whose delay would otherwise run on real time.
  vi.useFakeTimers();
  loadOnceDrawn(Promise.resolve()).catch(failed);
  await vi.advanceTimersByTimeAsync(1000);
  expect(failed).not.toHaveBeenCalled();
  // The 2000 ms begin only after a frame, as the page is at home. Advancing to 3000 ms in total
  // leaves room for that.
  await vi.advanceTimersByTimeAsync(2000);
  expect(failed).toHaveBeenCalledOnce();
});
