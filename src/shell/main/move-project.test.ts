/*
 * Runs moves of a wiki on real folders below a temporary directory, with a shell that holds only
 * what a move needs. One test drives copyFolder directly and changes the source between the copy
 * and catchUp; the others go through moveProjectFolder and compare its answer, the files, the open
 * project and the stored application state. beforeEach builds wiki, empty target and shell anew,
 * and the folder chooser answers with whatever `target` holds when it is called.
 */
import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  renameSync,
  rmSync,
  statSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join, relative } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { DesktopWindow } from "../../desktop/desktop";
import { readAppState, setUserDataFolder, writeAppState } from "../../wiki/main/app-state";
import { copyFolder } from "./copy-folder";
import { moveProjectFolder } from "./move-project";
import { NEW_SHELL, type Shell } from "./shell";
import { handleProjectReady } from "./switch-wiki";
import { ABSENT_SERVICES } from "./test-services";

let folder: string;
let wiki: string;
let target: string;
let shell: Shell;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "vrelka-move-"));
  wiki = join(folder, "wiki");
  target = join(folder, "new");
  mkdirSync(join(wiki, "Haus/Garten"), { recursive: true });
  mkdirSync(target);
  setUserDataFolder(join(folder, "data"));
  // The open path and the chosen one end in a slash, while other records keep the path without it,
  // so the tests cover both forms.
  shell = {
    ...NEW_SHELL,
    services: { ...ABSENT_SERVICES },
    currentProject: { path: `${wiki}/`, config: { wikiName: "Mein Wiki" } },
    desktop: { chooseFolder: async () => `${target}/` },
  } as unknown as Shell;
  vi.spyOn(console, "log").mockImplementation(() => {});
});

afterEach(() => rmSync(folder, { recursive: true }));

const move = () => moveProjectFolder(shell, {} as DesktopWindow);
const note = (name: string) => join(wiki, "Haus/Garten", name);

test("a copied wiki has every change that was made while it was copied", async () => {
  for (let index = 0; index < 30; index++) writeFileSync(note(`${index}.md`), `Notiz ${index}`);
  // Set in seconds but read back below in milliseconds, hence 1_000_000_000 there.
  utimesSync(note("7.md"), 1_000_000, 1_000_000);
  symlinkSync("7.md", note("Verweis.md"));
  const copy = await copyFolder(wiki, target);
  // As long as the old text "Notiz 0", so the size alone doesn't give the change away.
  writeFileSync(note("0.md"), "Notiz x");
  rmSync(note("1.md"));
  renameSync(note("2.md"), note("zwei.md"));
  mkdirSync(note("3.md.neu"));
  writeFileSync(note("3.md.neu/innen.md"), "neu");
  // The same name turns from a file into a folder, so the copied file has to make way.
  rmSync(note("4.md"));
  mkdirSync(note("4.md"));
  copy.catchUp();

  // Lists each path with its text, or with false for folders and links, which is why the link is
  // checked separately.
  const contents = (root: string) =>
    readdirSync(root, { recursive: true, withFileTypes: true })
      .map((entry) => [relative(root, join(entry.parentPath, entry.name)), entry.isFile()] as const)
      .map(([path, isFile]) => [path, isFile && readFileSync(join(root, path), "utf8")])
      .sort();
  expect(contents(target)).toEqual(contents(wiki));
  expect(statSync(join(target, "Haus/Garten/7.md")).mtimeMs).toBe(1_000_000_000);
  expect(readlinkSync(join(target, "Haus/Garten/Verweis.md"))).toBe("7.md");
});

test("what the application keeps for each wiki follows it", async () => {
  writeAppState({
    knownProjects: [{ path: wiki, name: "Mein Wiki" }, { path: join(folder, "other") }],
    pluginAccess: { [`${wiki}/`]: { notes: "all" }, other: 1 },
    backupStatusByProject: { [wiki]: { lastSuccessAt: "heute" }, other: 2 },
  });
  writeFileSync(note("Rosen.md"), "Rosen");
  expect(await move()).toEqual({ moved: true, newPath: `${target}/`, oldPath: `${wiki}/` });
  expect(readFileSync(join(target, "Haus/Garten/Rosen.md"), "utf8")).toBe("Rosen");
  expect(shell.currentProject).toEqual({ path: `${target}/`, config: { wikiName: "Mein Wiki" } });
  const state = readAppState();
  expect(state).toMatchObject({
    lastProjectPath: `${target}/`,
    pluginAccess: { [`${target}/`]: { notes: "all" }, other: 1 },
    backupStatusByProject: { [target]: { lastSuccessAt: "heute" }, other: 2 },
  });
  // toMatchObject would overlook an old key that was left behind; the count doesn't.
  expect(Object.keys(state.pluginAccess as object)).toHaveLength(2);
  const known = state.knownProjects as { path: string }[];
  expect(known.map(({ path }) => path)).toEqual([target, join(folder, "other")]);
});

test.each([
  ["while it is copied", () => join(target, "Zoo"), ["Zoo"]],
  ["when the new place is noted", () => join(folder, "data"), []],
])("after a move that fails %s only foreign files stay", async (_moment, obstacle, rest) => {
  writeFileSync(note("Rosen.md"), "Rosen");
  mkdirSync(join(wiki, "Zoo/Affen"), { recursive: true });
  // Puts the obstacle in place only when the copying is about to start, after the target was found
  // empty. A file "Zoo" blocks the folder of that name; a file "data" blocks the one for the
  // application state.
  shell.services.runExclusiveSyncMutation = async (operation) => {
    writeFileSync(obstacle(), "fremd");
    return operation();
  };
  const error = expect.stringMatching(/^Kopieren fehlgeschlagen: .*\.\n\nDetails: E/);
  expect(await move()).toEqual({ moved: false, error });
  expect(readdirSync(target, { recursive: true })).toEqual(rest);
  expect(shell.currentProject.path).toBe(`${wiki}/`);

  rmSync(obstacle());
  Object.assign(shell.services, ABSENT_SERVICES);
  // Succeeds only if the failed move has released `isMovingWiki` and left the target empty.
  expect(await move()).toMatchObject({ moved: true });
});

test("no other wiki opens while one is moved", async () => {
  // Not awaited: the call runs up to the folder chooser, so the move is already marked as running
  // in the next line.
  const moved = move();
  // A different path is stored first, so that the check below proves that the refusal put the open
  // wiki back.
  writeAppState({ lastProjectPath: "/other" });
  expect(() => handleProjectReady(shell, "/other", {})).toThrow("Speicherort");
  expect(readAppState().lastProjectPath).toBe(`${wiki}/`);
  expect(await move()).toMatchObject({ moved: false, error: expect.stringContaining("gerade") });
  expect(await moved).toMatchObject({ moved: true });
});

// The places are functions because this table is built before beforeEach has set any folder.
test.each([
  ["its own folder", () => wiki, "bereits der aktuelle Speicherort"],
  ["a folder inside it", () => join(wiki, "Haus"), "bereits der aktuelle Speicherort"],
  ["a folder above it", () => folder, "nicht leer"],
  ["a missing folder", () => join(folder, "missing"), "konnte nicht gelesen werden"],
  [
    "a link into it",
    () => {
      // The linked folder is empty, so only resolving the link can lead to the refusal, not the
      // check for contents.
      mkdirSync(join(wiki, "leer"));
      symlinkSync(join(wiki, "leer"), join(folder, "link"));
      return join(folder, "link");
    },
    "bereits der aktuelle Speicherort",
  ],
])("refuses %s", async (_name, choose, message) => {
  target = choose();
  const result = await move();
  expect(result).toEqual({ moved: false, error: expect.stringContaining(message) });
  expect(shell.currentProject.path).toBe(`${wiki}/`);
});
