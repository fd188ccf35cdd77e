// @vitest-environment jsdom
import { expect, test, vi } from "vitest";
import { render } from "../../frame/page/routes/render";
import { setCurrentRoute } from "../../frame/page/routes/route";
import { els, setProject, setTree } from "../../frame/page/state";
import { connectFeatures } from "../../frame/page/test-features";
import { loadMainWindowPage } from "../../frame/page/test-page";
import type { FrontMatter, NoteNode } from "../../wiki/common/records";
import { overviewViews } from "./overview-features";

/**
 * Draws the archive in three designs in a jsdom page and checks order, late excerpts, restoring
 * and opening of notes. The mocks are made in a hoisted block, so that the bridge object on window
 * and navigateTo exist before the imported modules are loaded. They are shared by the tests in
 * this file, which is why calls are cleared between uses.
 */
const { readExcerpts, navigateTo, restoreNoteFlow } = vi.hoisted(() => {
  // One note has a text; for other paths the mock answers an empty string, as the real request
  // does.
  const excerpts: Record<string, string> = { "Haus/neu.md": "Ein Satz." };
  const readExcerpts = vi.fn(async (_revision: number, relPaths: string[]) =>
    relPaths.map((relPath) => excerpts[relPath] ?? ""),
  );
  Object.assign(window, { vrelkaAPI: { texts: { readExcerpts } } });
  return { readExcerpts, navigateTo: vi.fn(), restoreNoteFlow: vi.fn(async () => false) };
});
vi.mock("../../frame/page/routes/router", () => ({ navigateTo }));

loadMainWindowPage();
connectFeatures({ views: overviewViews, note: { restoreNoteFlow } });

const note = (title: string, frontmatter: FrontMatter): NoteNode => ({
  type: "note",
  name: `${title}.md`,
  relPath: `Haus/${title}.md`,
  frontmatter: { title, ...frontmatter },
});

/**
 * Project, tree and route have to be set before render, which draws from them.
 */
async function showArchive(uiDesign: string, notes: NoteNode[]): Promise<void> {
  setProject({ path: "/wiki", config: { uiDesign } });
  setTree([{ type: "folder", name: "Haus", relPath: "Haus", children: notes }]);
  setCurrentRoute("#archive", { replace: true });
  await render();
}

test.each([
  ["classic", "#archiveNotesList", ".dr-title", ".dr-excerpt"],
  ["design2", "#archiveNotesList", ".d2-archive-title", ".d2-archive-excerpt"],
  ["design4", "#d4ArchiveList", ".d4-archive-card-title", ".d4-archive-excerpt"],
])("%s lists the archived notes and offers each its way back", async (design, id, title, text) => {
  // The notes are given out of order on purpose. "nur Text" carries the string "true" instead of
  // the boolean and must not be listed.
  await showArchive(design, [
    note("von Hand", { archived: true }),
    note("alt", { archived: true, archivedAt: "2023-01-01T00:00:00.000Z" }),
    note("nur Text", { archived: "true" }),
    note("neu", { archived: true, archivedAt: "2024-01-01T00:00:00.000Z" }),
  ]);
  const list = els.contentScroll.querySelector(id) as HTMLElement;
  const texts = (selector: string) =>
    [...list.querySelectorAll(selector)].map(({ textContent }) => textContent);
  // 2024 comes before 2023, and the note without a time comes last.
  expect(texts(title)).toEqual(["neu", "alt", "von Hand"]);
  // Excerpts are loaded after the rows are drawn, so the first one has to be waited for.
  await vi.waitFor(() => expect(texts(text)[0]).toBe("Ein Satz."));
  expect(els.archiveLink.classList.contains("active")).toBe(true);

  const restore = list.querySelector('[data-restore="Haus/alt.md"]') as HTMLButtonElement;
  restore.click();
  // The button is locked within the click itself, before the restore flow has answered.
  expect(restore.disabled).toBe(true);
  await vi.waitUntil(() => !restore.disabled);
  expect(restoreNoteFlow).toHaveBeenLastCalledWith("Haus/alt.md");
  // Shows that the click on the button did not reach the row, which would have opened the note.
  expect(navigateTo).not.toHaveBeenCalled();
  (list.firstElementChild as HTMLElement).click();
  expect(navigateTo.mock.calls).toEqual([["#note/Haus%2Fneu.md"]]);
  // The next design uses the same mock and would otherwise find this call in its own check.
  navigateTo.mockClear();
});

test("an archive without notes says so and asks for no texts", async () => {
  readExcerpts.mockClear();
  await showArchive("classic", [note("frei", {})]);
  expect(els.contentScroll.querySelector(".empty-state")?.textContent).toBe(
    "Noch keine archivierten Notizen.",
  );
  // Excerpts are requested from a timer, so one timer turn must pass before their absence proves
  // anything.
  await new Promise((resolve) => setTimeout(resolve));
  expect(readExcerpts).not.toHaveBeenCalled();
});
