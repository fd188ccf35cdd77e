import { expect, test, vi } from "vitest";
import type { Host } from "./protocol";
import { createSecretStore } from "./secret-store";

function createStore(stored: string | null) {
  let key = stored;
  const ask = vi.fn(async (_name: string, fresh: string | null) => {
    // Reads before the pause and writes after it, so two overlapping calls would both find nothing
    // and the later key would replace the earlier.
    const found = key;
    await new Promise((resolve) => setTimeout(resolve));
    key = found ?? fresh;
    return key;
  });
  return { store: createSecretStore({ ask } as unknown as Host), getKey: () => key };
}

test("keeps one key and reads with it what it wrote, also after a restart", async () => {
  const { store, getKey } = createStore(null);
  const [one, other] = await Promise.all([
    store.encrypt("Geheim: äß"),
    store.encrypt("Geheim: äß"),
  ]);
  expect(one).not.toBe(other);
  const restarted = createStore(getKey());
  expect(await restarted.store.decrypt(one)).toBe("Geheim: äß");
  expect(await restarted.store.decrypt(other)).toBe("Geheim: äß");
});

test("refuses changed and foreign texts, and makes no key to read with", async () => {
  const { store } = createStore(null);
  const bytes = Buffer.from(await store.encrypt("Geheim"), "base64");
  // One flipped bit at the end of the encrypted text is enough to fail the tag check.
  bytes[bytes.length - 1] = (bytes.at(-1) ?? 0) ^ 1;
  await expect(store.decrypt(bytes.toString("base64"))).rejects.toThrow();
  // Read as base64 this begins with byte 42, not the version 1.
  await expect(store.decrypt("Klartext")).rejects.toThrow("no secret of ours");

  const empty = createStore(null);
  await expect(empty.store.decrypt(bytes.toString("base64"))).rejects.toThrow("no key");
  expect(empty.getKey()).toBeNull();
});
