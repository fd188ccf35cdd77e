// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from "vitest";
import { features, type RouteViews } from "../features";
import { els, setProject } from "../state";
import { connectFeatures } from "../test-features";
import { loadMainWindowPage } from "../test-page";
import { setNoteBreadcrumb } from "./breadcrumb";
import { currentRender, render } from "./render";
import { navigateAfterEntryMutation, navigateTo } from "./router";

/**
 * Hoisted above the imports, so that the window's API is there before any imported module runs and
 * the mock factory below can use `editor`.
 */
const { fs, editor } = vi.hoisted(() => {
  const fs = { setProjectSetting: vi.fn(async () => ({})) };
  Object.assign(window, { vrelkaAPI: { fs } });
  return { fs, editor: { getOpenRelPath: vi.fn(), isDirty: () => false } };
});
// With no open note and nothing dirty, the leave check has no note to save or ask about, and
// navigation goes straight on to drawing.
vi.mock("../../../editor/page/open-text", () => ({ ...editor, getOpenNoteIdentity: () => null }));

const drawn: string[] = [];
/** Every view writes its name down. */
const views = (route: string, ...designs: string[]) =>
  Object.fromEntries(
    ["classic", ...designs].map((design) => [
      design,
      async (rest: string) => void drawn.push(`${route} ${design} ${rest}`.trim()),
    ]),
  ) as unknown as RouteViews;

loadMainWindowPage();
connectFeatures({
  views: {
    home: views("home", "design4"),
    archive: views("archive", "design2"),
    tags: views("tags"),
    "tags/": views("tags/"),
    incoming: views("incoming", "design4"),
    "incoming/": views("incoming/"),
    "note/": views("note/"),
  },
});

// Starting from the home route gives every test the same last drawn hash. That navigation may draw
// and call mocks itself, so both records are emptied after it.
beforeEach(async () => {
  setProject({ path: "/wiki", config: {} });
  await navigateTo("#home");
  drawn.length = 0;
  vi.clearAllMocks();
});

// The columns are hash, design, expected view and whether the page counts as a system view. A
// design without a view of its own falls back to classic. The variable part is decoded exactly
// once: "A%2F100%2525.md" becomes "A/100%25.md", and "%E4", which is not valid UTF-8, stays as it
// is. "constructor" must not match a property that objects inherit, and "home/x" has the prefix
// "home/", which is no route. Both draw home without being system views.
test.each([
  ["#archive", undefined, "archive classic", true],
  ["#archive", "design3", "archive classic", true],
  ["#archive", "design2", "archive design2", true],
  ["#archive", "unknown", "archive classic", true],
  ["#tags", "design2", "tags classic", true],
  ["#tags/a%2Fb", "design4", "tags/ classic a/b", true],
  ["#incoming", "design4", "incoming design4", true],
  ["#incoming/1%25", "design2", "incoming/ classic 1%", true],
  ["#note/A%2F100%2525.md", "design2", "note/ classic A/100%25.md", false],
  ["#note/%E4", undefined, "note/ classic %E4", false],
  ["#constructor", "design4", "home design4", false],
  ["#home/x", undefined, "home classic", false],
])("%s in the design %s is drawn by %s", async (hash, uiDesign, view, isSystemView) => {
  setProject({ path: "/wiki", config: { uiDesign } });
  await navigateTo(hash);
  expect(drawn).toEqual([view]);
  expect(document.body.classList.contains("d4-system-view")).toBe(isSystemView);
});

// The note's view waits for the drawing that it started itself. If that one waited for the outer
// drawing in turn, neither would end. The replaced view writes no name down, so only home is
// listed.
test("a view that leads on to another one at once comes to its end", async () => {
  const leadOn = () => navigateAfterEntryMutation("#home");
  vi.spyOn(features.views["note/"] as RouteViews, "classic").mockImplementationOnce(leadOn);
  await navigateTo("#note/gone.md");
  expect(drawn).toEqual(["home classic"]);
});

test("what was opened beside a page stays until another page is opened", async () => {
  const areOpen = () => [
    !document.body.classList.contains("d4-system-view"),
    els.sidebar.classList.contains("open"),
  ];
  // Both are opened by hand, as a user would do after the page was drawn.
  document.body.classList.remove("d4-system-view");
  els.sidebar.classList.add("open");
  // The hash is unchanged, so this drawing closes nothing; the new hash below closes both.
  await render();
  expect(areOpen()).toEqual([true, true]);
  await navigateTo("#tags");
  expect(areOpen()).toEqual([false, false]);
});

test("a view learns that a newer drawing has begun", async () => {
  const isCurrent = currentRender();
  expect(isCurrent()).toBe(true);
  await render();
  expect(isCurrent()).toBe(false);
});

test("the place in a note is remembered when it is left, and only when it has changed", async () => {
  editor.getOpenRelPath.mockReturnValue("a.md");
  // Only a preview exists, without an editor's scroller, so the editor's offset is saved as 0.
  els.contentScroll.innerHTML = '<div id="previewContainer"></div>';
  els.contentScroll.firstElementChild?.scrollTo?.(0, 0);
  Object.assign(els.contentScroll.firstElementChild ?? {}, { scrollTop: 40 });
  setProject({
    path: "/wiki",
    config: { noteScrollPositions: { "b.md": { editor: 1, preview: 2 } } },
  });
  await navigateTo("#tags");
  // The entry of the other note must survive, since the setting is written as a whole.
  const positions = { "b.md": { editor: 1, preview: 2 }, "a.md": { editor: 0, preview: 40 } };
  expect(fs.setProjectSetting).toHaveBeenCalledWith("noteScrollPositions", positions);
  // The mocked setter stores nothing, so the saved positions are put into the project by hand. The
  // preview still stands at 40, equals the known place and causes no second call.
  setProject({ path: "/wiki", config: { noteScrollPositions: positions } });
  await render();
  expect(fs.setProjectSetting).toHaveBeenCalledTimes(1);
});

test("the breadcrumb names every folder above a note and the view", () => {
  // The title looks like a tag on purpose: read as markup, it would be missing from the text
  // compared below.
  setNoteBreadcrumb("Main/Sub/n.md", "<T>");
  const links = [...els.breadcrumb.querySelectorAll<HTMLElement>("button")];
  // A button shows only the folder's own name but carries its whole path, which a click needs to
  // find the category.
  expect(links.map((link) => [link.textContent, link.dataset.relpath])).toEqual([
    ["Main", "Main"],
    ["Sub", "Main/Sub"],
  ]);
  expect(els.breadcrumb.textContent).toBe("Main / Sub / <T>");
  expect(document.getElementById("viewHeading")?.textContent).toBe("Main / Sub / <T>");
});
