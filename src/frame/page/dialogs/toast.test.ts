// @vitest-environment jsdom
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { connectFeatures } from "../test-features";
import { loadMainWindowPage } from "../test-page";
import { showQuickFeedback, showUndoToast, showUpdateToast } from "./toast";
import { updateToastKey, updateToastState, wireUpdateControls } from "./update-toast";

const toast = () => document.querySelector<HTMLElement>(".update-toast");
const button = (action: string) =>
  toast()?.querySelector(`[data-action="${action}"]`) as HTMLButtonElement;
/**
 * The async variant also lets promise callbacks run, so `seconds(0)` settles a finished action
 * without moving the clock.
 */
const seconds = (count: number) => vi.advanceTimersByTimeAsync(count * 1000);

beforeEach(() => {
  vi.useFakeTimers();
  loadMainWindowPage();
  // Without a status, a notice that closes brings back no update toast, and the tests can expect
  // an empty page.
  updateToastState.currentSidebarUpdateStatus = null;
});

afterEach(() => {
  vi.useRealTimers();
});

describe("an undo notice", () => {
  it("leaves after 12 seconds, and at least 4 after the pointer has left it", async () => {
    showUndoToast({ message: "Verschoben", onUndo: () => {} });
    await seconds(3);
    toast()?.dispatchEvent(new Event("pointerenter"));
    await seconds(60);
    toast()?.dispatchEvent(new Event("pointerleave"));
    // The pointer came after 3 of the 12 seconds, so 9 were left, and the 60 seconds under it
    // don't count. After 8.9 more a tenth of a second remains.
    await seconds(8.9);
    expect(toast()).not.toBeNull();
    // A short visit of the pointer raises that tenth to the minimum of 4 seconds: still there
    // after 3.9, gone after 4.1.
    toast()?.dispatchEvent(new Event("pointerenter"));
    toast()?.dispatchEvent(new Event("pointerleave"));
    await seconds(3.9);
    expect(toast()).not.toBeNull();
    await seconds(0.2);
    expect(toast()).toBeNull();
  });

  it("stays while it has the focus or undoes, and after a failure", async () => {
    vi.spyOn(console, "error").mockImplementation(() => {});
    let fail = () => {};
    // The promise stays pending until the test calls `fail`, which is how an action that takes
    // long is played.
    const onUndo = vi.fn(
      () => new Promise((_, reject) => (fail = () => reject(new Error("voll")))),
    );
    showUndoToast({ message: "Verschoben", onUndo });
    button("primary").click();
    // The first click has disabled the button, so this one reaches no listener and `onUndo` runs
    // once.
    button("primary").click();
    // Longer than the 12 seconds, but the click has paused the timer until the action ends.
    await seconds(30);
    fail();
    await seconds(0);
    expect(onUndo).toHaveBeenCalledTimes(1);
    expect(button("primary").disabled).toBe(false);
    // The toast remembers where the focus came from when it enters, so the search field has to
    // have it first. Closing then gives it back.
    document.getElementById("navSearch")?.focus();
    button("dismiss").focus();
    await seconds(30);
    button("dismiss").click();
    expect(toast()).toBeNull();
    expect(document.activeElement?.id).toBe("navSearch");
  });

  it("brings back the update toast that it replaced", async () => {
    // Puts a real toast on the page, as the notice has removed the earlier one from the document
    // for good.
    const renderUpdateToastFromStatus = vi.fn(() => void showUpdateToast({ message: "Update" }));
    connectFeatures({ system: { renderUpdateToastFromStatus } });
    const status = { phase: "downloaded" };
    updateToastState.currentSidebarUpdateStatus = status;
    showUpdateToast({ message: "Update" });
    showUndoToast({ message: "Verschoben", onUndo: () => {} });
    // Only a notice that closes itself or is closed calls `onClosed`, which leads to the
    // restoring; one that is replaced doesn't.
    await seconds(12);
    expect(renderUpdateToastFromStatus).toHaveBeenCalledExactlyOnceWith(status);
    expect(toast()?.textContent).toContain("Update");
  });
});

it("offers an action again that was refused, and keeps one that has started", async () => {
  // The first run is refused, later ones answer an object without `started`, which counts as
  // having started. The answer matters only because `removeOnPrimary` is false.
  const onPrimary = vi.fn().mockResolvedValueOnce({ started: false }).mockResolvedValue({});
  showUpdateToast({
    message: "Bereit",
    primaryLabel: "Neu starten",
    primaryBusyLabel: "Startet …",
    onPrimary,
    removeOnPrimary: false,
  });
  button("primary").click();
  // The busy label is set before the action is awaited, so it shows right after the click.
  expect(button("primary").textContent).toBe("Startet …");
  await seconds(0);
  expect(button("primary").textContent).toBe("Neu starten");
  button("primary").click();
  await seconds(0);
  expect(button("primary").disabled).toBe(true);
});

it("Escape dismisses an update toast for good, but neither an installation nor a notice", () => {
  wireUpdateControls();
  // Answers whether the key was used, since the handler prevents the default only when it
  // dismisses a toast.
  const press = () => {
    const event = new KeyboardEvent("keydown", { key: "Escape", bubbles: true, cancelable: true });
    document.body.dispatchEvent(event);
    return event.defaultPrevented;
  };
  showUndoToast({ message: "Verschoben", onUndo: () => {} });
  // A notice carries no update phase, and the handler looks only for toasts that have one.
  expect(press()).toBe(false);
  const shown = showUpdateToast({ message: "Update" });
  // `showUpdateToast` doesn't set the phase or the key, so the test writes both by hand.
  shown.dataset.updatePhase = "installing";
  expect(press()).toBe(false);
  shown.dataset.updatePhase = "downloading";
  shown.dataset.updateToastKey = updateToastKey({ phase: "downloading", availableVersion: "2.0" });
  expect(press()).toBe(true);
  expect(toast()).toBeNull();
  // The key joins phase, version, error type and error message. The last two are missing here and
  // leave empty parts, hence the two colons at the end.
  expect(updateToastState.dismissedUpdateToastKey).toBe("downloading:2.0::");
});

it("speaks a repeated message again and shows only the latest note", async () => {
  const region = document.getElementById("a11yAnnouncer") as HTMLElement;
  showQuickFeedback("Kopiert");
  await seconds(1);
  showQuickFeedback("Kopiert");
  // The region is emptied first, so that the same text is a change again when it returns.
  expect(region.textContent).toBe("");
  // The second note lasts 1.8 seconds: it is alone after 1.7, since it removed the first, and gone
  // after 1.9.
  await seconds(1.7);
  expect(region.textContent).toBe("Kopiert");
  expect(document.querySelectorAll(".quick-feedback-toast")).toHaveLength(1);
  await seconds(0.2);
  expect(document.querySelectorAll(".quick-feedback-toast")).toHaveLength(0);
});
