// @vitest-environment jsdom
import { expect, test } from "vitest";
import { applySearchZonePlacement } from "./placements";
import { els } from "./state";
import { loadMainWindowPage } from "./test-page";

test("who types before the page is ready goes on typing", () => {
  loadMainWindowPage();
  els.navSearch.focus();
  applySearchZonePlacement();
  // Moving the field in the document takes its focus away. This holds because the focused element
  // is noted before the move and focused again after it.
  expect(els.d2TitlebarSearchSlot.contains(document.activeElement)).toBe(true);
});
