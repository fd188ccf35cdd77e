// Encrypts texts with AES-256-GCM. The key lies in the user's keychain; without one nothing is stored.
import { createCipheriv, createDecipheriv, randomBytes } from "node:crypto";
import type { SecretStore } from "./desktop";
import type { Host } from "./protocol";

const VERSION = 1;
const KEY_SIZE = 32;
const NONCE_SIZE = 12;
const TAG_SIZE = 16;

/**
 * Both directions share one key, fetched at first use and then kept in memory.
 */
export function createSecretStore(host: Pick<Host, "ask">): SecretStore {
  let known: Buffer | undefined;
  let last: Promise<unknown> = Promise.resolve();

  /** One after the other: two at once could each make a key, and one of them would be lost. */
  function getKey(create: boolean, quietly = false): Promise<Buffer> {
    const next = last.then(async () => {
      // A call that had to wait finds the key of the one before it and doesn't ask the keychain
      // again.
      if (known) return known;
      // Reading offers no fresh key, because a new one could never open an old text.
      const fresh = create ? randomBytes(KEY_SIZE).toString("base64") : null;
      const key = await host.ask("secretKey", fresh, quietly);
      if (!key) throw new Error("The keychain holds no key for this text.");
      known = Buffer.from(key, "base64");
      return known;
    });
    // The queue goes on after a failure; the caller still gets the error through `next`.
    last = next.catch(() => {});
    return next;
  }

  return {
    available: () => host.ask("hasSecretService"),
    async encrypt(text) {
      // GCM must not meet the same nonce twice under one key, so each text gets its own.
      const nonce = randomBytes(NONCE_SIZE);
      const cipher = createCipheriv("aes-256-gcm", await getKey(true), nonce);
      const encrypted = Buffer.concat([cipher.update(text, "utf8"), cipher.final()]);
      return Buffer.concat([Buffer.of(VERSION), nonce, cipher.getAuthTag(), encrypted]).toString(
        "base64",
      );
    },
    async decrypt(encrypted, quietly) {
      const bytes = Buffer.from(encrypted, "base64");
      // Version, nonce and tag take 1 + 12 + 16 = 29 bytes; the encrypted text follows.
      const start = 1 + NONCE_SIZE + TAG_SIZE;
      // Base64 decoding doesn't fail on foreign text, so this check has to.
      if (bytes[0] !== VERSION || bytes.length < start)
        throw new Error("This is no secret of ours.");
      const nonce = bytes.subarray(1, 1 + NONCE_SIZE);
      const decipher = createDecipheriv("aes-256-gcm", await getKey(false, quietly), nonce);
      decipher.setAuthTag(bytes.subarray(1 + NONCE_SIZE, start));
      // `final` throws when the tag doesn't match, before any text is returned.
      return Buffer.concat([decipher.update(bytes.subarray(start)), decipher.final()]).toString();
    },
  };
}
