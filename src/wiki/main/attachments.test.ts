/*
 * Runs the functions for attachments and for the main window's settings on test wikis on disk. The
 * tests compare the answers and also what is left behind, as files or as stored configuration.
 * Within a test the calls build on each other, so their order matters.
 */
import { symlinkSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { tMain } from "../../i18n/main/i18n-main";
import { deleteAttachment, saveAttachment } from "./attachments";
import { CONFIG_FILENAME, readProjectConfig } from "./project";
import { createTestWiki } from "./test-wiki";
import {
  changeTemplate,
  reorderChildren,
  setCategoryIcon,
  setProjectSetting,
} from "./wiki-settings";

const BYTES = Buffer.from([0x89, 0x50, 0xff]);

test("pictures get safe, free names", () => {
  const { path, files } = createTestWiki();
  // All are saved in one wiki, so the same name gets -1 and -2 in turn. A leading dot starts no
  // extension: ".jpg" becomes "_jpg" plus the default ".png", while ".png" loses everything to
  // that default and falls back to "bild".
  const names = [
    ["Foto vom Strand.JPG", "Foto_vom_Strand.JPG"],
    ["Foto vom Strand.JPG", "Foto_vom_Strand-1.JPG"],
    ["Foto vom Strand.JPG", "Foto_vom_Strand-2.JPG"],
    ["Screenshot", "Screenshot.png"],
    ["ä.png", "_.png"],
    [".png", "bild.png"],
    [".jpg", "_jpg.png"],
    ["a/../c.gif", "c.gif"],
    [`${"x".repeat(300)}.webp`, `${"x".repeat(180)}.webp`],
  ] as const;
  for (const [typed, fileName] of names) {
    expect(saveAttachment(path, typed, BYTES)).toEqual({ fileName });
  }
  // As many files as names: no picture has replaced another.
  expect(files()).toEqual(names.map(([, name]) => `.attachments/${name}`).sort());
});

test("other files, and a folder that leads elsewhere, are refused", () => {
  const { path, files } = createTestWiki();
  // Only the last extension counts, here ".exe". "bild." has the extension ".", which isn't empty
  // and so doesn't get the default.
  for (const name of ["notes.pdf", "bild.PNG.exe", "bild."]) {
    expect(() => saveAttachment(path, name, BYTES)).toThrow(tMain("err.inbox.unsupportedImage"));
  }
  expect(files()).toEqual([]);
  symlinkSync(createTestWiki().path, join(path, ".attachments"));
  expect(() => saveAttachment(path, "a.png", BYTES)).toThrow(tMain("err.fs.symlink"));
});

test("a picture is deleted by its bare name alone", () => {
  const { path } = createTestWiki({ ".attachments/a.png": "", ".attachments/b/c": "", "n.md": "" });
  // "a.png/" has the base name "a.png" and fails for differing from it. "", "." and ".." equal
  // their own base names and need a test of their own.
  for (const name of ["x/y.png", "../n.md", "..", ".", "", "a.png/"]) {
    expect(() => deleteAttachment(path, name), name).toThrow(tMain("err.attach.invalidName"));
  }
  // "b" is a proper bare name, but stands for a folder.
  expect(() => deleteAttachment(path, "b")).toThrow("Der Anhang ist keine Datei.");
  expect(deleteAttachment(path, "a.png")).toEqual({ deleted: true });
  expect(deleteAttachment(path, "a.png")).toEqual({ deleted: false });
});

test("the main window changes only its own part of the configuration", () => {
  const { path } = createTestWiki({ [CONFIG_FILENAME]: '{"wikiId":"1"}' });
  setCategoryIcon(path, "A", "📚");
  // Must end up as an ordinary key; a plain assignment would go to the prototype and be missing
  // from the JSON.
  setCategoryIcon(path, "__proto__", "🍎");
  // An empty icon takes the entry out.
  setCategoryIcon(path, "A", "");
  reorderChildren(path, "", ["B", "A"]);
  const config = setProjectSetting(path, "sidebarWidth", 300);
  // Compared as text, because `__proto__` in an object literal would set the prototype instead of
  // a key.
  expect(JSON.stringify(config.categoryIcons)).toBe('{"__proto__":"🍎"}');
  expect(config).toMatchObject({ wikiId: "1", childOrder: { "": ["B", "A"] }, sidebarWidth: 300 });
  // `appLock` is a known setting, but written by a request of its own, hence the other code.
  // "toString" is inherited by ordinary objects, and ["viewMode"] would turn into a valid key when
  // used as one.
  const refusals = [
    ["appLock", "APP_LOCK_REQUEST_INVALID"],
    ["wikiId", "PROJECT_SETTING_KEY_INVALID"],
    ["toString", "PROJECT_SETTING_KEY_INVALID"],
    [["viewMode"], "PROJECT_SETTING_KEY_INVALID"],
  ] as const;
  for (const [key, code] of refusals) {
    expect(() => setProjectSetting(path, key, 1)).toThrow(expect.objectContaining({ code }));
  }
  // The refused calls have left the file as the last successful one wrote it.
  expect(readProjectConfig(path)).toEqual(config);
});

test("a change of one template leaves alone those that were saved elsewhere", () => {
  const { path } = createTestWiki({ ".wiki-config.json": "{}" });
  const template = (key: string, label: string) => ({ key, label, body: `# ${key}` });
  setProjectSetting(path, "customTemplates", [template("1", "Eins"), template("2", "Zwei")]);
  changeTemplate(path, "3", { label: "Drei", body: "# 3" });
  // Only the label is given, so the body stays "# 1".
  changeTemplate(path, "1", { label: "Neu" });
  changeTemplate(path, "2");
  // Changing the label of a deleted template doesn't bring it back.
  expect(changeTemplate(path, "2", { label: "Längst gelöscht" }).customTemplates).toEqual([
    template("1", "Neu"),
    template("3", "Drei"),
  ]);
});
