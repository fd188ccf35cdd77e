/*
 * Drives the plugin storage through get, set and remove, with a variable in place of the file:
 * read returns what write left there last. The contexts differ in the plugin's id, which picks the
 * record. Refusals are checked by their code, sizes at the exact byte where they begin.
 */
import { expect, test } from "vitest";
import type { PluginCallContext } from "./plugin-services";
import { createPluginStorage } from "./plugin-storage";

const as = (pluginId: string): PluginCallContext => ({
  pluginId,
  pluginName: pluginId,
  permissions: ["storage"],
  networkHosts: [],
});

function makeStorage(stored: unknown = undefined) {
  let store = stored;
  return createPluginStorage({
    read: () => store,
    write(next) {
      store = next;
    },
  });
}

test("each plugin keeps data of its own, and two quick changes both count", async () => {
  // A store that is no record counts as empty, and the first change replaces it.
  const storage = makeStorage("damaged");
  // Every plain object inherits a member called "constructor"; a simple lookup would find that
  // instead of nothing.
  const [one, other] = [as("one"), as("constructor")];
  // Nothing is awaited between these calls. Each one reads and writes before it first pauses, so
  // the second builds on the first.
  await Promise.all([
    storage.set(one, { key: "model", value: "a" }),
    storage.set(one, { key: "tone", value: null }),
    storage.set(other, { key: "model", value: ["b"] }),
  ]);
  await storage.remove(one, { key: "gone" });
  expect(storage.get(one)).toEqual({ model: "a", tone: null });
  expect(storage.get(other)).toEqual({ model: ["b"] });
  // The push must reach a copy, not the store.
  (storage.get(other).model as unknown[]).push("c");
  expect(storage.get(other)).toEqual({ model: ["b"] });
});

test("keys, values and sizes have bounds, and a refusal changes nothing", async () => {
  const storage = makeStorage();
  const one = as("one");
  // In the last case the text alone takes 131,072 × 2 = 262,144 bytes, the whole allowance; key,
  // quotes and braces add 8 more.
  for (const [params, code] of [
    [null, "BAD_REQUEST"],
    [{ key: "A", value: 1 }, "BAD_REQUEST"],
    [{ key: "a".repeat(41), value: 1 }, "BAD_REQUEST"],
    [{ key: "a" }, "BAD_REQUEST"],
    [{ key: "a", value: "ä".repeat(131_072) }, "TOO_LARGE"],
  ] as const) {
    await expect(storage.set(one, params)).rejects.toMatchObject({ code });
  }
  expect(storage.get(one)).toEqual({});
  // Fifty keys are allowed. Setting k0 again replaces a value and adds no key, so it still passes.
  for (let index = 0; index < 50; index += 1)
    await storage.set(one, { key: `k${index}`, value: 1 });
  await storage.set(one, { key: "k0", value: 2 });
  await expect(storage.set(one, { key: "more", value: 1 })).rejects.toMatchObject({
    code: "TOO_LARGE",
  });
});

test("what a plugin keeps takes two megabytes at most as the file is written", async () => {
  let stored: unknown = {};
  const storage = createPluginStorage({
    read: () => stored,
    write(next) {
      stored = next;
    },
  });
  const one = as("one");
  const set = (text: string) => {
    // Each round opens two levels and holds empty lists, escaped quotes and a bracket inside a
    // text, which must not count as a level. The 345 rounds are 8,625 bytes of JSON but over 1.9
    // MB once indented.
    const levels = 345;
    const value = `${'[1,[],{},"\\\\\\"[",{"ä":'.repeat(levels)}${JSON.stringify(text)}${"}]".repeat(levels)}`;
    return storage.set(one, { key: "deep", value: JSON.parse(value) });
  };
  const length = (pluginStorage: unknown) =>
    Buffer.byteLength(JSON.stringify({ pluginStorage }, null, 2));
  await set("");
  // What the record takes in the file is the whole length less that of a file with an empty
  // record, plus its two braces. Each x then adds one byte.
  const room = 2 * 1024 * 1024 - (length(stored) - length({ one: {} }) + "{}".length);
  await set("x".repeat(room));
  await expect(set("x".repeat(room + 1))).rejects.toMatchObject({ code: "TOO_LARGE" });
  await expect(
    storage.set(one, { key: "deeper", value: JSON.parse("[".repeat(2000) + "]".repeat(2000)) }),
  ).rejects.toMatchObject({ code: "TOO_LARGE" });
});
