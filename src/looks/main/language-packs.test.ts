/*
 * Exercises language packs from single texts up to whole folders. Single texts go straight to the
 * validator, while the service tests write real packs into temporary folders and let refresh()
 * read them back, with German references small enough to count by hand. Warnings go to a spy on
 * console.warn, so a refused pack shows by its logged reason. The last tests build references and
 * a template on disk, and hold the shipped French example to the same validator.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import type { LanguageContribution } from "../../plugins/common/records";
import { flattenDictionary, validateLanguagePack } from "./language-packs";
import { createLanguageService, loadGermanReferences, writeTemplate } from "./language-service";

/**
 * The reference knows the single key "a", so a case reaches its German text as "a" itself or as a
 * plural form such as "a.one". Only the first reason is looked at, which is enough for one text.
 */
const check = (text: unknown, german: string, key = "a") => {
  const { dropped } = validateLanguagePack({ [key]: text }, { a: german });
  return dropped[0]?.reason ?? "accepted";
};

// Plural keys need only a subset of the German placeholders, so "one note" passes as "a.one" while
// the same omission fails as "a". The "constructor" case guards against finding a key on the
// prototype of the reference, and 4000 against 4001 pins the length limit as inclusive.
test.each([
  ["{count} notes", "{count} Notizen", "a", "accepted"],
  ["notes", "{count} Notizen", "a", "placeholders"],
  ["one note", "{count} Notizen", "a.one", "accepted"],
  ["{n} notes", "{count} Notizen", "a.other", "placeholders"],
  ["x", "y", "constructor", "unknown-key"],
  ["<b>x</B >", "<b>y</b>", "a", "accepted"],
  ['<b onclick="x">x</b>', "<b>y</b>", "a", "html"],
  ["<b><b>x</b>", "<b>y</b>", "a", "html"],
  ["<!-- x", "a < b", "a", "html"],
  ["x -> y", "x y", "a", "html"],
  ["x".repeat(4000), "y", "a", "accepted"],
  ["x".repeat(4001), "y", "a", "bad-length"],
  ["x\u0007", "y", "a", "control-characters"],
  [5, "y", "a", "not-text"],
])("%j for %j at %s: %s", (text, german, key, expected) => {
  expect(check(text, german, key)).toBe(expected);
});

/**
 * Each pack claims the code "fr", so several of them compete for one language. With no files
 * given, the promised app.json is absent and loading ends in "missing-file".
 */
function makePack(name: string, locale: string, files: Record<string, unknown>) {
  const dir = mkdtempSync(join(tmpdir(), "vrelka-pack-"));
  onTestFinished(() => rmSync(dir, { recursive: true, force: true }));
  for (const [file, texts] of Object.entries(files)) {
    writeFileSync(join(dir, file), JSON.stringify(texts));
  }
  const language: LanguageContribution = {
    code: "fr",
    label: name,
    flag: "",
    locale,
    spellcheck: null,
    files: { app: "app.json" },
  };
  return { pluginId: name, dir, languages: [language] };
}

test("the first pack that can be read gives the language, and a gone one takes its texts along", async () => {
  const log = vi.spyOn(console, "warn").mockReturnValue();
  const applied: unknown[] = [];
  let plugins = [
    makePack("broken", "fr", {}),
    makePack("good", "de-AT-wien", { "app.json": { a: "un", b: "deux", c: "trois" } }),
    makePack("late", "fr-FR", { "app.json": { a: "autre" } }),
  ];
  const service = createLanguageService({
    getLanguagePlugins: () => plugins,
    applyMainPacks: (packs) => applied.push(packs.map(({ code, locale }) => [code, locale])),
    loadReferences: () => ({
      app: { a: "eins", b: "zwei" },
      main: { m: "drei", n: "vier" },
      plugins: {},
    }),
  });
  // Two accepted base texts out of four references, counted over app and main, give 0.5. The text
  // "c" has no German counterpart and is the one dropped.
  expect(await service.refresh()).toMatchObject([
    { pluginId: "good", coverage: 0.5, droppedCount: 1, appEntries: { a: "un", b: "deux" } },
  ]);
  plugins = [];
  expect(await service.refresh()).toEqual([]);
  // "de-AT-wien" is no well-formed language tag, so the locale falls back to the code "fr". The
  // empty list shows that the main process is also told when the last pack is gone.
  expect(applied).toEqual([[["fr", "fr"]], []]);
  // Only "broken" warns: "late" is skipped before its files are read, because "good" already holds
  // the code.
  expect(log).toHaveBeenCalledOnce();
  log.mockRestore();
});

test("a dictionary behind a link is not read", async () => {
  const log = vi.spyOn(console, "warn").mockReturnValue();
  const pack = makePack("linked", "fr", { "real.json": { a: "un" } });
  // The link stays inside the pack's own folder and is refused all the same.
  symlinkSync(join(pack.dir, "real.json"), join(pack.dir, "app.json"));
  const references = { app: { a: "eins" }, main: {}, plugins: {} };
  const service = createLanguageService({
    getLanguagePlugins: () => [pack],
    loadReferences: () => references,
  });
  expect(await service.refresh()).toEqual([]);
  expect(log.mock.lastCall?.[1]).toBe("symlink");
  log.mockRestore();
});

test("the template holds every German text, also those inside the default plugins", () => {
  const folder = mkdtempSync(join(tmpdir(), "vrelka-template-"));
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }));
  mkdirSync(join(folder, "designs"));
  writeFileSync(join(folder, "designs/plugin.json"), '{"id":"designs"}');
  // Not pure JSON on purpose: the reader has to cut the object out between "var DICT =" and the
  // semicolon.
  writeFileSync(join(folder, "designs/i18n.js"), 'var DICT = {"de":{"hello":"Hallo"}};\n');
  const references = loadGermanReferences(folder, () => ({ name: "Designs" }));
  expect(references.plugins).toEqual({
    "designs.manifest.name": "Designs",
    "designs.ui.hello": "Hallo",
  });
  expect(writeTemplate(folder, references)).toMatchObject({ ok: true, pluginCount: 2 });
  expect(writeTemplate(folder, references)).toMatchObject({ ok: false, error: "exists" });
  // Leaves that are not text, here a number and a list, vanish without an error.
  expect(flattenDictionary({ a: { b: "x", c: 1 }, d: ["y"] })).toEqual({ "a.b": "x" });
});

// Both paths are relative, so the tests must run from the project's root. The manifest callback
// may return nothing because it feeds only the plugin texts, which are not compared here.
test.each(["app", "main"] as const)("the French example has no wrong text (%s)", (kind) => {
  const texts = JSON.parse(readFileSync(`examples/sprache-fr/locales/${kind}.json`, "utf8"));
  const german = loadGermanReferences("default-plugins", () => ({}))[kind];
  expect(validateLanguagePack(texts, german).dropped).toEqual([]);
});
