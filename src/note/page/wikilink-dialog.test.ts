// @vitest-environment jsdom
import { expect, test } from "vitest";
import { showWikiLinkModal, wikiLinkText } from "./wikilink-dialog";

test("only links that can work are written", async () => {
  const answer = showWikiLinkModal("siehe [1]");
  const target = document.querySelector<HTMLInputElement>("#wikiLinkTarget");
  const insert = document.querySelector<HTMLElement>('[data-action="ok"]');
  // The first title holds the character that parts target and text, so its click leaves the dialog
  // open and the second click answers.
  for (const title of ["Ein|Aus", "Ein und Aus"]) {
    if (target) target.value = title;
    insert?.click();
  }
  const link = await answer;
  // Square brackets became round ones.
  expect(link && wikiLinkText(link)).toBe("[[Ein und Aus|siehe (1)]]");
});
