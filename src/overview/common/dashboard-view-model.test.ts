/*
 * Builds models from small notes held in memory and a clock the tests can move, then reads the
 * areas back as file names. The first entries of an area and its rest come from separate members,
 * so a helper joins them and runs the stepwise rest to its end before the whole order is compared.
 * The clock is shared by all tests here: one that moves it has to put it back.
 */
import { expect, test } from "vitest";
import { finish } from "../../basics/common/steps";
import type { FrontMatter, NoteNode } from "../../wiki/common/records";
import {
  buildDashboardViewModel,
  type DashboardViewModel,
  dashboardConfigForDesign,
} from "./dashboard-view-model";

const DAY = 86_400_000;
/**
 * Months count from zero: this is noon UTC on 20 May 2026, so the week reaches back to noon on 13
 * May.
 */
const NOW = Date.UTC(2026, 4, 20, 12);
let now = NOW;
const daysAgo = (days: number) => new Date(NOW - days * DAY).toISOString();

function note(name: string, frontmatter: FrontMatter = {}): NoteNode {
  return { type: "note", name: `${name}.md`, relPath: `A/B/${name}.md`, frontmatter };
}
const names = (notes: NoteNode[]) => notes.map(({ name }) => name.slice(0, -3)).join(" ");
const build = (notes: NoteNode[], config = {}) =>
  buildDashboardViewModel({ notes, config, now: () => now });

const recentOf = ({ recent, recentRest }: DashboardViewModel) => [
  ...recent,
  ...finish(recentRest()),
];
const allOf = ({ allFirst, allRest }: DashboardViewModel) => [...allFirst, ...finish(allRest())];

test("titles sort as a German reader expects, and equal ones keep their order", () => {
  const titles = ["Zebra", "Äpfel", "Notiz 10", "notiz 9", "apfel", "Apfel", " "];
  const notes = titles.map((title, index) => note(`${index}`, { title }));
  // Äpfel, apfel and Apfel compare as equal and stay as given, 1 4 5; by number, notiz 9 comes
  // before Notiz 10.
  const all = allOf(build(notes));
  // The blank title goes by its file, "6".
  expect(names(all)).toBe("6 1 4 5 3 2 0");
});

test("the first ten of many are those of the whole order", () => {
  // Each title occurs three times and each date six times. The cut after ten falls among the three
  // of Titel 3, the cut after four among the newest six, so ties broken differently in the two
  // parts would show.
  const notes = Array.from({ length: 300 }, (_, index) =>
    note(`${index}`, { title: `Titel ${(index * 37) % 100}`, modified: daysAgo((index * 7) % 50) }),
  );
  const model = build(notes);
  const { recent } = model;
  const byTitle = notes.toSorted((one, other) =>
    String(one.frontmatter.title).localeCompare(String(other.frontmatter.title), "de", {
      numeric: true,
    }),
  );
  expect(allOf(model)).toEqual(byTitle);
  expect(model.allFirst).toHaveLength(10);
  const byDate = notes.toSorted((one, other) =>
    String(other.frontmatter.modified).localeCompare(String(one.frontmatter.modified)),
  );
  expect(recentOf(model)).toEqual(byDate);
  expect(recent).toHaveLength(4);
});

test("the newest change comes first, then the creation, then notes without a date", () => {
  const notes = [
    note("ohne"),
    note("alt", { modified: daysAgo(9), created: daysAgo(1) }),
    note("angelegt", { created: daysAgo(2) }),
    note("neu", { modified: daysAgo(1), pinned: true }),
    note("ruht", { modified: daysAgo(0), pinned: true, archived: true }),
    note("doch da", { modified: daysAgo(3), pinned: true, archived: "nein" }),
  ];
  const model = build(notes);
  const { pinned, stats } = model;
  // The creation of "alt" a day ago is ignored, since its change nine days ago takes precedence.
  expect(names(recentOf(model))).toBe("neu angelegt doch da alt ohne");
  expect(names(pinned)).toBe("neu doch da");
  expect(stats.editedThisWeek).toBe(3);
});

test("a week has seven days to the millisecond, whoever wrote the date", () => {
  const limit = NOW - 7 * DAY;
  // The limit itself counts, as does a date three days ahead: there is no upper bound.
  const counted = [new Date(limit).toISOString(), limit, "2026-05-14", daysAgo(-3)];
  // The last three parse to NaN, which fails the comparison with the limit.
  const passed = [new Date(limit - 1).toISOString(), limit - 1, "irgendwann", "", null];
  const count = (dates: unknown[]) =>
    build(dates.map((modified) => note("n", { modified }))).stats.editedThisWeek;
  expect([count(counted), count(passed)]).toEqual([counted.length, 0]);

  const { stats } = build([note("n", { modified: limit })]);
  expect(stats.editedThisWeek).toBe(1);
  // The same `stats` object is read again: its figure follows the clock without a new build.
  now += 1;
  expect(stats.editedThisWeek).toBe(0);
  now = NOW;
});

test("saved sizes and areas count only where they are possible", () => {
  const saved = {
    dashboardSections: [{ key: "all", enabled: false }, { key: "foo" }, null, { key: "stats" }],
    dashboardRecentCount: 5,
    dashboardAllCount: 20,
    dashboardPinnedCount: "10",
  };
  const model = build([], saved);
  expect(model.sections.map(({ key }) => key)).toEqual(["all", "stats", "pinned", "recent"]);
  expect(model.sections[0]?.enabled).toBe(false);
  // 5 is no option for recent notes, and the text "10" is not the number 10, so both fall back to
  // their standard.
  expect([model.recentCount, model.allCount, model.pinnedCount]).toEqual([4, 20, 5]);
  expect(dashboardConfigForDesign({ ...saved, wikiName: "Haus" })).toEqual({ wikiName: "Haus" });
});
