/*
 * Checks that questions asked together share one promise, while one asked after reading has begun
 * gets a fresh look.
 */
import { expect, test } from "vitest";
import { createTestWiki } from "../../wiki/main/test-wiki";
import { createDocumentReader } from "./document-reader";

test("questions asked at once share one look at the notes, and none gets an older state", async () => {
  const wiki = createTestWiki({ "A/B/x.md": "alt" });
  const read = createDocumentReader();
  const [first, second] = await Promise.all([read(wiki.path), read(wiki.path)]);
  expect(second).toBe(first);
  const running = read(wiki.path);
  // By now the files are being looked at.
  await Promise.resolve();
  await Promise.resolve();
  wiki.write("A/B/y.md", "neu");
  expect(await read(wiki.path)).toHaveLength(2);
  await running;
  // The failure reaches its own asker, but the chain swallows it, so the next question is still
  // answered.
  await expect(read("/nowhere")).rejects.toThrow();
  expect(await read(wiki.path)).toHaveLength(2);
});
