/*
 * Checks how the application lock opens, using a real configuration file in a temporary wiki
 * folder and a shell that starts locked. Each attempt goes through verifyAppLock, which reads that
 * file again, so a test writes the lock it needs first and then looks at both the answer and
 * shell.appLocked. The clock is faked, which lets the pauses after wrong passwords be tested to
 * the millisecond.
 */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createFailureCounter, deriveAppLockHash, verifyAppLock } from "./app-lock";
import { NEW_SHELL, type Shell } from "./shell";
import { ABSENT_SERVICES } from "./test-services";

const SALT = "00112233445566778899aabbccddeeff";
let wiki: string;
let shell: Shell;

beforeEach(() => {
  // Only Date is replaced. It stands still until a test moves it, so hashing time can't use up a
  // pause.
  vi.useFakeTimers({ toFake: ["Date"] });
  wiki = mkdtempSync(join(tmpdir(), "vrelka-lock-"));
  const currentProject = { path: wiki, config: {} };
  const parts = { ...NEW_SHELL, services: ABSENT_SERVICES, currentProject, appLocked: true };
  shell = parts as unknown as Shell;
});
afterEach(() => {
  vi.useRealTimers();
  rmSync(wiki, { recursive: true });
});

function protect(appLock: unknown): void {
  writeFileSync(join(wiki, ".wiki-config.json"), JSON.stringify({ appLock }));
}

test("unlocks with the password alone, and ever later after wrong ones", () => {
  protect({ enabled: true, salt: SALT, hash: deriveAppLockHash("größe", SALT).toString("hex") });
  const counter = createFailureCounter();
  const enter = (password: unknown) => verifyAppLock(shell, counter, password);
  // Four counted failures, one short of a pause. Case and a trailing space make a password wrong.
  for (const text of ["", "Größe", "größe ", "x"]) expect(enter(text)).toEqual({ ok: false });
  // Neither a number nor 1025 characters, one above the limit, counts as a failure. If they did,
  // the next attempt would already be refused.
  for (const uncounted of [5, "x".repeat(1025)]) expect(enter(uncounted)).toEqual({ ok: false });
  // The fifth failure starts a pause of 1000 ms, in which even the right password is refused.
  expect(enter("x")).toEqual({ ok: false });
  expect(enter("größe")).toEqual({ ok: false, rateLimited: true });
  vi.setSystemTime(Date.now() + 1000);
  // Exactly at the end of the pause an attempt is checked again. This sixth failure doubles the
  // pause to 2000 ms: 1999 are too few, one more is enough.
  expect(enter("x")).toEqual({ ok: false });
  vi.setSystemTime(Date.now() + 1999);
  expect(enter("größe")).toEqual({ ok: false, rateLimited: true });
  expect(shell.appLocked).toBe(true);
  vi.setSystemTime(Date.now() + 1);
  expect(enter("größe")).toEqual({ ok: true });
  expect(shell.appLocked).toBe(false);
});

test.each([
  ["no lock opens for everything", { enabled: false }, true],
  ["a damaged one for nothing", { enabled: true, salt: 5, hash: "xyz" }, false],
  ["one that was switched on by hand does not open either", { enabled: "yes" }, false],
])("%s", (_name, appLock, ok) => {
  protect(appLock);
  expect(verifyAppLock(shell, createFailureCounter(), "")).toEqual({ ok });
  expect(shell.appLocked).toBe(!ok);
});

test("without the wiki's configuration the lock stays and says why", () => {
  expect(() => verifyAppLock(shell, createFailureCounter(), "x")).toThrow("kein lesbares");
  // The first case had a folder without a configuration file; now the folder itself is missing,
  // which gives a different message.
  shell.currentProject = { path: join(wiki, "weg"), config: {} };
  expect(() => verifyAppLock(shell, createFailureCounter(), "x")).toThrow("nicht gefunden");
  expect(shell.appLocked).toBe(true);
});
