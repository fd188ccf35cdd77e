// Downloads with a limit on time and on size, for answers of servers that nobody vouches for.

export class DownloadError extends Error {
  readonly code: string;

  constructor(code: string, message = code) {
    super(message);
    this.code = code;
  }
}

export interface FetchLimits {
  maxBytes: number;
  timeoutMs?: number;
  fetchImpl?: typeof fetch;
  /** Only for files that are signed: where they lie is then no matter of trust. */
  followToOtherHosts?: boolean;
}

const TIMEOUT_MS = 20_000;
/** A server that sends nothing for so long has gone, however much time the whole may take. */
const SILENCE_MS = 30_000;

/** One request to the host of the address and to no other. */
export async function fetchLimited(url: string, limits: FetchLimits): Promise<Buffer> {
  const chunks: Uint8Array[] = [];
  for await (const chunk of readLimited(url, limits)) chunks.push(chunk);
  return Buffer.concat(chunks);
}

export async function* readLimited(url: string, limits: FetchLimits): AsyncGenerator<Uint8Array> {
  const silence = new AbortController();
  const listen = () =>
    setTimeout(() => silence.abort(new DOMException("timeout", "TimeoutError")), SILENCE_MS);
  let timer = listen();
  const signal = AbortSignal.any([
    AbortSignal.timeout(limits.timeoutMs ?? TIMEOUT_MS),
    silence.signal,
  ]);
  try {
    const response = await request(url, signal, limits);
    if (!response.ok) {
      await response.body?.cancel().catch(() => {});
      throw new DownloadError("http", String(response.status));
    }
    let size = 0;
    for await (const chunk of (response.body ?? []) as AsyncIterable<Uint8Array>) {
      clearTimeout(timer);
      size += chunk.length;
      // What the server says of the length counts for nothing.
      if (size > limits.maxBytes) throw new DownloadError("too-large");
      // A slow disk is not the server's silence.
      yield chunk;
      timer = listen();
    }
  } catch (error) {
    throw error instanceof DownloadError ? error : new DownloadError("network", reasonOf(error));
  } finally {
    clearTimeout(timer);
  }
}

/** Redirects are followed by hand: not even a request may go to another host. */
async function request(
  url: string,
  signal: AbortSignal,
  limits: FetchLimits,
  redirects = 5,
): Promise<Response> {
  const { fetchImpl = fetch, followToOtherHosts = false } = limits;
  const { origin, protocol, hostname } = new URL(url);
  const isHere = ["127.0.0.1", "localhost", "[::1]"].includes(hostname);
  if (protocol !== "https:" && !(protocol === "http:" && isHere)) {
    throw new DownloadError("bad-url");
  }
  let response: Response;
  try {
    const headers = { "User-Agent": "Vrelka-Wiki" };
    response = await fetchImpl(url, { headers, signal, redirect: "manual" });
  } catch (error) {
    throw new DownloadError("network", reasonOf(error));
  }
  const location = response.headers.get("location");
  if (response.status < 300 || response.status > 399 || !location) return response;
  await response.body?.cancel().catch(() => {});
  const next = URL.canParse(location, url) ? new URL(location, url) : undefined;
  const isAllowed = next?.origin === origin || (followToOtherHosts && next?.protocol === protocol);
  if (!next || !isAllowed || redirects === 0) throw new DownloadError("bad-url");
  return request(next.href, signal, limits, redirects - 1);
}

/** The error itself only says that fetching failed. */
function reasonOf(error: unknown): string {
  const { name, message, cause } = error as Error & { cause?: { code?: unknown } };
  return typeof cause?.code === "string" ? cause.code : name === "TimeoutError" ? name : message;
}
