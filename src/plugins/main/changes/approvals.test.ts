/*
 * Checks that a wait for the user ends in a refusal unless a proper answer arrives. A fake window
 * collects what is sent to the page in `events`, and the tests play the page by calling the answer
 * methods. Fake timers let minutes of waiting pass at once. The last test needs none of this: it
 * checks the text of the consent question.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { DesktopWindow } from "../../../desktop/desktop";
import { describePermission } from "../installed/manifest";
import { consentDetail, createApprovals } from "./approvals";

const events: { event: string; payload: Record<string, unknown> }[] = [];
/**
 * Read anew at every question, so a test can take the window away by setting it to undefined.
 */
let window: DesktopWindow | undefined;
let reloadPage: () => void;

beforeEach(() => {
  vi.useFakeTimers();
  events.length = 0;
  window = {
    destroyed: false,
    on(_event: string, listener: () => void) {
      // Keeps the listener whatever the event is called; the approvals register just one, for
      // "loaded".
      reloadPage = listener;
    },
    post: (text: string) => events.push(JSON.parse(text)),
  } as unknown as DesktopWindow;
});
afterEach(() => vi.useRealTimers());

const proposal = { title: "Neu", body: "", tags: [] };
const plugin = { pluginId: "one", pluginName: "Eins" };
const plan = (planId: string, pluginId = "one") => ({
  ...plugin,
  planId,
  pluginId,
  items: [],
  canUndo: true,
});

test("only the first answer counts, and only what is exactly an approval approves", async () => {
  const approvals = createApprovals(() => window);
  // The question is sent before the call returns, so its random id can be read from the last event
  // right away.
  const ask = () => {
    const decision = approvals.requestCreateConfirmation({ ...plugin, proposal });
    return { decision, id: events.at(-1)?.payload.requestId };
  };
  const first = ask();
  // True means that the question was still waiting, not that it was approved: the string "true"
  // ends it as a refusal.
  expect(approvals.answerCreate(first.id, { approved: "true" })).toBe(true);
  expect(approvals.answerCreate(first.id, { approved: true })).toBe(false);
  expect(await first.decision).toEqual({ approved: false });
  const second = ask();
  approvals.answerCreate(second.id, { approved: true, targetRelPath: "A/B", tags: "x" });
  expect(await second.decision).toEqual({ approved: true, targetRelPath: "A/B", title: "" });

  const approved = approvals.requestPlanApproval(plan("p1"));
  approvals.answerPlan("p1", { approved: [0, 1.5, "2", 3] });
  expect(await approved).toEqual({ approved: [0, 3] });
});

test("a question without an answer, without a window or cancelled lets nothing happen", async () => {
  const approvals = createApprovals(() => window);
  const pending = [
    approvals.requestPlanApproval(plan("p1")),
    approvals.requestPlanApproval(plan("p2", "other")),
    approvals.requestCreateConfirmation({ ...plugin, proposal }),
  ];
  approvals.cancelOf("one");
  // The first three events are the questions. The plan of "other" gets no cancel here and runs
  // into its ten minutes below.
  expect(events.slice(3).map(({ event }) => event)).toEqual([
    "plugins:confirmCreateCancel",
    "plugins:confirmPlanCancel",
  ]);
  await vi.advanceTimersByTimeAsync(600_000);
  expect(await Promise.all(pending)).toEqual([
    { approved: [] },
    { approved: [] },
    { approved: false },
  ]);
  const forgotten = approvals.requestPlanApproval(plan("p3"));
  reloadPage();
  expect(await forgotten).toEqual({ approved: [] });
  // Without a window the refusal comes at once; a timer would never fire here, as nothing advances
  // the clock.
  window = undefined;
  expect(await approvals.requestPlanApproval(plan("p4"))).toEqual({ approved: [] });
});

test("a note counts as unsaved unless the page says that it is saved", async () => {
  const approvals = createApprovals(() => window);
  const paths = Array.from({ length: 60 }, (_, index) => `A/B/${index}.md`);
  // The id "p1" can be used again because each answer ends its wait before the next query starts.
  // Just a plain `false` means saved.
  const answers = [false, null, undefined].map((dirty) => {
    const query = approvals.queryOpenDirty(paths, "p1");
    approvals.answerOpenDirty("p1", dirty);
    return query;
  });
  const late = approvals.queryOpenDirty(paths, "p2");
  await vi.advanceTimersByTimeAsync(1500);
  const switched = approvals.queryOpenDirty(paths, "p3");
  approvals.cancelForProjectSwitch();
  // In order: the three answers, a query that ran out after 1500 ms, one cut off by the switch of
  // wikis, and one without paths, which is never sent.
  const all = await Promise.all([...answers, late, switched, approvals.queryOpenDirty([], "p4")]);
  expect(all).toEqual([false, true, true, true, true, true]);
  expect(events[0]?.payload.paths).toHaveLength(50);
});

test("consent warns of a plugin that could send notes away, and not of one that stays here", () => {
  const rights = ["notes.read", "network"].map(describePermission);
  const warning = "Es könnte Notizinhalte dorthin senden.";
  // The port is cut off before the comparison, so "[::1]:80" counts as this machine. One host
  // elsewhere is enough for the warning.
  expect(consentDetail(rights, ["localhost:11434", "[::1]:80"])).not.toContain(warning);
  expect(consentDetail(rights, ["localhost:11434", "example.test:443"])).toContain(warning);
  expect(consentDetail(rights, [])).toContain("• Mit dem Internet verbinden (weitreichend)\n\n");
  expect(consentDetail([], [])).toContain("• keine besonderen Berechtigungen");
});
