/*
 * Measures how quickly the application answers its own page while a plugin floods it with
 * expensive requests. The wiki is made large enough for these requests to be heavy, and a second
 * plugin with a broken manifest stands beside the greedy one. Timing starts only after the state
 * file shows that the plugin is at work and has counted all notes. Opening a note at the end shows
 * that the window still reacts.
 */
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { writePlugin } from "../../src/plugins/main/test-plugins";
import { startApplication } from "./application";

/**
 * Used twice, as what the plugin asks for and as what the state has already granted.
 */
const RIGHTS = ["notes.read", "notes.update", "storage"];
const ROSES = "Haus/Garten/Rosen.md";
const NOTES = 3000;
const BROKEN = expect.objectContaining({ id: "odd", status: "invalid" });
/**
 * Repeated 30,000 times this makes a note of more than two million characters. It holds a link
 * without a target, and it mentions an existing note without linking to it.
 */
const PARAGRAPH =
  "Ein Absatz mit `Code`, einem [[Verweis ins Leere]] und der Notiz 17.\n\n- Punkt\n\n";

/** Each of these was enough to keep the window from being answered for seconds. */
const QUESTIONS = `[
  ["storage.set", { key: "much", value: "x".repeat(250_000) }],
  ["notes.getBrokenLinks", { limit: 100 }],
  ["notes.suggestLinkTargets", { path: "Haus/Garten/Lang.md" }],
  ["notes.list"],
  ["notes.getTasks"],
  ["storage.set", { key: "deep", value: JSON.parse("[".repeat(4000) + "]".repeat(4000)) }],
  ["plan.propose", { actions: [1, 2, 3, 4].map((n) => ({
    type: "edit",
    path: "Haus/Garten/Notiz " + n + ".md",
    changes: [{ find: "e", replace: "e".repeat(2000), all: true }]
      .concat(Array(9).fill([{ find: "e", replace: "f", all: true }, { find: "f", replace: "e", all: true }]).flat()),
  })) }],
]`;

test("greedy plugins keep nobody waiting", async () => {
  const { driver, find, click, wait, folder, stop } = await startApplication({
    notes: { [ROSES]: "# Rosen\n", "Haus/Garten/Lang.md": PARAGRAPH.repeat(30_000) },
    config: { categoryStartupBehavior: "allOpen" },
    state: {
      pluginWriteAccess: true,
      plugins: { greedy: { enabled: true, granted: RIGHTS } },
      pluginSettings: { greedy: { keepRunning: true } },
    },
    prepare(wiki) {
      mkdirSync(join(wiki, "Haus/Keller"), { recursive: true });
      for (let n = 1; n <= NOTES; n += 1) {
        const place = n > 4 ? "Haus/Keller" : "Haus/Garten";
        // The first four notes are the ones that the proposed plans edit: replacing each of 1000
        // letters by 2000 would give two million characters per note. The others each hold a task
        // and a link whose misspelt target doesn't exist, which feeds the questions about tasks
        // and broken links.
        const text = n > 4 ? `- [ ] [[Notitz ${n}x]]\n` : "e".repeat(1000);
        writeFileSync(join(wiki, place, `Notiz ${n}.md`), text);
      }
      const plugins = join(wiki, "../config/vrelka-wiki/plugins");
      const files = {
        "index.html":
          '<!doctype html><script src="/__sdk.js"></script><script src="a.js"></script>',
        "a.js": `${"/".repeat(70)}
          const count = async () => (await VrelkaPlugin.notes.list()).length;
          count().then((notes) => VrelkaPlugin.storage.set("notes", notes));
          for (const [method, params] of ${QUESTIONS}) {
            const ask = () => VrelkaPlugin.invoke(method, params).catch(() => {}).then(ask);
            ask().catch(() => {});
            ask();
          }`,
      };
      // The script starts every question twice, and each answer or failure sends the same question
      // again. With seven questions, up to fourteen requests are waiting at any time.
      writePlugin(plugins, { id: "greedy", permissions: RIGHTS }, files);
      writePlugin(plugins, { id: "odd" });
      // Overwrites the valid manifest. An id whose toString isn't a function throws as soon as it
      // is turned into text, so listing the plugins must cope with that and still name this one by
      // its folder.
      writeFileSync(join(plugins, "odd/plugin.json"), '{"id":{"toString":1},"name":"x"}');
    },
  });
  await find(".nav-top");
  const state = join(folder, "config/vrelka-wiki/app-state.json");
  // Returns a function that reads the state file anew on each poll.
  const has = (text: string) => () => readFileSync(state, "utf8").includes(text);
  await wait(has("much"), "the plugin has begun");
  // The two additional notes are Rosen.md and Lang.md, so the count is 3002.
  await wait(has(`"notes": ${NOTES + 2}`), "it knows all notes");
  const plugins = await driver.executeScript("return vrelkaAPI.pluginsApi.list()");
  expect(plugins).toMatchObject({ plugins: expect.arrayContaining([BROKEN]) });
  // Asks 300 times, one after the other with a pause of 10 ms, and answers the durations sorted
  // from short to long.
  const times = await driver.executeAsyncScript<number[]>(`
    const done = arguments[arguments.length - 1];
    const times = [];
    const ask = async () => {
      const asked = performance.now();
      await vrelkaAPI.getVersion();
      times.push(performance.now() - asked);
      if (times.length < 300) setTimeout(ask, 10);
      else done(times.sort((one, other) => one - other));
    };
    ask();`);
  // In the sorted list this is the middle value, so half of the answers may be slower without
  // failing here.
  expect(times[150]).toBeLessThan(100);
  // One stroke of bad luck on a busy machine; each of the questions took several seconds.
  expect(times.at(-1)).toBeLessThan(2000);
  await click(`.nav-link[data-relpath="${ROSES}"]`);
  await wait(
    async () => (await (await find(".cm-content")).getText()).includes("Rosen"),
    "it opens",
  );
  await stop();
});
