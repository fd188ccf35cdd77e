/*
 * Tries the dialogs without a window, once with answers from a file in a temporary folder and once
 * with a faked host that records its calls. In the first test the order of the questions matters,
 * since each one takes the next line of the file.
 */
import { appendFileSync, mkdtempSync, rmSync } from "node:fs";
import { homedir, tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect, test, vi } from "vitest";
import { createDialogs } from "./dialogs";
import type { Host } from "./protocol";

const folder = mkdtempSync(join(tmpdir(), "vrelka-dialogs-"));
afterAll(() => rmSync(folder, { recursive: true }));

test("answers dialogs from the file in an automated run, and cancels where none is left", async () => {
  const file = join(folder, "answers");
  appendFileSync(file, '"/tmp/wiki"\nnull\n1\n');
  vi.stubEnv("VRELKA_DIALOG_ANSWERS", file);
  const complaint = vi.spyOn(console, "error").mockImplementation(() => {});
  // This host has no `ask`, so a dialog that went past the file would throw.
  const dialogs = createDialogs({} as Host, true);
  const message = { title: "", message: "Weiter?", buttons: ["Ja", "Nein", "Abbrechen"] };
  expect(await dialogs.chooseFolder({ title: "" })).toBe("/tmp/wiki");
  expect(await dialogs.chooseSaveFile({ title: "" })).toBeUndefined();
  expect(await dialogs.showMessage(message)).toBe(1);
  expect(await dialogs.showMessage(message)).toBe(2);
  expect(complaint).toHaveBeenCalledOnce();
  // The unanswered question didn't move the count on from three, so this fourth line answers the
  // next one.
  appendFileSync(file, '"/tmp/later"\n');
  expect(await dialogs.chooseFile({ title: "" })).toBe("/tmp/later");
});

test("a dialog for folders always has a place to start in", async () => {
  const ask = vi.fn(async () => null);
  const dialogs = createDialogs({ ask } as unknown as Host, false);
  await dialogs.chooseFolder({ title: "" });
  await dialogs.chooseFolder({ title: "", defaultPath: "/srv" });
  // Drops the method's name and the kind of dialog.
  const starts = ask.mock.calls.map(([, , options]: unknown[]) => options);
  expect(starts).toMatchObject([{ defaultPath: homedir() }, { defaultPath: "/srv" }]);
});
