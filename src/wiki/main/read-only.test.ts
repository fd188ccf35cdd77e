/*
 * Runs three changes that need a new folder on a wiki whose drive seems read-only, and checks that
 * the explained error says so. Before each test a wiki is built and `fs.mkdirSync` is replaced by
 * one that throws; the real one returns when the test finishes.
 */
import fs from "node:fs";
import { syncBuiltinESMExports } from "node:module";
import { beforeEach, expect, onTestFinished, test } from "vitest";
import { explainError } from "../../i18n/main/system-errors";
import { saveAttachment } from "./attachments";
import { createMainCategory } from "./notes";
import { createTestWiki, type TestWiki } from "./test-wiki";
import { deleteEntry } from "./trash";

let wiki: TestWiki;

/** As Node answers there: it names the true reason only when it is asked for a single folder. */
beforeEach(() => {
  wiki = createTestWiki({ "A/B/n.md": "" });
  const { mkdirSync } = fs;
  Object.assign(fs, {
    mkdirSync(path: string, options?: { recursive?: boolean }) {
      const code = options?.recursive ? "ENOENT" : "EROFS";
      throw Object.assign(new Error(`${code}: mkdir '${path}'`), { code, syscall: "mkdir" });
    },
  });
  // Modules that imported `mkdirSync` by name see the replacement only after this call, and the
  // real one only after the second.
  syncBuiltinESMExports();
  onTestFinished(() => {
    Object.assign(fs, { mkdirSync });
    syncBuiltinESMExports();
  });
});

test.each([
  ["a deletion", () => deleteEntry(wiki.path, "A/B/n.md")],
  ["a new category", () => createMainCategory(wiki.path, "Neu")],
  ["a picture", () => saveAttachment(wiki.path, "a.png", new Uint8Array())],
])("on a read-only drive %s says so", (_name, change) => {
  // Stays empty when the change throws nothing, which then fails the match below.
  let message = "";
  try {
    change();
  } catch (error) {
    message = explainError(error);
  }
  expect(message).toMatch(/schreibgeschützt.*EROFS/s);
});
