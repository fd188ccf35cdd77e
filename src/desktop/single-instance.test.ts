/*
 * Tries the lock between real processes and within one. The module is first bundled into a
 * temporary folder, because the child processes import it as plain JavaScript. Each child prints
 * whether it won and then stays, so a winner keeps the lock until it is killed. At the end the
 * children are killed before the folder is deleted.
 */
import { type ChildProcess, spawn } from "node:child_process";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { build } from "esbuild";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { acquireSingleInstance } from "./single-instance";

const folder = mkdtempSync(join(tmpdir(), "vrelka-instance-"));
const script = join(folder, "single-instance.mjs");
const children: ChildProcess[] = [];

beforeAll(() =>
  build({
    entryPoints: [join(import.meta.dirname, "single-instance.ts")],
    bundle: true,
    platform: "node",
    format: "esm",
    outfile: script,
    logLevel: "error",
  }),
);

afterAll(() => {
  for (const child of children) child.kill("SIGKILL");
  rmSync(folder, { recursive: true, force: true });
});

/** Another process that asks for the lock, says whether it got it, and stays. */
function startInstance(userData: string): Promise<{ won: boolean; child: ChildProcess }> {
  // The lock's server doesn't keep a process alive; without the interval a winner would exit and
  // free the lock.
  const source = `
    import { acquireSingleInstance } from ${JSON.stringify(script)};
    const lock = await acquireSingleInstance(${JSON.stringify(userData)}, () => {});
    console.log(lock !== undefined);
    setInterval(() => {}, 1000);`;
  const child = spawn(process.execPath, ["--input-type=module", "-e", source], {
    stdio: ["ignore", "pipe", "inherit"],
  });
  // Noted before it answers, so that the clean-up reaches it even when a test fails early.
  children.push(child);
  return new Promise((resolve) => {
    child.stdout.once("data", (text) => resolve({ won: `${text}`.trim() === "true", child }));
  });
}

test("lets one of several simultaneous starts win, and the next one after it was killed", async () => {
  // Two names of 200 characters each make a path longer than a socket address may be; the lock
  // uses a hash of it.
  const userData = join(folder, "long".repeat(50), "name".repeat(50));
  const started = await Promise.all([1, 2, 3, 4].map(() => startInstance(userData)));
  const winners = started.filter(({ won }) => won);
  expect(winners).toHaveLength(1);
  winners[0]?.child.kill("SIGKILL");
  // `kill` only sends the signal; the lock is free once the process has gone.
  await new Promise((resolve) => winners[0]?.child.once("exit", resolve));
  expect((await startInstance(userData)).won).toBe(true);
});

test("tells the first instance of the second with its activation token, and can be released", async () => {
  vi.stubEnv("XDG_ACTIVATION_TOKEN", "token");
  const userData = join(folder, "own");
  const onSecondInstance = vi.fn();
  const lock = await acquireSingleInstance(userData, onSecondInstance);
  expect(await acquireSingleInstance(userData, () => {})).toBeUndefined();
  // The first instance runs its callback in the same turn in which it answers, so the call is
  // already recorded here.
  expect(onSecondInstance.mock.calls).toEqual([["token"]]);
  expect(await acquireSingleInstance(join(folder, "other"), () => {})).toBeDefined();
  lock?.release();
  expect(await acquireSingleInstance(userData, () => {})).toBeDefined();
});
