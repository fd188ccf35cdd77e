// Says in the user's language what a failure of the operating system means and what helps; the
// system's own text stands below as details.
import { type MainMessageKey, tMain } from "./i18n-main";

const SENTENCES: Record<string, MainMessageKey> = {
  ENOENT: "err.system.gone",
  EEXIST: "err.system.exists",
  ENOTEMPTY: "err.system.exists",
  ENOSPC: "err.system.full",
  EDQUOT: "err.system.full",
  EACCES: "err.system.denied",
  EPERM: "err.system.denied",
  EROFS: "err.system.readOnly",
  EBUSY: "err.system.busy",
  ETXTBSY: "err.system.busy",
  EIO: "err.system.unreachable",
  ENODEV: "err.system.unreachable",
  ENOTCONN: "err.system.unreachable",
  ENXIO: "err.system.unreachable",
  ESTALE: "err.system.unreachable",
  ENAMETOOLONG: "err.system.longName",
  EINVAL: "err.system.badName",
  ENOTDIR: "err.system.otherKind",
  EISDIR: "err.system.otherKind",
  EFBIG: "err.system.large",
  EMFILE: "err.system.manyFiles",
  ENFILE: "err.system.manyFiles",
};

/** For every text of an error that a page shows. */
export function explainError(error: unknown): string {
  if (!(error instanceof Error)) return String(error);
  const system = sentenceFor(error);
  if (system) return system;
  const reason = sentenceFor(error.cause);
  return reason ? `${error.message}\n\n${reason}` : error.message;
}

/** For the answer to a page's request. */
export function describeFailure(error: unknown): { error: string; code: string | undefined } {
  return { error: explainError(error), code: systemErrorCode(error) };
}

function systemErrorCode(error: unknown): string | undefined {
  if (!(error instanceof Error)) return undefined;
  const { code, syscall } = error as NodeJS.ErrnoException;
  // Errors of the application have codes too, and connections have texts of their own.
  if (syscall && code && Object.hasOwn(SENTENCES, code)) return code;
  return undefined;
}

function sentenceFor(error: unknown): string | undefined {
  const key = SENTENCES[systemErrorCode(error) ?? ""];
  return (
    key && `${tMain(key)}\n\n${tMain("err.system.details", { text: (error as Error).message })}`
  );
}
