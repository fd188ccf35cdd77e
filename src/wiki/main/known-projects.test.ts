/*
 * Tests the list of known wikis against real folders in a temporary directory, with the
 * application state kept in a plain object. The first test calls the list functions directly; the
 * later ones send requests by channel name and then look at the answers, the state and the paths
 * recorded as opened. Folders, state and recorder are made afresh before each test, so tests can
 * add or break folders freely. The requests reach the state through callbacks, which lets a test
 * read afterwards what a request wrote.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { serveRequests } from "../../bridge/main/test-requests";
import type { AppState } from "./app-state";
import { normalizeKnownProjects, rememberKnownProject } from "./known-projects";
import { knownWikiRequests } from "./known-projects-requests";

let folder: string;
let state: AppState;
let opened: string[];
let request: ReturnType<typeof serveRequests>;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "vrelka-known-"));
  for (const name of ["open", "other"]) createWiki(name);
  // The stored entries hold a path and nothing else, so names must come from a wiki's settings or
  // its folder. "gone" is listed but has no folder, which makes it the missing wiki unless a test
  // creates it.
  state = {
    knownProjects: ["open", "other", "gone"].map((name) => ({ path: join(folder, name) })),
  };
  opened = [];
  const answers = knownWikiRequests({
    getCurrentProject: () => ({ path: join(folder, "open"), config: {} }),
    readAppState: () => state,
    // Merging into the same object keeps fields that a partial write leaves out.
    writeAppState: (partial) => Object.assign(state, partial),
    onProjectReady: (path) => opened.push(path),
    onCreateWikiInFolder: () => ({ ok: true }),
    // A prefix test, so "chosen", "chosen-wiki" and "chosen-broken" all count as picked in a
    // dialog, while "private" and "other" do not.
    isAuthorizedDialogPath: (path) => path.startsWith(join(folder, "chosen")),
  });
  request = serveRequests(answers);
});

afterEach(() => rmSync(folder, { recursive: true }));

function createWiki(name: string): void {
  mkdirSync(join(folder, name));
  writeFileSync(join(folder, name, ".wiki-config.json"), `{"wikiName": " Wiki ${name} "}`);
}

test("a stored list is cleaned: one entry a folder, the last opened first, at most 20", () => {
  const many = Array.from({ length: 25 }, (_, index) => ({
    path: `/wikis/${index}/`,
    lastOpened: `2026-01-${index + 10}`,
  }));
  // There are 26 different paths here: 25 numbered ones and "/never". The first entry names the
  // same folder as number 24 and has the later date, so its name wins. "/never" has no date, sorts
  // last and falls to the limit, together with numbers 0 to 4.
  const list = [
    { path: "/wikis/24/./", name: " Neu ", lastOpened: "2026-02-01" },
    { path: "/never" },
    { path: "  " },
    "text",
    ...many,
  ];
  const wikis = normalizeKnownProjects(list);
  expect(wikis).toHaveLength(20);
  expect(wikis[0]).toEqual({ path: "/wikis/24", name: "Neu", lastOpened: "2026-02-01" });
  expect(wikis[1]).toEqual({ path: "/wikis/23", name: "23", lastOpened: "2026-01-33" });
  expect(normalizeKnownProjects(list.slice(0, 2))[1]?.path).toBe("/never");

  // Number 23 is replaced rather than added: 19 others and the new entry make 20 again.
  const remembered = rememberKnownProject(wikis, { path: "/wikis/23/", name: "Wieder da" });
  expect(remembered.map(({ name }) => name).slice(0, 2)).toEqual(["Wieder da", "Neu"]);
  expect(remembered).toHaveLength(20);
});

test("the switcher is told the name and state of every known wiki", async () => {
  // An empty folder without settings turns the status from missing to invalid, and the name falls
  // back to the folder's.
  mkdirSync(join(folder, "gone"));
  expect(await request("projects:getKnown", undefined)).toMatchObject({
    currentPath: join(folder, "open"),
    projects: [
      { name: "Wiki open", isCurrent: true, status: "ok" },
      { name: "Wiki other", isCurrent: false, status: "ok" },
      { name: "gone", isCurrent: false, status: "invalid" },
    ],
  });
});

test("only a known wiki that can be read is switched to", async () => {
  // An empty name is passed on as it is, because joining it would give the temporary folder
  // itself.
  const switchTo = (name: string) => request("projects:switchTo", name && join(folder, name));
  expect(await switchTo("")).toMatchObject({ ok: false, reason: "invalid" });
  expect(await switchTo("chosen")).toMatchObject({ ok: false, reason: "unknown" });
  expect(await switchTo("gone")).toMatchObject({ ok: false, reason: "missing" });
  expect(await switchTo("open")).toEqual({ ok: true, unchanged: true });
  expect([state.lastProjectPath, opened]).toEqual([undefined, []]);
  // The trailing slash must not hinder the match with the stored path.
  expect(await switchTo("other/")).toEqual({ ok: true });
  expect([state.lastProjectPath, opened]).toEqual([join(folder, "other"), [join(folder, "other")]]);
});

test("every wiki but the open one can be forgotten", async () => {
  expect(await request("projects:forget", join(folder, "open"))).toMatchObject({ ok: false });
  expect(await request("projects:forget", join(folder, "gone"))).toEqual({ ok: true });
  expect(state.knownProjects).toMatchObject([{ name: "open" }, { name: "other" }]);
});

test("only folders that the user chose are looked at, and a wiki is never created over another", async () => {
  createWiki("chosen-wiki");
  createWiki("chosen-broken");
  writeFileSync(join(folder, "chosen-broken", ".wiki-config.json"), "{");
  mkdirSync(join(folder, "chosen"));
  mkdirSync(join(folder, "private"));
  const cases: [string, object, boolean][] = [
    ["chosen", { status: "no-wiki", writable: true, entryCount: 0 }, true],
    ["chosen-wiki", { status: "wiki" }, false],
    ["chosen-broken", { status: "invalid", path: join(folder, "chosen-broken") }, false],
    ["chosen-missing", { status: "missing" }, false],
    ["private", { status: "invalid", path: null }, false],
    ["other", { status: "wiki" }, false],
  ];
  // The creating callback answers ok without touching the disk, so the result shows whether the
  // request got that far. The name given to expect tells which case failed.
  for (const [name, inspection, ok] of cases) {
    const path = join(folder, name);
    expect(await request("projects:inspectFolder", path), name).toMatchObject(inspection);
    expect(await request("projects:createInFolder", path), name).toMatchObject({ ok });
  }
  expect(await request("projects:inspectFolder", "chosen")).toMatchObject({ path: null });
});
