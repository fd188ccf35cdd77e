// What was raised, in words.

export function messageOf(error: unknown): string {
  return error instanceof Error ? error.message : String(error);
}

/** Also when an error of the application stands around that of the system. */
export function isDiskFull(error: unknown): boolean {
  const { code = "", cause } = (error ?? {}) as { code?: unknown; cause?: unknown };
  return ["ENOSPC", "EDQUOT"].includes(String(code)) || (cause !== undefined && isDiskFull(cause));
}
