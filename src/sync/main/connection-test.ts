// Tries a connection to a WebDAV server.
import { isRecord } from "../../basics/common/objects";
import { tMain } from "../../i18n/main/i18n-main";
import { requireProjectConfig } from "../../wiki/main/project";
import type { SyncCredentials } from "../common/records";
import { bindingOf, type SyncPasswords } from "./password-store";
import { explainFailure, logAnswer } from "./server-failures";
import { createSecureWebDavClient } from "./webdav-client";

const LONGEST_WAIT = 20_000;

export async function testConnection(
  { url, username = "", password = "", allowSelfSigned }: Partial<SyncCredentials>,
  longestWait = LONGEST_WAIT,
): Promise<void> {
  const client = createSecureWebDavClient(url, username, password, allowSelfSigned === true);
  const signal = AbortSignal.timeout(longestWait);
  try {
    await client.getDirectoryContents("/", { signal });
  } catch (error) {
    if (signal.aborted) throw new Error(tMain("err.sync.noAnswer"));
    logAnswer(error);
    throw explainFailure(error);
  }
}

/** Completes a request without a password with the open wiki's own, when that belongs to the server. */
export async function withSavedPassword(
  given: unknown,
  projectPath: string | null,
  passwords: SyncPasswords,
): Promise<Partial<SyncCredentials>> {
  const credentials: Partial<SyncCredentials> = isRecord(given) ? given : {};
  const { url, username = "", password } = credentials;
  if ((typeof password === "string" && password) || !projectPath) return credentials;
  if (!(await passwords.canStoreSecurely())) return credentials;
  try {
    const config = requireProjectConfig(projectPath);
    const stored = bindingOf(config);
    if (!stored.url || stored.url !== url || stored.username !== username) return credentials;
    const answer = await passwords.resolveBoundPassword(projectPath, config);
    if (!("password" in answer)) return credentials;
    return { ...credentials, ...answer, allowSelfSigned: stored.allowSelfSigned };
  } catch {
    return credentials;
  }
}
