// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from "vitest";
import { state } from "../../frame/page/state";
import { connectFeatures } from "../../frame/page/test-features";
import { loadMainWindowPage } from "../../frame/page/test-page";
import { renderIncomingDesign4 } from "./incoming-design4";
import { prepareInbox, renderIncoming } from "./incoming-list";

/**
 * Hoisted code runs before the imports, so the page modules find the bridge on window and the
 * address of the inbox as soon as they load.
 */
const { incoming } = vi.hoisted(() => {
  const incoming = { delete: vi.fn(), get: vi.fn(), getImagePreview: vi.fn() };
  const webClipper = { detectBrowsers: () => Promise.reject(new Error("none")) };
  Object.assign(window, { vrelkaAPI: { incoming, webClipper } });
  location.hash = "#incoming";
  return { incoming };
});

/**
 * Both the loading of the list and incoming.get read this variable when they are called. A test
 * that assigns a new array thereby changes what the next reading finds.
 */
let entries: { id?: string; title: string; [field: string]: unknown }[] = [];

beforeEach(() => {
  // The reset also takes away what the mocks answer, so get needs its implementation again for
  // each test.
  vi.resetAllMocks();
  incoming.get.mockImplementation(async (id: string) => entries.find((entry) => entry.id === id));
  loadMainWindowPage();
  connectFeatures({ navigation: { loadIncomingWithSidebarCount: async () => entries } });
});

/**
 * A missing element fails the test with its selector, instead of a later error about null.
 */
const find = <Found extends HTMLElement>(selector: string): Found =>
  document.querySelector<Found>(selector) ?? expect.fail(`no ${selector}`);
const texts = (selector: string) =>
  [...document.querySelectorAll(selector)].map(({ textContent }) => textContent);

// Of three entries two can be ticked, since C has no id. Deleting A throws and counts as a
// failure; B answers that nothing was deleted, which doesn't count. That makes one failure, hence
// the message in the singular.
test("entries that can't be deleted are counted, and the list shows them again", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  entries = [{ id: "a", title: "A" }, { id: "b", title: "B" }, { title: "C" }];
  incoming.delete.mockImplementation(async (id: string) => {
    if (id === "a") throw new Error("locked");
    entries = entries.slice(0, 1);
    // Another device has removed it before.
    return { deleted: false };
  });
  await renderIncoming();
  find("#btnSelectAllIncoming").click();
  expect(find<HTMLButtonElement>("#btnSelectAllIncoming").disabled).toBe(true);
  expect(find("#btnDeleteSelectedIncoming").textContent).toBe("Löschen (2)");
  find("#btnDeleteSelectedIncoming").click();
  find('.prompt-overlay [data-action="ok"]').click();
  // The message opens after the list has been drawn again, so the titles can be checked below
  // without more waiting.
  await vi.waitFor(() =>
    expect(texts(".dialog-message")).toEqual([
      "Ein ausgewählter Eingangseintrag konnte nicht gelöscht werden.",
    ]),
  );
  expect(texts(".dr-title")).toEqual(["A"]);
  expect(find("#incomingSelectionStatus").textContent).toBe("0 ausgewählt");
});

// The entries read ahead serve one drawing. If they were kept for the second, B would be missing
// from it.
test("an entry that arrives while the inbox opens is in the list too", async () => {
  entries = [{ id: "a", title: "A" }];
  await prepareInbox();
  await renderIncoming();
  entries = [{ id: "b", title: "B" }, ...entries];
  await renderIncoming();
  expect(texts(".dr-title")).toEqual(["B", "A"]);
});

test("an entry that arrives leaves ticks, preview and place as they are", async () => {
  entries = [
    { id: "a", title: "A" },
    { id: "b", title: "B" },
    { id: "c", title: "C" },
  ];
  await renderIncomingDesign4();
  find('[data-incoming-id="b"]').click();
  await vi.waitFor(() => expect(texts("#d4IncomingPreview h2")).toEqual(["B"]));
  // Ticking A and C must not move the preview away from B. C is gone in the next reading, so one
  // tick of the two is left.
  for (const id of ["a", "c"]) find(`[data-incoming-id="${id}"] input`).click();
  find("#contentScroll").scrollTop = 40;
  find(".d4-incoming-preview-body").scrollTop = 900;
  entries = [{ id: "new", title: "Neu" }, ...entries.slice(0, 2)];
  await renderIncomingDesign4();
  expect(texts(".is-selected .d4-incoming-card-title")).toEqual(["A"]);
  expect(find("#d4IncSelectionStatus").textContent).toBe("1 ausgewählt");
  expect(texts("#d4IncomingPreview h2")).toEqual(["B"]);
  expect(find("#contentScroll").scrollTop).toBe(40);
  expect(find(".d4-incoming-preview-body").scrollTop).toBe(900);
});

test("a slow image never lands beside another entry, and only web addresses are links", async () => {
  entries = [
    { id: "a", type: "image", title: "A", url: "https://www.a.example/x" },
    { id: "b", title: "<b>B</b>", url: "javascript:alert(1)" },
  ];
  // The promise stays open until the test calls arrive, which lets the image come after the other
  // entry has been chosen.
  let arrive = (_image: object) => {};
  incoming.getImagePreview.mockReturnValue(
    new Promise((resolve) => {
      arrive = resolve;
    }),
  );
  await renderIncomingDesign4();
  expect(find("#d4IncomingPreview a").textContent).toBe("a.example ↗");
  find('[data-incoming-id="b"]').click();
  arrive({ dataUrl: "data:image/png;base64,AAAA" });
  // A timer fires after the promise callbacks that are already waiting. An image that was going to
  // land in the wrong place would be there by now.
  await new Promise((resolve) => setTimeout(resolve));
  expect(texts("#d4IncomingPreview h2")).toEqual(["<b>B</b>"]);
  expect(document.querySelector("#d4IncomingPreview :is(img, a)")).toBeNull();
});

test("a note gets the whole clip, also where only its beginning could be shown", async () => {
  const note = { showTemplatePickerModal: async () => ({ none: true as const }) };
  connectFeatures({ navigation: { loadIncomingWithSidebarCount: async () => entries }, note });
  entries = [{ id: "a", title: "A", content: "Anfang" }];
  // The first reading of the full entry fails, so the preview has to make do with what the list
  // brought. Later calls answer from entries again, and the draft must hold the longer text that
  // is there at the click.
  incoming.get.mockRejectedValueOnce(new Error("The drive is away for a moment."));
  await renderIncomingDesign4();
  entries = [{ id: "a", title: "A", content: "Anfang und Ende" }];
  find("#d4BtnConvertPreview").click();
  await vi.waitFor(() =>
    expect(state.incomingNoteDraft).toMatchObject({ content: "Anfang und Ende" }),
  );
});
