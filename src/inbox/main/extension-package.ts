// Proves that a packed browser extension is ours and unchanged, before any browser gets to read it.
// The package is a signed header, then a ZIP archive; of the archive only the manifest is read.
import { createHash, createPublicKey, type KeyObject, timingSafeEqual, verify } from "node:crypto";
import { readFileSync, statSync } from "node:fs";
import { inflateRawSync } from "node:zlib";
import { isRecord } from "../../basics/common/objects";
import { tMain } from "../../i18n/main/i18n-main";

export interface ExtensionIdentity {
  /** Thirty-two letters that follow from the signing key. */
  id: string;
  version: string;
}

export interface CrxInspection {
  formatVersion: number;
  extensionId: string;
  extensionVersion: string;
  signatureVerified: true;
  /**
   * Taken over the whole file, header included.
   */
  sha256: string;
  size: number;
}

/**
 * Four bytes each for the letters `Cr24`, the format version and the length of the header.
 */
const PREAMBLE_BYTES = 12;
const ID_BYTES = 16;
/**
 * The zero byte at the end is part of what is signed.
 */
const SIGNATURE_CONTEXT = Buffer.from("CRX3 SignedData\0");
const MAX_MANIFEST_BYTES = 1024 * 1024;

/** Field numbers of the header's messages. */
const RSA_PROOF = 2;
const ECDSA_PROOF = 3;
const SIGNED_DATA = 10_000;
const SIGNED_ID = 1;
const PROOF_KEY = 1;
const PROOF_SIGNATURE = 2;

/** Raises the sentence that says what is wrong with the package. */
export function inspectCrxFile(path: string, expected: ExtensionIdentity): CrxInspection {
  const file = readPackage(path);
  // The length is tested first, because the reads at places 4 and 8 would raise a range error in a
  // shorter file.
  if (file.length < PREAMBLE_BYTES || file.toString("latin1", 0, 4) !== "Cr24") {
    throw new Error(tMain("err.crx.noHeader"));
  }
  const formatVersion = file.readUInt32LE(4);
  if (formatVersion !== 3) {
    throw new Error(tMain("err.crx.format", { formatVersion }));
  }
  const headerLength = file.readUInt32LE(8);
  const archiveStart = PREAMBLE_BYTES + headerLength;
  // At least one byte must follow the header: with a header of 600 bytes the archive starts at
  // 612, and a file of 612 bytes is refused.
  if (headerLength === 0 || archiveStart >= file.length) {
    throw new Error(tMain("err.crx.headerIncomplete"));
  }
  const header = file.subarray(PREAMBLE_BYTES, archiveStart);
  const archive = file.subarray(archiveStart);
  const signedData = firstField(header, SIGNED_DATA);
  const signedId = signedData && firstField(signedData, SIGNED_ID);
  if (signedId?.length !== ID_BYTES) {
    throw new Error(tMain("err.crx.noSignedId"));
  }
  // Has to come before the archive is parsed, so that the ZIP reader gets only bytes that the
  // signatures cover. `signedData` is present here, since `signedId` was read out of it.
  verifySignatures(header, signedData as Buffer, archive, signedId);

  const manifest = readManifest(archive);
  const extensionId = idFromBytes(signedId);
  const manifestId = idFromManifestKey(manifest.key);
  // The identifier is derived twice, from the signed header and from the key in the manifest, and
  // both must be the expected one.
  if (extensionId !== expected.id || manifestId !== expected.id) {
    throw new Error(tMain("err.crx.otherId", { id: expected.id }));
  }
  const extensionVersion = String(manifest.version || "");
  if (extensionVersion !== expected.version) {
    const found = extensionVersion || tMain("err.crx.noVersion");
    throw new Error(tMain("err.crx.otherVersion", { found, expected: expected.version }));
  }
  return {
    formatVersion,
    extensionId,
    extensionVersion,
    signatureVerified: true,
    sha256: sha256(file).toString("hex"),
    size: file.length,
  };
}

/** False also when one of them can't be read. */
export function filesHaveSameContent(leftPath: string, rightPath: string): boolean {
  try {
    const [left, right] = [statSync(leftPath), statSync(rightPath)];
    // Files of different size are told apart without reading them. `statSync` follows links, so a
    // link to a regular file is compared by its target.
    if (!left.isFile() || !right.isFile() || left.size !== right.size) return false;
    return timingSafeEqual(sha256(readFileSync(leftPath)), sha256(readFileSync(rightPath)));
  } catch {
    return false;
  }
}

function readPackage(path: string): Buffer {
  try {
    return readFileSync(path);
  } catch (cause) {
    throw new Error(tMain("err.crx.unreadable", { path }), {
      cause,
    });
  }
}

// Signatures

interface KeyProof {
  kind: "rsa" | "ec";
  publicKey: Buffer;
  signature: Buffer;
}

/** Every proof must hold, and one of them must be by the key that the identifier follows from. */
function verifySignatures(
  header: Buffer,
  signedData: Buffer,
  archive: Buffer,
  signedId: Buffer,
): void {
  const proofs = [
    ...readProofs(header, RSA_PROOF, "rsa"),
    ...readProofs(header, ECDSA_PROOF, "ec"),
  ];
  if (proofs.length === 0) throw new Error(tMain("err.crx.noProof"));
  const length = Buffer.alloc(4);
  length.writeUInt32LE(signedData.length);
  // The length in front of `signedData` fixes where it ends, so that bytes can't move between it
  // and the archive while the message stays the same.
  const message = Buffer.concat([SIGNATURE_CONTEXT, length, signedData, archive]);
  for (const proof of proofs) {
    if (!verify("sha256", message, readPublicKey(proof), proof.signature)) {
      throw new Error(tMain("err.crx.badSignature"));
    }
  }
  // With an RSA and an elliptic key, the identifier follows from only one of them. The other proof
  // must hold too, but its key need not match.
  if (!proofs.some(({ publicKey }) => idBytes(publicKey).equals(signedId))) {
    throw new Error(tMain("err.crx.noOwnKey"));
  }
}

function readProofs(header: Buffer, number: number, kind: KeyProof["kind"]): KeyProof[] {
  // Unlike `firstField` this takes every field with the number, as each further key adds a proof
  // under the same one.
  const proofs = [...fieldsOf(header)].filter((field) => field.number === number);
  return proofs.map(({ value }) => {
    const publicKey = firstField(value, PROOF_KEY);
    const signature = firstField(value, PROOF_SIGNATURE);
    if (publicKey && signature) return { kind, publicKey, signature };
    throw new Error(tMain("err.crx.proofIncomplete"));
  });
}

function readPublicKey({ kind, publicKey }: KeyProof): KeyObject {
  let key: KeyObject;
  try {
    key = createPublicKey({ key: publicKey, format: "der", type: "spki" });
  } catch {
    throw new Error(tMain("err.crx.badKey"));
  }
  // The key must be of the kind that its list stands for: an elliptic key among the RSA proofs is
  // refused.
  if (key.asymmetricKeyType === kind) return key;
  throw new Error(kind === "rsa" ? tMain("err.crx.noRsaKey") : tMain("err.crx.noEcKey"));
}

// The header's messages: numbered fields, of which only those with bytes matter

function firstField(message: Buffer, number: number): Buffer | undefined {
  // The generator is left at the first match, so damage behind it goes unnoticed here. For the
  // header, `readProofs` walks through to the end.
  for (const field of fieldsOf(message)) if (field.number === number) return field.value;
  return undefined;
}

function* fieldsOf(message: Buffer): Generator<{ number: number; value: Buffer }> {
  let position = 0;
  const varint = () => {
    let value = 0;
    // A longer one would not fit into a number.
    for (let factor = 1; position < message.length && factor <= 2 ** 49; factor *= 128) {
      const byte = message[position++] as number;
      // Seven bits of each byte count, the lowest first, and a set top bit means that more follow.
      // The bytes 0x82 0xF1 0x04 give 2 + 113 · 128 + 4 · 16384 = 80002. Multiplying avoids the
      // 32-bit limit of shifts.
      value += (byte & 127) * factor;
      if (byte < 128) return value;
    }
    throw new Error(tMain("err.crx.dataDamaged"));
  };
  while (position < message.length) {
    const key = varint();
    // The lowest three bits are the type, the rest the field's number: 80002 is type 2 of field
    // 10000. Types 0, 1 and 5 carry no bytes of interest and are stepped over.
    const type = key % 8;
    if (type === 0) varint();
    else if (type === 1) position += 8;
    else if (type === 5) position += 4;
    else if (type === 2) {
      // The order matters: `varint` moves `position` past the length before it is added. Swapped,
      // the end would be counted from the old place.
      const end = varint() + position;
      // `subarray` would silently cut a value that reaches beyond the message.
      if (end > message.length) throw new Error(tMain("err.crx.dataIncomplete"));
      yield { number: Math.floor(key / 8), value: message.subarray(position, end) };
      position = end;
    } else throw new Error(tMain("err.crx.dataUnknown"));
  }
}

// The manifest in the archive

function readManifest(archive: Buffer): Record<string, unknown> {
  const end = findDirectoryEnd(archive);
  const count = archive.readUInt16LE(end + 10);
  // Places in the directory count from the start of the archive, which is why it is passed without
  // the package's header.
  let position = archive.readUInt32LE(end + 16);
  for (let entry = 0; entry < count; entry += 1) {
    if (position + 46 > archive.length || archive.readUInt32LE(position) !== 0x02014b50) {
      throw new Error(tMain("err.crx.directoryDamaged"));
    }
    const nameStart = position + 46;
    const nameEnd = nameStart + archive.readUInt16LE(position + 28);
    // The whole path is compared, so a `manifest.json` in a folder is not taken.
    if (archive.toString("utf8", nameStart, nameEnd) === "manifest.json") {
      return parseManifest(readEntry(archive, position));
    }
    // The name is followed by an extra field and a comment, both of variable length.
    position = nameEnd + archive.readUInt16LE(position + 30) + archive.readUInt16LE(position + 32);
  }
  throw new Error(tMain("err.crx.noManifest"));
}

/** A comment of up to 64 KiB may follow it. */
function findDirectoryEnd(archive: Buffer): number {
  // The record has 22 bytes without its comment. In a shorter archive `last` is negative, the loop
  // doesn't run and the error follows.
  const last = archive.length - 22;
  for (let position = last; position >= Math.max(0, last - 0xffff); position -= 1) {
    if (archive.readUInt32LE(position) === 0x06054b50) return position;
  }
  throw new Error(tMain("err.crx.badZip"));
}

/** `entry` is the place of the file's record in the directory. */
function readEntry(archive: Buffer, entry: number): Buffer {
  if (archive.readUInt16LE(entry + 8) & 1) {
    throw new Error(tMain("err.crx.manifestEncrypted"));
  }
  const local = archive.readUInt32LE(entry + 42);
  if (local + 30 > archive.length || archive.readUInt32LE(local) !== 0x04034b50) {
    throw new Error(tMain("err.crx.manifestDamaged"));
  }
  // The lengths of name and extra field are read again from the local header, as its extra field
  // can differ from that of the directory.
  const start = local + 30 + archive.readUInt16LE(local + 26) + archive.readUInt16LE(local + 28);
  // The packed size comes from the directory, because the local header may hold zero when the size
  // is written behind the data.
  const end = start + archive.readUInt32LE(entry + 20);
  if (end > archive.length) {
    throw new Error(tMain("err.crx.manifestIncomplete"));
  }
  const data = archive.subarray(start, end);
  const method = archive.readUInt16LE(entry + 10);
  if (method === 8) return inflate(data);
  if (method !== 0) {
    throw new Error(tMain("err.crx.manifestPacking"));
  }
  if (data.length > MAX_MANIFEST_BYTES) throw tooLarge();
  return data;
}

/** A few bytes can stand for gigabytes: the limit holds while they are unpacked. */
function inflate(data: Buffer): Buffer {
  try {
    return inflateRawSync(data, { maxOutputLength: MAX_MANIFEST_BYTES });
  } catch (error) {
    // Only the limit gets its own sentence; damaged data passes on the error of zlib.
    if ((error as NodeJS.ErrnoException).code === "ERR_BUFFER_TOO_LARGE") throw tooLarge();
    throw error;
  }
}

const tooLarge = () => new Error(tMain("err.crx.manifestTooBig"));

function parseManifest(bytes: Buffer): Record<string, unknown> {
  try {
    const manifest: unknown = JSON.parse(bytes.toString("utf8"));
    // JSON that is no record becomes an empty one, and `idFromManifestKey` then reports the
    // missing key.
    return isRecord(manifest) ? manifest : {};
  } catch {
    throw new Error(tMain("err.crx.manifestNoJson"));
  }
}

// Identifiers

function idFromManifestKey(key: unknown): string {
  const publicKey = Buffer.from(String(key || ""), "base64");
  if (publicKey.length === 0) {
    throw new Error(tMain("err.crx.noKey"));
  }
  return idFromBytes(idBytes(publicKey));
}

/**
 * The first 16 of the 32 bytes of the hash, which make 32 letters.
 */
const idBytes = (publicKey: Buffer): Buffer => sha256(publicKey).subarray(0, ID_BYTES);

/** Each half of a byte is a letter from a to p. */
function idFromBytes(bytes: Buffer): string {
  // The byte 0x3f is written as `3f` and becomes `dp`: 97 + 3 is d, 97 + 15 is p.
  const letter = (digit: string) => String.fromCharCode(97 + Number.parseInt(digit, 16));
  return bytes.toString("hex").replace(/./g, letter);
}

const sha256 = (bytes: Buffer): Buffer => createHash("sha256").update(bytes).digest();
