// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from "vitest";
import { summarizeTagBatchResult } from "../../frame/page/dialogs/batches";
import { render } from "../../frame/page/routes/render";
import { setCurrentRoute, tagRoute } from "../../frame/page/routes/route";
import { els, setProject, setTree } from "../../frame/page/state";
import { connectFeatures } from "../../frame/page/test-features";
import { loadMainWindowPage } from "../../frame/page/test-page";
import type { FrontMatter, NoteNode } from "../../wiki/common/records";
import { overviewViews } from "./overview-features";

/**
 * Drives the tag overview in jsdom through the real render(). showTags puts a small tree and a
 * project into the state, sets the route and draws; the tests then press buttons and read texts
 * out of the document. Note access, navigation and the backup are mocks shared by the tests, and
 * beforeEach clears their calls and sets their usual answers again. Dialogs are worked through
 * `answer`, which waits for each by its title.
 */
const { fs, navigateTo, runBackupBeforeTagBatch } = vi.hoisted(() => {
  const fs = {
    listTree: vi.fn(),
    listTrash: vi.fn(async () => []),
    collectNotesByTags: vi.fn(async (_tags: string[]): Promise<unknown> => []),
    applyTagOperation: vi.fn(async (..._given: unknown[]): Promise<unknown> => null),
    undoTagOperation: vi.fn(async (..._given: unknown[]): Promise<unknown> => null),
  };
  // The hoisted block runs before the imports, so a module that reads the API while it loads
  // already finds it.
  Object.assign(window, { vrelkaAPI: { fs, texts: { readExcerpts: async () => [] } } });
  return { fs, navigateTo: vi.fn(), runBackupBeforeTagBatch: vi.fn() };
});
// The call is moved above the imports too; its factory may use `navigateTo` only because that
// comes from the hoisted block.
vi.mock("../../frame/page/routes/router", () => ({ navigateTo }));

loadMainWindowPage();
connectFeatures({ views: overviewViews, overview: { runBackupBeforeTagBatch } });

const content = els.contentScroll;
const texts = (selector: string) =>
  [...content.querySelectorAll(selector)].map(({ textContent }) => textContent?.trim());
const press = (selector: string) => document.querySelector<HTMLElement>(selector)?.click();
const dialogTitle = () => document.querySelector(".prompt-title")?.textContent;
/**
 * Dialogs open after asynchronous steps, hence the wait. It also serves as an assertion: if no
 * dialog with exactly this title appears, the wait runs out and the test fails.
 */
const answer = async (title: string, action = "ok") => {
  await vi.waitUntil(() => dialogTitle() === title);
  press(`.prompt-overlay [data-action="${action}"]`);
};

/**
 * Each front matter becomes a note in one folder, named by its index: the second is "Haus/1.md".
 * An empty `tag` leads to the overview with no tag chosen.
 */
async function showTags(tag: string, notes: FrontMatter[], uiDesign = "classic"): Promise<void> {
  const children = notes.map((frontmatter, index): NoteNode => {
    const name = `${index}.md`;
    return { type: "note", name, relPath: `Haus/${name}`, frontmatter };
  });
  const tree = [{ type: "folder" as const, name: "Haus", relPath: "Haus", children }];
  // The file mock answers the same tree as the state holds, so reading the tree again changes
  // nothing.
  fs.listTree.mockResolvedValue(tree);
  setTree(tree);
  setProject({ path: "/wiki", config: { uiDesign, backupPath: "/sicher" } });
  setCurrentRoute(tag ? tagRoute(tag) : "#tags", { replace: true });
  await render();
}

/**
 * "linux" stands in two notes, one of them archived, and "Linux" in another, which tests exact
 * spelling. "constructor" is a name that plain objects inherit, so counting in one without care
 * would go wrong. "50 %/#" holds characters that a route has to encode.
 */
const LINUX = [
  { tags: ["constructor", "Linux"] },
  { tags: ["linux"], archived: true },
  { tags: ["linux", "50 %/#"] },
];
/**
 * Answered by collectNotesByTags and expected unchanged as the second argument of
 * applyTagOperation.
 */
const SNAPSHOT = [{ relPath: "Haus/1.md", tags: ["linux"], bodyVersion: "1" }];
/**
 * The part of a result that undoing needs; the mocked answer adds a status, and the undo call is
 * expected without it.
 */
const CHANGED = { relPath: "Haus/1.md", previousTags: ["linux"], tags: ["bsd"] };

beforeEach(() => {
  // Clears the recorded calls but not the answers. A backup refused in one test would still be
  // refused in the next if the answers were not set again below.
  vi.clearAllMocks();
  for (const old of document.querySelectorAll(".prompt-overlay, .update-toast")) old.remove();
  fs.collectNotesByTags.mockResolvedValue(SNAPSHOT);
  fs.applyTagOperation.mockResolvedValue({
    ...{ total: 1, changed: 1, skipped: 0, failed: 0, unchanged: 0 },
    results: [{ ...CHANGED, status: "changed" }],
  });
  runBackupBeforeTagBatch.mockResolvedValue({ ok: true });
});

test.each([
  ["classic", ".tag-chip", ".dr-tag"],
  ["design2", ".d2-tag-chip", ".d2-tags-meta"],
])(
  "%s counts tags by their exact spelling, and archived notes too",
  async (design, chip, label) => {
    await showTags("linux", LINUX, design);
    expect(texts(chip)).toEqual(["linux 2", "constructor 1", "Linux 1", "50 %/# 1"]);
    expect(texts(".active")).toEqual(["linux 2"]);
    // Two rows for three notes: the first note has "Linux" but not "linux" and so is not listed.
    expect(texts(label)).toEqual(["Archiviert · Haus · linux", "Haus · linux, 50 %/#"]);
    expect(texts(".tag-similar-hint")[0]).toContain("linux / Linux.");
    press('[data-tag="50 %/#"]');
    // The blank becomes %20, the percent sign %25, the slash %2F and the hash %23, so the name
    // stays one piece of the route.
    expect(navigateTo).toHaveBeenLastCalledWith("#tags/50%20%25%2F%23");
  },
);

test("from the thirteenth tag on they can be filtered", async () => {
  // "Tag 0" to "Tag 11" are exactly twelve, the largest number without a filter; "Berlin" below is
  // the thirteenth.
  const tags = Array.from({ length: 12 }, (_, index) => `Tag ${index}`);
  await showTags("", [{ tags }]);
  expect(content.querySelector("#tagOverviewFilter")).toBeNull();
  await showTags("", [{ tags: [...tags, "Berlin"] }]);
  const field = content.querySelector("#tagOverviewFilter") as HTMLInputElement;
  // Trimmed and in lower case this is "lin", which stands in "berlin" and in none of the others.
  field.value = " LIN";
  field.dispatchEvent(new Event("input"));
  expect(texts("[data-tag]:not([hidden])")).toEqual(["Berlin 1"]);
});

test("a renamed tag is changed after a backup, and the change can be taken back once", async () => {
  await showTags("linux", LINUX);
  press("#btnRenameTag");
  const findField = () => document.querySelector<HTMLInputElement>(".prompt-input");
  const field = (await vi.waitUntil(findField)) as HTMLInputElement;
  // The blanks around the name have to be gone in the operation expected below.
  field.value = " bsd ";
  field.dispatchEvent(new Event("input"));
  await answer("Tag umbenennen");
  // The second dialog's title differs from the first one's by the question mark alone, which is
  // why `answer` compares whole titles.
  await answer("Tag umbenennen?");
  await vi.waitUntil(() => navigateTo.mock.calls.length > 0);
  const operation = { type: "rename", from: "linux", to: "bsd" };
  expect(fs.applyTagOperation.mock.calls).toEqual([[operation, SNAPSHOT]]);
  expect(navigateTo.mock.calls).toEqual([["#tags/bsd"]]);

  fs.undoTagOperation.mockResolvedValue({
    ...{ total: 1, restored: 1, skipped: 0, failed: 0 },
    results: [],
  });
  press('.update-toast [data-action="primary"]');
  const notice = () => document.querySelector(".update-toast-message")?.textContent;
  await vi.waitUntil(() => notice() === "1 von 1 Notiz wiederhergestellt.");
  // One call with one argument, a list of the single changed note.
  expect(fs.undoTagOperation.mock.calls).toEqual([[[CHANGED]]]);
});

test("without a backup no tag is deleted", async () => {
  runBackupBeforeTagBatch.mockResolvedValue({ ok: false, message: "Laufwerk voll." });
  await showTags("linux", LINUX, "design2");
  press("#btnDeleteTagD2");
  // Pressed again at once, before the first press has been answered in a dialog.
  press("#btnDeleteTagD2");
  await answer("Tag löschen?");
  await vi.waitUntil(() => dialogTitle() === "Backup fehlgeschlagen");
  expect(document.querySelector(".dialog-message")?.textContent).toBe(
    "Laufwerk voll.\nTag-Änderung wurde nicht durchgeführt.",
  );
  expect(fs.applyTagOperation).not.toHaveBeenCalled();
  // After the failed backup the button has to show its usual wording again.
  expect(texts("#btnDeleteTagD2")).toEqual(["Löschen"]);
});

test("a wiki's only tag has nothing to be merged with", async () => {
  await showTags("a", [{ tags: ["a"] }]);
  press("#btnMergeTag");
  // The dialog with this title is the whole assertion; `answer` fails if it does not come.
  await answer("Zusammenführen nicht möglich");
});

test("the summary of a change lists only what went wrong", () => {
  const results = [
    { relPath: "a.md", status: "changed" },
    { relPath: "b.md", status: "failed", message: "kein Recht" },
  ];
  // The changed note counts in the first line but is not listed; only the failed one is named,
  // with its message.
  expect(summarizeTagBatchResult({ changed: 1, total: 2, skipped: 0, failed: 1, results })).toBe(
    "1 von 2 Notizen geändert.\n\n1 fehlgeschlagen:\n– b.md (kein Recht)",
  );
});
