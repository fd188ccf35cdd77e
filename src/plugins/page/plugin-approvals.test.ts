// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { connectEditor, type EditorServices } from "../../editor/page/editor-services";
import * as session from "../../editor/page/note-session";
import { closeManagedDialogs } from "../../frame/page/dialogs/dialog";
import { setTree } from "../../frame/page/state";
import type { TreeNode } from "../../wiki/common/records";
import { wireApprovals } from "./plugin-approvals";

/**
 * vi.hoisted runs this before the imports, so window.vrelkaAPI is there when the imported modules
 * are evaluated.
 */
const backEnd = vi.hoisted(() => {
  const listeners: Record<string, (payload: unknown) => void> = {};
  const answers = {
    confirmPlanResult: vi.fn(async () => ({ ok: true })),
    confirmCreateResult: vi.fn(async () => ({ ok: true })),
    replyOpenDirty: vi.fn(async () => ({ ok: true })),
    moreChanges: vi.fn(),
  };
  // A name from `answers` gives its mock. Any other name gives a function that keeps the listener
  // passed to it, so `pluginsApi.onConfirmPlan(f)` is what lets `send("onConfirmPlan", …)` call f
  // later. A second listener of the same name replaces the first.
  const pluginsApi = new Proxy(answers as Record<string, unknown>, {
    get: (_, name: string) =>
      answers[name as keyof typeof answers] ??
      ((listener: () => void) => Object.assign(listeners, { [name]: listener })),
  });
  Object.assign(window, { vrelkaAPI: { pluginsApi } });
  return { ...answers, send: (event: string, payload: unknown) => listeners[event]?.(payload) };
});

/**
 * The cast hides null: without a match this is null, which some tests compare with on purpose.
 */
const find = <Found extends HTMLElement>(selector: string) =>
  document.querySelector(selector) as Found;
const press = (action: string) => find(`[data-action="${action}"]`).click();
const boxes = () => [...document.querySelectorAll<HTMLInputElement>("[type=checkbox]")];
/** "x" is ticked, "-" isn't, and in brackets the user can't change it. */
const ticks = () =>
  boxes()
    .map(({ checked, disabled }) => (checked ? "x" : "-").replace(/.$/, disabled ? "($&)" : "$&"))
    .join(" ");

const folder = (relPath: string, children: unknown[] = []) =>
  ({ type: "folder", name: relPath.split("/").at(-1), relPath, children }) as unknown as TreeNode;
/**
 * beginSession alone leaves the note clean; only the reported change makes it dirty.
 */
const openUnsaved = (relPath: string) => {
  session.beginSession({ relPath, version: "v", readText: () => "", reports: {} }, 0);
  session.noteTextChanged();
};

const item = (index: number, path: string, more = {}) => ({
  ...{ index, type: "edit", path, title: "", summary: "", warnings: [], diff: null },
  ...more,
});
/**
 * `linksOf: [0]` ties the row to the item with index 0, so it stands or falls with that renaming.
 */
const linkOf = (index: number, path: string) => item(index, path, { linksOf: [0] });
/**
 * The dialog shows five boxes for these four items, in another order: the renaming, one box for
 * all its links, Beet, Tee and last the deletion. Tee also lies in the folder that item 1 deletes,
 * so two rows concern it.
 */
const PLAN = [
  item(0, "A/B/Rose.md", { type: "rename" }),
  item(1, "A/C", { type: "delete", defaultChecked: false }),
  linkOf(2, "A/B/Beet.md"),
  linkOf(3, "A/C/Tee.md"),
];
/**
 * The plan's id doubles as the plugin's name, so that a dialog's message tells which plan it
 * belongs to.
 */
const send = (planId: string, items: unknown[] = PLAN) =>
  backEnd.send("onConfirmPlan", {
    planId,
    pluginId: "p",
    pluginName: planId,
    items,
    canUndo: true,
  });
const propose = async (planId: string, items?: unknown[]) => {
  send(planId, items);
  await vi.waitFor(() => expect(find(".plan-dialog")).not.toBeNull());
  // querySelectorAll fixes its list before the loop, so details that a toggle adds get no toggle
  // of their own.
  for (const details of document.querySelectorAll("details")) {
    details.dispatchEvent(new Event("toggle"));
  }
};

let canSave = true;
// Only saving is needed here. With `canSave` off it rejects, as on a full disk.
connectEditor({
  saveNote: async () => (canSave ? { version: "w" } : Promise.reject(new Error("full"))),
} as unknown as EditorServices);
// Wired once for all tests, so the queue of proposals is shared by them and each test has to leave
// it empty. The focus is lent at once, and giving it back does nothing.
wireApprovals(async () => () => {});

beforeEach(() => {
  setTree([folder("A", [folder("A/B"), folder("A/C")])]);
  vi.clearAllMocks();
  canSave = true;
});
// A dialog left open would hold up the plans of the next test. Not every test leaves one, hence
// the `?.`.
afterEach(() => {
  find('[data-action="discard"]')?.click();
  session.endSession();
});

test("links follow a new name only while the renaming itself is approved", async () => {
  await propose("p1");
  // As the question does whether to close the window.
  closeManagedDialogs(".prompt-overlay");
  const steps = [ticks()];
  const step = (act: () => void) => {
    act();
    steps.push(ticks());
  };
  // The renaming, its links, those of each note, and the deletion.
  step(() => boxes()[0]?.click());
  step(() => press("toggle"));
  step(() => press("toggle"));
  step(() => boxes()[0]?.click());
  step(() => boxes()[1]?.click());
  step(() => boxes()[3]?.click());
  // Without the renaming its links are unticked and locked. "toggle" ticks everything, the
  // deletion too, and then nothing; ticking the renaming again brings its links back. Box 1 clears
  // both links, and box 3 ticks Tee alone, which isn't enough to tick the box above them.
  expect(steps).toEqual([
    "x x x x -",
    "- (-) (-) (-) -",
    "x x x x x",
    "- (-) (-) (-) -",
    "x x x x -",
    "x - - - -",
    "x - - x -",
  ]);
  // The answer holds indexes of items: 0 is the renaming and 3 is Tee. The box for all links has
  // no index and isn't reported.
  press("ok");
  await vi.waitFor(() =>
    expect(backEnd.confirmPlanResult).toHaveBeenCalledWith("p1", { approved: [0, 3] }),
  );
});

test("a row says what changes, and shows the places that it leaves out", async () => {
  const line = (text: string, kind = "added") => ({ kind, text });
  // Of three changed places one is here already and two are left. The text ends in a character
  // that reverses the writing direction, which the dialog must spell out.
  const shown = { lines: [line("<b>eins\u202e")], places: 3, placesLeft: 2 };
  const diff = { removedCount: 0, addedCount: 3, shown };
  const places = { path: "A/B/Rose.md", newPath: "A/C/Rose.md" };
  const edit = item(0, "A/B/Tee.md", { summary: "Ersetzen", diff });
  await propose("p2", [edit, item(1, "", { type: "move", summary: "Verschieben", ...places })]);
  const texts = [...document.querySelectorAll(".plan-item > p")].map((one) => one.textContent);
  expect(texts).toEqual(["Ersetzen · −0 / +3 Zeilen", "Verschieben · A / B → A / C"]);
  const more = find(".plan-item-more");
  expect([find("summary"), more].map((one) => one.textContent)).toEqual([
    "3 geänderte Stellen anzeigen",
    "2 weitere Stellen anzeigen",
  ]);
  backEnd.moreChanges.mockResolvedValue({
    lines: [line("", "gap"), line("zwei\u2066 ס/ס 10 20")],
    placesLeft: 0,
  });
  // Until then the dialog takes no answer, and gives the focus to its first button.
  await vi.waitFor(() => expect(find(".plan-dialog [inert]")).toBeNull());
  // The button vanishes once nothing is left, so the focus it had must move on to the lines.
  more.focus();
  more.click();
  await vi.waitFor(() => expect(document.activeElement).toBe(find("pre")));
  expect(more.hidden).toBe(true);
  // The last number is how many places are shown already: 3 - 2 = 1.
  expect(backEnd.moreChanges).toHaveBeenCalledWith("p2", 0, 1);
  // Markup stays text, the gap adds none, and direction marks appear as their code. Each Hebrew
  // letter is wrapped in isolating characters, so that it can't reorder the slash and numbers
  // around it.
  expect(find("pre").textContent).toBe(
    "+ <b>eins[U+202E]+ zwei[U+2066] \u2068ס\u2069/\u2068ס\u2069 10 20",
  );
});

test("the lines of a note whose links change are fetched when they are opened", async () => {
  const diff = { shown: { lines: [], places: 1, placesLeft: 1 } };
  backEnd.moreChanges.mockResolvedValue({
    lines: [{ kind: "added", text: "[[Neu]]" }],
    placesLeft: 0,
  });
  await propose("p8", [item(0, "A/B/Rose.md"), item(1, "A/B/Tee.md", { linksOf: [0], diff })]);
  // `propose` has toggled the outer details by now; only opening those of the note itself may
  // fetch lines.
  expect(backEnd.moreChanges).not.toHaveBeenCalled();
  find(".plan-link details").dispatchEvent(new Event("toggle"));
  await vi.waitFor(() => expect(find("pre").textContent).toBe("+ [[Neu]]"));
  // No place has been shown yet, so fetching starts at 0.
  expect(backEnd.moreChanges).toHaveBeenCalledWith("p8", 1, 0);
});

test("what is typed while a plan changes notes without asking is saved after it", async () => {
  openUnsaved("A/C/Tee.md");
  await session.saveNow();
  let end = (_: { ok: boolean }) => {};
  // The reply stays pending until `end` is called, which stands for the time in which the plan
  // writes to the notes.
  backEnd.replyOpenDirty.mockReturnValueOnce(new Promise((resolve) => (end = resolve)));
  backEnd.send("onQueryOpenDirty", { planId: "p1", paths: ["A/C/Tee.md"] });
  // The note was just saved, so the answer is false, and it is given within the event itself,
  // without waiting.
  expect(backEnd.replyOpenDirty).toHaveBeenCalledWith("p1", false);
  session.noteTextChanged();
  const saved = session.saveUntilClean();
  // Real time, in which a save that didn't wait for the plan would have finished.
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(session.isDirty()).toBe(true);
  end({ ok: true });
  expect([await saved, session.isDirty()]).toEqual([true, false]);
});

test("a plan never meets a note half written: it is saved, and the plan made anew", async () => {
  openUnsaved("A/C/Tee.md");
  // The paths are folders. The open note lies in A/C, and that is enough to count as affected.
  backEnd.send("onQueryOpenDirty", { planId: "p2", paths: ["A/D", "A/C"] });
  await vi.waitFor(() => expect(backEnd.replyOpenDirty).toHaveBeenCalledWith("p2", true));
  // The note is still dirty here. It gets saved first, and as the plan was made from the older
  // text it is answered as outdated without approving anything.
  send("p3");
  const outdated = { approved: [], isOutdated: true };
  await vi.waitFor(() => expect(backEnd.confirmPlanResult).toHaveBeenCalledWith("p3", outdated));
  expect(session.isDirty()).toBe(false);

  const note = document.body.appendChild(document.createElement("textarea"));
  note.focus();
  await propose("p4");
  // A letter typed into the dialog was meant for the note: the dialog goes at once, the focus
  // returns, and the plan is to be made again.
  find(".plan-dialog").dispatchEvent(new KeyboardEvent("keydown", { key: "a", bubbles: true }));
  expect([find(".plan-dialog"), document.activeElement]).toEqual([null, note]);
  await vi.waitFor(() => expect(backEnd.confirmPlanResult).toHaveBeenCalledWith("p4", outdated));
  note.remove();
});

// Rose is renamed by row 0, and rows 2 and 3 go with that renaming. Tee is deleted with its folder
// in row 1 and has its links changed in row 3.
test.each([
  ["A/B/Rose.md", [0, 2, 3]],
  ["A/C/Tee.md", [1, 3]],
])("the note %s that can't be saved loses only its own rows", async (relPath, unsaved) => {
  canSave = false;
  openUnsaved(relPath);
  await propose("p5");
  expect(find(".plan-item-warning").textContent).toMatch(
    /^„(Rose|Tee)“ lässt sich gerade nicht speichern/,
  );
  press("discard");
  const refusal = { approved: [], unsaved };
  await vi.waitFor(() => expect(backEnd.confirmPlanResult).toHaveBeenCalledWith("p5", refusal));
  // The only row concerns the unsaved note, so nothing is left to ask, and the answer comes
  // without a dialog.
  send("p6", [item(0, relPath)]);
  const nothing = { approved: [], unsaved: [0] };
  await vi.waitFor(() => expect(backEnd.confirmPlanResult).toHaveBeenCalledWith("p6", nothing));
  expect(find(".plan-dialog")).toBeNull();
});

test("no key or click that was on its way answers a plan", async () => {
  const focused = () => (document.activeElement as HTMLElement).dataset.action;
  await propose("first");
  send("second");
  press("ok");
  await vi.waitFor(() => expect(find('[data-action="ok"]')).not.toBeNull());
  const dialog = find(".plan-dialog");
  const isOutOfReach = () => [...dialog.children].every((part) => part.hasAttribute("inert"));
  expect(isOutOfReach()).toBe(true);
  await vi.waitFor(() => expect(document.activeElement).toBe(dialog));
  // Nine keys, 100 ms apart, keep the dialog out of reach for as long as they go on. Only after a
  // pause do its buttons work and "discard" get the focus.
  for (let count = 0; count < 9; count += 1) {
    await new Promise((resolve) => setTimeout(resolve, 100));
    dialog.dispatchEvent(new KeyboardEvent("keydown", { key: "Escape", bubbles: true }));
  }
  expect([isOutOfReach(), focused()]).toEqual([true, undefined]);
  await vi.waitFor(() => expect(focused()).toBe("discard"));
  expect(isOutOfReach()).toBe(false);
  // The one answer is that to "first"; none of the Escape keys has answered "second".
  expect(backEnd.confirmPlanResult).toHaveBeenCalledOnce();
});

test("plans wait for each other, and one that has expired is never shown", async () => {
  await propose("first");
  send("expired");
  send("last");
  backEnd.send("onConfirmPlanCancel", { planId: "expired" });
  backEnd.send("onConfirmPlanCancel", { planId: "first" });
  await vi.waitFor(() => expect(find(".dialog-message").textContent).toContain("„last“"));
  // The plan on show is answered with no approval when it is cancelled. The one that was still
  // waiting gets no answer at all.
  expect(backEnd.confirmPlanResult.mock.calls).toEqual([["first", { approved: [] }]]);
});

test("a plan that waited while another one changed the wiki is made anew", async () => {
  await propose("first");
  send("second");
  // The report alone makes the waiting plan outdated, even with nothing applied.
  backEnd.send("onPlanApplied", { planId: "first", applied: 0, failed: [], changed: [] });
  press("discard");
  const outdated = { approved: [], isOutdated: true };
  await vi.waitFor(() =>
    expect(backEnd.confirmPlanResult).toHaveBeenLastCalledWith("second", outdated),
  );
});

test("a proposed note goes where the user last put one, with the title and tags of the user", async () => {
  const proposal = { pluginId: "p", pluginName: "P", title: "Neu", body: "<b>", tags: ["KI"] };
  const ask = async (requestId: string) => {
    backEnd.send("onConfirmCreate", { ...proposal, requestId });
    return vi.waitFor(() => {
      const place = find<HTMLSelectElement>("#pluginCreateTarget");
      expect(place).not.toBeNull();
      return place;
    });
  };
  openUnsaved("A/C/Tee.md");
  const place = await ask("first");
  // Nothing is remembered yet, so the place is that of the open note.
  expect(place.value).toBe("A/C");
  place.value = "A/B";
  // Split at the commas, freed of spaces and leading "#", the middle tag is empty and dropped,
  // which leaves Garten and Rosen.
  find<HTMLInputElement>("#pluginCreateTags").value = " ##Garten, #, Rosen ";
  find<HTMLInputElement>("#pluginCreateTitle").value = " ";
  press("ok");
  // A title of spaces only keeps the dialog open, so the second "ok" is the one that counts.
  expect(backEnd.confirmCreateResult).not.toHaveBeenCalled();
  find<HTMLInputElement>("#pluginCreateTitle").value = " Rosen ";
  press("ok");
  const decision = { approved: true, targetRelPath: "A/B", title: "Rosen" };
  await vi.waitFor(() =>
    expect(backEnd.confirmCreateResult).toHaveBeenCalledWith("first", {
      ...decision,
      tags: ["Garten", "Rosen"],
    }),
  );
  // The remembered place wins over that of the open note, which is still A/C.
  expect((await ask("second")).value).toBe("A/B");
});
