// @vitest-environment jsdom
import { afterEach, expect, it, vi } from "vitest";

const resolveCloseDialog = vi.fn(async () => {});
vi.stubGlobal("vrelkaAPI", { resolveCloseDialog, getVersion: async () => "1.2.3" });
vi.stubGlobal("APPLICATION_HOMEPAGE", "");
/**
 * Loaded dynamically, since static imports would be evaluated before the globals above are
 * stubbed.
 */
const { showAboutDialog } = await import("./about-dialog");
const { showCloseDialog } = await import("./close-dialog");
const { closeManagedDialogs } = await import("./dialog");
const { showCategoryPickerModal, showPromptModal } = await import("./prompt-dialog");

/**
 * The cast hides that a missing element comes back as null, which the check for an absent project
 * button uses.
 */
const find = <Found extends HTMLElement>(selector: string) =>
  document.querySelector(selector) as Found;
const click = (action: string) => find(`[data-action="${action}"]`).click();

function press(target: HTMLElement, key: string): void {
  target.dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true }));
}

afterEach(() => {
  closeManagedDialogs(".prompt-overlay");
  // Clears the recorded calls but keeps the implementation, so that each test counts from zero.
  resolveCloseDialog.mockClear();
});

it("a prompt explains an empty field and answers the trimmed text", async () => {
  // Not awaited yet: the promise settles only when the dialog is answered further down.
  const answer = showPromptModal({ title: "Name", defaultValue: "  " });
  const input = find<HTMLInputElement>("input");
  const hint = find(".prompt-empty-hint");
  const ok = find<HTMLButtonElement>('[data-action="ok"]');
  expect([ok.disabled, hint.hidden]).toEqual([true, true]);
  // Enter on a blank field shows the hint and leaves the dialog open, so the same field can still
  // answer below.
  press(input, "Enter");
  expect(hint.hidden).toBe(false);
  input.value = " Ideen ";
  // Setting `value` from a script fires no event, so the dialog learns of the text only through
  // this one.
  input.dispatchEvent(new Event("input"));
  expect([ok.disabled, hint.hidden]).toEqual([false, true]);
  press(input, "Enter");
  expect(await answer).toBe("Ideen");
});

it("a picker that another dialog replaces answers nothing", async () => {
  const entries = [
    { relPath: "a", label: "A" },
    { relPath: "b", label: "B" },
  ];
  const replaced = showCategoryPickerModal(entries, "Wohin?", "b");
  expect(find<HTMLSelectElement>("select").value).toBe("b");
  // Opening the second picker while the first is open settles the first with null. No entry has
  // the path "gone", so the first entry is preselected and OK answers "a".
  const unknown = showCategoryPickerModal(entries, "Wohin?", "gone");
  expect(await replaced).toBeNull();
  click("ok");
  expect(await unknown).toBe("a");
});

it("a picker with many entries is searched by typing, and its keys choose", async () => {
  // jsdom doesn't implement this method, so a call to it would throw without the empty one.
  Element.prototype.scrollIntoView = () => {};
  const entries = Array.from({ length: 300 }, (_, n) => ({ relPath: `${n}`, label: `Notiz ${n}` }));
  const answer = showCategoryPickerModal(entries, "Womit?");
  const input = find<HTMLInputElement>(".prompt-input");
  input.value = "29 notiz";
  input.dispatchEvent(new Event("input"));
  const options = [...document.querySelectorAll("[role=option]")].map((one) => one.textContent);
  // Between 0 and 299 the digits 29 occur in 29, 129, 229 and 290 to 299. The matches keep the
  // order of the entries, so these three lead.
  expect(options.slice(0, 3)).toEqual(["Notiz 29", "Notiz 129", "Notiz 229"]);
  // The search has made the first match active, and one step down reaches "Notiz 129".
  press(input, "ArrowDown");
  press(input, "Enter");
  expect(await answer).toBe("129");
});

it("the question about closing answers once for every time it was asked", async () => {
  const first = showCloseDialog(true);
  find<HTMLInputElement>("#closeDialogRemember").click();
  const second = showCloseDialog(true);
  await first;
  // The tick set in the first dialog is lost: being replaced counts as cancelling and remembers
  // nothing.
  expect(resolveCloseDialog).toHaveBeenLastCalledWith({ choice: "cancel", remember: false });
  find<HTMLInputElement>('[value="tray"]').click();
  find<HTMLInputElement>("#closeDialogRemember").click();
  // The label of the confirming button follows the selected option.
  expect(find('[data-action="ok"]').textContent).toBe("Minimieren");
  click("ok");
  await second;
  // One call for the replaced question and one for the confirmed one, so the back end gets an
  // answer each time it asks.
  expect(resolveCloseDialog.mock.calls).toHaveLength(2);
  expect(resolveCloseDialog).toHaveBeenLastCalledWith({ choice: "tray", remember: true });

  const withoutTray = showCloseDialog(false);
  expect(find(".close-dialog-options").hidden).toBe(true);
  // With the options hidden, confirming means quitting.
  click("ok");
  await withoutTray;
  expect(resolveCloseDialog).toHaveBeenLastCalledWith({ choice: "quit", remember: false });
});

it("the about dialog keeps its name and names the project only when there is a page", async () => {
  await showAboutDialog();
  expect(find(".about-modal").getAttribute("aria-label")).toBe("Über Vrelka-Wiki");
  expect(find(".about-modal").hasAttribute("aria-labelledby")).toBe(false);
  expect(find(".about-project")).toBeNull();
  // The modules are not loaded again, so the dialog has to read this value each time it opens.
  vi.stubGlobal("APPLICATION_HOMEPAGE", "https://wiki.example");
  await showAboutDialog();
  // The first dialog was never closed by hand; opening the second has to remove it.
  expect(document.querySelectorAll(".about-modal")).toHaveLength(1);
  const open = vi.spyOn(window, "open").mockReturnValue(null);
  find(".about-project").click();
  expect(open).toHaveBeenCalledWith("https://wiki.example", "_blank");
});
