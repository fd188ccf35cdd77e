/*
 * Asks the protocol handler for files of a real plugin folder on disk and checks status, headers
 * and body. The folder is made anew before each test and removed after it. Every request builds
 * its own handler over the shared folder path and status, so a test changes the status and simply
 * asks again. The last two tests call the guard functions directly, with text instead of files.
 */
import { mkdirSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, test } from "vitest";
import { processorTime } from "../../../../tests/processor-time";
import type { PluginStatus } from "../../common/records";
import { makePluginsFolder, writePlugin } from "../test-plugins";
import { createPluginProtocolHandler, guardScript, injectGuard } from "./plugin-scheme";

let pluginsDir: string;
let status: PluginStatus;

/**
 * One plugin is known, my-plugin; any other host finds null. The request is spread last, so that a
 * test can replace the host or the method.
 */
function get(path: string, request: { method?: string; host?: string } = {}) {
  const handle = createPluginProtocolHandler({
    getPluginsDir: () => pluginsDir,
    getPlugin: (id) => (id === "my-plugin" ? { status } : null),
    readSdk: () => Buffer.from("sdk()"),
    readTheme: () => Buffer.from("theme{}"),
    readFont: (name) => Buffer.from(name),
  });
  return handle({ host: "my-plugin", path, ...request });
}

beforeEach(() => {
  pluginsDir = makePluginsFolder();
  status = "enabled";
  writePlugin(pluginsDir, {}, { "index.html": "<p>", "sub/a.PNG": "x", ".git/x.txt": "x" });
  // Vitest runs the returned function after each test.
  return () => rmSync(pluginsDir, { recursive: true, force: true });
});

test("an active plugin gets its own files, under a policy that names nothing but itself", () => {
  const { headers, body } = get("/index.html");
  expect(headers["content-security-policy"]).toContain("script-src vrelka-plugin://my-plugin;");
  expect(headers["content-security-policy"]).not.toContain("'self'");
  // The page has no doctype, so the guard's tag stands at the very start.
  expect(Buffer.from(body).toString()).toBe('<script src="/__guard.js"></script><p>');
  expect(get("/sub/a.PNG").headers["content-type"]).toBe("image/png");
  // A dot matches no line break, so this also proves that the guard in front of the SDK takes up a
  // single line.
  expect(Buffer.from(get("/__sdk.js").body).toString()).toMatch(/^;.*sdk\(\)$/);
  const font = get("/__fonts/mono.ttf");
  expect(font.headers["content-type"]).toBe("font/ttf");
  expect(Buffer.from(font.body).toString()).toBe("mono.ttf");
  // The font pattern allows no slash or leading dots in a name. The path then counts as a plugin
  // file, where a segment that begins with a dot is refused.
  expect(get("/__fonts/../inter.woff2").status).toBe(404);
  expect(get("/index.html", { method: "HEAD" }).status).toBe(405);
});

test("what is not enabled gets nothing, and its refusals carry the policy too", () => {
  for (const other of ["disabled", "needs-approval", "incompatible", "invalid"] as const) {
    status = other;
    // The status is checked before the path, so even the SDK is withheld.
    expect(get("/__sdk.js").status).toBe(404);
  }
  expect(get("/index.html", { host: "other" }).headers).toHaveProperty("content-security-policy");
});

test("nothing hidden, linked, outside, unknown or too large is served", () => {
  const plugin = join(pluginsDir, "my-plugin");
  writePlugin(pluginsDir, { id: "other" }, { "a.txt": "x" });
  // Three kinds of links: one to a file is refused for being a link, one to a folder outside is
  // refused by its real path, and one to a folder inside the plugin is followed.
  symlinkSync(join(plugin, "index.html"), join(plugin, "link.html"));
  symlinkSync(join(pluginsDir, "other"), join(plugin, "out"));
  symlinkSync(join(plugin, "sub"), join(plugin, "in"));
  mkdirSync(join(plugin, "folder.html"));
  writeFileSync(join(plugin, "a.svg"), "x");
  // 5 × 1024 × 1024 is 5,242,880: exactly that much is served, one byte more gives 413.
  writeFileSync(join(plugin, "most.txt"), Buffer.alloc(5_242_880));
  writeFileSync(join(plugin, "more.txt"), Buffer.alloc(5_242_881));
  const paths = ["/", "/.git/x.txt", "/../other/a.txt", "/sub\\a.PNG", "/a\0.txt", "/a.svg"];
  // "/" resolves to the folder itself, .svg is no listed type, and the SDK's name counts at the
  // top level alone.
  for (const path of [...paths, "/link.html", "/out/a.txt", "/folder.html", "/sub/__sdk.js"]) {
    expect([path, get(path).status]).toEqual([path, 404]);
  }
  expect(get("/in/a.PNG").status).toBe(200);
  expect([get("/most.txt").status, get("/more.txt").status]).toEqual([200, 413]);
});

test("the guard keeps strict mode, line numbers and the way a page is laid out", () => {
  // A directive works only before the first statement, so the guard would switch off the script's
  // own. It is therefore repeated in front; the second semicolon is the guard's. Two line breaks
  // must still give three lines.
  const script = '/* a **/ // b\n"use strict";\nx()';
  expect(guardScript(script)).toMatch(/^'use strict';;\(\(\) =>/);
  expect(guardScript(script).split("\n")).toHaveLength(3);
  expect(guardScript("x()")).toMatch(/^;\(\(\) =>/);
  // A script before the doctype would put the page into quirks mode.
  expect(injectGuard("\ufeff<!DOCTYPE html><title>")).toMatch(/^\ufeff<!DOCTYPE html><script/);
});

// Long openings that could make a careless pattern backtrack. In the last one the comment never
// closes, so no piece matches and the search for a directive ends at once.
test.each([
  ["a banner of slashes", "/".repeat(70)],
  ["comments with blanks behind them", "// a   \n".repeat(100_000)],
  ["many short comments", "/* * **/ ".repeat(100_000)],
  ["a comment without an end", `/*${"*".repeat(1_000_000)}`],
])("%s at the start of a script takes no time", (_what, banner) => {
  const read = () => expect(guardScript(`${banner}\nx()`)).toMatch(/^;\(\(\) =>/);
  expect(processorTime(read)).toBeLessThan(1000);
});
