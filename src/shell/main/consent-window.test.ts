/*
 * Runs the consent window against fake windows that let a test play both the system's events and
 * the page's messages. Each test starts with a fresh parent and shell, while the dialog exists
 * only once the code has called createWindow, which ask waits for. From there a test sends or
 * emits something and checks the promised answer. The last tests do without a themed window and
 * check the system's box and the button indexes.
 */
import { beforeEach, expect, test, vi } from "vitest";
import type { DesktopWindow } from "../../desktop/desktop";
import type { ConsentDialogData } from "../common/dialog-messages";
import { describeButtons, messageBoxThemed, showConsentWindow } from "./consent-window";
import type { Shell } from "./shell";

type Listener = (detail?: unknown) => void;

interface FakeWindow {
  window: DesktopWindow;
  emit(event: string, detail?: unknown): void;
  send(channel: string, value?: unknown, mainFrame?: boolean): Promise<unknown>;
}

let parent: FakeWindow;
let dialog: FakeWindow;
let createWindow: ReturnType<typeof vi.fn>;
let shell: Shell;
const showMessage = vi.fn(async () => 0);

beforeEach(() => {
  parent = createFakeWindow();
  createWindow = vi.fn(() => {
    dialog = createFakeWindow();
    return dialog.window;
  });
  shell = {
    paths: { scripts: "" },
    desktop: { createWindow, showMessage },
  } as unknown as Shell;
});

function createFakeWindow(): FakeWindow {
  const listeners = new Map<string, Set<Listener>>();
  // Set by onMessage, so send works only after the code has registered its handler.
  let answer: Parameters<DesktopWindow["onMessage"]>[0];
  const window = {
    destroyed: false,
    state: { visible: false },
    on(event: string, listener: Listener) {
      const set = listeners.get(event) ?? new Set();
      listeners.set(event, set.add(listener));
      return () => set.delete(listener);
    },
    onMessage: (handler: typeof answer) => {
      answer = handler;
    },
    runScript: async () => ({ light: false, colors: {} }),
    setContentSize: vi.fn(),
    center: vi.fn(),
    show: vi.fn(),
    focus: vi.fn(),
    destroy: vi.fn(),
  };
  return {
    window: window as unknown as DesktopWindow,
    // Loops over a copy, because a listener may unsubscribe while it runs: closing the parent
    // makes end call leaveParent.
    emit: (event, detail) => {
      for (const listener of [...(listeners.get(event) ?? [])]) listener(detail);
    },
    // Both directions are JSON text, as waitForAnswer expects, so its reply "null" arrives here as
    // null.
    send: async (channel, value, mainFrame = true) =>
      JSON.parse(await answer(JSON.stringify({ channel, value }), { mainFrame })),
  };
}

const TEXTS = {
  title: "Plugin",
  message: "Aktivieren?",
  detail: "<b>",
  enable: "Ja",
  cancel: "Nein",
};

/**
 * The promise is wrapped in an object: returned bare from an async function it would be awaited,
 * and ask would hang until somebody answered the dialog.
 */
async function ask(): Promise<{ answer: Promise<boolean> }> {
  const answer = showConsentWindow(shell, parent.window, TEXTS);
  await vi.waitFor(() => expect(createWindow).toHaveBeenCalled());
  return { answer };
}

test("only the enabling button of this very window enables", async () => {
  const { answer } = await ask();
  const data = (await dialog.send("consent:init")) as ConsentDialogData;
  expect(data).toMatchObject({ buttons: ["Ja", "Nein"], defaultId: 1, cancelId: 1, primaryId: 0 });
  expect(await dialog.send("consent:init", undefined, false)).toBeNull();
  // If a subframe counted, this would end the dialog, and the size sent next would no longer be
  // applied.
  await dialog.send("consent:answer", 0, false);
  await dialog.send("consent:size", 9000);
  expect(dialog.window.setContentSize).toHaveBeenCalledWith(480, 560);
  await dialog.send("consent:answer", 0);
  expect(await answer).toBe(true);
  expect(dialog.window.destroy).toHaveBeenCalledOnce();
});

// The text "0" must not pass for index 0, which would enable, and 2 lies just past the two
// buttons.
test.each<[string, () => unknown]>([
  ["closing the window", () => dialog.emit("closed")],
  ["closing the window below it", () => parent.emit("closed")],
  ["a crash", () => dialog.emit("page-crashed", "crashed")],
  ["a page that hangs", () => dialog.emit("unresponsive")],
  ["a page that can't be loaded", () => dialog.emit("load-failed", { mainFrame: true })],
  ["a text in place of an index", () => dialog.send("consent:answer", "0")],
  ["an index without a button", () => dialog.send("consent:answer", 2)],
])("%s counts as cancelling", async (_name, end) => {
  const { answer } = await ask();
  end();
  expect(await answer).toBe(false);
});

test("without a window to stand over, the system's own box asks", async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  const options = { title: "Export", message: "Fertig" };
  expect(await messageBoxThemed(shell, undefined, options)).toEqual({ response: 0 });
  expect(showMessage).toHaveBeenCalledWith({ ...options, buttons: ["OK"] });
});

// In the third row default and cancel are both 0, so the highlight moves to 1. In the last, 5 is
// out of range and gives 0, while 0.5 is no integer and gives the last index, 1.
test.each([
  [{}, { buttons: ["OK"], defaultId: 0, cancelId: 0, primaryId: 0 }],
  [{ buttons: ["a", "b", "c"] }, { defaultId: 0, cancelId: 2, primaryId: 0 }],
  [{ buttons: ["a", "b"], defaultId: 0, cancelId: 0 }, { primaryId: 1 }],
  [
    { buttons: ["a", "b"], defaultId: 5, cancelId: 0.5 },
    { defaultId: 0, cancelId: 1 },
  ],
])("the buttons of %j", (options, described) => {
  expect(describeButtons(options)).toMatchObject(described);
});
