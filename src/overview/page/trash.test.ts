// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from "vitest";
import { keepFocus } from "../../frame/page/focus-keeper";
import { render } from "../../frame/page/routes/render";
import { setCurrentRoute } from "../../frame/page/routes/route";
import { els, setProject } from "../../frame/page/state";
import { connectFeatures } from "../../frame/page/test-features";
import { loadMainWindowPage } from "../../frame/page/test-page";
import type { TrashListItem } from "../../wiki/common/trash-records";
import { overviewViews } from "./overview-features";
import { trashFilterHtml, trashOriginWithDate, trashRowSelectHtml } from "./trash-list";

/**
 * Runs before the imports, so `window.vrelkaAPI` is already there when the page modules load. The
 * tests steer the trash through these mocks.
 */
const { fs } = vi.hoisted(() => {
  const fs = {
    listTree: vi.fn(async () => []),
    listTrash: vi.fn(async (): Promise<unknown> => []),
    deleteFromTrash: vi.fn(async (_names: string[]) => ({})),
    restoreFromTrash: vi.fn(async (_name: string) => ({})),
    emptyTrash: vi.fn(async (_seen: string[]) => ({})),
    openTrashFolder: vi.fn(async () => {}),
  };
  Object.assign(window, { vrelkaAPI: { fs } });
  return { fs };
});

loadMainWindowPage();
connectFeatures({ views: overviewViews });
keepFocus();

/**
 * "Apfel" becomes the trash path `Apfel.md` with the origin `Haus/Apfel.md`. The boxes and restore
 * buttons are found by that trash path.
 */
const entry = (name: string): TrashListItem => ({
  trashRelPath: `${name}.md`,
  type: "note",
  title: name,
  originalRelPath: `Haus/${name}.md`,
  deletedAt: "2024-01-01T12:00:00.000Z",
});
/**
 * Nine is the smallest count that brings the filter field, so tests that type into it need at
 * least this many entries.
 */
const NINE = ["Apfel", "Birne", "Dattel", "Feige", "Kirsche", "Mango", "Melone", "Olive", "Quitte"];

/**
 * The cast hides a possible null. Some waits below use that: `!boxOf("Mango")` becomes true once
 * the row is gone.
 */
const find = <Found extends HTMLElement>(selector: string) =>
  document.querySelector<Found>(selector) as Found;
const boxOf = (name: string) => find<HTMLInputElement>(`[data-select="${name}.md"]`);
const deleteButton = () => find<HTMLButtonElement>("#btnDeleteSelected");
const dialogTitle = () => document.querySelector(".prompt-title")?.textContent;

/**
 * Setting `value` from a script fires no event, so the input event is sent by hand.
 */
function filter(text: string): void {
  const field = find<HTMLInputElement>("#trashFilter");
  field.value = text;
  field.dispatchEvent(new Event("input", { bubbles: true }));
}

/**
 * Project, route and list must be in place before `render`, which reads them.
 */
async function showTrash(names: string[], uiDesign = "classic"): Promise<void> {
  setProject({ path: "/wiki", config: { uiDesign } });
  setCurrentRoute("#trash", { replace: true });
  fs.listTrash.mockResolvedValue(names.map(entry));
  await render();
}

beforeEach(() => {
  // Forgets the calls but not the answers set with `mockResolvedValue`, so a test that draws the
  // trash sets its own list.
  vi.clearAllMocks();
  for (const overlay of document.querySelectorAll(".prompt-overlay")) overlay.remove();
});

const DESIGNS = ["classic", "design2", "design4"];

test.each(DESIGNS)("%s filters by what its rows say of the entries", async (design) => {
  const trashed = [
    ...["Ball", "Brief", "Berg", "Bach", "Burg"].map((name) => ({
      ...entry(name),
      originalRelPath: `Privat/Tagebuch/${name}.md`,
    })),
    ...["Akte", "Amt", "Auto", "Ahorn"].map((name) => ({
      ...entry(name),
      originalRelPath: `Arbeit/Alt/${name}.md`,
      deletedAt: "2025-02-03T12:00:00.000Z",
    })),
  ];
  // The empty trash in between keeps ticks of an earlier test from being carried over: an empty
  // page reports none.
  await showTrash([], design);
  fs.listTrash.mockResolvedValue(trashed);
  await render();
  // Finds out what the filter leaves by ticking "select all" and reading which boxes got checked.
  // It unticks them afterwards, so the next search starts clean.
  const foundBy = (text: string) => {
    filter(text);
    const boxes = [...document.querySelectorAll<HTMLInputElement>("#trashList [data-select]")];
    const selectAll = find<HTMLInputElement>("#trashSelectAll");
    if (!selectAll.checked) selectAll.click();
    const found = boxes.filter(({ checked }) => checked).map(({ dataset }) => dataset.select);
    if (selectAll.checked) selectAll.click();
    return found.join(" ").replaceAll(".md", "");
  };
  expect(foundBy("tagebuch")).toBe("Ball Brief Berg Bach Burg");
  // The filter works on the label as shown, with " / " between the folders, and not on the stored
  // path `Arbeit/Alt/…`.
  expect(foundBy("Arbeit / Alt")).toBe("Akte Amt Auto Ahorn");
  expect(foundBy("3.2.2025")).toBe("Akte Amt Auto Ahorn");
  expect(foundBy("ahorn")).toBe("Ahorn");
  // The text of the restore button stands in each row but does not count as a match.
  expect(foundBy("wiederherstellen")).toBe("");
  // Only the fourth design passes a word for the type; the other two pass an icon, so "notiz"
  // finds nothing there.
  expect(foundBy("notiz") !== "").toBe(design === "design4");
});

test.each(DESIGNS)("%s deletes only what can be seen", async (design) => {
  await showTrash(NINE, design);
  filter("Pflaume");
  expect(find("#trashList ~ [role=status]:not([hidden])").textContent).toBe("Nichts passt dazu.");
  filter("");
  boxOf("Apfel").click();
  boxOf("Mango").click();
  expect(find("#trashSelectCount").textContent).toBe("2 ausgewählt");
  // The leading space and the capitals do not matter. Apfel is filtered out and loses its tick,
  // while Mango, the only row left, makes "select all" checked.
  filter(" MANGO");
  const selectAll = find<HTMLInputElement>("#trashSelectAll");
  expect([boxOf("Apfel").checked, selectAll.checked]).toEqual([false, true]);
  filter("");
  // Clearing the filter does not bring back the tick of Apfel: one of nine is ticked, hence
  // indeterminate.
  expect([selectAll.checked, selectAll.indeterminate]).toEqual([false, true]);

  deleteButton().click();
  expect(dialogTitle()).toBe("Eintrag endgültig löschen?");
  // Set before the confirming click, because the page reads the list again after the deletion.
  fs.listTrash.mockResolvedValue([entry("Apfel")]);
  find('.prompt-overlay [data-action="ok"]').click();
  await vi.waitUntil(() => !boxOf("Mango"));
  // The outer array holds the calls, the next one the arguments, the innermost the names: one call
  // with one name.
  expect(fs.deleteFromTrash.mock.calls).toEqual([[["Mango.md"]]]);
  expect(els.trashCount.textContent).toBe("1");
});

test("emptying takes what is shown", async () => {
  await showTrash(["Apfel", "Birne"]);
  find("#btnEmptyTrash").click();
  find('.prompt-overlay [data-action="ok"]').click();
  await vi.waitUntil(() => fs.emptyTrash.mock.calls.length > 0);
  expect(fs.emptyTrash.mock.calls).toEqual([[["Apfel.md", "Birne.md"]]]);
});

test("a refused deletion keeps the selection, and so does an unchanged trash", async () => {
  await showTrash(["Apfel", "Birne"]);
  fs.deleteFromTrash.mockRejectedValueOnce(new Error("Der Papierkorbindex ist beschädigt."));
  find("#trashSelectAll").click();
  deleteButton().click();
  expect(dialogTitle()).toBe("2 Einträge endgültig löschen?");
  find('.prompt-overlay [data-action="ok"]').click();
  await vi.waitUntil(() => dialogTitle() === "Endgültiges Löschen fehlgeschlagen");
  // The list is unchanged, so `drawTrash` returns before it replaces the page, and the ticks stay.
  await render();
  expect([boxOf("Apfel").checked, deleteButton().disabled]).toEqual([true, false]);
});

test("a trash that another program has changed keeps the filter, and the ticks that still have an entry", async () => {
  await showTrash([]);
  await showTrash(NINE);
  filter("o");
  for (const name of ["Mango", "Melone"]) boxOf(name).click();
  // Mango goes and Zitrone comes, so the page is built anew. Of the two ticks handed over only
  // Melone still has an entry, which makes the count 1.
  await showTrash([...NINE.filter((name) => name !== "Mango"), "Zitrone"]);
  expect(find<HTMLInputElement>("#trashFilter").value).toBe("o");
  expect([boxOf("Melone").checked, find("#trashSelectCount").textContent]).toEqual([
    true,
    "1 ausgewählt",
  ]);
  // The filter is not just kept in the field but applied again: Quitte has no "o".
  expect(boxOf("Quitte").closest<HTMLElement>(".trash-card")?.hidden).toBe(true);
});

test("a restored entry leaves the list, and the focus goes to the one after it", async () => {
  await showTrash(["Apfel", "Birne", "Dattel"]);
  const restore = find('[data-restore="Birne.md"]');
  // `click()` does not move the focus, so it is set by hand, as a real click or key press would
  // leave it.
  restore.focus();
  fs.listTrash.mockResolvedValue(["Apfel", "Dattel"].map(entry));
  restore.click();
  // The toast comes after `refreshAll`, so the list is already the new one when it appears.
  await vi.waitUntil(() => document.querySelector(".quick-feedback-toast"));
  expect(find(".quick-feedback-toast").textContent).toBe("„Birne“ wiederhergestellt in „Haus“.");
  expect((document.activeElement as HTMLElement).dataset.restore).toBe("Dattel.md");
});

test("an unreadable trash says why", async () => {
  setCurrentRoute("#trash", { replace: true });
  fs.listTrash.mockRejectedValue(new Error("Der Papierkorbindex ist beschädigt."));
  await render();
  expect(find('#contentScroll [role="alert"]').textContent).toBe(
    "Der Papierkorbindex ist beschädigt.",
  );
  // The failure page has this button in place of a list; `drawTrash` wires it in the branch for no
  // entries.
  find("#btnOpenTrashFolder").click();
  expect(fs.openTrashFolder).toHaveBeenCalledOnce();
});

test("a trashed entry names its former folders", () => {
  const origin = (originalRelPath: string) =>
    trashOriginWithDate({ originalRelPath, deletedAt: "" });
  // The last part of the path is the entry itself and is dropped. "Arbeit" alone has no folder
  // left and so counts as the top level. The empty date leaves out the date part.
  expect(origin("Arbeit/Server/n.md")).toBe("Ursprünglich in: Arbeit / Server");
  expect(origin("Arbeit")).toBe("Ursprünglich in: oberste Ebene");
});

test("names from the wiki stay text in markup, and a filter comes with the ninth entry", () => {
  // The quote would end the attribute and the tags would become elements if the names were put in
  // unescaped.
  const html = trashRowSelectHtml({ trashRelPath: 'a"><b>', title: "<i>" }, "row");
  expect(html).not.toMatch(/<b>|<i>/);
  expect([trashFilterHtml(8), trashFilterHtml(9) !== ""]).toEqual(["", true]);
});
