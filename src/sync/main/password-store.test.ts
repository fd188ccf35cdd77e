/*
 * Runs the password store against a real temporary folder and an in-memory keychain, and checks
 * both what it returns and what it leaves on disk. Each test gets a new folder and a new store,
 * while the keychain object is shared by them all. Most tests save an entry first and then
 * resolve, restore or load it, so the order of calls within a test matters.
 */
import { mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { SecretStore } from "../../desktop/desktop";
import { tMain } from "../../i18n/main/i18n-main";
import { createSyncPasswords, type SyncPasswords } from "./password-store";

const WIKI = "/home/anna/wiki";
const SERVER = { url: "https://cloud.example/dav", username: "anna", allowSelfSigned: false };
const CONFIG = { sync: { url: SERVER.url, username: "anna" } };

let folder: string;
let passwords: SyncPasswords;
/**
 * Hex stands in for encryption: it can be reversed, yet the file doesn't hold the plain text.
 */
const keychain: SecretStore & { open: boolean } = {
  open: true,
  available: async () => keychain.open,
  encrypt: async (text) => Buffer.from(text).toString("hex"),
  decrypt: async (text) => Buffer.from(text, "hex").toString(),
};

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "vrelka-passwords-"));
  passwords = createSyncPasswords(keychain, folder);
  // The keychain outlives a test, so one that closes it must not affect the next.
  keychain.open = true;
});
afterEach(() => rmSync(folder, { recursive: true }));

test("a password is returned only for what it was given for", async () => {
  await passwords.savePasswordForProject(WIKI, "geheim", SERVER);
  const resolve = (changes: object) =>
    passwords.resolveBoundPassword(WIKI, { sync: { ...CONFIG.sync, ...changes } });
  expect(await resolve({})).toEqual({ password: "geheim" });
  // Each change alters one part of the binding; the second differs only in letter case.
  for (const change of [
    { url: "https://evil.example/dav" },
    { username: "Anna" },
    { allowSelfSignedCertificate: true },
  ]) {
    expect(await resolve(change)).toEqual({ problem: "mismatch" });
  }
  const file = join(folder, "sync-credentials.json");
  // The mask drops the file type bits, leaving the permissions.
  expect(statSync(file).mode & 0o777).toBe(0o600);
  expect(readFileSync(file, "utf8")).not.toContain("geheim");
});

test("an entry of an older version is bound at its first use, and a save can be undone", async () => {
  const old = Buffer.from("alt").toString("hex");
  writeFileSync(join(folder, "sync-credentials.json"), JSON.stringify({ [WIKI]: old }));
  const previous = await passwords.savePasswordForProject(WIKI, "neu", SERVER);
  passwords.restorePasswordForProject(WIKI, previous);
  expect(passwords.load()).toEqual({ [WIKI]: old });
  expect(await passwords.resolveBoundPassword(WIKI, CONFIG)).toEqual({ password: "alt" });
  // The call before has bound the bare string to the server in CONFIG, so a configuration without
  // one no longer matches.
  expect(await passwords.resolveBoundPassword(WIKI, {})).toEqual({ problem: "mismatch" });

  // Nothing stood here before, so undoing must remove the key, not leave an empty value.
  const first = await passwords.savePasswordForProject("/other", "", SERVER);
  passwords.restorePasswordForProject("/other", first);
  expect(Object.keys(passwords.load())).toEqual([WIKI]);
});

test("a locked keychain is named as the reason", async () => {
  vi.spyOn(keychain, "encrypt").mockRejectedValueOnce(new Error("The keychain is locked."));
  // A string given to toThrow need only be part of the message, which also carries the keychain's
  // own error.
  await expect(passwords.savePasswordForProject(WIKI, "geheim", SERVER)).rejects.toThrow(
    tMain("err.sync.keyringLocked"),
  );
  expect(passwords.load()).toEqual({});
});

test("nothing is stored without a keychain", async () => {
  keychain.open = false;
  await expect(passwords.savePasswordForProject(WIKI, "geheim", SERVER)).rejects.toThrow(
    tMain("err.sync.noKeyring"),
  );
  expect(passwords.load()).toEqual({});
});
