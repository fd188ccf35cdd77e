// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from "vitest";
import { connectEditor } from "../../../editor/page/editor-services";
import * as session from "../../../editor/page/note-session";
import { bumpTextsRevision } from "../filesystem";
import { setIncomingNoteDraft, setViewMode, state } from "../state";
import { connectFeatures } from "../test-features";
import { loadMainWindowPage } from "../test-page";
import { canLeaveCurrentRoute, guardUnloading, leaveCurrentRoute } from "./leave-guard";
import {
  listenForRouteChanges,
  navigateAfterEntryMutation,
  navigateTo,
  takeViewFocus,
} from "./router";

/**
 * `vi.mock` factories run before the imports of this module, and the ones below use `questions`
 * and `inserted`. Hoisting creates these arrays in time and also puts `vrelkaAPI` on the window
 * before any imported module is evaluated.
 */
const { windowControls, questions, inserted } = vi.hoisted(() => {
  const windowControls = {
    close: vi.fn(),
    cancelQuit: vi.fn(),
    onUnsavedChangesBlockedQuit: vi.fn(),
  };
  Object.assign(window, { vrelkaAPI: { windowControls } });
  const questions: ((confirmed: boolean) => void)[] = [];
  return { windowControls, questions, inserted: [] as string[] };
});

// The session of the real editor, without its view.
vi.mock("../../../editor/page/open-text", async () => {
  // This is the same module instance that the tests import as `session`, so a session begun in a
  // test is the one the router and the guard see.
  const session = await import("../../../editor/page/note-session");
  // Notes down which note was open at the moment of insertion, so that text landing in the wrong
  // note shows up as a wrong prefix.
  const insertTyped = (text: string) => inserted.push(`${session.getOpenRelPath()}: ${text}`);
  return { ...session, closeEditor: session.endSession, focusEditor() {}, insertTyped };
});
// Both kinds of dialog stay open until a test calls the function they leave in `questions`. The
// choice dialog translates true to "discard" and false to "cancel", so tests can answer either
// kind with a boolean.
vi.mock("../dialogs/dialog", () => ({
  showConfirmDialog: () => new Promise((answer) => questions.push(answer)),
  showChoiceDialog: () =>
    new Promise((answer) => questions.push((gone) => answer(gone ? "discard" : "cancel"))),
}));

const disk = new Map<string, string>();
/** What would be written if the page ended now. */
let kept: string | null = null;
const drawn: string[] = [];
/** Every write waits until the test lets it end. */
const writes: { finish: () => void; fail: () => void }[] = [];

loadMainWindowPage();
connectEditor({
  readNote: () => Promise.reject(new Error("not read here")),
  saveNote: (relPath, body) =>
    new Promise((resolve, reject) => {
      // The text reaches `disk` only here, so a write that is still waiting or has failed leaves
      // the old content there.
      const finish = () => {
        disk.set(relPath, body);
        resolve({ relPath, frontmatter: {}, version: "v1" });
      };
      writes.push({ finish, fail: () => reject(new Error("Kein Speicherplatz")) });
    }),
  async keepUnsavedText(_relPath, body) {
    kept = body;
  },
  async forgetUnsavedText() {
    kept = null;
  },
});
/**
 * Logs instead of drawing. A view registered with a trailing slash gets the rest of the slug, so
 * "#note/C" is logged as "note C".
 */
const draws = (name: string) => async (rest?: string) => {
  drawn.push(rest ? `${name} ${rest}` : name);
};
connectFeatures({
  views: {
    home: { classic: draws("home") },
    tags: { classic: draws("tags") },
    "tags/": { classic: draws("tags") },
    incoming: { classic: draws("inbox") },
    "incoming-draft/": { classic: draws("draft") },
    "note/": { classic: draws("note") },
  },
});
listenForRouteChanges();
guardUnloading();
/**
 * The handler that `guardUnloading` has just registered, taken from the mock's first call, so that
 * a test can play the blocked quit itself.
 */
const [blockQuit] = windowControls.onUnsavedChangesBlockedQuit.mock.calls[0] ?? [];

// The session and the draft go first, or the way to "#home" could be held up by a save or a
// question. The logs are emptied last because that navigation may itself draw. They are emptied in
// place, as the mocks hold on to these very arrays.
beforeEach(async () => {
  session.endSession();
  setIncomingNoteDraft(null);
  await navigateTo("#home");
  for (const list of [questions, drawn, writes]) list.length = 0;
  vi.spyOn(console, "error").mockImplementation(() => {});
});

/** Shows a note whose editor holds text that is not on disk. */
async function typeInto(relPath: string, text = "neu") {
  await navigateTo(`#note/${encodeURIComponent(relPath)}`);
  // The "note/" view merely logs its drawing, so the session is begun by hand once the route is
  // shown. Reporting a change then makes it unsaved.
  session.beginSession({ relPath, version: "v0", readText: () => text, reports: {} }, 0);
  session.noteTextChanged();
  drawn.length = 0;
}

async function showDraft(hasUnsavedChanges: boolean) {
  await navigateTo("#incoming-draft/7");
  // The id has to match the one in the route: `shownDraft` answers null for a draft that belongs
  // to another.
  setIncomingNoteDraft({ incomingId: "7", hasUnsavedChanges });
  drawn.length = 0;
}

const settled = () => new Promise((resolve) => setTimeout(resolve, 20));
/**
 * `waitFor` tries again for as long as its callback throws, and `expect.fail` makes it throw while
 * the list is empty. Taking the entry out means that the next call waits for a further write.
 */
const nextWrite = () => vi.waitFor(() => writes.shift() ?? expect.fail("no write"));
const nextQuestion = () => vi.waitFor(() => questions.shift() ?? expect.fail("no question"));
/**
 * `dispatchEvent` answers false once a listener has cancelled the event, so false means that the
 * page holds the unloading back.
 */
const mayUnload = () => window.dispatchEvent(new Event("beforeunload", { cancelable: true }));

test("only the last of several clicks is drawn, after the slow save of the open note", async () => {
  await typeInto("A/a.md", "Text von A");
  const entries = history.length;
  // B is taken up at once and waits for the save, while C is queued behind it. After the save
  // `stillWanted` passes from B to C, so one entry is added to the history. Both calls await the
  // same process, and B's answers false because "#note/C" is shown in the end.
  const toB = navigateTo("#note/B");
  const toC = navigateTo("#note/C");
  await settled();
  expect(drawn).toEqual([]);
  (await nextWrite()).finish();
  expect(await Promise.all([toB, toC])).toEqual([false, true]);
  expect(drawn).toEqual(["note C"]);
  expect(disk.get("A/a.md")).toBe("Text von A");
  expect([location.hash, history.length]).toEqual(["#note/C", entries + 1]);
});

// `normalizeRouteHash` turns each of these into "#home", which is already shown, so `navigateTo`
// answers true before it makes an order.
test.each(["#home", "home", "", "#"])(
  "going to %j on the home page changes nothing",
  async (hash) => {
    const entries = history.length;
    expect(await navigateTo(hash)).toBe(true);
    expect([drawn, history.length]).toEqual([[], entries]);
  },
);

test("a click back to the shown page takes back the one before", async () => {
  await typeInto("a.md");
  const away = navigateTo("#tags");
  // The order that is left names the shown route, so nothing is prepared or drawn, and its call
  // still answers true.
  const back = navigateTo("#note/a.md");
  (await nextWrite()).finish();
  expect(await Promise.all([away, back])).toEqual([false, true]);
  expect(drawn).toEqual([]);
});

test("staying with text that cannot be saved drops every waiting order and keeps the text", async () => {
  await typeInto("a.md");
  const orders = [navigateTo("#tags"), navigateTo("#incoming")];
  (await nextWrite()).fail();
  const question = await nextQuestion();
  // This order arrives while the question is open. The refusal has to clear it too, without asking
  // a second time.
  orders.push(navigateTo("#home"));
  question(false);
  expect(await Promise.all(orders)).toEqual([false, false, false]);
  expect([drawn, location.hash, session.isDirty()]).toEqual([[], "#note/a.md", true]);
  expect(questions).toEqual([]);
});

test("discarding leaves, and ends the editor with the text that was given up", async () => {
  await typeInto("a.md");
  const away = navigateTo("#tags");
  (await nextWrite()).fail();
  (await nextQuestion())(true);
  expect(await away).toBe(true);
  expect([drawn, session.getOpenRelPath()]).toEqual([["tags"], null]);
});

test("consent to discard does not cover what was typed after the question", async () => {
  await typeInto("a.md");
  const away = navigateTo("#tags");
  (await nextWrite()).fail();
  const question = await nextQuestion();
  // The text changes between the question and the answer, so the "yes" refers to an older text and
  // the order must fail.
  session.noteTextChanged();
  question(true);
  expect(await away).toBe(false);
  expect([drawn, session.isDirty()]).toEqual([[], true]);
});

test("text that was given up for something that never came about is still there", async () => {
  await typeInto("a.md");
  await session.handOverUnsaved();
  // While the callback runs, the text counts as given up: the page may unload and no copy is kept.
  // Its false takes that back, so the note is unsaved again, the copy returns and unloading is
  // held back.
  const cancelled = leaveCurrentRoute(async () => {
    expect([mayUnload(), kept]).toEqual([true, null]);
    return false;
  });
  (await nextWrite()).fail();
  (await nextQuestion())(true);
  expect(await cancelled).toBe(false);
  expect([session.getOpenRelPath(), session.isDirty(), kept]).toEqual(["a.md", true, "neu"]);
  expect(mayUnload()).toBe(false);

  // The earlier consent is used up, so leaving tries to save and asks anew.
  const away = navigateTo("#tags");
  (await nextWrite()).fail();
  (await nextQuestion())(false);
  expect(await away).toBe(false);
});

test("what is typed while the next page is prepared is saved before it comes", async () => {
  let finishPreparation = () => {};
  // The executor runs at once, so `finishPreparation` is the real resolver before anything can
  // call it.
  const ready = new Promise<void>((resolve) => (finishPreparation = resolve));
  const prepare = vi.fn(() => ({ ready }));
  connectFeatures({ views: { archive: { classic: draws("archive"), prepare } } });
  await typeInto("a.md");
  const away = navigateTo("#archive");
  (await nextWrite()).finish();
  await vi.waitFor(() => expect(prepare).toHaveBeenCalled());
  session.noteTextChanged();
  finishPreparation();
  // The first save ended before the preparation began. The router checks for unsaved work again
  // after it, which leads to this second write, and the drawing has to wait for that one as well.
  const write = await nextWrite();
  expect(drawn).toEqual([]);
  write.finish();
  expect(await away).toBe(true);
  expect([drawn, session.isDirty()]).toEqual([["archive"], false]);
});

test.each([
  ["split", true],
  ["preview", false],
] as const)(
  "in the mode %s, keys on the way to a note are kept for its text: %s",
  async (mode, isKept) => {
    setViewMode(mode);
    const opened = navigateTo("#note/B");
    // `navigateTo` starts the input buffer before its first await, so a key sent right after the
    // call is already caught. In preview no buffer is started and the key keeps its default
    // action.
    const key = new KeyboardEvent("keydown", { key: "x", bubbles: true, cancelable: true });
    document.body.dispatchEvent(key);
    expect(key.defaultPrevented).toBe(isKept);
    await opened;
    setViewMode("split");
  },
);

test("a note for which something was typed is opened before the next one, and gets it", async () => {
  const open = async (relPath = "") => {
    session.beginSession({ relPath, version: "v0", readText: () => "", reports: {} }, 0);
  };
  connectFeatures({ views: { "note/": { classic: open } } });
  const type = (key: string) =>
    document.body.dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true }));
  // Each key is sent before the next order is made, so it belongs to the order just given. C has
  // no text when the last order comes and is taken out of the queue, which leaves A, B and A
  // again.
  const orders = ["A", "B", "C", "A"].map((name) => {
    const order = navigateTo(`#note/${name}`);
    if (name !== "C") type(name.toLowerCase());
    return order;
  });
  await Promise.all(orders);
  expect(inserted).toEqual(["A: a", "B: b", "A: a"]);
  // Connected views outlast the test, so the logging one is put back.
  connectFeatures({ views: { "note/": { classic: draws("note") } } });
});

test("a view that was made ready is drawn once, and dropped when it is outdated", async () => {
  const ready = Promise.resolve();
  const drop = vi.fn();
  const prepare = vi.fn(() => ({ ready, draw: draws("ready archive"), drop }));
  connectFeatures({ views: { archive: { classic: draws("archive"), prepare } } });
  await navigateTo("#archive");
  await navigateTo("#tags");
  // Applies to the second visit alone. The texts change while the view is being made ready, so it
  // is dropped and the classic drawing takes its place. The view of the first visit was used and
  // is not dropped.
  prepare.mockImplementationOnce(() => {
    bumpTextsRevision();
    return { ready: ready.then(bumpTextsRevision), draw: draws("ready archive"), drop };
  });
  await navigateTo("#archive");
  expect(drawn).toEqual(["ready archive", "tags", "archive"]);
  expect(drop).toHaveBeenCalledTimes(1);
});

test("a view that another order has overtaken leaves the focus to the next one as well", async () => {
  const taken: boolean[] = [];
  let later: Promise<boolean> | undefined;
  const takesFocus = async () => void taken.push(takeViewFocus());
  const isOvertaken = async () => {
    // Awaiting this here would never end: the order waits for the process that is drawing this
    // very view. With "#trash" still in the queue, `takeViewFocus` answers true without using up
    // the claim. The last view uses it up, hence the false at the end.
    later = navigateTo("#trash");
    await takesFocus();
  };
  connectFeatures({
    views: { archive: { classic: isOvertaken }, trash: { classic: takesFocus } },
  });
  await navigateTo("#archive");
  await later;
  expect([...taken, takeViewFocus()]).toEqual([true, true, false]);
});

test("a second order to leave shares the question of the first", async () => {
  await typeInto("a.md");
  const first = canLeaveCurrentRoute();
  const second = canLeaveCurrentRoute();
  // Shares the save and the question too, but its own guard still refuses after the consent.
  const late = canLeaveCurrentRoute({ guard: () => false });
  (await nextWrite()).fail();
  (await nextQuestion())(true);
  expect(await Promise.all([first, second, late])).toEqual([true, true, false]);
  expect(questions).toEqual([]);
});

test("the history buttons pass the guard and keep their entries", async () => {
  await navigateTo("#tags");
  await navigateTo("#incoming");
  drawn.length = 0;
  history.back();
  await vi.waitFor(() => expect(drawn).toEqual(["tags"]));
  history.forward();
  await vi.waitFor(() => expect(drawn).toEqual(["tags", "inbox"]));

  // The step back has already changed the address when the guard refuses, so the router has to
  // write the note's address back.
  await typeInto("a.md");
  history.back();
  (await nextWrite()).fail();
  (await nextQuestion())(false);
  await settled();
  expect([drawn, location.hash]).toEqual([[], "#note/a.md"]);
});

test("two quick steps back keep the page between them", async () => {
  await navigateTo("#tags");
  await navigateTo("#incoming");
  await typeInto("a.md");
  history.back();
  // The save holds the route at the note, so the address is what shows that the first step has
  // arrived. The second step must start from there.
  await vi.waitUntil(() => location.hash === "#incoming");
  history.back();
  await vi.waitUntil(() => location.hash === "#tags");
  (await nextWrite()).finish();
  await vi.waitFor(() => expect(drawn).toEqual(["tags"]));
  // "#incoming" was passed over without being drawn. Its entry must still carry its own address,
  // or this step would lead elsewhere.
  history.forward();
  await vi.waitFor(() => expect(drawn).toEqual(["tags", "inbox"]));
});

test("an untouched draft is left without a question, an edited one only with consent", async () => {
  await showDraft(true);
  expect(mayUnload()).toBe(false);
  const refused = navigateTo("#home");
  (await nextQuestion())(false);
  expect(await refused).toBe(false);
  expect(state.incomingNoteDraft).not.toBeNull();

  const allowed = navigateTo("#home");
  (await nextQuestion())(true);
  expect(await allowed).toBe(true);
  expect(state.incomingNoteDraft).toBeNull();

  await showDraft(false);
  expect(mayUnload()).toBe(true);
  expect(await navigateTo("#home")).toBe(true);
  expect([state.incomingNoteDraft, questions]).toEqual([null, []]);
});

test("a quit that unsaved text has blocked goes on or is called off", async () => {
  await typeInto("a.md");
  blockQuit();
  // A repeated request while the first is undecided must not lead to a second `cancelQuit`.
  blockQuit();
  (await nextWrite()).fail();
  (await nextQuestion())(false);
  await vi.waitFor(() => expect(windowControls.cancelQuit).toHaveBeenCalledTimes(1));
  expect(windowControls.close).not.toHaveBeenCalled();

  blockQuit();
  (await nextWrite()).fail();
  (await nextQuestion())(true);
  await vi.waitFor(() => expect(windowControls.close).toHaveBeenCalledTimes(1));
  // Closing the window fires `beforeunload` again, which has to let the text go that was given up.
  expect(mayUnload()).toBe(true);
});

test("a failed drawing ends the order and does not block the next one", async () => {
  connectFeatures({
    views: { archive: { classic: () => Promise.reject(new Error("kaputt")) } },
  });
  // The error reaches the caller, while the `finally` of `carryOutOrders` clears the process.
  // Otherwise the next order would await the same rejected promise.
  await expect(navigateTo("#archive")).rejects.toThrow("kaputt");
  expect(await navigateTo("#tags")).toBe(true);
});

test("the route changes even when the engine refuses more history calls", async () => {
  const refused = () => {
    throw new DOMException("100 times per 10 seconds", "SecurityError");
  };
  vi.spyOn(history, "pushState").mockImplementation(refused);
  vi.spyOn(history, "replaceState").mockImplementation(refused);
  expect(await navigateTo("#tags")).toBe(true);
  await navigateAfterEntryMutation("#incoming", { replace: true });
  // The fallback through `location` fires `hashchange` later. By then the address equals the
  // awaited route, so no further drawing may follow, and the wait gives one the time to show up.
  await settled();
  vi.restoreAllMocks();
  expect([drawn, location.hash]).toEqual([["tags", "inbox"], "#incoming"]);
});
