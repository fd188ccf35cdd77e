// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from "vitest";
import { render } from "../../frame/page/routes/render";
import { els, setProject, setTree } from "../../frame/page/state";
import { connectFeatures } from "../../frame/page/test-features";
import { loadMainWindowPage } from "../../frame/page/test-page";
import type { FrontMatter, NoteNode } from "../../wiki/common/records";
import { overviewViews } from "./overview-features";

/**
 * Runs before the imports and puts the calls into the main process on window. Excerpts come back
 * empty by default, and a test that needs another answer sets it for one call.
 */
const { readExcerpts, navigateTo } = vi.hoisted(() => {
  const texts = { readExcerpts: vi.fn(async (): Promise<string[]> => []) };
  const pluginsApi = { taskSummary: async () => null };
  const backup = { getBackupStatus: async () => ({}), onBackupStatusUpdated: () => {} };
  Object.assign(window, { vrelkaAPI: { texts, pluginsApi, backup, ...backup } });
  return { readExcerpts: texts.readExcerpts, navigateTo: vi.fn() };
});
// Clicks are recorded here instead of changing the page, so a test can compare the routes they ask
// for.
vi.mock("../../frame/page/routes/router", () => ({ navigateTo }));

const loadInbox = vi.fn(async (): Promise<unknown[]> => []);

loadMainWindowPage();
connectFeatures({
  views: overviewViews,
  navigation: { loadIncomingWithSidebarCount: loadInbox },
  inbox: {
    // An inbox entry is just its id in these tests: "1" becomes "Clip 1".
    buildIncomingViewModel: (entries) => ({
      totalCount: entries.length,
      entries: (entries as string[]).map((id) => ({
        id,
        title: `Clip ${id}`,
        typeLabel: "Webseite",
        createdAt: null,
      })),
    }),
  },
});

/** The later a note stands, the longer ago it was changed. */
function showWiki(notes: FrontMatter[]): void {
  const children = notes.map((frontmatter, index): NoteNode => {
    const name = `Notiz ${index + 1}.md`;
    // The first note gets 31 January, the second the 30th and so on, so the order of the list is
    // also the order by date.
    const modified = new Date(Date.UTC(2024, 0, 31 - index)).toISOString();
    const relPath = `Haus/Garten/${name}`;
    // The given frontmatter comes last and can override the title and the date.
    return { type: "note", name, relPath, frontmatter: { title: name, modified, ...frontmatter } };
  });
  const garden = { type: "folder" as const, name: "Garten", relPath: "Haus/Garten", children };
  setTree([{ type: "folder", name: "Haus", relPath: "Haus", children: [garden] }]);
}

/**
 * Reads the drawn page in document order, so comparisons check the order as well.
 */
const texts = (selector: string) =>
  [...els.contentScroll.querySelectorAll(selector)].map((found) => found.textContent);
/**
 * A missing element is passed over in silence; the expectation after the click has to reveal it.
 */
const click = (selector: string) => els.contentScroll.querySelector<HTMLElement>(selector)?.click();

beforeEach(() => {
  // The name contains tags, to show whether the greeting treats it as text.
  setProject({ path: "/wiki", config: { uiDesign: "design2", wikiName: "<b>Haus</b>" } });
  // Forgets the recorded calls but keeps the default answers.
  vi.clearAllMocks();
});

test("lists open to all their notes and close again, and only the newest note is marked", async () => {
  // Twelve notes exceed both limits, 4 for the recent list and 10 for the full one, so both get a
  // button.
  showWiki(Array.from({ length: 12 }, () => ({})));
  await render();
  expect(texts("#recentListD2 .d2-dash-title")).toEqual(
    [1, 2, 3, 4].map((number) => `Notiz ${number}.md`),
  );
  const rows = () => [texts("#recentListD2 > *").length, texts("#allListD2 > *").length];
  expect(rows()).toEqual([4, 10]);
  click("#recentShowMoreD2");
  click("#allShowMoreD2");
  expect(rows()).toEqual([12, 12]);
  expect(texts(".highlighted .d2-dash-title")).toEqual(["Notiz 1.md"]);
  // Closing one list must leave the other open.
  click("#recentShowMoreD2");
  expect(rows()).toEqual([4, 12]);
});

test("the right page offers the newest pinned notes and the most used tags", async () => {
  const pinned = { pinned: true };
  // The first note is the newest pinned one but archived, so it must miss from the quick access
  // and its tag from the chips. Five pinned notes follow for four places. Their tags and "f" make
  // seven: "oft" with 5 uses and six with one, of which five chips and "+2" are shown.
  showWiki([
    { ...pinned, archived: true, tags: ["alt"] },
    ...["a", "b", "c", "d", "e"].map((tag) => ({ ...pinned, tags: [tag, "oft"] })),
    { tags: ["f"] },
  ]);
  await render();
  expect(texts(".d2-dash-quick-title")).toEqual([2, 3, 4, 5].map((number) => `Notiz ${number}.md`));
  expect(texts(".d2-dash-tag-chip")).toEqual(["oft 5", "a 1", "b 1", "c 1", "d 1", "+2"]);
  click(".d2-dash-tag-chip-more");
  click(".d2-dash-quick-item");
  expect(navigateTo.mock.calls).toEqual([
    ["#tags"],
    [`#note/${encodeURIComponent("Haus/Garten/Notiz 2.md")}`],
  ]);
});

test("texts and the inbox arrive later; a failure of one leaves the other", async () => {
  showWiki([{}]);
  // The excerpts fail for this drawing, yet the inbox must still be filled: the count names all
  // four entries, the list the first three.
  readExcerpts.mockRejectedValueOnce(new Error("gone"));
  loadInbox.mockResolvedValueOnce(["1", "2", "3", "4"]);
  await render();
  expect(texts("#d2DashIncomingCount")).toEqual(["4"]);
  expect(texts(".d2-dash-incoming-title")).toEqual(["Clip 1", "Clip 2", "Clip 3"]);
  click(".d2-dash-incoming-item");
  expect(navigateTo).toHaveBeenCalledWith("#incoming/1");
  // The tags are visible in the text only if they were escaped; as real markup they would vanish
  // from it.
  expect(texts(".home-heading")[0]).toContain("<b>Haus</b>");
});

test("a page drawn again shows the inbox at once, and no outdated answer takes its place", async () => {
  showWiki([{}]);
  // Replaced as soon as the promise below is made, since its callback runs at once.
  let answerFirst = (_entries: unknown[]) => {};
  loadInbox.mockReturnValueOnce(
    new Promise((resolve) => {
      answerFirst = resolve;
    }),
  );
  // Not awaited, so the second drawing can overtake the first while its inbox is still open.
  const first = render();
  loadInbox.mockResolvedValueOnce(["1", "2"]);
  await render();
  // The older answer, with one entry, arrives after the newer one with two and must change
  // nothing.
  answerFirst(["1"]);
  await first;
  // Checked before this drawing's own answer, which would be an empty list: the 2 can only come
  // from the entries kept earlier.
  const next = render();
  expect(texts("#d2DashIncomingCount")).toEqual(["2"]);
  await next;
});

test("a wiki without active notes shows the way to the first one, and the inbox is still counted", async () => {
  // An archived note alone leaves the wiki empty for this page.
  showWiki([{ archived: true }]);
  await render();
  expect(texts('[data-action="first-note"]')).toHaveLength(1);
  expect(texts(".d2-dash-rail")).toEqual([]);
  expect(loadInbox).toHaveBeenCalledOnce();
});
