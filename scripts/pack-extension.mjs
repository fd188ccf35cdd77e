// Packs the browser extension and signs it. Browsers know an extension by its key, so the key has to
// stay the same from one build to the next.
import {
  createHash,
  createPrivateKey,
  createPublicKey,
  generateKeyPairSync,
  sign,
} from "node:crypto";
import { link, mkdir, readdir, readFile, rm, writeFile } from "node:fs/promises";
import { homedir } from "node:os";
import { dirname, join } from "node:path";
import { buffer } from "node:stream/consumers";
import { ZipFile } from "yazl";

const SIGNATURE_CONTEXT = Buffer.from("CRX3 SignedData\0");

/**
 * The file named by VRELKA_EXTENSION_KEY; without that setting, a key that the first build makes for
 * this user, outside the repository.
 */
export async function readExtensionKey() {
  const { VRELKA_EXTENSION_KEY: chosen, XDG_DATA_HOME } = process.env;
  if (chosen) return createPrivateKey(await readFile(chosen));
  const data = XDG_DATA_HOME || join(homedir(), ".local/share");
  const path = join(data, "vrelka-wiki-build/extension-key.pem");
  const stored = await readFile(path).catch(() => undefined);
  return createPrivateKey(stored ?? (await makeKey(path)));
}

async function makeKey(path) {
  const { privateKey } = generateKeyPairSync("rsa", { modulusLength: 2048 });
  const draft = `${path}.${process.pid}`;
  await mkdir(dirname(path), { recursive: true, mode: 0o700 });
  await writeFile(draft, privateKey.export({ type: "pkcs8", format: "pem" }), { mode: 0o600 });
  // Of several first builds at the same time, one sets the key for all.
  await link(draft, path).catch((error) => {
    if (error.code !== "EEXIST") throw error;
  });
  await rm(draft);
  return readFile(path);
}

/** Answers the package, and the identifier that browsers derive from the key. */
export async function packExtension(folder, icons, key) {
  const manifest = JSON.parse(await readFile(join(folder, "manifest.json"), "utf8"));
  const files = {
    "manifest.json": JSON.stringify({ ...manifest, key: publicKey(key).toString("base64") }),
  };
  for (const entry of await readdir(folder, { recursive: true, withFileTypes: true })) {
    const path = join(entry.parentPath, entry.name);
    const name = path.slice(folder.length + 1);
    if (entry.isFile() && name !== "manifest.json") files[name] = await readFile(path);
  }
  for (const [size, name] of Object.entries(manifest.icons)) {
    files[name] = await readFile(join(icons, `${size}x${size}.png`));
  }
  return {
    id: extensionId(key),
    version: manifest.version,
    bytes: signPackage(await zip(files), [key]),
  };
}

export async function zip(files) {
  const archive = new ZipFile();
  for (const [name, content] of Object.entries(files)) {
    // The same files give the same package, and browsers nothing to update.
    archive.addBuffer(Buffer.from(content), name, { mtime: new Date(2000, 0, 1), mode: 0o100644 });
  }
  archive.end();
  return buffer(archive.outputStream);
}

/** The first key gives the identifier. */
export function signPackage(archive, keys) {
  const signedData = field(1, digest(keys[0]));
  const message = Buffer.concat([
    SIGNATURE_CONTEXT,
    uint32(signedData.length),
    signedData,
    archive,
  ]);
  const proofs = keys.map((key) => {
    const proof = [field(1, publicKey(key)), field(2, sign("sha256", message, key))];
    return field(key.asymmetricKeyType === "rsa" ? 2 : 3, Buffer.concat(proof));
  });
  const header = Buffer.concat([...proofs, field(10_000, signedData)]);
  return Buffer.concat([Buffer.from("Cr24"), uint32(3), uint32(header.length), header, archive]);
}

/** Sixteen bytes as letters from a to p. */
export function extensionId(key) {
  return digest(key)
    .toString("hex")
    .replace(/./g, (digit) => String.fromCharCode(97 + Number.parseInt(digit, 16)));
}

export const publicKey = (key) => createPublicKey(key).export({ type: "spki", format: "der" });

const digest = (key) => createHash("sha256").update(publicKey(key)).digest().subarray(0, 16);

function uint32(value) {
  const bytes = Buffer.alloc(4);
  bytes.writeUInt32LE(value);
  return bytes;
}

/** A field of the header: its number, the length of its value, the value. */
function field(number, value) {
  return Buffer.concat([varint(number * 8 + 2), varint(value.length), value]);
}

function varint(value) {
  const bytes = [];
  let rest = value;
  for (; rest > 127; rest >>>= 7) bytes.push((rest & 127) | 128);
  return Buffer.from([...bytes, rest]);
}
