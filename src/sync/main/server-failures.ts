// Says in the user's words why a server did not do what was asked, and keeps the server's own in the log.
import { messageOf } from "../../basics/common/errors";
import { tMain } from "../../i18n/main/i18n-main";
import { REDIRECTED, redactUrlCredentials } from "./webdav-client";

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
