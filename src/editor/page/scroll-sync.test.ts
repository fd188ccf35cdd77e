// @vitest-environment jsdom
import { expect, it } from "vitest";
import { keepPreviewInStep, syncScrolling } from "./scroll-sync";

/** The test's document lays nothing out. */
function pane(height: number): HTMLElement {
  const element = document.createElement("div");
  Object.defineProperty(element, "clientHeight", { value: 100 });
  Object.defineProperty(element, "scrollHeight", { value: height, writable: true });
  return element;
}

it("keeps the end of the text in sight while someone writes there", () => {
  const editor = pane(1100);
  const preview = pane(2100);
  const end = syncScrolling(editor, preview);
  editor.scrollTop = 1000;
  keepPreviewInStep();
  expect(preview.scrollTop).toBe(2000);
  Object.assign(preview, { scrollHeight: 2124 });
  keepPreviewInStep();
  expect(preview.scrollTop).toBe(2000);
  Object.assign(preview, { scrollHeight: 2148 });
  keepPreviewInStep();
  expect(preview.scrollTop).toBe(2048);
  end();
});
