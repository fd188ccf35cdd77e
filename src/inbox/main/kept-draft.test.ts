/*
 * Checks that an unsaved draft survives an abrupt end and then shares the fate of its entry. Both
 * tests begin with one stored clip whose draft has only been handed to `keepIncomingDraft`. A save
 * from the unsaved text module then puts it on disk, and reading the entry back shows whether the
 * draft arrived.
 */
import { renameSync, rmSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { serveRequests } from "../../bridge/main/test-requests";
import { setUserDataFolder } from "../../wiki/main/app-state";
import { requireOpenWiki } from "../../wiki/main/project";
import { createTestWiki } from "../../wiki/main/test-wiki";
import { forgetUnsavedText, saveTextOfBefore, saveUnsavedText } from "../../wiki/main/unsaved-text";
import { INCOMING_REQUESTS } from "./incoming-requests";
import { deleteIncoming, loadIncoming } from "./incoming-store";
import { getIncomingWithDraft, keepIncomingDraft } from "./kept-draft";
import { receiveWebClip } from "./receive-clip";

const CLIP = { title: "Rosen", url: "https://garten.example/", content: "Rot" };
const DRAFT = { title: "Rosen im Garten", content: "Rot und weiß" };

/**
 * `entry` is a function, so each call reads the disk as it is at that moment.
 */
function clipWithDraft() {
  const wiki = createTestWiki({ ".wiki-config.json": "{}" });
  const id = String(receiveWebClip(wiki.path, CLIP).id);
  keepIncomingDraft(wiki.path, id, DRAFT);
  return { wiki, id, entry: () => getIncomingWithDraft(wiki.path, id) };
}

test("a draft lies beside its entry after a sudden end, and goes when it is given up", async () => {
  const { wiki, id, entry } = clipWithDraft();
  // Handing a draft over writes nothing yet; it waits for one of the saves.
  expect(entry().draft).toBeUndefined();
  // The drive is back at the next start.
  setUserDataFolder(createTestWiki().path);
  // With the wiki's folder gone, the save below can't put the draft beside its entry. It has to
  // survive elsewhere until `saveTextOfBefore` finds the folder again.
  renameSync(wiki.path, `${wiki.path}-away`);
  const request = serveRequests(INCOMING_REQUESTS, {
    requireOpenWiki: (mayBeAway) => requireOpenWiki({ path: wiki.path, config: {} }, mayBeAway),
  });
  const draft = { ...DRAFT, content: "Rot, weiß und gelb" };
  await request("incoming:keepDraft", id, draft);
  saveUnsavedText();
  renameSync(`${wiki.path}-away`, wiki.path);
  saveTextOfBefore(wiki.path);
  expect(entry()).toMatchObject({ ...CLIP, draft });
  // The draft's own file must not count as a second entry.
  expect(loadIncoming(wiki.path)).toHaveLength(1);

  keepIncomingDraft(wiki.path, id, DRAFT);
  forgetUnsavedText();
  expect(entry().draft).toBeUndefined();
});

test("a draft goes with its entry, and brings back one that another device has removed", () => {
  const { wiki, id, entry } = clipWithDraft();
  saveUnsavedText();
  deleteIncoming(wiki.path, id);
  // Only the marker file is left, so the draft's file went together with the entry's.
  expect(wiki.files("incoming")).toEqual(["incoming/.vrelka-wiki-incoming"]);

  keepIncomingDraft(wiki.path, id, DRAFT);
  // Only the entry's file goes, as when another device deletes it. The next save then builds a new
  // entry from the draft's title and content; the URL of the clip is not part of that.
  rmSync(join(wiki.path, "incoming", `${id}.json`), { force: true });
  saveUnsavedText();
  expect(entry()).toMatchObject({ id, ...DRAFT, draft: DRAFT });
});
