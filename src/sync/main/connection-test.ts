// Tries a connection to a WebDAV server, and says in the user's words why it failed.

import { messageOf } from "../../basics/common/errors";
import { isRecord } from "../../basics/common/objects";
import { tMain } from "../../i18n/main/i18n-main";
import { requireProjectConfig } from "../../wiki/main/project";
import type { SyncCredentials } from "../common/records";
import { bindingOf, type SyncPasswords } from "./password-store";
import { createSecureWebDavClient, REDIRECTED, redactUrlCredentials } from "./webdav-client";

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

/** What is said in the user's words already, and passes through other hands on its way. */
class ExplainedFailure extends Error {}

/** The client's own text helps whoever runs the server, and nobody else. */
export function logAnswer(error: unknown): void {
  const { cause } = error as Error;
  if (cause) logAnswer(cause);
  else console.warn("[Vrelka Wiki] Abgleich gescheitert:", redactUrlCredentials(messageOf(error)));
}

/** `logAnswer` keeps what it leaves out. */
export function explainFailure(error: unknown): Error {
  if (error instanceof ExplainedFailure) return error;
  const { status, code } = error as { status?: number; code?: string };
  const explanation = explain(status, code);
  // The message ends with an address, which the user may know.
  const address = code === REDIRECTED ? messageOf(error).replace(/^.* reason: /s, "") : "";
  const text = address ? `${explanation} (${address})` : explanation;
  return new ExplainedFailure(text, { cause: error });
}

function explain(status: number | undefined, code: string | undefined): string {
  if (status === 401 || status === 403) return tMain("err.sync.refused");
  if (status === 404 || status === 405) return tMain("err.sync.noFolder");
  if (status === 507) return tMain("err.sync.serverFull");
  if (status === 429) return tMain("err.sync.tooManyRequests");
  if (status !== undefined) return tMain("err.sync.serverFailed");
  // An answer that can't be read comes from a server of another kind.
  if (code === undefined) return tMain("err.sync.noFolder");
  if (code === REDIRECTED) return tMain("err.sync.redirected");
  if (/CERT|SELF_SIGNED|LEAF_SIGNATURE/.test(code)) return tMain("err.sync.untrusted");
  return tMain("err.sync.unreachable");
}
