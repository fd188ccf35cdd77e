/*
 * Runs one wiki through its life with a WebDAV server: a first upload, a conflict in which both
 * versions are kept, and a category renamed by another device while one of its notes is open. A
 * second client writes straight to the server and plays that other device, while the application
 * is driven through its sync dialog. The steps build on each other, since every sync starts from
 * the state the previous one left behind. The application is held outside the test so that it is
 * stopped even after a failure.
 */
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, expect, test } from "vitest";
import { startTestServer, TEST_USER } from "../../src/sync/main/test-server";
import { createSecureWebDavClient } from "../../src/sync/main/webdav-client";
import { type Application, startApplication } from "./application";

let application: Application;

afterEach(() => application.stop());

test("a wiki is synchronised with a server, and a conflict is decided", async () => {
  const server = await startTestServer();
  const { username, password } = TEST_USER;
  const client = createSecureWebDavClient(server.url, username, password, true);
  const ROSES = "Haus/Garten/Rosen.md";
  application = await startApplication({
    notes: { [ROSES]: "---\ntitle: Rosen\n---\nSchneiden\n" },
  });
  const { click, driver, find, wait, wiki } = application;
  await find(".nav-top");
  await driver.executeScript(`location.hash = "#note/${ROSES}"`);
  // Typed and not saved yet when the sync begins.
  await (await find(".cm-content")).sendKeys("Gestern ");
  await click("#titlebarSyncStatus");
  // The dialog takes the focus once when it opens.
  await find('.sync-modal [data-action="close-x"]:focus');
  await (await find("#syncModalUrl")).sendKeys(server.url);
  await (await find("#syncModalUser")).sendKeys(username);
  await (await find("#syncModalPass")).sendKeys(password);
  await click("#syncModalSelfSigned");
  // Waits until the status line contains the text, which also names the wait if it runs out of
  // time.
  const says = (text: string) =>
    wait(async () => (await (await find("#syncModalStatus")).getText()).includes(text), text);
  // Pictures are taken only when SHOTS names a folder; otherwise every call does nothing.
  const shot = async (name: string) => {
    if (process.env.SHOTS) await application.screenshot(join(process.env.SHOTS, `${name}.png`));
  };
  await shot("setup");
  await click('[data-action="syncall"]');
  await click('[data-action="ok"]');
  // The inbox has a mark of its own beside the note.
  await says("✓ 2 hochgeladen");
  await shot("done");
  const read = (path: string) => client.getFileContents(path, { format: "text" });
  // The word was only typed, never saved by hand, so the sync has to save the open note before it
  // uploads.
  expect(await read(ROSES)).toContain("Gestern ");

  await client.putFileContents("Haus/Garten/Tulpen.md", "---\ntitle: Tulpen\n---\nIm Herbst\n");
  // Since the last sync the roses change on the server here and on the disk in the next line,
  // which makes the one conflict. The tulips are new on one side only and must arrive without a
  // question.
  await client.putFileContents(ROSES, "---\ntitle: Rosen\n---\nGießen\n");
  writeFileSync(join(wiki, ROSES), "---\ntitle: Rosen\n---\nDüngen und schneiden\n");
  await click('[data-action="syncall"]');
  await says("1 Konflikt(e)");
  await shot("conflict");
  await click('[data-action="keep-both"]');
  await find(".sync-conflict.is-resolved");
  // After keeping both, the file under the old name holds the server's version.
  expect(readFileSync(join(wiki, ROSES), "utf8")).toContain("Gießen");
  await shot("resolved");
  await click('.sync-modal [data-action="close-x"]');
  await driver.executeScript("location.hash = '#note/Haus/Garten/Tulpen.md'");
  await wait(
    async () => (await (await find("#previewContainer")).getText()).includes("Im Herbst"),
    "the note of the other device is shown",
  );
  await shot("note");

  // Another device gives the category of the open note a new name. What plugins must not see follows.
  const hidden = (change = "getAccess()") =>
    driver.executeScript<number>(
      `return vrelkaAPI.pluginsApi.${change}.then(({ blockedCount }) => blockedCount)`,
    );
  expect(await hidden('setAccess({ folders: ["Haus/Garten"] })')).toBe(3);
  // The hidden folder is renamed on the server only. The open note must follow to its new path,
  // and the count must still be 3, so the block has to move along with the folder.
  await client.moveFile("Haus/Garten", "Haus/Beete");
  await click("#titlebarSyncStatus");
  await (await find("#syncModalPass")).sendKeys(password);
  await click('[data-action="syncall"]');
  const route = () => driver.executeScript("return decodeURIComponent(location.hash)");
  await wait(async () => (await route()) === "#note/Haus/Beete/Tulpen.md", "the note stays open");
  expect(await hidden()).toBe(3);
  await server.stop();
});
