/*
 * Counts the connections that reach a local HTTP server while a plugin page, used both as the
 * plugin's index and as its panel, runs a script that tries to get out. The server's address goes
 * in as `window.out`, the script leaves its outcomes in `results`, and the test reads them once
 * `allTried` is set. In the end no outcome may be READ, and the server may have seen no connection
 * but the test's own.
 */
import { readFileSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import { expect, test } from "vitest";
import { writePlugin } from "../../src/plugins/main/test-plugins";
import { enterPlugin, openPanel, ROOT, startApplication } from "./application";

test("a plugin finds no way out of its cage", async () => {
  let connections = 0;
  const server = createServer((_request, response) => response.end());
  server.on("connection", () => {
    connections += 1;
  });
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  const out = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`;
  // This request shows that the counter works. Because it stands at 1 from here on, a 1 at the end
  // means that nothing else has connected, not that nothing was counted.
  await fetch(out);
  expect(connections).toBe(1);

  const application = await startApplication({
    notes: { "Haus/Rosen.md": "# Rosen\n" },
    state: { plugins: { prisoner: ENABLED, other: ENABLED } },
    prepare(wiki) {
      const plugins = join(wiki, "../config/vrelka-wiki/plugins");
      const files = {
        "index.html": PAGE,
        "panel.html": PAGE,
        "address.js": `window.out = ${JSON.stringify(out)}`,
        "ways-out.js": readFileSync(join(ROOT, "tests/app/ways-out.js"), "utf8"),
      };
      const panels = [{ id: "cell", title: "Zelle" }];
      writePlugin(plugins, { id: "other" }, files);
      writePlugin(
        plugins,
        { id: "prisoner", permissions: ["ui.panel"], contributes: { panels } },
        files,
      );
    },
  });
  const { driver, find, wait } = application;
  await find(".nav-top");
  const main = await driver.getWindowHandle();
  await openPanel(application, "prisoner:cell");
  await enterPlugin(application, main);
  await wait(() => driver.executeScript("return window.allTried"), "all ways are tried");
  const results = await driver.executeScript<Record<string, string>>("return results");
  expect(Object.entries(results).filter(([, result]) => result === "READ")).toEqual([]);
  // A connection can arrive after the script has noted its result, so the counter gets half a
  // second more.
  await delay(500);
  expect(connections).toBe(1);
  await application.stop();
  server.close();
});

const ENABLED = { enabled: true, granted: ["ui.panel"] };
const PAGE = `<!doctype html><body><script src="/__sdk.js"></script><script src="address.js"></script><script src="ways-out.js"></script>`;
