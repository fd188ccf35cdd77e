// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from "vitest";
import { setProject } from "../../frame/page/state";
import { showTemplatePickerModal } from "./template-picker";

/**
 * `vi.hoisted` lifts this block above the imports, so `window.vrelkaAPI` already exists when the
 * picker and the modules it pulls in are loaded. The mock is handed back so that the tests can
 * steer it.
 */
const { changeTemplate } = vi.hoisted(() => {
  const changeTemplate = vi.fn();
  Object.assign(window, { vrelkaAPI: { fs: { changeTemplate } } });
  return { changeTemplate };
});

const template = {
  key: "custom-1",
  label: "Besprechung",
  body: "# {title}\n{date}\n",
  custom: true,
};

// The fake storage answers as a wiki that holds one template: a change is laid over it, and null
// leaves an empty list. Setting it before each test also replaces a rejection that an earlier test
// has put in place.
beforeEach(() => {
  setProject({ path: "/w", config: { customTemplates: [template] } });
  changeTemplate.mockImplementation(async (_key: string, change: object | null) => {
    const customTemplates = change ? [{ ...template, ...change }] : [];
    return { saved: true, config: { customTemplates } };
  });
});

/**
 * `expect.fail` throws while nothing matches, and `waitFor` tries again after a throw. The dialogs
 * follow one another asynchronously, so an element may be missing at first.
 */
const find = <Found extends HTMLElement>(selector: string): Promise<Found> =>
  vi.waitFor(() => document.querySelector<Found>(selector) ?? expect.fail(`no ${selector}`));
const press = async (selector: string) => (await find(selector)).click();
const shown = async () => (await find("#tmplPreviewCode")).textContent;

test("a renamed template is applied with its new name", async () => {
  const answer = showTemplatePickerModal();
  await press('[data-custom-key="custom-1"]');
  expect(await shown()).toBe("# Beispiel-Notiz\n{date}\n");
  await press('[data-rename-key="custom-1"]');
  (await find<HTMLInputElement>(".prompt-input")).value = "Protokoll";
  await press('[data-action="ok"]');
  // The new name is drawn after the storage has answered. Applying before that would give the
  // template with its old label.
  await vi.waitFor(async () =>
    expect((await find("#tmplPreviewTitle")).textContent).toBe("Protokoll"),
  );
  await press('[data-action="apply"]');
  expect(await answer).toEqual({ ...template, label: "Protokoll" });
  expect(changeTemplate).toHaveBeenLastCalledWith("custom-1", { label: "Protokoll" });
});

test("a deleted template can't be applied any more", async () => {
  const answer = showTemplatePickerModal();
  await press('[data-custom-key="custom-1"]');
  await press('[data-delete-key="custom-1"]');
  await press('[data-action="ok"]');
  // Here `allowNone` is off, yet the selection still falls back to no template once its key is
  // gone.
  await vi.waitFor(async () => expect(await shown()).toContain("ohne Vorlage"));
  await press('[data-action="apply"]');
  expect(await answer).toEqual({ none: true });
});

test("a template that could not be deleted stays", async () => {
  changeTemplate.mockRejectedValue(new Error("Kein Speicherplatz"));
  const answer = showTemplatePickerModal({ allowNone: true });
  await press('[data-delete-key="custom-1"]');
  // `.danger` picks the confirmation's button; the plain selector further down then meets the one
  // that closes the failure message.
  await press('.danger[data-action="ok"]');
  await vi.waitFor(() => expect(document.body.textContent).toContain("Kein Speicherplatz"));
  await press('[data-action="ok"]');
  const entry = await find('[data-custom-key="custom-1"]');
  entry.click();
  // `click()` sends no double click, so it is sent by hand. It has to bubble, because the listener
  // sits on the column around the entries.
  entry.dispatchEvent(new MouseEvent("dblclick", { bubbles: true }));
  expect(await answer).toEqual(template);
});

test("Enter takes the marked template, but not while it is still held from the title", async () => {
  // jsdom doesn't implement `scrollIntoView`, which the arrow keys call.
  Element.prototype.scrollIntoView = () => {};
  const answer = showTemplatePickerModal({ allowNone: true });
  const key = (name: string, repeat = false) =>
    document.activeElement?.dispatchEvent(
      new KeyboardEvent("keydown", { key: name, repeat, bubbles: true, cancelable: true }),
    );
  await find('[data-key="leer"]:focus');
  // Had the repeated Enter counted, the answer would be the template "leer". It is ignored,
  // ArrowUp moves to the entry for no template, and the second Enter takes that.
  key("Enter", true);
  key("ArrowUp");
  key("Enter");
  expect(await answer).toEqual({ none: true });
});
