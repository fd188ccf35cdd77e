/*
 * Saving a setting adopts a configuration, and that may schedule a search for leftover temp files
 * through the whole wiki. The fake clock runs both timers at once and moves just seconds ahead,
 * far less than the hour in which the same wiki isn't searched again.
 */
import { utimesSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { createTestWiki } from "../../wiki/main/test-wiki";
import { adoptCurrentProjectConfig } from "./open-project";
import type { Shell } from "./shell";

test("a saved setting doesn't go through the whole wiki each time", () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const wiki = createTestWiki();
  const shell = { currentProject: { path: wiki.path, config: {} } } as Shell;
  const leaveBehind = (name: string) => {
    wiki.write(name, "half");
    utimesSync(join(wiki.path, name), 0, 0);
  };
  const [first, second] = [".a.md.tmp-1-1-aa", ".b.md.tmp-1-1-bb"];
  leaveBehind(first);
  adoptCurrentProjectConfig(shell, wiki.path, {});
  vi.runAllTimers();
  leaveBehind(second);
  adoptCurrentProjectConfig(shell, wiki.path, { wikiName: "Ida" });
  vi.runAllTimers();
  // The second leftover is still there because its adoption scheduled no search, yet its
  // configuration was taken over.
  expect([wiki.exists(first), wiki.exists(second)]).toEqual([false, true]);
  expect(shell.currentProject.config).toEqual({ wikiName: "Ida" });
});
