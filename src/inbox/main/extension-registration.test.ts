/*
 * Signs small packages with keys made for the run, spoils most of them in one way each, and checks
 * what preparing a browser does with them in a temporary home. `pack` zips and signs the text from
 * `manifest`, and `install` lays the result down as the application's own package. The expected
 * identifier follows from `rsa`, so a package signed by another key alone belongs to somebody
 * else. Besides the messages, the tests look at what was written and what was left alone.
 */
import { generateKeyPairSync, type KeyObject } from "node:crypto";
import {
  chmodSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { dirname, join } from "node:path";
import { expect, test } from "vitest";
import { extensionId, publicKey, signPackage, zip } from "../../../scripts/pack-extension.mjs";
import { createTestWiki } from "../../wiki/main/test-wiki";
import { BRAVE, CHROMIUM } from "./browser-table";
import {
  type ClipperInstallation,
  CRX_FILENAME,
  prepareFlatpakBrowser,
  prepareSystemBrowser,
} from "./extension-registration";

const rsa = generateKeyPairSync("rsa", { modulusLength: 2048 }).privateKey;
/**
 * Of the same kind and length as `rsa`, so that its signature holds and only the identifier is
 * wrong.
 */
const otherRsa = generateKeyPairSync("rsa", { modulusLength: 2048 }).privateKey;
const elliptic = generateKeyPairSync("ec", { namedCurve: "prime256v1" }).privateKey;
const MAX_MANIFEST = 1024 * 1024;

function manifest(changes: object = {}, length = 0): string {
  const key = publicKey(rsa).toString("base64");
  // Spaces behind the object keep the JSON valid while they bring the manifest to an exact length.
  // A length of 0 adds none.
  return JSON.stringify({ version: "0.2.3", key, ...changes }).padEnd(length);
}

async function pack(text = manifest(), keys: KeyObject[] = [rsa]): Promise<Buffer> {
  // The second entry makes the reader pick the manifest by its name.
  return signPackage(await zip({ "a.js": "", "manifest.json": text }), keys);
}

/** A home with the given package as the application's own. */
function install(bytes: Buffer): ClipperInstallation & { home: string } {
  const { path } = createTestWiki();
  const home = join(path, "home");
  const resourcesPath = join(path, "application");
  for (const folder of [home, resourcesPath]) mkdirSync(folder);
  // Readable by the owner alone, unlike the copy for the browsers, which must end up with 0o644.
  writeFileSync(join(resourcesPath, CRX_FILENAME), bytes, { mode: 0o600 });
  const extension = { id: extensionId(rsa), version: "0.2.3" };
  // A fixed platform and an empty environment keep the settings of the machine out of the test.
  return { home, homePath: home, resourcesPath, extension, env: {}, platform: "linux" };
}

const flip = (bytes: Buffer, place: number): Buffer => {
  const changed = Buffer.from(bytes);
  // Turning over the lowest bit gives a different byte whatever stood there, and the length stays
  // the same.
  changed.writeUInt8(changed.readUInt8(place) ^ 1, place);
  return changed;
};

const withVersion = (bytes: Buffer, version: number): Buffer => {
  const changed = Buffer.from(bytes);
  changed.writeUInt32LE(version, 4);
  return changed;
};

/** Breaks the signature that belongs to `key`; it stands behind the public one. */
const breakProof = (bytes: Buffer, key: KeyObject): Buffer =>
  flip(bytes, bytes.indexOf(publicKey(key)) + publicKey(key).length + 20);

// Cut to 300 bytes, a package ends within its header, as the key and signature of a 2048-bit proof
// alone need more. The version 0 counts as missing, hence the word in brackets. The last manifest
// is one byte over the limit.
test.each<[string, () => Promise<Buffer>, string]>([
  ["with a changed byte", async () => flip(await pack(), 1100), "Eine Signatur im CRX3-Kopf"],
  [
    "whose second proof is broken",
    async () => breakProof(await pack(manifest(), [rsa, elliptic]), elliptic),
    "Eine Signatur im CRX3-Kopf",
  ],
  ["of an older format", async () => withVersion(await pack(), 2), "verwendet CRX2 statt CRX3."],
  ["cut off in its header", async () => (await pack()).subarray(0, 300), "Kopf ist unvollständig"],
  ["that is none", async () => Buffer.from("<!doctype html>"), "keinen gültigen CRX-Kopf"],
  ["of somebody else", () => pack(manifest(), [otherRsa]), "nicht zur erwarteten Chromium-ID"],
  ["without its key", () => pack(manifest({ key: "" })), "Schlüssel fehlt in der CRX."],
  ["of another version", () => pack(manifest({ version: 0 })), "Die CRX-Version (fehlt)"],
  ["with a manifest that is too long", () => pack(manifest({}, MAX_MANIFEST + 1)), "groß."],
])("a package %s is refused before anything is written", async (_what, make, message) => {
  const installation = install(await make());
  expect(() => prepareSystemBrowser(CHROMIUM, installation)).toThrow(message);
  // The home is still empty, so the check came before the first folder was made.
  expect(readdirSync(installation.home)).toEqual([]);
});

test("preparing again changes nothing, unless the copy is no longer the same", async () => {
  // The largest case that must pass: a manifest of exactly the allowed length and two proofs that
  // both hold.
  const installation = install(await pack(manifest({}, MAX_MANIFEST), [rsa, elliptic]));
  const first = prepareSystemBrowser(CHROMIUM, installation);
  expect(first).toMatchObject({ browser: "chromium-system", crxUpdated: true });
  const { id } = installation.extension;
  expect(first.registrationPath).toBe(
    join(installation.home, `.config/chromium/External Extensions/${id}.json`),
  );
  const registration = readFileSync(first.registrationPath, "utf8");
  expect(registration).toBe(
    `{\n  "external_crx": "${first.crxPath}",\n  "external_version": "0.2.3"\n}\n`,
  );
  // A copy that the browser can't read, and what an application with another key had announced.
  chmodSync(first.crxPath, 0o600);
  const former = join(dirname(first.registrationPath), "former.json");
  // It announces the same package file under another name, so the second run removes it.
  // `foreign.json` points to another package and must stay.
  writeFileSync(former, registration);
  const foreign = join(dirname(first.registrationPath), "foreign.json");
  writeFileSync(foreign, '{"external_crx": "/opt/other.crx"}');

  const second = prepareSystemBrowser(CHROMIUM, installation);
  expect(second).toEqual({
    ...first,
    crxUpdated: false,
    removedLegacyRegistrationPaths: [former],
  });
  expect(readFileSync(first.registrationPath, "utf8")).toBe(registration);
  // The mode is put right without a new copy being written: `crxUpdated` was false in this run.
  expect(statSync(first.crxPath).mode & 0o777).toBe(0o644);
  expect(existsSync(foreign)).toBe(true);

  // The size stays the same, so only a comparison of the content can notice the change. Brave is
  // then given the same `crxPath` as Chromium: the browsers of the system share one copy.
  writeFileSync(first.crxPath, flip(readFileSync(first.crxPath), 1100));
  expect(prepareSystemBrowser(BRAVE, installation)).toMatchObject({
    crxPath: first.crxPath,
    crxUpdated: true,
  });
});

test("a browser in a sandbox can't lead the application out of it", async () => {
  const installation = install(await pack());
  const sandbox = join(installation.home, ".var/app/com.brave.Browser");
  expect(() => prepareFlatpakBrowser(BRAVE, installation)).toThrow(
    `Brave-Flatpak wurde im erwarteten Benutzerbereich nicht gefunden: ${sandbox}`,
  );
  mkdirSync(join(installation.home, "Dokumente"));
  mkdirSync(sandbox, { recursive: true });
  // The browser can write to its own sandbox and so could place such a link. If it were followed,
  // the registration would land in `Dokumente`, outside the sandbox.
  symlinkSync(join(installation.home, "Dokumente"), join(sandbox, "config"));
  expect(() => prepareFlatpakBrowser(BRAVE, installation)).toThrow("enthält einen Symlink");
  expect(readdirSync(join(installation.home, "Dokumente"))).toEqual([]);
  // Nothing was written beside the link either, so the refusal came before the first change.
  expect(readdirSync(sandbox)).toEqual(["config"]);
});
