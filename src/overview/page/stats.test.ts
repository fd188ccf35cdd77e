// @vitest-environment jsdom
import { expect, test, vi } from "vitest";
import { bumpTextsRevision } from "../../frame/page/filesystem";
import { render } from "../../frame/page/routes/render";
import { setCurrentRoute } from "../../frame/page/routes/route";
import { els, setProject, setTree } from "../../frame/page/state";
import { connectFeatures } from "../../frame/page/test-features";
import { loadMainWindowPage } from "../../frame/page/test-page";
import type { FolderNode, FrontMatter, NoteNode } from "../../wiki/common/records";
import { overviewViews } from "./overview-features";

/**
 * Draws the statistics page through its route and reads the texts back from the content area.
 * countWords is a mock that goes onto window inside vi.hoisted, because that block runs before the
 * imports are evaluated. showStats sets up a tree and a design and then renders, so each test has
 * to decide beforehand how countWords answers. The page module keeps its last word count from one
 * test to the next, so an older figure can stand there at first.
 */
const { countWords } = vi.hoisted(() => {
  const countWords = vi.fn(async () => 0);
  Object.assign(window, { vrelkaAPI: { texts: { countWords } } });
  return { countWords };
});

loadMainWindowPage();
connectFeatures({ views: overviewViews });

const texts = (selector: string) =>
  [...els.contentScroll.querySelectorAll(selector)].map(({ textContent }) => textContent);

const folder = (relPath: string, children: FolderNode["children"] = []): FolderNode => ({
  type: "folder",
  name: relPath,
  relPath,
  children,
});

const note = (relPath: string, frontmatter: FrontMatter = {}): NoteNode => ({
  type: "note",
  name: relPath.split("/").at(-1) ?? "",
  relPath,
  frontmatter,
});

async function showStats(
  notes: FrontMatter[],
  uiDesign = "classic",
  atTop: NoteNode[] = [],
): Promise<void> {
  const children = notes.map((frontmatter, index) => note(`Haus/${index}.md`, frontmatter));
  // Garten is the one subcategory. Leer holds no note and still counts as a main category.
  setTree([folder("Haus", [folder("Garten"), ...children]), folder("Leer"), ...atTop]);
  setProject({ path: "/wiki", config: { uiDesign } });
  setCurrentRoute("#stats", { replace: true });
  bumpTextsRevision();
  await render();
}

test.each([
  ["classic", ".stat-num", ".stats-bar-row", ".tag-chip", ".stats-bar-fill"],
  ["design2", ".d2-stats-num", ".d2-stats-bar-row", ".d2-stats-tag-chip", ".d2-stats-bar-fill"],
])("%s counts what is in use", async (design, numbers, bars, tags, fill) => {
  countWords.mockResolvedValue(2468);
  // A plain object already answers to this name with an inherited member, so these 40 notes also
  // prove that the count starts from nothing.
  const many = Array.from({ length: 40 }, () => ({ mainCategory: "constructor" }));
  const tag = { tags: ["f", "a", "b", "c", "d", "e"] };
  const notes = [tag, { archived: true, tags: ["a"] }, { tags: ["a", "A"] }, ...many];
  await showStats(notes, design, [note("oben.md")]);
  // 42 active notes in Haus and oben.md make 43; the archived one is left out.
  await vi.waitFor(() => expect(texts(numbers)).toEqual(["43", "2", "1", "2.468"]));
  expect(texts(bars)).toEqual(["constructor40", "Haus2", "(ohne Thema)1"]);
  expect(texts(tags)).toEqual(["a 2", "f 1", "b 1", "c 1", "d 1"]);
  const widths = [...els.contentScroll.querySelectorAll<HTMLElement>(fill)].map(({ style }) =>
    Math.round(Number.parseFloat(style.width)),
  );
  // 40, 2 and 1 of 43 notes are 93.02, 4.65 and 2.33 percent; the last is raised to the minimum of
  // 4.
  expect(widths).toEqual([93, 5, 4]);
});

test("without texts the other figures stay", async () => {
  countWords.mockRejectedValue(new Error("weg"));
  await showStats([{ mainCategory: "Haus" }]);
  // The count is not awaited by the drawing, so the 0 that stands for a failure arrives after
  // render has finished.
  await vi.waitFor(() =>
    expect(texts(".stat-chip")).toEqual([
      "1 Notiz",
      "2 Hauptkategorien",
      "1 Unterkategorie",
      "0 Wörter gesamt",
    ]),
  );
});

test("the page is complete, and can be left, before the texts are there", async () => {
  // Never settles: a drawing that waited for the count would hang in showStats.
  countWords.mockReturnValue(new Promise(() => {}));
  await showStats([{ mainCategory: "Haus" }]);
  expect(texts(".stat-num")[0]).toBe("1");
});
