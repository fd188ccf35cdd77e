// The plugin's side of its conversation with the application, served to every page of a plugin. It
// leaves one thing behind: the frozen object `VrelkaPlugin`.
import { afterNextFrame } from "../../basics/common/steps";
import { wireDropDowns } from "../../frame/page/menus/drop-down";
import { initEllipsisTooltips } from "../../frame/page/tooltip";
import { isAnsweredByWindow, MAX_RUNNING_REQUESTS } from "../common/request-limit";

type Handler = (payload: unknown) => unknown;
type Bag = Record<string, unknown>;

interface StreamEvent extends Bag {
  streamId: string;
  type?: unknown;
}

/**
 * With the next limit, bounds what is held for streams whose answer hasn't come: 20 streams of
 * 1000 events.
 */
const MAX_EARLY_STREAMS = 20;
const MAX_EARLY_EVENTS = 1000;
/**
 * In characters, for logs and the outcome of commands.
 */
const MAX_MESSAGE = 500;
const DRAWING_MS = 400;
/**
 * Fits `de` and `pt-BR`, but not `FR` or `de_DE`.
 */
const LANGUAGE = /^[a-z]{2,3}(-[A-Za-z0-9]{2,8})?$/;
/**
 * Allows one part more than a language has, as in `zh-Hant-TW`.
 */
const LOCALE = /^[a-z]{2,3}(-[A-Za-z0-9]{2,8}){0,2}$/;
/**
 * Up to 20 letters and digits. Hyphens are refused, so `onAccent` and `on-accent` can't both claim
 * one variable.
 */
const TOKEN = /^[a-z][a-zA-Z0-9]{0,19}$/;
const LOCALES = new Map([
  ["de", "de-DE"],
  ["en", "en-GB"],
]);

/**
 * By request id, for waiting requests as well as sent ones, until `settle` takes them out.
 */
const pending = new Map<unknown, { resolve(value: unknown): void; reject(error: Error): void }>();
/** More than may run at once. */
const waiting: Bag[] = [];
/**
 * Ids that take up one of the `MAX_RUNNING_REQUESTS` places. Requests that `isAnsweredByWindow`
 * accepts aren't counted.
 */
const running = new Set<unknown>();
const handlers = new Map<string, Handler[]>();
/**
 * A map, so that inherited names such as `constructor` find no handler.
 */
const commandHandlers = new Map<unknown, () => unknown>();
/**
 * Holds a handler from the answer that names its stream until the end or an error.
 */
const streams = new Map<string, Handler>();
/** Events that overtook the answer which names their stream. */
const earlyStream = new Map<string, StreamEvent[]>();
let sequence = 0;
let currentLanguage = "de";
let currentLocale = "de-DE";
/**
 * `languageTexts` hands out this very object, hence it is frozen and replaced as a whole.
 */
let currentTexts: Readonly<Record<string, string>> = Object.freeze({});
let appliedThemeVars: string[] = [];
let lastFailure = "";

const isBag = (value: unknown): value is Bag =>
  typeof value === "object" && value !== null && !Array.isArray(value);
const bagOf = (value: unknown): Bag => (isBag(value) ? value : {});
const textOf = (value: unknown) => (value === undefined || value === null ? "" : String(value));

function post(message: Bag): void {
  window.parent.postMessage(message, "*");
}

/**
 * The promise is settled by the answer with the same id. Beyond the limit a copy of the request is
 * queued. Copying also makes parameters that can't be sent fail here, in the caller's own promise,
 * and not later, when `settle` sends the request while dealing with another one's answer.
 */
function invoke(method: unknown, params: unknown = null): Promise<unknown> {
  return new Promise((resolve, reject) => {
    sequence += 1;
    const id = `r${sequence}`;
    const request = { type: "request", id, method: String(method), params };
    // An exception, such as for a function among the parameters, is the caller's.
    if (isAnsweredByWindow(request.method)) post(request);
    // The page may go on to change what it has asked with.
    else if (running.size === MAX_RUNNING_REQUESTS) waiting.push(structuredClone(request));
    else run(request);
    // Not reached if sending or copying throws, so a failed request leaves no entry. The answer
    // can't be missed, as messages are delivered in a later task.
    pending.set(id, { resolve, reject });
  });
}

/**
 * Posts first: if that throws, no place is taken that no answer would free.
 */
function run(request: Bag): void {
  post(request);
  running.add(request.id);
}

/**
 * Handlers add up, and one registered twice is called twice. `ping`, `stream` and `command` are
 * dealt with in `receive` and aren't passed to handlers from here.
 */
function on(name: unknown, handler: unknown): void {
  if (typeof handler !== "function") throw new TypeError("handler muss eine Funktion sein");
  const key = String(name);
  handlers.set(key, [...(handlers.get(key) ?? []), handler as Handler]);
}

/**
 * Awaiting covers a throw as well as a rejected promise, so a failing handler stops neither the
 * others nor `emit`.
 */
async function call(handler: Handler, payload: unknown): Promise<void> {
  try {
    await handler(payload);
  } catch (error) {
    console.error(error);
    logFailure(error);
  }
}

/**
 * Handlers start at once, in the order of registration, and run up to their first `await`. The
 * promise waits for the slowest.
 */
async function emit(name: string, payload: unknown): Promise<void> {
  await Promise.all((handlers.get(name) ?? []).map((handler) => call(handler, payload)));
}

/** Until then the application covers the panel. Who waits longer, for a server perhaps, is seen so. */
async function tellWhenDrawn(handled: Promise<void>): Promise<void> {
  // Handlers done in 50 ms end the wait then; ones that need 2 s go on running after it has ended
  // at 400 ms.
  await Promise.race([handled, new Promise((resolve) => setTimeout(resolve, DRAWING_MS))]);
  afterNextFrame(() => void invoke("host.drawn").catch(() => {}));
}

window.addEventListener("message", ({ source, data }) => {
  if (source !== window.parent || !isBag(data)) return;
  if (data.type === "response") settle(data);
  if (data.type === "event") receive(String(data.name), data.payload);
});

function settle({ id, ok, result, error }: Bag): void {
  // A place is freed just for an id that held one, so a repeated or unknown answer starts no
  // waiting request. This stands before the checks below because they return early.
  const next = running.delete(id) && waiting.shift();
  if (next) run(next);
  const request = pending.get(id);
  if (!request) return;
  pending.delete(id);
  if (ok === true) {
    request.resolve(result);
    return;
  }
  // `code` goes onto the error so that plugins can tell cases apart without reading the message.
  const { message, code } = bagOf(error);
  request.reject(Object.assign(new Error(textOf(message) || "Fehler"), { code }));
}

function receive(name: string, payload: unknown): void {
  if (name === "ping") {
    post({ type: "pong" });
  } else if (name === "stream") {
    dispatchStream(payload);
  } else if (name === "command") {
    runCommand(bagOf(payload));
  } else if (name === "language") {
    // Comes before the handlers, so they find the new locale and texts. They are given the
    // language in force, even where the payload's was refused.
    applyLanguage(payload);
    void emit(name, currentLanguage);
  } else {
    // The colours are in place before handlers run, which may want to read them.
    if (name === "theme") applyTheme(payload);
    const handled = emit(name, payload);
    if (name === "panel-shown") void tellWhenDrawn(handled);
  }
}

function applyLanguage(payload: unknown): void {
  const { language, locale, texts } = bagOf(payload);
  // A refused language leaves the old one, yet locale and texts are still renewed below.
  if (typeof language === "string" && LANGUAGE.test(language)) currentLanguage = language;
  if (!isBag(payload)) return;
  const isLocale = typeof locale === "string" && LOCALE.test(locale);
  // Without a valid locale, `en` gives `en-GB`, and `fr`, which the map lacks, gives `fr`.
  currentLocale = isLocale ? locale : (LOCALES.get(currentLanguage) ?? currentLanguage);
  const entries = Object.entries(bagOf(texts));
  const isText = (entry: [string, unknown]): entry is [string, string] =>
    typeof entry[1] === "string";
  // A payload without texts empties them, so those of the former language don't linger.
  currentTexts = Object.freeze(Object.fromEntries(entries.filter(isText)));
}

function applyTheme(payload: unknown): void {
  if (!isBag(payload)) return;
  const root = document.documentElement;
  const { mode, tokens } = payload;
  if (mode === "light" || mode === "dark") root.setAttribute("data-vk-mode", mode);
  const names: string[] = [];
  for (const [key, value] of Object.entries(bagOf(tokens))) {
    if (!TOKEN.test(key) || typeof value !== "string" || value.length > 200) continue;
    // `onAccent` becomes `--vk-on-accent`.
    const name = `--vk-${key.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`)}`;
    root.style.setProperty(name, value);
    names.push(name);
  }
  // Done after setting, so variables that both themes name keep a value throughout. A theme
  // without tokens clears whatever the last one set.
  for (const name of appliedThemeVars) if (!names.includes(name)) root.style.removeProperty(name);
  appliedThemeVars = names;
}

function runCommand({ id, runId }: Bag): void {
  // The outcome is reported under the run id; without one the command isn't run.
  if (typeof runId !== "string") return;
  const report = (ok: boolean, text: string) => {
    const message = text.slice(0, MAX_MESSAGE);
    invoke("host.commandResult", { runId, ok, message }).catch(() => {});
  };
  const handler = commandHandlers.get(id);
  if (!handler) {
    report(false, "Der Befehl ist im Plugin nicht umgesetzt.");
    return;
  }
  // Starting the handler inside `then` turns a throw into a rejection, so both kinds of failure
  // end in the same report.
  Promise.resolve()
    .then(handler)
    .then(
      (result) => report(true, typeof result === "string" ? result : ""),
      (error) => report(false, textOf(error?.message) || "Fehler"),
    );
}

function dispatchStream(payload: unknown): void {
  if (!isBag(payload) || typeof payload.streamId !== "string") return;
  const event = payload as StreamEvent;
  const { streamId } = event;
  const onEvent = streams.get(streamId);
  if (onEvent) {
    call(onEvent, event);
    if (event.type === "end" || event.type === "error") streams.delete(streamId);
    return;
  }
  // A map keeps the order of insertion, so its first key is the stream held longest. With 20 held,
  // a 21st pushes that one out together with its events.
  if (!earlyStream.has(streamId) && earlyStream.size === MAX_EARLY_STREAMS) {
    for (const oldest of [...earlyStream.keys()].slice(0, 1)) earlyStream.delete(oldest);
  }
  const events = earlyStream.get(streamId) ?? [];
  earlyStream.set(streamId, events);
  // Once 1000 are held, later events are dropped and the beginning is kept.
  if (events.length < MAX_EARLY_EVENTS) events.push(event);
}

/**
 * Picks the fields by name, so whatever else the options hold isn't sent along.
 */
function requestOptions(url: unknown, options: unknown): Bag {
  const { method, headers, body } = bagOf(options);
  return { url: textOf(url), method, headers, body };
}

function openStream(url: unknown, options: unknown, onEvent: unknown): Promise<unknown> {
  if (typeof onEvent !== "function") throw new TypeError("onEvent muss eine Funktion sein");
  return invoke("network.stream", requestOptions(url, options)).then((result) => {
    const { streamId, status, headers } = bagOf(result);
    const id = String(streamId);
    // Must be known before the replay, or `dispatchStream` would put the events back among the
    // early ones. No new event can slip in between, as these steps run without a pause. An end
    // among the early events removes the handler again.
    streams.set(id, onEvent as Handler);
    const early = earlyStream.get(id) ?? [];
    earlyStream.delete(id);
    early.forEach(dispatchStream);
    return { status, headers, cancel: () => invoke("network.cancel", { streamId }) };
  });
}

// Outside the document, so that the page has had its say about the key.
window.addEventListener("keydown", (event) => {
  if (event.defaultPrevented) return;
  // With Shift held, `key` is a capital "P", hence the lower case.
  const isPalette =
    (event.ctrlKey || event.metaKey) && event.shiftKey && event.key.toLowerCase() === "p";
  // Keeps the browser from acting on the same keys. Escape keeps its default.
  if (isPalette) event.preventDefault();
  const key = event.key === "Escape" ? "escape" : isPalette && "palette";
  if (key) invoke("host.key", { key }).catch(() => {});
});

/**
 * A log that fails resolves to null, so a plugin needn't catch anything.
 */
const log = (message: unknown) =>
  invoke("host.log", { message: textOf(message).slice(0, MAX_MESSAGE) }).catch(() => null);

/** In the settings, whoever writes a plugin can read what went wrong. */
function logFailure(failure: unknown): void {
  const { line, sourceURL } = bagOf(failure);
  const place = line ? ` (${textOf(sourceURL).split("/").pop()}:${line})` : "";
  const message = textOf(failure) + place;
  if (isNews(message)) log(message);
}

/**
 * Compares with the last failure alone and remembers the new one: of A, A, B, A three pass.
 * Failures of handlers and errors of scripts share this memory.
 */
function isNews(failure: string): boolean {
  const isRepeated = failure === lastFailure;
  lastFailure = failure;
  return !isRepeated;
}

// Errors of scripts, whose details the engine keeps to itself, since the page has no origin; and files
// that didn't load, of which only the capturing listener hears.
window.addEventListener(
  "error",
  ({ message, target }) => {
    // Errors of scripts are aimed at `window`, those of files at their element.
    if (!(target instanceof Element)) {
      if (isNews(message)) void report("brokenScript", message);
      return;
    }
    // Scripts and images have `src`, style sheets `href`. A relative `panel.js` is reported, an
    // address with a scheme isn't.
    const file = target.getAttribute("src") ?? target.getAttribute("href") ?? "";
    // Addresses outside are blocked, which is told below.
    if (!/^(?:[a-z-]+:|\/\/)/i.test(file)) void report("missingFile", file);
  },
  true,
);

window.addEventListener("securitypolicyviolation", ({ blockedURI, lineNumber }) => {
  // Inline code has no address to name, so its line is told instead.
  const isInline = blockedURI === "inline";
  void report(isInline ? "inlineScript" : "blocked", isInline ? String(lineNumber) : blockedURI);
});

/** The application has the words for it. On an empty page, they take the place of what is missing. */
async function report(problem: string, what: string): Promise<void> {
  const text = await invoke("host.problem", { problem, what }).catch(() => null);
  // Before the load, a page that is still being built could pass for an empty one.
  if (document.readyState !== "complete") {
    await new Promise((resolve) => window.addEventListener("load", resolve, { once: true }));
  }
  // biome-ignore lint/performance/useDomNodeTextContent: scripts hold text that nobody sees
  if (typeof text !== "string" || document.body.innerText.trim()) return;
  const paragraph = document.createElement("p");
  paragraph.textContent = text;
  // The page may have neither a colour nor a ground that goes with the other.
  Object.assign(paragraph.style, {
    padding: "16px",
    color: "var(--vk-text)",
    background: "var(--vk-bg)",
  });
  document.body.append(paragraph);
}

/** Every page has the colours, and only some the application's sheet. */
const TOOLTIP: Partial<CSSStyleDeclaration> = {
  position: "fixed",
  zIndex: "1000",
  maxWidth: "280px",
  padding: "5px 9px",
  border: "1px solid var(--vk-border)",
  borderRadius: "6px",
  color: "var(--vk-text)",
  background: "var(--vk-surface)",
  boxShadow: "0 8px 24px rgb(0 0 0 / 30%)",
  fontSize: "12px",
  lineHeight: "1.45",
  overflowWrap: "anywhere",
  whiteSpace: "pre-line",
  pointerEvents: "none",
};

// The page's own scripts have run by then, so their handlers hear the first event.
window.addEventListener("load", start, { once: true });

function start(): void {
  post({ type: "ready" });
  initEllipsisTooltips(TOOLTIP);
  // Only the application's sheet has the look of its lists; other pages keep those of the engine.
  const style = getComputedStyle(document.documentElement);
  if (style.getPropertyValue("--vk-faint")) wireDropDowns();
}

/**
 * Plugins may call this without types, so arguments are checked or brought into shape here;
 * `invoke` and `on` do the rest.
 */
const api = {
  invoke,
  on,
  settings: {
    get: () => invoke("settings.get"),
    onChange: (handler: unknown) => on("settings-changed", handler),
  },
  panel: {
    onShow: (handler: unknown) => on("panel-shown", handler),
    onHide: (handler: unknown) => on("panel-hidden", handler),
  },
  // A getter, like the two after it, since a plain property would keep its first value.
  get language() {
    return currentLanguage;
  },
  get locale() {
    return currentLocale;
  },
  get languageTexts() {
    return currentTexts;
  },
  onLanguage: (handler: unknown) => on("language", handler),
  onTheme: (handler: unknown) => on("theme", handler),
  plan: { propose: (plan: unknown) => invoke("plan.propose", { actions: bagOf(plan).actions }) },
  notes: {
    create(note: unknown) {
      const { title, body, tags } = bagOf(note);
      return invoke("notes.create", { title, body, tags });
    },
    getCurrent: () => invoke("notes.getCurrent"),
    // The query follows the spread, so a `query` among the options can't replace it.
    search: (query: unknown, options: unknown) =>
      invoke("notes.search", { ...bagOf(options), query: textOf(query) }),
    read: (path: unknown) => invoke("notes.read", { path: textOf(path) }),
    list: () => invoke("notes.list"),
    getTasks: (options: unknown) => invoke("notes.getTasks", options || {}),
    getBacklinks: (options: unknown) => invoke("notes.getBacklinks", options || {}),
    getBrokenLinks: (options: unknown) => invoke("notes.getBrokenLinks", options || {}),
    suggestLinkTargets: (options: unknown) => invoke("notes.suggestLinkTargets", options || {}),
  },
  storage: {
    get: () => invoke("storage.get"),
    set: (key: unknown, value: unknown) => invoke("storage.set", { key: textOf(key), value }),
    remove: (key: unknown) => invoke("storage.remove", { key: textOf(key) }),
  },
  network: {
    fetch: (url: unknown, options: unknown) =>
      invoke("network.fetch", requestOptions(url, options)),
    stream: openStream,
  },
  commands: {
    register(id: unknown, handler: unknown) {
      if (typeof handler !== "function") throw new TypeError("handler muss eine Funktion sein");
      // A second registration under the same id replaces the first, unlike with `on`.
      commandHandlers.set(String(id), handler as () => unknown);
    },
  },
  log,
};

// Freezing `api` doesn't reach into its groups, so they are frozen one by one. Going by
// descriptors avoids calling the getters.
for (const group of Object.values(Object.getOwnPropertyDescriptors(api))) {
  if (isBag(group.value)) Object.freeze(group.value);
}
// The getters of the frozen object still return current values, as these are held outside it.
Object.defineProperty(window, "VrelkaPlugin", {
  value: Object.freeze(api),
  enumerable: true,
  writable: false,
  configurable: false,
});
