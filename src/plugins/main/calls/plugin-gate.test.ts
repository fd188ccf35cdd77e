/*
 * Sends plugin calls through the real gate and the real method table against a small test wiki,
 * and checks what comes back, be it a result or a refusal. The helper below builds gate and table
 * anew for each call from four shared variables, so a test sets up its case by assigning them
 * before it calls. They are reset before each test. The test of waiting builds its own gate
 * instead, since its calls must share one pace.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { getSearchDocuments } from "../../../wiki/main/search-documents";
import { createTestWiki, type TestWiki } from "../../../wiki/main/test-wiki";
import type { PluginStatus } from "../../common/records";
import { answerPluginCall, createPluginGate } from "./plugin-gate";
import { createPluginMethods, type MethodServices } from "./plugin-methods";
import { createPluginPace } from "./plugin-pace";
import type { PluginGateInfo } from "./plugin-services";

let wiki: TestWiki;
let status: PluginStatus;
let rules: unknown;
/**
 * Spread over the default services last, so a test can replace one of those as well as add one.
 */
let services: Partial<MethodServices>;

/**
 * Without "ui.settings", which lets the first test see a call refused for want of a right.
 */
const RIGHTS = ["notes.read", "files.save"];

/**
 * Gives the bare result on success and the error's code otherwise, so one `expect` serves both. A
 * fresh gate brings a fresh pace, so calls made here don't slow down later ones.
 */
async function call(method: unknown, params: unknown = null, pluginId = "my-plugin") {
  const plugin: PluginGateInfo = {
    plugin: { id: pluginId, folder: pluginId, valid: true, manifest: null, errors: [] },
    status,
    permissions: RIGHTS,
    networkHosts: [],
  };
  const gate = createPluginGate({
    getPlugin: (id) => (id === "my-plugin" ? plugin : null),
    methods: createPluginMethods({
      getCurrentProject: () => ({ path: wiki.path, config: null }),
      getAppVersion: () => "2.9.3",
      getSearchDocuments: async (path) => getSearchDocuments(path),
      getAccessRules: () => rules,
      ...services,
    }),
  });
  const answer = await answerPluginCall(gate, pluginId, method, JSON.stringify(params));
  return answer.ok ? answer.result : answer.error.code;
}

beforeEach(() => {
  status = "enabled";
  rules = { tags: ["geheim"] };
  services = {};
  // The hidden note is tagged "Geheim" while the rule says "geheim", so hiding must not depend on
  // case. It links to Rosen, is linked from there and holds a task: three ways in which it could
  // show through.
  wiki = createTestWiki({
    "Garten/Beet/Rosen.md":
      "---\ntags: [Blumen]\ncreated: 2025-01-01T00:00:00Z\n---\nSchneiden im Frühjahr, siehe [[Tulpen]] und [[Geheimes]]. Rasen mähen.\n- [ ] Düngen 1.4.2025",
    "Garten/Beet/Tulpen.md": "---\ntags: [blumen]\n---\nZwiebeln. [[rosen]] [[Rosen|dort]]",
    "Garten/Beet/Rasen.md": "Mähen. Rosen daneben, Rosenbeet auch.",
    "Garten/Beet/Geheimes.md": "---\ntags: [Geheim]\n---\nRosen [[Rosen]]\n- [ ] nie",
  });
});

test("a call is admitted only from an active plugin, for a known method it may use", async () => {
  expect(await call("app.getInfo")).toEqual({
    appVersion: "2.9.3",
    apiVersion: 1,
    pluginId: "my-plugin",
  });
  expect(await call("app.getInfo", null, "Other")).toBe("PLUGIN_UNKNOWN");
  // Every plain object inherits a "constructor"; the gate accepts own keys of the table alone.
  expect(await call("constructor")).toBe("METHOD_UNKNOWN");
  expect(await call("settings.get")).toBe("PERMISSION_DENIED");
  // Refused by `answerPluginCall` before the gate is asked, since the name isn't a string.
  expect(await call(5)).toBe("BAD_REQUEST");
  for (const [state, code] of [
    ["invalid", "PLUGIN_INVALID"],
    ["incompatible", "PLUGIN_INCOMPATIBLE"],
    ["disabled", "PLUGIN_DISABLED"],
    ["needs-approval", "PLUGIN_NEEDS_APPROVAL"],
  ] as const) {
    status = state;
    expect(await call("app.getInfo")).toBe(code);
  }
});

test("the size of a call is bounded, and inner failures tell the plugin nothing", async () => {
  const log = vi.spyOn(console, "error").mockReturnValue();
  // JSON adds two quotes: 1,048,574 + 2 = 1,048,576, exactly the limit, which still passes. One
  // more character is too many.
  const text = "x".repeat(1_048_574);
  expect(await call("app.getInfo", text)).toMatchObject({ apiVersion: 1 });
  expect(await call("app.getInfo", `${text}x`)).toBe("TOO_LARGE");
  // An error other than `PluginGateError` must reach the log but not the plugin, as its message
  // may hold a path.
  services.getAccessRules = () => {
    throw new Error("/home/anna/secret");
  };
  expect(await call("notes.list")).toBe("INTERNAL");
  expect(log).toHaveBeenCalledOnce();
  log.mockRestore();
});

test("who asks for too much waits, and nobody else does", async () => {
  const plugin = { id: "", folder: "", valid: true, manifest: null, errors: [] };
  const pace = createPluginPace();
  const gate = createPluginGate({
    getPlugin: () => ({ plugin, status: "enabled", permissions: [], networkHosts: [] }),
    methods: {
      much: { permission: null, handler: () => "x".repeat(400_000) },
      "files.save": { permission: null, handler: () => order.push("dialog"), isPatient: true },
    },
    pace,
  });
  // Declared after the handler that uses it, which works because no handler runs before the first
  // call.
  const order: string[] = [];
  const ask = (id: string) =>
    gate.invoke(id, "much", "null").then(
      () => order.push(id),
      ({ code }) => order.push(code),
    );
  const started = performance.now();
  await Promise.all(["greedy", "greedy", "greedy", "greedy", "greedy", "greedy", "calm"].map(ask));
  // The calm plugin asks last of seven, yet must be among the first three served.
  expect(order.indexOf("calm")).toBeLessThan(3);
  expect(performance.now() - started).toBeGreaterThan(400);

  // Not awaited: both are still waiting when the dialog is asked for, which the gate lets past the
  // queue.
  const left = [ask("greedy"), ask("greedy")];
  // Later the user would be somewhere else.
  await gate.invoke("greedy", "files.save", "null");
  expect(order.at(-1)).toBe("dialog");
  pace.forget("greedy");
  // `ask` turns a refusal into an entry in `order`, so this settles though both calls are
  // cancelled.
  await Promise.all(left);
  expect(order.slice(-2)).toEqual(["CANCELLED", "CANCELLED"]);
});

test("a hidden note is nowhere: no result, no link, no task, and missing when asked for", async () => {
  const titles = (notes: unknown) => (notes as { title: string }[]).map(({ title }) => title);
  expect(titles(await call("notes.list")).sort()).toEqual(["Rasen", "Rosen", "Tulpen"]);
  expect(titles(await call("notes.search", { query: "rosen" }))).toEqual([
    "Rosen",
    "Rasen",
    "Tulpen",
  ]);
  // The same answer as for a note that doesn't exist, so a plugin can't find out that there is
  // one.
  expect(await call("notes.read", { path: "Garten/Beet/Geheimes.md" })).toBe("NOT_FOUND");
  // Both links in Tulpen count, the one in lower case and the one with its own label. The hidden
  // note's link is left out.
  expect(await call("notes.getBacklinks", { title: "Rosen" })).toEqual({
    target: { path: "Garten/Beet/Rosen.md", title: "Rosen" },
    backlinks: [expect.objectContaining({ title: "Tulpen", line: 1, count: 2 })],
  });
  // The target exists but is hidden, so the link counts as broken, and no suggestion gives the
  // note away.
  expect(await call("notes.getBrokenLinks")).toMatchObject({
    brokenLinks: [{ sourceTitle: "Rosen", target: "Geheimes", suggestions: [] }],
  });
  // Lines are counted from 0 after the head: the sentence is 0, the task 1.
  expect(await call("notes.getTasks")).toEqual({
    tasks: [expect.objectContaining({ text: "Düngen 1.4.2025", due: "2025-04-01", lineIndex: 1 })],
  });
});

test("of too many tasks the most urgent are given, wherever they stand", async () => {
  // 1 + 500 + 2 = 503 tasks, three more than are given. The urgent ones stand in the last note, so
  // cutting before sorting would lose them.
  wiki = createTestWiki({
    "A/A/Liste.md": `- [ ] ohne Tag\n${"- [x] fertig 2020-01-01\n".repeat(500)}`,
    "Z/Z/Ende.md": "- [ ] später 2031-01-01\n- [ ] überfällig 2020-01-01",
  });
  const { tasks, truncated } = (await call("notes.getTasks")) as {
    tasks: { text: string }[];
    truncated: boolean;
  };
  expect([tasks.length, truncated]).toEqual([500, true]);
  // Open tasks come first, by date, then the undated one. A finished task comes after them, even
  // with the oldest date.
  expect(tasks.slice(0, 4).map(({ text }) => text.split(" ")[0])).toEqual([
    ...["überfällig", "später", "ohne", "fertig"],
  ]);
});

test("suggestions follow the query, else what the text names and what is related", async () => {
  const suggest = async (params: object) =>
    ((await call("notes.suggestLinkTargets", params)) as { suggestions: object[] }).suggestions;
  // The text names Rasen without linking it. Tulpen is linked already and must be absent, as the
  // lengths of the lists have to match.
  expect(await suggest({ path: "garten/beet/rosen.md" })).toMatchObject([
    { title: "Rasen", mentionedInText: true },
  ]);
  expect(await suggest({ query: "ros" })).toMatchObject([{ title: "Rosen" }]);
  expect(await call("notes.suggestLinkTargets", { query: "  " })).toBe("BAD_REQUEST");
  expect(await call("notes.suggestLinkTargets", { query: "ros", limit: null })).toBe("BAD_REQUEST");
});

test("the open note is refused by what the file says of it, not by what the page sent", async () => {
  const note = { path: "Garten/Beet/Geheimes.md", title: "x", category: "", tags: [], body: "neu" };
  expect(await call("notes.getCurrent", { note })).toBe("NOTE_BLOCKED");
  expect(await call("notes.getCurrent", { note: null })).toBe("NO_NOTE");
  // Of the tags just "a" remains: 5 is no text, and 101 characters are one too many.
  const open = { ...note, path: "Garten/Beet/Rosen.md", tags: ["a", 5, "x".repeat(101)] };
  expect(await call("notes.getCurrent", { note: open })).toEqual({ ...open, tags: ["a"] });
  // Its category was renamed a moment ago.
  const former = { ...open, path: "Beete/Beet/Rosen.md" };
  expect(await call("notes.getCurrent", { note: former })).toBe("NOTE_BLOCKED");
  rules = { folders: ["Garten"] };
  expect(await call("notes.getCurrent", { note: open })).toBe("NOTE_BLOCKED");
});

test("a note opens by path, by title or by the first words of it", async () => {
  const opened: string[] = [];
  services.openNote = (relPath) => opened.push(relPath);
  // The path finds nothing, so the title decides, whatever its case and outer spaces.
  await call("notes.open", { path: "gone.md", title: " tulpen" });
  await call("notes.open", { title: "Ros" });
  expect(opened).toEqual(["Garten/Beet/Tulpen.md", "Garten/Beet/Rosen.md"]);
  expect(await call("notes.open", { title: "Geheimes" })).toBe("NOT_FOUND");
});

test.each([
  ["../../etc/x.txt", "x.txt"],
  ["Bericht.TXT", "Bericht.txt"],
  [" .hidden.md", "hidden.md"],
  ["a:b?.csv", "a_b_.csv"],
  ["plan.PDF", "BAD_REQUEST"],
  [".md", "BAD_REQUEST"],
  [". .txt", "BAD_REQUEST"],
])("a file that a plugin calls %j is offered as %s", async (suggestedName, expected) => {
  // Hands the cleaned name straight back, so that the table above can be compared with it.
  services.saveFile = async (file) => ({ saved: true, fileName: file.suggestedName });
  const answer = await call("files.save", { suggestedName, content: "" });
  expect(typeof answer === "string" ? answer : (answer as { fileName: string }).fileName).toBe(
    expected,
  );
});
