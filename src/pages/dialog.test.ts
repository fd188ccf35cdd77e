// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { ConsentDialogData } from "../shell/common/dialog-messages";

/**
 * Hoisted because the mock below, which is itself moved above the imports, uses it. `data` is what
 * the dialog gets to ask, `messages` what it sends.
 */
const sent = vi.hoisted(() => ({ messages: [] as unknown[], data: null as unknown }));

vi.mock("../desktop/page/transport", () => ({
  // Answers in JSON text. The request for the data is not recorded, so `messages` holds only sizes
  // and answers.
  async sendMessage(text: string) {
    const message = JSON.parse(text);
    if (message.channel === "consent:init") return JSON.stringify(sent.data);
    sent.messages.push(message);
    return "null";
  },
}));

/**
 * The ids are positions in `buttons`: 0 is "Erneut" and 2 is "Abbrechen".
 */
const DATA: ConsentDialogData = {
  palette: { surface: "#111111", onAccent: "#222222" } as ConsentDialogData["palette"],
  texts: { title: "Titel", message: "<b>Frage</b>", detail: "", warning: "Achtung: <i>" },
  grave: "",
  buttons: ["Erneut", "Öffnen", "Abbrechen"],
  defaultId: 0,
  cancelId: 2,
  primaryId: 0,
  language: "en",
};

beforeEach(() => {
  vi.useFakeTimers();
  // Makes the import in `open` run the dialog script afresh for each test.
  vi.resetModules();
  sent.messages = [];
  document.body.textContent = "";
});
afterEach(() => vi.useRealTimers());

async function open(data: ConsentDialogData | null): Promise<HTMLButtonElement[]> {
  sent.data = data;
  Object.defineProperty(document, "fonts", { value: { load: async () => [] }, configurable: true });
  await import("./dialog");
  // The document has long been loaded, so the event is sent by hand. Advancing by 0 then lets the
  // pending promises finish.
  document.dispatchEvent(new Event("DOMContentLoaded"));
  await vi.advanceTimersByTimeAsync(0);
  return [...document.querySelectorAll("button")];
}

test("shows texts as they are, the cancelling button first, and takes no early click", async () => {
  const buttons = await open(DATA);
  expect(document.querySelector("h1")?.textContent).toBe("<b>Frage</b>");
  expect(document.querySelector("p:not([hidden])")?.textContent).toBe("Achtung: <i>");
  expect(document.querySelector("p strong")?.textContent).toBe("Achtung:");
  expect(document.documentElement.style.getPropertyValue("--on-accent")).toBe("#222222");
  expect(buttons.map((button) => button.textContent)).toEqual(["Abbrechen", "Erneut", "Öffnen"]);
  expect(buttons.map((button) => button.disabled)).toEqual([true, false, true]);
  expect(document.activeElement).toBe(buttons[1]);
  // Any number will do, as jsdom computes no layout.
  expect(sent.messages).toContainEqual({ channel: "consent:size", value: expect.any(Number) });
  vi.advanceTimersByTime(700);
  buttons[2]?.click();
  document.dispatchEvent(new KeyboardEvent("keydown", { key: "Escape" }));
  // Answers are positions in `DATA.buttons`, not on the screen: the third button shown is
  // "Öffnen", hence 1, and Escape gives `cancelId`, hence 2.
  const answers = [1, 2].map((value) => ({ channel: "consent:answer", value }));
  expect(sent.messages.slice(-2)).toEqual(answers);
});

test("cancels when it gets nothing to ask", async () => {
  await open(null);
  expect(sent.messages).toEqual([{ channel: "consent:answer", value: null }]);
});
