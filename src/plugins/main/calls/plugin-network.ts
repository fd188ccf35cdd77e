// Requests of plugins to the servers that the user has confirmed, without cookies, stored credentials
// or redirects. Whatever a plugin starts can be ended at once.
import { randomBytes } from "node:crypto";
import { performance } from "node:perf_hooks";
import { StringDecoder } from "node:string_decoder";
import { setImmediate } from "node:timers";
import { isRecord } from "../../../basics/common/objects";
import { tMain } from "../../../i18n/main/i18n-main";
import type { PluginStreamEvent } from "../../common/records";
import { isLoopbackHost } from "../changes/approvals";
import { type PluginCallContext, PluginGateError } from "./plugin-services";

/**
 * Sizes are in bytes, and names ending in `Ms` are milliseconds. A fetch has one deadline for
 * everything, while a stream has three: until the head arrives, between two pieces, and overall.
 */
export const DEFAULT_LIMITS = Object.freeze({
  maxRequestBytes: 1024 * 1024,
  maxResponseBytes: 20 * 1024 * 1024,
  fetchTimeoutMs: 60_000,
  /** A local model may have to be loaded first. */
  streamHeaderMs: 180_000,
  streamIdleMs: 120_000,
  streamMaxMs: 15 * 60_000,
  streamMaxBytes: 50 * 1024 * 1024,
  maxConcurrent: 4,
  maxHeaders: 20,
});

export type NetworkLimits = Record<keyof typeof DEFAULT_LIMITS, number>;

export const ALLOWED_METHODS: readonly string[] = Object.freeze(["GET", "POST"]);
/**
 * Entries must be in lower case, because `readHeaders` compares them with the lowered name. Names
 * that begin with `proxy-` or `sec-` are caught there by a pattern.
 */
export const FORBIDDEN_HEADERS: readonly string[] = Object.freeze([
  "cookie",
  "cookie2",
  "host",
  "connection",
  "content-length",
  "transfer-encoding",
  "origin",
  "referer",
  "user-agent",
  "upgrade",
  "te",
  "keep-alive",
  "trailer",
  "expect",
  "via",
  "forwarded",
]);
/**
 * What is not named here, such as `set-cookie`, does not reach the plugin.
 */
const RESPONSE_HEADERS = ["content-type", "content-length", "location", "retry-after"];
/**
 * With these codes no connection came about, so the server has not seen the request and trying the
 * next address cannot carry out a POST twice.
 */
const CONNECT_RETRY_CODES = ["ECONNREFUSED", "EADDRNOTAVAIL", "ENETUNREACH", "EHOSTUNREACH"];

interface CheckedRequest {
  url: URL;
  method: string;
  headers: Record<string, string>;
  body: string | undefined;
}

type Reason = "cancelled" | "timeout" | "too-large";

/**
 * One running request, from `startJob` to `endJob`. As long as it is in `jobs` it takes one of the
 * plugin's places.
 */
interface NetworkJob {
  pluginId: string;
  abort: AbortController;
  /** The first one decides the message. */
  reason?: Reason;
  /**
   * Set once the response head is there. Before that, and for a plain fetch, `cancel` cannot find
   * the job, but `cancelAll` can.
   */
  streamId?: string;
  timers: Set<NodeJS.Timeout>;
}

export type PluginNetwork = ReturnType<typeof createPluginNetwork>;

/**
 * A fetch and a stream take the same path: `checkRequest`, `startJob`, `send`, then reading
 * through `piecesOf`. They share `jobs`, which the concurrency limit and both ways of cancelling
 * read, so every started job has to reach `endJob` or its place stays taken.
 */
export function createPluginNetwork({
  fetchImpl = fetch,
  emit,
  rest = async () => {},
  appVersion = "",
  limits: changedLimits,
}: {
  fetchImpl?: typeof fetch;
  emit(event: PluginStreamEvent): void;
  /** Waited for before the plugin gets more. What it got has taken `time` milliseconds from others. */
  rest?(pluginId: string, time?: number): Promise<void>;
  appVersion?: string;
  limits?: Partial<NetworkLimits>;
}) {
  const limits = { ...DEFAULT_LIMITS, ...changedLimits };
  const jobs = new Set<NetworkJob>();

  // Places are counted per plugin, so one cannot use up those of another. There is no `await`
  // between counting and adding, so two calls cannot both get the last place.
  function startJob({ pluginId }: PluginCallContext): NetworkJob {
    if ([...jobs].filter((job) => job.pluginId === pluginId).length >= limits.maxConcurrent) {
      throw new PluginGateError("TOO_MANY_REQUESTS", tMain("err.pl.netTooManyRequests"));
    }
    const job: NetworkJob = { pluginId, abort: new AbortController(), timers: new Set() };
    jobs.add(job);
    return job;
  }

  function endJob(job: NetworkJob): void {
    // A timer left running would later stop a job that is already over.
    for (const timer of job.timers) clearTimeout(timer);
    jobs.delete(job);
  }

  function stop(job: NetworkJob, reason: Reason): void {
    // The reason has to be set before the abort, since the code that then fails reads it to tell a
    // timeout from a cancellation. The job stays in `jobs` until that code calls `endJob`.
    job.reason ??= reason;
    job.abort.abort();
  }

  // Answers a function that calls the deadline off. Whoever ignores it leaves the deadline in
  // force until `endJob`.
  function stopAfter(job: NetworkJob, time: number): () => void {
    const timer = setTimeout(() => stop(job, "timeout"), time);
    job.timers.add(timer);
    return () => {
      clearTimeout(timer);
      job.timers.delete(timer);
    };
  }

  // Resolves when the response head is there; the body is still unread. A failure is thrown as a
  // `PluginGateError`.
  async function send(job: NetworkJob, request: CheckedRequest): Promise<Response> {
    const { url, method, headers, body } = request;
    // With `manual` a redirect comes back as the answer itself. Following it could lead to a
    // server that was not among the checked hosts.
    const options: RequestInit = {
      method,
      headers: { ...headers, "user-agent": `VrelkaWiki-Plugin/${appVersion || "0"}` },
      redirect: "manual",
      credentials: "omit",
      signal: job.abort.signal,
      ...(body !== undefined && { body }),
    };
    let failure: unknown;
    for (const address of addressesOf(url)) {
      try {
        return await fetchImpl(address, options);
      } catch (error) {
        failure = error;
        // After a stop the signal is already aborted, so further addresses would fail too. Other
        // errors may come after the server got the request, so it is not sent again.
        if (job.reason || !CONNECT_RETRY_CODES.includes(codeOf(error))) break;
      }
    }
    throw describe(job, failure);
  }

  async function* piecesOf({ pluginId }: NetworkJob, { body }: Response) {
    // Some answers, such as 204, have none.
    if (!body) return;
    // A server can send countless tiny pieces, and reading each one takes milliseconds.
    let { active } = performance.eventLoopUtilization();
    for await (const piece of body as unknown as AsyncIterable<Uint8Array>) {
      // The generator stands still here until the reader has dealt with the piece, so the time
      // measured below includes that work. If `active` was 100 before and is 104 now, `rest` is
      // told 4; idle waiting for the server does not count.
      yield piece;
      await rest(pluginId, performance.eventLoopUtilization().active - active);
      // Read anew after the rest, so that what ran meanwhile is not charged to this plugin.
      ({ active } = performance.eventLoopUtilization());
    }
  }

  async function fetchOnce(context: PluginCallContext, params: unknown) {
    // Checked before a job exists, so a refused request takes no place.
    const request = checkRequest(context.networkHosts, params, limits);
    const job = startJob(context);
    try {
      // Not called off when the head arrives: this deadline covers the body as well.
      stopAfter(job, limits.fetchTimeoutMs);
      const response = await send(job, request);
      const decoder = new StringDecoder("utf8");
      let body = "";
      let size = 0;
      try {
        for await (const piece of piecesOf(job, response)) {
          size += piece.length;
          // Exactly the limit is still accepted. `stop` notes the reason, the throw leaves the
          // loop, and `describe` makes `TOO_LARGE` of it.
          if (size > limits.maxResponseBytes) stop(job, "too-large");
          if (job.reason) throw new Error(job.reason);
          body += decoder.write(piece);
        }
      } catch (error) {
        throw describe(job, error);
      }
      await rest(context.pluginId);
      // `decoder.end()` yields what is left of a character that was cut off at the end of the
      // body.
      return { status: response.status, headers: headersOf(response), body: body + decoder.end() };
    } finally {
      endJob(job);
    }
  }

  // On success the job stays open and passes to `pump`, which ends it. That is why `endJob` stands
  // in the `catch` here and not in a `finally`.
  async function streamStart(context: PluginCallContext, params: unknown) {
    const request = checkRequest(context.networkHosts, params, limits);
    const job = startJob(context);
    try {
      const headArrived = stopAfter(job, limits.streamHeaderMs);
      const response = await send(job, request);
      // Without this the head deadline would cut off a stream that is running well.
      headArrived();
      const streamId = randomBytes(8).toString("hex");
      job.streamId = streamId;
      // The plugin gets this answer before the first piece.
      setImmediate(() => pump(job, streamId, response));
      return { streamId, status: response.status, headers: headersOf(response) };
    } catch (error) {
      endJob(job);
      throw error;
    }
  }

  // Nobody awaits this, so no error may leave it: failed reading ends in the `catch`, and `tell`
  // swallows what `emit` or `rest` throw.
  async function pump(job: NetworkJob, streamId: string, response: Response): Promise<void> {
    const { pluginId } = job;
    const tell = async (event: StreamPart) => {
      try {
        emit({ pluginId, streamId, ...event });
        await rest(pluginId);
      } catch {
        // The window is gone.
      }
    };
    const decoder = new TextDecoder();
    const tellText = async (text: string) => {
      // A piece may hold just the first bytes of a character. The decoder keeps them and answers
      // an empty text, which is not worth an event.
      if (text) await tell({ type: "chunk", text });
    };
    let size = 0;
    // The overall deadline is set once, while the idle one below is replaced with each piece.
    stopAfter(job, limits.streamMaxMs);
    let pieceArrived = stopAfter(job, limits.streamIdleMs);
    try {
      for await (const piece of piecesOf(job, response)) {
        pieceArrived();
        pieceArrived = stopAfter(job, limits.streamIdleMs);
        size += piece.length;
        if (size > limits.streamMaxBytes) stop(job, "too-large");
        // Also keeps a piece that still arrives after a cancellation from being passed on.
        if (job.reason) throw new Error(job.reason);
        await tellText(decoder.decode(piece, { stream: true }));
      }
      await tellText(decoder.decode());
      // As `tell` does not throw, the `catch` cannot add a second ending after this one.
      await tell({ type: "end" });
    } catch {
      await tell(endingOf(job.reason));
    } finally {
      endJob(job);
    }
  }

  return {
    fetch: fetchOnce,
    stream: streamStart,

    cancel({ pluginId }: PluginCallContext, params: unknown): { cancelled: boolean } {
      const streamId = isRecord(params) ? params.streamId : undefined;
      // The type check matters: jobs without a stream have `streamId` undefined and would
      // otherwise match a call that names none. Comparing the plugin keeps one from ending the
      // stream of another.
      const job = [...jobs].find(
        (candidate) =>
          typeof streamId === "string" &&
          candidate.streamId === streamId &&
          candidate.pluginId === pluginId,
      );
      if (job) stop(job, "cancelled");
      return { cancelled: job !== undefined };
    },

    cancelAll(pluginId: string): number {
      const own = [...jobs].filter((job) => job.pluginId === pluginId);
      for (const job of own) stop(job, "cancelled");
      return own.length;
    },

    activeCount: () => jobs.size,
  };
}

type StreamPart =
  | { type: "chunk"; text: string }
  | { type: "end"; cancelled?: true }
  | { type: "error"; message: string };

/** Raises what speaks against the request; the allowed servers are "host:port" in lower case. */
export function checkRequest(
  hosts: readonly string[],
  params: unknown,
  limits: Pick<NetworkLimits, "maxHeaders" | "maxRequestBytes"> = DEFAULT_LIMITS,
): CheckedRequest {
  if (!isRecord(params)) throw bad(tMain("err.pl.netBadRequest"));
  const url = parseUrl(params.url);
  const host = `${url.hostname}:${url.port || (url.protocol === "https:" ? 443 : 80)}`;
  if (!hosts.includes(host)) {
    throw new PluginGateError("HOST_NOT_ALLOWED", tMain("err.pl.netHostNotAllowed", { host }));
  }
  if (url.protocol === "http:" && !isLoopbackHost(url.hostname)) {
    throw new PluginGateError("INSECURE_HOST", tMain("err.pl.netInsecure"));
  }
  const method = params.method === undefined ? "GET" : params.method;
  // The comparison is exact, so `get` is refused.
  if (typeof method !== "string" || !ALLOWED_METHODS.includes(method)) {
    throw bad(tMain("err.pl.netMethods", { methods: ALLOWED_METHODS.join(", ") }));
  }
  const headers = readHeaders(params.headers, limits.maxHeaders);
  // `null` counts as no body, but an empty text is one and is therefore refused with GET.
  const body = params.body ?? undefined;
  if (body === undefined) return { url, method, headers, body };
  if (typeof body !== "string") throw bad(tMain("err.pl.netBodyText"));
  if (method === "GET") throw bad(tMain("err.pl.netGetBody"));
  // Bytes count, not characters: "ä" is one character but two bytes.
  if (Buffer.byteLength(body) > limits.maxRequestBytes) {
    throw new PluginGateError("TOO_LARGE", tMain("err.pl.netRequestTooLarge"));
  }
  return { url, method, headers, body };
}

function parseUrl(value: unknown): URL {
  const isText = typeof value === "string" && value.length > 0 && value.length <= 4000;
  // `canParse` comes first because `new URL` would throw a plain `TypeError` instead of the
  // refusal below.
  const url = isText && URL.canParse(value) ? new URL(value) : undefined;
  if (!url) throw bad(tMain("err.pl.netBadUrl"));
  if (!["http:", "https:"].includes(url.protocol)) throw bad(tMain("err.pl.netProtocol"));
  if (url.username || url.password) throw bad(tMain("err.pl.netCredentials"));
  return url;
}

function readHeaders(value: unknown, max: number): Record<string, string> {
  if (value === undefined) return {};
  if (!isRecord(value)) throw bad(tMain("err.pl.netBadHeaders"));
  const entries = Object.entries(value);
  if (entries.length > max) throw bad(tMain("err.pl.netTooManyHeaders"));
  // Names that differ just in case fall together, and the later value wins: of `X-A` and `x-a` one
  // entry `x-a` remains.
  return Object.fromEntries(
    entries.map(([name, text]) => {
      const key = name.toLowerCase();
      if (!/^[A-Za-z0-9-]{1,50}$/.test(name)) throw bad(tMain("err.pl.netBadHeaderName"));
      if (FORBIDDEN_HEADERS.includes(key) || /^(?:proxy|sec)-/.test(key)) {
        throw bad(tMain("err.pl.netHeaderForbidden", { name }));
      }
      // Other characters would make the request fail as if the server could not be reached.
      if (
        typeof text !== "string" ||
        text.length > 2000 ||
        !/^[\t\x20-\x7e\x80-\xff]*$/.test(text)
      ) {
        throw bad(tMain("err.pl.netBadHeaderValue", { name }));
      }
      return [key, text];
    }),
  );
}

/** Local services often listen on one of the two addresses that "localhost" may mean. */
function addressesOf(url: URL): string[] {
  if (url.hostname !== "localhost") return [url.href];
  return ["localhost", "127.0.0.1", "[::1]"].map((host) => {
    const address = new URL(url);
    address.hostname = host;
    return address.href;
  });
}

function headersOf({ headers }: Response): Record<string, string> {
  return Object.fromEntries(
    RESPONSE_HEADERS.flatMap((name) => {
      const value = headers.get(name);
      return value === null ? [] : [[name, value.slice(0, 2000)]];
    }),
  );
}

/**
 * A noted reason goes before the error, because an abort surfaces as some general failure of the
 * fetch or the read.
 */
function describe({ reason }: NetworkJob, error: unknown): PluginGateError {
  if (reason === "cancelled") return new PluginGateError("CANCELLED", tMain("err.pl.netCancelled"));
  if (reason === "timeout") {
    return new PluginGateError("NETWORK_TIMEOUT", tMain("err.pl.netTimeout"));
  }
  if (reason === "too-large") {
    return new PluginGateError("TOO_LARGE", tMain("err.pl.netResponseTooLarge"));
  }
  const code = codeOf(error).slice(0, 40);
  // Without a code the brackets are left out too.
  const message = tMain("err.pl.netUnreachable", { code: code && ` (${code})` });
  return new PluginGateError("NETWORK_ERROR", message);
}

/**
 * Cancelling is a regular end, not an error. No reason means that reading failed by itself.
 */
function endingOf(reason: Reason | undefined): StreamPart {
  if (reason === "cancelled") return { type: "end", cancelled: true };
  if (reason === "timeout") return { type: "error", message: tMain("err.pl.netStreamIdle") };
  if (reason === "too-large") {
    return { type: "error", message: tMain("err.pl.netResponseTooLarge") };
  }
  return { type: "error", message: tMain("err.pl.netStreamBroken") };
}

/**
 * `fetch` wraps the network error as the `cause` of its own. Without a code the answer is empty,
 * which is not among the retry codes.
 */
function codeOf(error: unknown): string {
  const cause = error instanceof Error ? error.cause : undefined;
  const code = cause instanceof Error ? (cause as NodeJS.ErrnoException).code : undefined;
  // Two refused addresses arrive as one error that holds both.
  const first = cause instanceof AggregateError ? (cause.errors[0]?.code as unknown) : undefined;
  return typeof code === "string" ? code : typeof first === "string" ? first : "";
}

function bad(message: string): PluginGateError {
  return new PluginGateError("BAD_REQUEST", message);
}
