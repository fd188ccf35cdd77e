/*
 * Plays clicks on the start page's tip against a configuration object that is changed as if it
 * were saved. Each click feeds the returned changes into the next choice, so the tests see whole
 * rounds and not single picks. General tips are shuffled, so the tests compare sorted lists or
 * count different ids where the order is open.
 */
import { expect, test } from "vitest";
import de from "../../i18n/common/locales/de";
import en from "../../i18n/common/locales/en";
import type { ProjectConfig } from "../../wiki/common/records";
import { DASHBOARD_TIPS, type DashboardTipContext, nextDashboardTip } from "./dashboard-tips";

const NEW_WIKI: DashboardTipContext = {
  noteCount: 0,
  tagCount: 0,
  customTemplateCount: 0,
  backupConfigured: false,
};
/**
 * The middle group of the first round, nine tips for a new wiki.
 */
const MEDIUM = DASHBOARD_TIPS.filter(
  ({ category, priority }) => category === "general" && priority === "medium",
).map(({ id }) => id);

function click(config: ProjectConfig, context: DashboardTipContext): string | undefined {
  const chosen = nextDashboardTip(config, context);
  Object.assign(config, chosen?.changes);
  return chosen?.tip.id;
}
/**
 * The same config object goes through all clicks and carries the memory from one to the next.
 */
const clicks = (count: number, config: ProjectConfig, context = NEW_WIKI) =>
  Array.from({ length: count }, () => click(config, context));

test("a new wiki shows the first steps, then all tips by weight, then all again", () => {
  const config: ProjectConfig = {};
  expect(clicks(4, config)).toEqual(["context-menu", "search", "shortcuts", "wikilinks"]);
  expect(clicks(9, config).sort()).toEqual(MEDIUM.toSorted());
  // The two tips of low weight end the first round: 1 + 9 + 2 makes 12.
  expect(clicks(2, config).sort()).toEqual(["accent-color", "tags"]);
  expect(config.dashboardTipCompletedCycles).toBe(1);
  expect(new Set(clicks(12, config)).size).toBe(12);
  expect(config.dashboardTipCompletedCycles).toBe(2);
});

test("a tip for what the wiki has already is left out, also within a round", () => {
  const config: ProjectConfig = {
    dashboardTipFirstStepsSeen: ["search", "shortcuts", "context-menu"],
    dashboardTipCycleRemaining: ["backup", "trash"],
    dashboardTipCompletedCycles: 1,
  };
  // Rules out backup, templates and tags, which leaves 9 of the 12 general tips.
  const context = { ...NEW_WIKI, backupConfigured: true, customTemplateCount: 2, tagCount: 5 };
  expect(click(config, context)).toBe("trash");
  expect(new Set(clicks(9, config, context)).size).toBe(9);
  expect(config.dashboardTipCycleRemaining).toEqual([]);
});

// The string "search" would itself answer includes("search") with true, so the first steps show
// that it isn't taken for a list.
test("damaged memory of the tips counts as none", () => {
  const config = {
    dashboardTipFirstStepsSeen: "search",
    dashboardTipCycleRemaining: 7,
    dashboardTipCompletedCycles: "viele",
  };
  expect(clicks(4, config)).toEqual(["context-menu", "search", "shortcuts", "wikilinks"]);
});

test.each([de, en])("every tip has a text in each language", (texts) => {
  const known = Object.keys(texts.app.tip);
  expect(DASHBOARD_TIPS.filter(({ id }) => !known.includes(id))).toEqual([]);
});
