// @vitest-environment jsdom
import { expect, test, vi } from "vitest";
import { loadMainWindowPage } from "../../frame/page/test-page";

/**
 * Runs the lock screen in jsdom against a stubbed back end, and follows a lock from the request
 * through the answer to the password. The page lock and the project live in modules that both
 * tests share, so what one test leaves behind is there for the next. By default the stub answers
 * that nothing was locked; a test that needs another answer queues it for a single call.
 */
const lockAppNow = vi.fn(async () => ({ locked: false }));
const verifyAppLock = vi.fn();
vi.stubGlobal("vrelkaAPI", { lockAppNow, verifyAppLock });
/**
 * Imported dynamically because static imports would be evaluated before the global above is
 * stubbed.
 */
const { isPageLocked, setPageLocked } = await import("../../frame/page/page-lock");
const { setProject } = await import("../../frame/page/state");
const { waitForUnlock } = await import("./lock-screen");

const find = (id: string) => document.getElementById(id) as HTMLInputElement;
const inert = () => document.querySelectorAll("[inert]").length;

test("a lock that the back end doesn't confirm is taken back, but never at the start", async () => {
  loadMainWindowPage();
  await waitForUnlock();
  expect(lockAppNow).not.toHaveBeenCalled();

  void waitForUnlock({ force: true });
  expect(isPageLocked()).toBe(true);
  await vi.waitFor(() => expect(document.querySelector(".prompt-title")).not.toBeNull());
  expect(document.querySelector(".prompt-title")?.textContent).toBe("Sperren fehlgeschlagen");
  expect([isPageLocked(), find("lockScreen").hidden]).toEqual([false, true]);
  document.querySelector<HTMLElement>('[data-action="ok"]')?.click();
  expect(inert()).toBe(0);

  // With the lock enabled in the configuration and no force, a failed confirmation has to leave
  // the page locked for good.
  setProject({ path: "/wiki", config: { appLock: { enabled: true } } });
  lockAppNow.mockRejectedValueOnce(new Error("gone"));
  const unlocked = vi.fn();
  // Not awaited, since this wait never completes.
  void waitForUnlock().then(unlocked);
  await vi.waitFor(() => expect(find("lockScreen").hidden).toBe(false));
  expect(find("lockScreenError").textContent).toContain("konnte nicht gesichert werden");
  expect([find("lockScreenPassword").disabled, find("lockScreenUnlock").disabled]).toEqual([
    true,
    true,
  ]);
  expect([isPageLocked(), inert() > 0, unlocked.mock.calls.length]).toEqual([true, true, 0]);
  // The pending wait never lifts the lock, and a page still locked would make waitForUnlock return
  // at once in the next test.
  setPageLocked(false);
});

test("a password that can't be checked stays in its field, and the screen says why", async () => {
  loadMainWindowPage();
  lockAppNow.mockResolvedValueOnce({ locked: true });
  verifyAppLock.mockRejectedValueOnce(new Error("Das Wiki wurde nicht gefunden."));
  verifyAppLock.mockResolvedValueOnce({ ok: true });
  const unlocked = waitForUnlock({ force: true });
  await vi.waitFor(() => expect(find("lockScreen").hidden).toBe(false));
  find("lockScreenPassword").value = "x";
  find("lockScreenUnlock").click();
  await vi.waitFor(() =>
    expect(find("lockScreenError").textContent).toBe("Das Wiki wurde nicht gefunden."),
  );
  // The field is emptied only after an answer, so the second click sends the same "x" again.
  find("lockScreenUnlock").click();
  await unlocked;
  expect(verifyAppLock.mock.calls).toEqual([["x"], ["x"]]);
});
