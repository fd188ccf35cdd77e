// Whoever works with the keyboard goes on where they are, whatever is drawn anew meanwhile.
import { Key } from "selenium-webdriver";
import { afterAll, beforeAll, test } from "vitest";
import { type Application, startApplication } from "./application";

const NOTE = "Haus/Garten/Plan.md";
/**
 * Two tasks have the same text, so the text alone can't tell which box had the focus. The board
 * has three columns, which lets a card take two steps and arrive at the end.
 */
const TEXT = `- [ ] Säen
- [ ] Gießen
- [ ] Gießen

\`\`\`kanban
## Offen
- [ ] Zaun
- [ ] Tor
## Läuft
## Fertig
\`\`\`

| a | b |
|---|---|
| 1 | 2 |
`;

let application: Application;
beforeAll(async () => {
  application = await startApplication({
    notes: { [NOTE]: TEXT },
    config: { defaultNoteView: "preview" },
  });
});
afterAll(() => application.stop());

/**
 * Looks up the application on each call, because it doesn't exist yet when this line runs.
 */
const press: Application["press"] = (...keys) => application.press(...keys);
const focus = (selector: string) =>
  application.driver.executeScript("document.querySelector(arguments[0]).focus()", selector);
/**
 * Polls instead of looking once, as the focus may return only after the page has been drawn anew.
 * With "body" it waits until no control has the focus.
 */
const hasFocus = (selector: string) =>
  application.wait(
    () =>
      application.driver.executeScript<boolean>(
        "return document.activeElement.matches(arguments[0])",
        selector,
      ),
    `the focus is on ${selector}`,
  );

test("a ticked task, a moved card and an edited table keep the focus", async () => {
  const { click, driver, find, wait } = application;
  await driver.executeScript("location.hash = arguments[0]", `#note/${encodeURIComponent(NOTE)}`);
  await find("#previewContainer .kanban-card");

  await focus('[data-task-index="2"]');
  await press(Key.SPACE);
  await find('[data-task-index="2"][checked]');
  await hasFocus('[data-task-index="2"]');

  // Columns count from 0, so the selector finds the card only where it is expected to be after a
  // move.
  const card = (column: number) => `[data-kanban-col="${column}"][data-card-name="Zaun"]`;
  await focus(`${card(0)} [data-kanban-dir="next"]`);
  await press(Key.SPACE);
  await hasFocus(`${card(1)} [data-kanban-dir="next"]`);
  await press(Key.SPACE);
  // In the last column the card can't go any further, so the focus is expected on the button that
  // leads back.
  await hasFocus(`${card(2)} [data-kanban-dir="prev"]`);

  await focus("table");
  await press(Key.ENTER);
  await hasFocus(".table-editor-modal input");
  // Typed into the focused first field, this replaces the heading "a", which is why the drawn
  // table must say "x" and not "ax".
  await press("x");
  await click(".table-editor-actions .primary");
  const head = "return document.querySelector('#previewContainer th').textContent";
  await wait(async () => (await driver.executeScript(head)) === "x", "the table is drawn anew");
  await hasFocus("#previewContainer table");

  // Arrow keys stay where the focus is, and don't go back to the cursor in the text.
  await focus(".cm-content");
  // Puts the cursor into the text first, so there is a place to which the arrow key could wrongly
  // return.
  await press("a");
  await focus("#previewContainer table");
  await press(Key.ARROW_DOWN);
  await hasFocus("#previewContainer table");
});

test("from a control that has gone or can't be used, the keys go on beside it", async () => {
  const { click, driver, find } = application;
  // Changes the control from outside, as the page itself might do, without any key or click that
  // would move the focus.
  const set = (property: string, value: boolean) =>
    driver.executeScript(
      "document.getElementById('stLineNumbers')[arguments[0]] = arguments[1]",
      property,
      value,
    );
  await click("#titlebarSettingsBtn");
  await click("#vksTab-editor");
  await find("#stLineNumbers");
  await focus("#stLineNumbers");
  await set("disabled", true);
  await hasFocus("body");
  await set("disabled", false);
  // Nobody has focused anything else meanwhile, so the control gets the focus back once it can be
  // used again.
  await hasFocus("#stLineNumbers");
  await set("disabled", true);
  await hasFocus("body");
  // The Tab goes on from where the disabled control stands, not from the top of the page.
  await press(Key.TAB);
  await hasFocus("#stHighlightLine");
  await set("disabled", false);
  await focus("#stLineNumbers");
  // Unlike a disabled control, a hidden one passes the focus on at once, without a key.
  await set("hidden", true);
  await hasFocus("#stHighlightLine");
});
