/*
 * Tests the plugin storage against a store held in memory: plugins are kept apart, overlapping
 * changes all count, and bounds are enforced without leaving traces.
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
  const storage = makeStorage("damaged");
  // "constructor" is a name every plain object inherits, so a careless lookup would find data
  // where none was stored.
  const [one, other] = [as("one"), as("constructor")];
  // Started without waiting for one another: if both changes of "one" began from the same old
  // state, the later write would lose the earlier key.
  await Promise.all([
    storage.set(one, { key: "model", value: "a" }),
    storage.set(one, { key: "tone", value: null }),
    storage.set(other, { key: "model", value: ["b"] }),
  ]);
  await storage.remove(one, { key: "gone" });
  expect(storage.get(one)).toEqual({ model: "a", tone: null });
  expect(storage.get(other)).toEqual({ model: ["b"] });
  (storage.get(other).model as unknown[]).push("c");
  expect(storage.get(other)).toEqual({ model: ["b"] });
});

test("keys, values and sizes have bounds, and a refusal changes nothing", async () => {
  const storage = makeStorage();
  const one = as("one");
  // The last value has 131,072 characters but takes 262,144 bytes in UTF-8.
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
  for (let index = 0; index < 50; index += 1)
    await storage.set(one, { key: `k${index}`, value: 1 });
  // With 50 keys stored, an existing one can still be changed; only a 51st is refused.
  await storage.set(one, { key: "k0", value: 2 });
  await expect(storage.set(one, { key: "more", value: 1 })).rejects.toMatchObject({
    code: "TOO_LARGE",
  });
});
