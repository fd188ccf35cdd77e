// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from "vitest";
import { bumpTextsRevision } from "../../frame/page/filesystem";
import { keepFocus } from "../../frame/page/focus-keeper";
import { render } from "../../frame/page/routes/render";
import { els, setProject, setTree } from "../../frame/page/state";
import { connectFeatures } from "../../frame/page/test-features";
import { loadMainWindowPage } from "../../frame/page/test-page";
import type { FolderNode, FrontMatter, NoteNode } from "../../wiki/common/records";
import { overviewViews } from "./overview-features";

/**
 * Hoisted code runs before the imports. The modules under test thus find the API on `window` when
 * they load, and the mock of the router, which is hoisted as well, can use `navigateTo`.
 */
const { backEnd, events, navigateTo } = vi.hoisted(() => {
  const backEnd = {
    excerpts: vi.fn(async (): Promise<string[]> => []),
    backups: vi.fn(async (): Promise<unknown> => ({})),
    tasks: vi.fn(async (): Promise<unknown> => ({ available: false })),
  };
  const events = { backup: () => {} };
  Object.assign(window, {
    vrelkaAPI: {
      texts: { readExcerpts: backEnd.excerpts },
      pluginsApi: { taskSummary: backEnd.tasks },
      getBackupStatus: backEnd.backups,
      // Keeps the listener that was registered last, so a test can play a new backup status by
      // calling events.backup().
      onBackupStatusUpdated: (listener: () => void) => {
        events.backup = listener;
      },
    },
  });
  return { backEnd, events, navigateTo: vi.fn() };
});
// Navigation is recorded and not carried out; tests read the routes from the calls.
vi.mock("../../frame/page/routes/router", () => ({ navigateTo }));

loadMainWindowPage();
connectFeatures({ views: overviewViews });
keepFocus();

const folder = (name: string, children: FolderNode["children"]): FolderNode => ({
  type: "folder",
  name,
  relPath: name,
  children,
});

/** The later a note stands, the longer ago it was changed. */
function showWiki(notes: FrontMatter[]): void {
  // The first note dates from 31 January 2024, the second from 30 January and so on. `frontmatter`
  // is spread last, so a test can override title and date.
  const nodes = notes.map((frontmatter, index): NoteNode => {
    const name = `${index + 1}.md`;
    const modified = new Date(Date.UTC(2024, 0, 31 - index)).toISOString();
    return {
      type: "note",
      name,
      relPath: `Haus/${name}`,
      frontmatter: { title: `Notiz ${index + 1}`, modified, ...frontmatter },
    };
  });
  // The second folder stays empty on purpose: it still counts as a topic.
  setTree([folder("Haus", nodes), folder("Leer", [])]);
}

const content = els.contentScroll;
const texts = (selector: string) =>
  [...content.querySelectorAll(selector)].map(({ textContent }) => textContent);
const find = (selector: string) => content.querySelector<HTMLElement>(selector);
const many = (count: number, frontmatter = {}) => Array.from({ length: count }, () => frontmatter);

// Calls and answers of the test before are cleared. The excerpts then need an answer again, as
// drawing a page with notes asks for them.
beforeEach(() => {
  vi.resetAllMocks();
  backEnd.excerpts.mockResolvedValue([]);
  setProject({ path: "/wiki", config: { wikiName: "Haus" } });
  bumpTextsRevision();
});

// Of two notes one is archived, so it adds neither to the notes nor its tag "c" to the tags, and
// its pin does not fill the pinned area. The dates of 2024 give 0 for this week, and the folders
// "Haus" and "Leer" make 2 topics. The slices leave out the status tiles, which use the same
// classes.
test("the figures count what is in use, and name one thing in the singular", async () => {
  showWiki([{ tags: ["a", "b"] }, { archived: true, tags: ["c"], pinned: true }]);
  await render();
  expect(texts(".stat-num").slice(0, 4)).toEqual(["1", "0", "2", "2"]);
  expect(texts(".stat-label").slice(0, 3)).toEqual(["Notiz gesamt", "diese Woche", "Themen"]);
  expect(find(".pinned-empty-section")).not.toBeNull();
  expect(find("#recentShowMore")).toBeNull();
});

// Archived notes alone count as an empty wiki: no figures are drawn and no excerpts are requested.
// Without a sync address in the settings there is no offer to sync either.
test("a wiki whose notes all rest offers to write the first one", async () => {
  showWiki([{ archived: true }]);
  await render();
  expect(find('.empty-state [data-action="first-note"]')?.textContent).toBe("Erste Notiz anlegen");
  expect([find(".stats-widget"), backEnd.excerpts.mock.calls.length]).toEqual([null, 0]);
  expect(find('[data-action="open-sync"]')).toBeNull();
});

// Differs from the test above by the address in the settings, which is what brings up the offer.
test("an empty wiki whose notes lie on a server leads to the sync", async () => {
  const openSyncSettingsModal = vi.fn();
  connectFeatures({ sync: { openSyncSettingsModal } });
  setProject({ path: "/wiki", config: { sync: { url: "https://cloud.example" } } });
  showWiki([]);
  await render();
  find('[data-action="open-sync"]')?.click();
  expect(openSyncSettingsModal).toHaveBeenCalledOnce();
});

// The columns are the button, its entries, how many stand at first and how many when open. The 11
// pinned notes appear in all three lists, which start with 4, 10 and 5.
test.each([
  ["#recentShowMore", "#recentList > .dashboard-row", 4, 11],
  ["#allShowMore", "#allList > .dashboard-row", 10, 11],
  [".pinned-show-more", "#pinnedStrip > .pinned-chip", 5, 11],
])("%s opens the list and closes it again", async (button, entries, first, all) => {
  showWiki(many(11, { pinned: true }));
  await render();
  const seen = () => [texts(entries).length, find(button)?.textContent, find(button)?.ariaExpanded];
  const closed = [first, "Alle 11 anzeigen", "false"];
  expect(seen()).toEqual(closed);
  find(button)?.click();
  const open = [all, "Weniger anzeigen", "true"];
  await vi.waitFor(() => expect(seen()).toEqual(open));
  // Drawing the page again must not close a list that was open.
  await render();
  await vi.waitFor(() => expect(seen()).toEqual(open));
  find(button)?.click();
  // Closing takes effect at once, while opening may take a moment and is waited for above.
  expect(seen()).toEqual(closed);
});

// The slash of the path is encoded as %2F, so the whole path stays one part of the route.
test("a row opens its note by click and by key", async () => {
  showWiki([{}]);
  await render();
  const row = find("#recentList > .dashboard-row");
  row?.click();
  row?.dispatchEvent(new KeyboardEvent("keydown", { key: "Enter" }));
  expect(navigateTo.mock.calls).toEqual([["#note/Haus%2F1.md"], ["#note/Haus%2F1.md"]]);
});

// The first request is held open while the page is drawn a second time. Its answer then has to
// reach the newer page and leave the older one blank. The focus, set on a row of the older page,
// has to be on the same note in the newer one.
test("texts arrive in the shown page only", async () => {
  let answer = (_: string[]) => {};
  const waiting = () =>
    backEnd.excerpts.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)));
  showWiki([{}]);
  waiting();
  const older = render();
  const olderPage = find(".dashboard-wrap");
  find("#recentList > .dashboard-row")?.focus();
  const newer = render();
  await vi.waitFor(() => expect(backEnd.excerpts).toHaveBeenCalled());
  // More texts than there are notes, so the answer is long enough however many were requested.
  answer(Array.from({ length: 20 }, () => "Ein Satz."));
  await Promise.all([older, newer]);
  await vi.waitFor(() => expect(texts("#recentList .dr-excerpt")).toEqual(["Ein Satz."]));
  expect(olderPage?.querySelector(".dr-excerpt")?.textContent).toBe("");
  expect((document.activeElement as HTMLElement).dataset.relpath).toBe("Haus/1.md");
});

// Three failures in a row raise the warning, two do not yet, and a status without any success
// shows a dash.
test.each([
  [{ consecutiveFailures: 3, lastSuccessAt: "2024-01-01" }, "!", "is-warn"],
  [{ consecutiveFailures: 2, lastSuccessAt: "2024-01-01" }, "✓", "is-ok"],
  [{}, "–", "is-muted"],
])("backups in the state %j show %s", async (status, value, tone) => {
  backEnd.backups.mockResolvedValue(status);
  showWiki([{}]);
  await render();
  const tile = await vi.waitUntil(() => find(`#dashStatus-backup.${tone}`));
  expect(tile.querySelector(".stat-num")?.textContent).toBe(value);
});

// The first request for the status stays open while an event brings a newer one. When the old
// answer comes last, its 9 failures must not replace the tick. The request for tasks fails, so the
// backup tile is the only one.
test("the newest word on backups counts, and unknown tasks have no tile", async () => {
  let answerLate = (_: unknown) => {};
  backEnd.backups.mockReturnValueOnce(new Promise((resolve) => (answerLate = resolve)));
  backEnd.tasks.mockRejectedValue(new Error("weg"));
  showWiki([{}]);
  await render();
  backEnd.backups.mockResolvedValue({ lastSuccessAt: "2024-01-01" });
  events.backup();
  await vi.waitUntil(() => find("#dashStatus-backup.is-ok"));
  answerLate({ consecutiveFailures: 9 });
  // Gives the late answer a full turn to do its work; without it the check could pass too early.
  await new Promise((resolve) => setTimeout(resolve));
  expect(texts(".stat-chip-status .stat-num")).toEqual(["✓"]);
});

// The backups answer 5 ms later than the tasks, yet the tile for tasks must end up behind them.
test("tasks follow the backups and say when there are more than were counted", async () => {
  const summary = { available: true, open: 120, overdue: 2, truncated: true };
  backEnd.tasks.mockResolvedValue(summary);
  backEnd.backups.mockReturnValue(new Promise((resolve) => setTimeout(resolve, 5, {})));
  showWiki([{}]);
  await render();
  // True once the backup tile is there and nothing follows the tasks. `truncated` then turns 120
  // into "120+".
  await vi.waitUntil(() => find("#dashStatus-tasks + *") === null && find("#dashStatus-backup"));
  expect(texts(".stat-chip-status .stat-num").at(-1)).toBe("120+");
  expect(texts(".stat-chip-sub").at(-1)).toBe("2 überfällig");
});
