/*
 * Runs the reader thread against a small script written to a temporary folder, and asks five
 * questions at once, of which one hangs and one crashes.
 */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { emptyRules } from "./access-rules";
import { createReaderThread } from "./reader-thread";

/**
 * The endless loop blocks the worker's own events, so nothing but terminating it helps. The crash
 * is thrown later, outside the message handler, and arrives as the worker's error event.
 */
const READER = `
import { parentPort } from "node:worker_threads";
parentPort.on("message", ({ work: { method } }) => {
  while (method === "hang");
  if (method === "crash") setImmediate(() => { throw new Error("out of memory"); });
  else parentPort.postMessage({ result: method });
});`;

test("a question that takes too long ends with its thread, and those behind it are answered", async () => {
  const folder = mkdtempSync(join(tmpdir(), "vrelka-reader-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const script = join(folder, "reader.mjs");
  writeFileSync(script, READER);
  const thread = createReaderThread(script, 2000);
  const ask = (method: string) =>
    thread
      .answer({ path: "", rules: emptyRules() }, method, null)
      .catch((error) => error.code ?? error.message);
  // The questions after a lost thread need a new one.
  expect(await Promise.all(["one", "hang", "two", "crash", "three"].map(ask))).toEqual([
    ...["one", "TIMEOUT", "two", "out of memory", "three"],
  ]);
});
