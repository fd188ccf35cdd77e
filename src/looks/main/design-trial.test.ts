/*
 * Plays through a page that hangs, with a temporary folder for the application's state, and checks
 * which design the next page is told to leave out.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect, test } from "vitest";
import { setUserDataFolder } from "../../wiki/main/app-state";
import { leaveDesign, setDesignTrial } from "./design-trial";

const folder = mkdtempSync(join(tmpdir(), "vrelka-trial-"));
// Must come before the first case, as both tested functions go through the stored state.
setUserDataFolder(folder);
afterAll(() => rmSync(folder, { recursive: true }));

const packDesign = { key: "pack:one", previous: "design2" };

test.each([
  ["a built-in design", { uiDesign: "design2" }, null, null],
  [
    "a pack's design that another one has followed",
    { uiDesign: "design3", packDesign },
    null,
    null,
  ],
  ["a pack's design", { uiDesign: "classic", packDesign }, null, "pack:one"],
  ["one that is only tried", { uiDesign: "classic", packDesign }, "pack:two", "pack:two"],
])("a page that hangs with %s", (_what, config, tried, left) => {
  // Null also clears what the previous case left in the module's own variable.
  setDesignTrial(tried);
  expect(leaveDesign(config)).toBe(left !== null);
  // What the next page is told when it starts.
  expect(setDesignTrial(null)).toBe(left);
});
