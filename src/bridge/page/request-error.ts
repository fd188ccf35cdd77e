// The one form in which a failed request reaches a page: the handler's own text, without labels.

export interface RequestError extends Error {
  channel?: string;
  /** Only of a failure of the operating system, such as ENOENT. */
  code?: string;
}

export function cleanIpcError(channel: string, text: string, systemCode?: string): RequestError {
  const message = text.replace(/^\s*(?:[A-Za-z]*Error:\s*)*/, "").trim();
  const error: RequestError = new Error(message || text || channel);
  error.channel = channel;
  const code = systemCode ?? /^E[A-Z]{3,}(?!\w)/.exec(message)?.[0];
  if (code) error.code = code;
  return error;
}
