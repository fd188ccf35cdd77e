// Keeps one random key in the Secret Service. A text encrypted with it is lost with the key, so an
// existing key is never replaced, and a locked keychain is not taken for an empty one.
import Secret from "gi://Secret?version=1";
import { waitFor } from "./wait-for";

const ATTRIBUTES = { purpose: "encryption-key" };
const LABEL = "Vrelka-Wiki";

const schema = new Secret.Schema("vrelka-wiki", Secret.SchemaFlags.NONE, {
  purpose: Secret.SchemaAttributeType.STRING,
});

export async function hasSecretService(): Promise<boolean> {
  try {
    await getService();
    return true;
  } catch {
    return false;
  }
}

/** `freshKey` is kept where there is none yet. */
export async function getSecretKey(
  freshKey: string | null,
  quietly: boolean,
): Promise<string | null> {
  const service = await getService();
  const { ALL, UNLOCK, LOAD_SECRETS } = Secret.SearchFlags;
  const flags = ALL | LOAD_SECRETS | (quietly ? 0 : UNLOCK);
  const items = await waitFor(
    (callback) => service.search(schema, ATTRIBUTES, flags, null, callback),
    (result) => service.search_finish(result),
  );
  if (items.length > 0) {
    const key = items[0]?.get_secret()?.get_text();
    if (!key) throw new Error("The keychain is locked.");
    return key;
  }
  if (!freshKey) return null;
  await waitFor(
    (callback) =>
      Secret.password_store(
        schema,
        ATTRIBUTES,
        Secret.COLLECTION_DEFAULT,
        LABEL,
        freshKey,
        null,
        callback,
      ),
    (result) => Secret.password_store_finish(result),
  );
  return freshKey;
}

function getService(): Promise<Secret.Service> {
  return waitFor(
    (callback) => Secret.Service.get(Secret.ServiceFlags.OPEN_SESSION, null, callback),
    (result) => Secret.Service.get_finish(result),
  );
}
