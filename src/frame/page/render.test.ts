// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from "vitest";
import { setProject } from "./app-state";
import { setNoteBreadcrumb } from "./breadcrumb";
import { type ConnectedFeatures, connectFeatures } from "./features";
import { currentRender, render } from "./render";
import { navigateTo } from "./router";
import { els } from "./state";
import { loadMainWindowPage } from "./test-page";

/**
 * The factory of `vi.mock` runs before this module's own constants exist, so what it uses has to
 * be hoisted as well.
 */
const { fs, editor } = vi.hoisted(() => {
  const fs = { setProjectSetting: vi.fn(async () => ({})) };
  Object.assign(window, { vrelkaAPI: { fs } });
  return { fs, editor: { getOpenRelPath: vi.fn(), isDirty: () => false } };
});
vi.mock("../../editor/page/editor", () => ({ ...editor, getOpenNoteIdentity: () => null }));

const drawn: string[] = [];
/** Every view of a group writes its name down. */
const recording = (names: string[]) =>
  Object.fromEntries(
    names.map((name) => [name, async (rest = "") => void drawn.push(`${name} ${rest}`.trim())]),
  );
/**
 * `renderHome` gives `renderHome`, `renderHomeDesign2` and `renderHomeDesign4`. All three are
 * registered, so a wrong choice of design shows up as a wrong name in `drawn`.
 */
const inEachDesign = (name: string) => [name, `${name}Design2`, `${name}Design4`];

loadMainWindowPage();
// Only the views these tests reach are connected, hence the cast.
connectFeatures({
  overview: recording(
    ["renderHome", "renderKnowledgeCare", "renderArchive", "renderTrash"]
      .concat("renderTagsOverview", "renderStatsPage")
      .flatMap(inEachDesign),
  ),
  inbox: recording([
    ...inEachDesign("renderIncoming"),
    "renderIncomingEntry",
    "renderIncomingNoteDraft",
  ]),
  note: recording(["renderNote"]),
} as ConnectedFeatures);

// Going home first gives every test the same starting route. The list is emptied in place, because
// the recording views hold on to this very array, and only after the navigation, which draws a
// view itself.
beforeEach(async () => {
  setProject({ path: "/wiki", config: {} });
  await navigateTo("#home");
  drawn.length = 0;
  vi.clearAllMocks();
});

// A design without a view of its own, such as `design3` or an unknown one, gets the plain view.
// The rest of the route is decoded once: `100%2525` becomes `100%25`. `%E4` alone is not valid
// UTF-8 and is passed on as it stands. `constructor` is a property that plain objects inherit; it
// must not pass for a route and leads home.
test.each([
  ["#archive", undefined, "renderArchive", true],
  ["#archive", "design3", "renderArchive", true],
  ["#archive", "design2", "renderArchiveDesign2", true],
  ["#knowledge-care", "design4", "renderKnowledgeCareDesign4", true],
  ["#trash", "unknown", "renderTrash", true],
  ["#tags", "design2", "renderTagsOverviewDesign2", true],
  ["#tags/a%2Fb", "design4", "renderTagsOverview a/b", true],
  ["#stats", "design4", "renderStatsPage", true],
  ["#incoming", "design4", "renderIncomingDesign4", true],
  ["#incoming/1%25", "design2", "renderIncomingEntry 1%", true],
  ["#incoming-draft/1", "design4", "renderIncomingNoteDraft 1", true],
  ["#note/A%2F100%2525.md", "design2", "renderNote A/100%25.md", false],
  ["#note/%E4", undefined, "renderNote %E4", false],
  ["#constructor", "design4", "renderHomeDesign4", false],
  ["#home/x", undefined, "renderHome", false],
])("%s in the design %s is drawn by %s", async (hash, uiDesign, view, isSystemView) => {
  // The design has to be set before the navigation, which draws the view.
  setProject({ path: "/wiki", config: { uiDesign } });
  await navigateTo(hash);
  // Comparing the whole list also proves that the route was drawn exactly once.
  expect(drawn).toEqual([view]);
  expect(document.body.classList.contains("d4-system-view")).toBe(isSystemView);
});

test("a notes column that was opened beside a page stays until another page is opened", async () => {
  const isClosed = () => document.body.classList.contains("d4-system-view");
  document.body.classList.remove("d4-system-view");
  // Draws the same route again, as a refresh does; the navigation below opens a different one.
  await render();
  expect(isClosed()).toBe(false);
  await navigateTo("#tags");
  expect(isClosed()).toBe(true);
});

test("a view learns that a newer drawing has begun", async () => {
  // The function belongs to the drawing that was current when it was asked for. A view that waits
  // for data can call it afterwards and stop if a newer drawing has taken over.
  const isCurrent = currentRender();
  expect(isCurrent()).toBe(true);
  await render();
  expect(isCurrent()).toBe(false);
});

test("the place in a note is remembered when it is left, and only when it has changed", async () => {
  // Makes the editor report `a.md` as the open note, under which the place is then stored.
  editor.getOpenRelPath.mockReturnValue("a.md");
  els.contentScroll.innerHTML = '<div id="previewContainer"></div>';
  els.contentScroll.firstElementChild?.scrollTo?.(0, 0);
  Object.assign(els.contentScroll.firstElementChild ?? {}, { scrollTop: 40 });
  setProject({
    path: "/wiki",
    config: { noteScrollPositions: { "b.md": { editor: 1, preview: 2 } } },
  });
  await navigateTo("#tags");
  // The entry of `b.md` must survive, since the setting is written as a whole. The content area
  // holds only a preview, scrolled to 40, so the editor's place is 0.
  const positions = { "b.md": { editor: 1, preview: 2 }, "a.md": { editor: 0, preview: 40 } };
  expect(fs.setProjectSetting).toHaveBeenCalledWith("noteScrollPositions", positions);
  // The mocked back end doesn't change the configuration, so the test enters the saved places
  // itself. The next drawing finds the same place and has nothing to write.
  setProject({ path: "/wiki", config: { noteScrollPositions: positions } });
  await render();
  expect(fs.setProjectSetting).toHaveBeenCalledTimes(1);
});

test("the breadcrumb names every folder above a note and the view", () => {
  // The title looks like markup on purpose: it shows up in `textContent` only if it was inserted
  // as text. It takes the place of `n.md` and is no button, while each folder's button carries the
  // path from the top, such as `Main/Sub`.
  setNoteBreadcrumb("Main/Sub/n.md", "<T>");
  const links = [...els.breadcrumb.querySelectorAll<HTMLElement>("button")];
  expect(links.map((link) => [link.textContent, link.dataset.relpath])).toEqual([
    ["Main", "Main"],
    ["Sub", "Main/Sub"],
  ]);
  expect(els.breadcrumb.textContent).toBe("Main / Sub / <T>");
  expect(document.getElementById("viewHeading")?.textContent).toBe("Main / Sub / <T>");
});
