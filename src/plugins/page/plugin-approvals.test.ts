// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import * as session from "../../editor/page/note-session";
import { closeManagedDialogs } from "../../frame/page/dialogs/dialog";
import { setTree } from "../../frame/page/state";
import type { TreeNode } from "../../wiki/common/records";
import { wireApprovals } from "./plugin-approvals";

const backEnd = vi.hoisted(() => {
  const listeners: Record<string, (payload: unknown) => void> = {};
  const answers = {
    confirmPlanResult: vi.fn(async () => ({ ok: true })),
    confirmCreateResult: vi.fn(async () => ({ ok: true })),
    replyOpenDirty: vi.fn(async () => ({ ok: true })),
  };
  const pluginsApi = new Proxy(answers as Record<string, unknown>, {
    get: (_, name: string) =>
      answers[name as keyof typeof answers] ??
      ((listener: () => void) => Object.assign(listeners, { [name]: listener })),
  });
  Object.assign(window, { vrelkaAPI: { pluginsApi } });
  return { ...answers, send: (event: string, payload: unknown) => listeners[event]?.(payload) };
});
vi.mock("../../editor/page/editor", () => import("../../editor/page/note-session"));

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
const openUnsaved = (relPath: string) => {
  session.beginSession({ relPath, version: "v", readText: () => "", reports: {} }, 0);
  session.noteTextChanged();
};

const item = (index: number, path: string, more = {}) => ({
  ...{ index, type: "edit", path, title: "", summary: "", warnings: [], diff: null },
  ...more,
});
const linkOf = (index: number, path: string) => item(index, path, { linksOf: [0] });
const PLAN = [
  item(0, "A/B/Rose.md", { type: "rename" }),
  item(1, "A/C", { type: "delete", defaultChecked: false }),
  linkOf(2, "A/B/Beet.md"),
  linkOf(3, "A/C/Tee.md"),
];
const propose = async (planId: string, items: unknown[] = PLAN) => {
  backEnd.send("onConfirmPlan", { planId, pluginId: "p", pluginName: "P", items, canUndo: true });
  await vi.waitFor(() => expect(boxes()).toHaveLength(items.length));
};

wireApprovals(async () => () => {});

beforeEach(() => {
  setTree([folder("A", [folder("A/B"), folder("A/C")])]);
  vi.clearAllMocks();
});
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
  step(() => boxes()[0]?.click());
  step(() => press("toggle"));
  step(() => press("toggle"));
  step(() => boxes()[0]?.click());
  step(() => boxes()[2]?.click());
  expect(steps).toEqual(["x - x x", "- - (-) (-)", "x x x x", "- - (-) (-)", "x - x x", "x - - x"]);
  press("ok");
  await vi.waitFor(() =>
    expect(backEnd.confirmPlanResult).toHaveBeenCalledWith("p1", { approved: [0, 3] }),
  );
});

test.each([
  ["A/B/Rose.md", "(-) - (-) (-)"],
  ["A/C/Tee.md", "x (-) x (-)"],
])("what would change the unsaved note %s can't be approved", async (relPath, expected) => {
  openUnsaved(relPath);
  await propose("p2");
  expect(ticks()).toBe(expected);
  press("toggle");
  press("toggle");
  expect(ticks()).not.toContain("(x)");
  backEnd.send("onQueryOpenDirty", { queryId: 7, paths: ["A/D", relPath] });
  expect(backEnd.replyOpenDirty).toHaveBeenCalledWith(7, true);
});

test("no key or click that was on its way answers a plan", async () => {
  const focused = () => (document.activeElement as HTMLElement).dataset.action;
  await propose("first");
  backEnd.send("onConfirmPlan", { planId: "second", pluginId: "p", pluginName: "P", items: PLAN });
  press("ok");
  await vi.waitFor(() => expect(find('[data-action="ok"]')).not.toBeNull());
  const dialog = find(".plan-dialog");
  const isOutOfReach = () => [...dialog.children].every((part) => part.hasAttribute("inert"));
  expect(isOutOfReach()).toBe(true);
  await vi.waitFor(() => expect(document.activeElement).toBe(dialog));
  for (let count = 0; count < 3; count += 1) {
    await new Promise((resolve) => setTimeout(resolve, 300));
    dialog.dispatchEvent(new KeyboardEvent("keydown", { key: "Escape", bubbles: true }));
  }
  expect([isOutOfReach(), focused()]).toEqual([true, undefined]);
  await vi.waitFor(() => expect(focused()).toBe("discard"));
  expect(isOutOfReach()).toBe(false);
  expect(backEnd.confirmPlanResult).toHaveBeenCalledOnce();
});

test("a note that is written in while the question waits can't be approved any more", async () => {
  await propose("late");
  openUnsaved("A/C/Tee.md");
  find('[data-action="discard"]').focus();
  expect(ticks()).toBe("x (-) x (-)");
});

test("plans wait for each other, and one that has expired is never shown", async () => {
  await propose("first");
  for (const planId of ["expired", "last"]) {
    backEnd.send("onConfirmPlan", {
      planId,
      pluginId: "p",
      pluginName: planId,
      items: PLAN,
      canUndo: true,
    });
  }
  backEnd.send("onConfirmPlanCancel", { planId: "expired" });
  backEnd.send("onConfirmPlanCancel", { planId: "first" });
  await vi.waitFor(() => expect(find(".dialog-message").textContent).toContain("„last“"));
  expect(backEnd.confirmPlanResult.mock.calls).toEqual([["first", { approved: [] }]]);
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
  expect(place.value).toBe("A/C");
  place.value = "A/B";
  find<HTMLInputElement>("#pluginCreateTags").value = " ##Garten, #, Rosen ";
  find<HTMLInputElement>("#pluginCreateTitle").value = " ";
  press("ok");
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
  expect((await ask("second")).value).toBe("A/B");
});
