// @vitest-environment jsdom
import { expect, test, vi } from "vitest";

const runBackupNow = vi.fn();
// Has to stand before the import below, which is dynamic for that reason: static imports would be
// evaluated before the stub exists.
vi.stubGlobal("vrelkaAPI", { runBackupNow });
const { runBackupBeforeTagBatch } = await import("./backup-gate");

// Each row pairs an answer of the backup call with a part of the expected message; undefined
// stands for success.
test.each([
  [{ started: true, success: true }, undefined],
  [{ started: false, reason: "busy" }, "läuft bereits"],
  [{ started: false, reason: "not-configured" }, "Wähle dafür zuerst einen Ordner"],
  [{ started: true, success: false, error: { userMessage: "Laufwerk voll" } }, "Laufwerk voll"],
  [new Error("Error: unterbrochen"), "unterbrochen"],
])("after %j many notes change only with a backup", async (result, reason) => {
  // An Error in the table is thrown, so the last row covers a call that rejects.
  runBackupNow.mockImplementation(async () => {
    if (result instanceof Error) throw result;
    return result;
  });
  const message = expect.stringContaining(reason ?? "");
  expect(await runBackupBeforeTagBatch()).toEqual(reason ? { ok: false, message } : { ok: true });
});
