// @vitest-environment jsdom
import { expect, test } from "vitest";
import { setProject } from "./state";
import { loadMainWindowPage } from "./test-page";
import { showWikiName } from "./title-bar";

// Spaces around a name are dropped, and a name of nothing else counts as none. `showWikiName`
// calls `trim`, so the number 5 must reach it as a string.
test.each([
  ["  Alltag ", "Wiki von Alltag"],
  ["  ", "Vrelka-Wiki"],
  [5, "Vrelka-Wiki"],
])("a wiki called %j is named %j in the title bar", (wikiName, shown) => {
  loadMainWindowPage();
  setProject({ path: "/wiki", config: { wikiName } });
  showWikiName();
  expect(document.getElementById("appTitlebarAppName")?.textContent).toBe(shown);
});
