// @vitest-environment jsdom
import { beforeAll, expect, test, vi } from "vitest";

type Message = Record<string, unknown> & { params?: Record<string, unknown> };
// biome-ignore lint/suspicious/noExplicitAny: the object as a plugin without types sees it
let plugin: any;
/**
 * Shared by the tests, like the one SDK they import, so they look at the newest entry, empty the
 * list or note where it ended.
 */
const sent: Message[] = [];

/** Here the page is its own parent. */
function receive(data: unknown, source: MessageEventSource | null = window): void {
  // Dispatched by hand, so the listeners have run when this returns; a real `postMessage` would
  // deliver in a later task.
  window.dispatchEvent(new MessageEvent("message", { data, source }));
}
const event = (name: string, payload: unknown) => receive({ type: "event", name, payload });
/**
 * Addressed to the request sent last, so nothing else may be sent between a call and its answer.
 */
const answer = (fields: object) => receive({ type: "response", id: sent.at(-1)?.id, ...fields });

beforeAll(async () => {
  // Has to stand before the import. The SDK posts to `window.parent`, which is this same window,
  // and its messages would come back to its own listener.
  vi.spyOn(window, "postMessage").mockImplementation(((message: Message) => {
    sent.push(message);
  }) as typeof window.postMessage);
  // Loaded here because a static import would run ahead of the spy.
  await import("./plugin-sdk");
  plugin = (window as unknown as Record<string, unknown>).VrelkaPlugin;
});

test("a request is settled by its own answer, and only by the application", async () => {
  const search = plugin.notes.search("Rosen", { limit: 3 });
  expect(sent.at(-1)).toMatchObject({
    type: "request",
    method: "notes.search",
    params: { query: "Rosen", limit: 3 },
  });
  // Right id, wrong sender: were this taken, the search would resolve to "false" and the real
  // answer would find nothing pending.
  receive({ type: "response", id: sent.at(-1)?.id, ok: true, result: "false" }, null);
  answer({ ok: true, result: ["x"] });
  expect(await search).toEqual(["x"]);

  // A refusal arrives as plain data and has to reach the plugin as a rejection that still carries
  // `code`.
  const refused = plugin.notes.read("x.md");
  answer({ ok: false, error: { code: "NOT_FOUND", message: "Notiz nicht gefunden." } });
  await expect(refused).rejects.toMatchObject({
    code: "NOT_FOUND",
    message: "Notiz nicht gefunden.",
  });
});

test("any number of notes can be read at once: what is too much for the window waits", async () => {
  sent.length = 0;
  const options = { limit: 1 };
  const searches = [...Array(65).keys()].map((n) => plugin.notes.search(`${n}`, options));
  plugin.log("mitten darin");
  // 65 searches and one log make 66 requests: 17 are out by now, and 49 wait for a running one to
  // be answered.
  expect(sent).toHaveLength(17);
  // Must not reach searches already asked, waiting ones included; the results below still carry 1.
  options.limit = 2;
  // `sent` grows during the loop, as the answer to a running search sends the next waiting one.
  // The length is therefore read anew on each turn.
  for (let n = 0; n < sent.length; n += 1) {
    const { id, params } = sent[n] ?? {};
    receive({ type: "response", id, ok: true, result: [params?.query, params?.limit] });
  }
  expect(await Promise.all(searches)).toEqual(searches.map((_search, n) => [`${n}`, 1]));
});

test("commands report what became of them", async () => {
  plugin.commands.register("good", async () => "Fertig");
  plugin.commands.register("number", () => 5);
  // Throws at once instead of rejecting, and with an empty message, for which "Fehler" steps in.
  plugin.commands.register("bad", () => {
    throw new Error("");
  });
  const outcomes = [];
  // Plain objects inherit `constructor`, so it would pass for a command if handlers were looked up
  // in one.
  for (const id of ["good", "number", "bad", "constructor"]) {
    event("command", { id, runId: "c1" });
    // The outcome is posted a few promise steps after the event; a timer fires once those are
    // through.
    await new Promise((resolve) => setTimeout(resolve));
    const { ok, message } = sent.at(-1)?.params ?? {};
    outcomes.push([ok, message]);
  }
  expect(outcomes).toEqual([
    [true, "Fertig"],
    [true, ""],
    [false, "Fehler"],
    [false, "Der Befehl ist im Plugin nicht umgesetzt."],
  ]);
});

test("an empty page says which of its files is missing or may not run", async () => {
  // Plays the application for one problem: notes the request, answers with `words` and waits until
  // they stand on the page. Clearing the body keeps one paragraph from mixing with the next.
  const explain = async (words: string) => {
    const { method, params } = sent.at(-1) ?? {};
    answer({ ok: true, result: words });
    await vi.waitFor(() => expect(document.body.textContent).toBe(words));
    const { color, background } = (document.body.firstElementChild as HTMLElement).style;
    expect([color, background]).toEqual(["var(--vk-text)", "var(--vk-bg)"]);
    document.body.replaceChildren();
    return [method, params];
  };
  // jsdom has no `innerText`. The fixed value lets the page count as empty throughout.
  Object.defineProperty(document.body, "innerText", { value: "" });
  const script = document.head.appendChild(document.createElement("img"));
  script.setAttribute("src", "panel.js");
  // This event doesn't bubble; the listener on `window` gets it while capturing.
  script.dispatchEvent(new Event("error"));
  expect(await explain("fehlt")).toEqual([
    "host.problem",
    { problem: "missingFile", what: "panel.js" },
  ]);
  const violation = new Event("securitypolicyviolation");
  window.dispatchEvent(Object.assign(violation, { blockedURI: "inline", lineNumber: 3 }));
  expect(await explain("gesperrt")).toEqual([
    "host.problem",
    { problem: "inlineScript", what: "3" },
  ]);
  window.dispatchEvent(new ErrorEvent("error", { message: "Script error." }));
  expect(await explain("abgebrochen")).toEqual([
    "host.problem",
    { problem: "brokenScript", what: "Script error." },
  ]);
});

test("what a button is called is shown as the application does it, on pages without its sheet too", async () => {
  // `start` waits for this event before it sets up tooltips. Nothing defines `--vk-faint` here, so
  // the drop-downs stay unwired.
  window.dispatchEvent(new Event("load"));
  document.body.innerHTML = `<button title="Weiter">›</button>`;
  const over = new MouseEvent("pointerover", { bubbles: true });
  document.querySelector("button")?.dispatchEvent(over);
  const tooltip = await vi.waitFor(() => {
    const shown = document.querySelector<HTMLElement>("[role=tooltip]");
    expect(shown?.textContent).toBe("Weiter");
    return shown;
  });
  expect(tooltip?.style.color).toBe("var(--vk-text)");
});

test("language, locale and texts follow the application", () => {
  const heard: unknown[] = [];
  plugin.onLanguage((language: unknown) => heard.push(language));
  const state = () => [plugin.language, plugin.locale, { ...plugin.languageTexts }];
  // Without a locale in the payload or an entry for `fr`, the language doubles as locale. The
  // number under `b` is dropped.
  event("language", { language: "fr", texts: { a: "un", b: 2 } });
  expect(state()).toEqual(["fr", "fr", { a: "un" }]);
  // Capitals don't fit the pattern, so `fr` stays, yet the handlers are called again: hence the
  // second "fr" in `heard`.
  event("language", { language: "FR" });
  event("language", { language: "en" });
  expect(state()).toEqual(["en", "en-GB", {}]);
  expect(heard).toEqual(["fr", "fr", "en"]);
});

test("a theme sets its colours and takes back those of the one before", () => {
  const root = document.documentElement;
  event("theme", { mode: "light", tokens: { onAccent: "#fff", bg: "#000", bad_key: "x" } });
  expect(root.dataset.vkMode).toBe("light");
  expect(root.getAttribute("style")).toBe("--vk-on-accent: #fff; --vk-bg: #000;");
  // An unknown mode leaves the last one standing, while `--vk-on-accent`, absent from the new
  // tokens, goes.
  event("theme", { mode: "other", tokens: { bg: "#111" } });
  expect([root.dataset.vkMode, root.getAttribute("style")]).toEqual(["light", "--vk-bg: #111;"]);
});

test("pieces that overtake the answer of their stream come first, in their order", async () => {
  const pieces: unknown[] = [];
  const opened = plugin.network.stream("http://localhost:1/", null, ({ text, type }: Message) =>
    pieces.push(text ?? type),
  );
  // No handler is known for `s` yet, so both pieces are held back until the answer names the
  // stream.
  event("stream", { streamId: "s", type: "chunk", text: "a" });
  event("stream", { streamId: "s", type: "chunk", text: "b" });
  answer({ ok: true, result: { streamId: "s", status: 200, headers: {} } });
  expect(await opened).toMatchObject({ status: 200 });
  event("stream", { streamId: "s", type: "end" });
  event("stream", { streamId: "s", type: "chunk", text: "late" });
  expect(pieces).toEqual(["a", "b", "end"]);
});

test("the page can change nothing of it", () => {
  expect(() => {
    // Modules run in strict mode, where writing to a frozen object throws instead of doing
    // nothing.
    plugin.notes.read = null;
  }).toThrow(TypeError);
  expect(() => {
    (window as unknown as Record<string, unknown>).VrelkaPlugin = null;
  }).toThrow(TypeError);
});

test("a failing handler is reported once, and the others are still called", async () => {
  const heard = vi.fn();
  plugin.on("theme", async () => {
    throw new Error("Kein Beet");
  });
  plugin.on("theme", heard);
  vi.spyOn(console, "error").mockImplementation(() => {});
  // Earlier tests have logged too, so counting starts here.
  const start = sent.length;
  event("theme", { mode: "dark" });
  await new Promise((resolve) => setTimeout(resolve));
  // Fails with the same words as before, which is why it isn't logged again.
  event("theme", { mode: "light" });
  await new Promise((resolve) => setTimeout(resolve));
  expect(heard).toHaveBeenCalledTimes(2);
  const logged = sent.slice(start).filter(({ method }) => method === "host.log");
  expect(logged.map(({ params }) => params?.message)).toEqual([
    expect.stringContaining("Kein Beet"),
  ]);
});
