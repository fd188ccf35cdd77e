// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from "vitest";
import { render } from "../../frame/page/routes/render";
import { d4ActiveFolderRelPath } from "../../frame/page/sidebar";
import { els, setProject, setTree } from "../../frame/page/state";
import { connectFeatures } from "../../frame/page/test-features";
import { loadMainWindowPage } from "../../frame/page/test-page";
import type { FolderNode, FrontMatter, NoteNode, TreeNode } from "../../wiki/common/records";
import { overviewViews } from "./overview-features";

const { backEnd, navigateTo } = vi.hoisted(() => {
  const backEnd = {
    countLinks: vi.fn(async () => 0),
    findCareIssues: vi.fn(async () => ({ brokenLinks: [{}], emptyNotes: [{}] })),
    readExcerpts: vi.fn(async (): Promise<string[]> => []),
  };
  const pluginsApi = { taskSummary: async () => null };
  const backup = { getBackupStatus: async () => ({}), onBackupStatusUpdated: () => {} };
  Object.assign(window, { vrelkaAPI: { texts: backEnd, pluginsApi, backup, ...backup } });
  return { backEnd, navigateTo: vi.fn() };
});
vi.mock("../../frame/page/routes/router", () => ({ navigateTo }));

const loadInbox = vi.fn(async (): Promise<unknown[]> => []);
const renderD4NotesColumn = vi.fn();
let selectionMode = false;

loadMainWindowPage();
connectFeatures({
  views: overviewViews,
  navigation: {
    loadIncomingWithSidebarCount: loadInbox,
    renderD4NotesColumn,
    buildSelectionCheckboxHtml: () =>
      selectionMode ? '<input type="checkbox" class="row-select-checkbox">' : "",
    wireSelectionCheckbox: (checkbox) =>
      checkbox.addEventListener("click", (event) => event.stopPropagation()),
  },
});

const folder = (relPath: string, ...children: TreeNode[]): FolderNode => ({
  type: "folder",
  name: relPath.split("/").at(-1) ?? "",
  relPath,
  children,
});

const note = (relPath: string, frontmatter: FrontMatter = {}): NoteNode => ({
  type: "note",
  name: relPath.split("/").at(-1) ?? "",
  relPath,
  frontmatter,
});

const notes = (path: string, count: number, frontmatter?: FrontMatter): NoteNode[] =>
  Array.from({ length: count }, (_, index) => note(`${path}/${index + 1}.md`, frontmatter));

const find = (selector: string) => {
  const found = els.contentScroll.querySelector<HTMLElement>(selector);
  if (!found) throw new Error(`No ${selector}`);
  return found;
};
const texts = (selector: string) =>
  [...els.contentScroll.querySelectorAll(selector)].map((found) => found.textContent);

beforeEach(() => {
  setProject({ path: "/wiki", config: { uiDesign: "design4" } });
  vi.clearAllMocks();
  selectionMode = false;
});

test("the figures come from the texts and the inbox; without the texts nothing is claimed", async () => {
  setTree([folder("Haus", note("Haus/a.md"), note("Haus/b.md"))]);
  loadInbox.mockResolvedValue([{}, {}]);
  backEnd.countLinks.mockResolvedValueOnce(7);
  backEnd.readExcerpts.mockResolvedValueOnce(["Ein Satz."]);
  await render();
  const figure = (id: string) => texts(`#${id} > :not(.d4-kpi-top)`);
  await vi.waitFor(() => expect(texts(".d4-dash-note-excerpt")).toContain("Ein Satz."));
  await vi.waitFor(() => expect(figure("d4KpiLinks")).toEqual(["7", "3.5 Links / Notiz"]));
  await vi.waitFor(() =>
    expect(figure("d4KpiIncoming")).toEqual(["2", "2 Clips zu verarbeiten →"]),
  );
  await vi.waitFor(() => expect(figure("d4KpiCare")).toEqual(["93%", "1 defekter Link →"]));

  backEnd.countLinks.mockRejectedValueOnce(new Error("gone"));
  backEnd.findCareIssues.mockRejectedValueOnce(new Error("gone"));
  await render();
  await vi.waitFor(() =>
    expect([figure("d4KpiLinks"), figure("d4KpiCare")]).toEqual([["–"], ["–"]]),
  );
  expect(find("#d4KpiCare .d4-kpi-value").className).toBe("d4-kpi-value");
});

test("an answer that comes after the page was left changes nothing", async () => {
  setTree([folder("Haus", note("Haus/a.md"))]);
  let answer = (_links: number) => {};
  backEnd.countLinks.mockReturnValueOnce(
    new Promise((resolve) => {
      answer = resolve;
    }),
  );
  const first = render();
  connectFeatures({
    views: { home: { classic: async () => els.contentScroll.replaceChildren("Notiz") } },
  });
  await render();
  connectFeatures({ views: overviewViews });
  answer(3);
  await first;
  expect(els.contentScroll.textContent).toBe("Notiz");
});

test("a bar for each category that holds notes; a click shows them in the column", async () => {
  const archived = { archived: true };
  setTree([
    folder(
      "Linux",
      folder("Linux/Setup", ...notes("Linux/Setup", 1, archived)),
      folder("Linux/Hardware", folder("Linux/Hardware/CPU", ...notes("Linux/Hardware/CPU", 3))),
      ...notes("Linux", 2),
    ),
    folder("Rezepte", ...notes("Rezepte", 2)),
  ]);
  await render();
  const widths = [...els.contentScroll.querySelectorAll<HTMLElement>(".d4-dash-cat-bar-fill")];
  expect(texts(".d4-dash-cat-name")).toEqual(["Linux / Hardware", "Rezepte", "Linux / Setup"]);
  expect(texts(".d4-dash-cat-count")).toEqual(["3", "2", "0"]);
  expect(widths.map(({ style }) => style.width)).toEqual(["100%", "67%", "0%"]);

  find('[data-relpath="Linux/Setup"]').click();
  expect(document.body.classList.contains("d4-system-view")).toBe(false);
  expect(d4ActiveFolderRelPath).toBe("Linux/Setup");
  expect(renderD4NotesColumn).toHaveBeenCalledWith("Linux/Setup");
  expect(navigateTo).not.toHaveBeenCalled();
  find('[data-relpath="Rezepte"]').click();
  expect(navigateTo).toHaveBeenCalledWith(`#note/${encodeURIComponent("Rezepte/1.md")}`);
});

test("in selection mode a card is ticked, and its keys leave the checkbox alone", async () => {
  setTree([folder("Haus", note("Haus/a.md", { title: "" }))]);
  await render();
  expect(texts("#d4DashResumeBtn strong")).toEqual(["a"]);
  find(".d4-dash-note-card").click();
  expect(navigateTo).toHaveBeenCalledOnce();

  selectionMode = true;
  await render();
  const checkbox = find(".row-select-checkbox") as HTMLInputElement;
  const press = (target: HTMLElement) =>
    target.dispatchEvent(new KeyboardEvent("keydown", { key: "Enter", bubbles: true }));
  press(checkbox);
  expect(checkbox.checked).toBe(false);
  press(find(".d4-dash-note-card"));
  expect(checkbox.checked).toBe(true);
  expect(navigateTo).toHaveBeenCalledOnce();
});

test("lists open and close again", async () => {
  setTree([folder("Haus", ...notes("Haus", 6, { pinned: true }))]);
  await render();
  const items = () => texts("#d4DashQuickList > *").length;
  expect([items(), texts("#d4DashAllShowMore")]).toEqual([5, []]);
  find("#d4DashQuickShowMore").click();
  expect([items(), find("#d4DashQuickList").className]).toEqual([6, "d4-dash-list is-expanded"]);
  find("#d4DashQuickShowMore").click();
  expect(items()).toBe(5);
});

test("a wiki without active notes shows the way to the first one and asks for nothing", async () => {
  setTree([folder("Haus", note("Haus/a.md", { archived: true }))]);
  await render();
  expect(texts("#d4DashEmptyNewNoteBtn")).toEqual(["Erste Notiz anlegen"]);
  expect(texts(".d4-kpi-card")).toEqual([]);
  expect(backEnd.readExcerpts).not.toHaveBeenCalled();
});
