import { expect, test } from "vitest";
import { tMain } from "../../i18n/main/i18n-main";
import { isSyncInProgress, runExclusiveSyncMutation } from "./sync-lock";

test("only one operation runs at a time, and the lock is free again after a failure", async () => {
  let finish: (value: string) => void = () => {};
  const first = runExclusiveSyncMutation(() => new Promise<string>((done) => (finish = done)));
  let ran = false;
  const intruder = () => {
    ran = true;
  };
  await expect(runExclusiveSyncMutation(intruder)).rejects.toThrow(tMain("err.sync.busy"));
  expect(await runExclusiveSyncMutation(intruder, { skipIfBusy: true })).toBeNull();
  expect([ran, isSyncInProgress()]).toEqual([false, true]);

  finish("done");
  expect(await first).toBe("done");
  const failure = new Error("disk full");
  const failing = runExclusiveSyncMutation(() => {
    throw failure;
  });
  await expect(failing).rejects.toBe(failure);
  expect(isSyncInProgress()).toBe(false);
});
