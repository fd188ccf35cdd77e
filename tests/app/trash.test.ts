/*
 * Deletes a note through the interface, finds it in the trash and restores it, comparing what is
 * shown with whether the file exists at its old path.
 */
import { existsSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Application, startApplication } from "./application";

const NOTE = "Haus/Garten/Beet.md";

let application: Application;

beforeAll(async () => {
  application = await startApplication({ notes: { [NOTE]: "---\ntitle: Beet\n---\nSalat\n" } });
});
afterAll(() => application.stop());

test("a note that went to the trash is found there and comes back", async () => {
  const { click, find, wait, wiki } = application;
  const lies = () => existsSync(join(wiki, NOTE));
  await click("#allList .dashboard-row");
  await click("#btnDeleteNote");
  await click('.prompt-overlay [data-action="ok"]');
  await wait(() => !lies(), "the note's file is gone");

  await click("#btnTrash");
  expect(await (await find(".trash-card-title")).getText()).toBe("Beet");
  await click("#trashList [data-restore]");
  await wait(lies, "the note's file is back");
  // The trash held just this note, so it must be empty once the file is back.
  await find(".empty-state");
  await click("#homeLink");
  await find("#allList .dashboard-row");
});
