/*
 * Holds the start pages' shared texts to their exact German wording and checks that names and
 * titles come out escaped wherever markup is built. The greeting depends on the clock, so each of
 * its cases fakes the time, and the real timers return after every test. The last test also
 * registers a Dutch pack and switches to it; as the language is shared state, it goes back to
 * German at the end.
 */
import { afterEach, expect, test, vi } from "vitest";
import { registerLanguagePacks, setLanguage } from "../../i18n/page/i18n";
import type { FrontMatter, NoteNode } from "../../wiki/common/records";
import {
  continueWorkingParts,
  dashboardContextLineText,
  dashboardSubLineText,
  greetingFor,
  noteTagLabel,
} from "./dashboard-texts";

afterEach(() => {
  vi.useRealTimers();
});

const note = (relPath: string, frontmatter: FrontMatter = {}): NoteNode => ({
  type: "note",
  name: relPath.split("/").at(-1) ?? "",
  relPath,
  frontmatter,
});

test.each([
  [4, "Guten Abend"],
  [5, "Guten Morgen"],
  [11, "Guten Tag"],
  [18, "Guten Abend"],
])("at %i o'clock the greeting is %s", (hour, greeting) => {
  // Built from local parts, as the greeting reads the local hour; the machine's time zone then
  // makes no difference.
  vi.useFakeTimers({ now: new Date(2026, 4, 20, hour) });
  // A name of blanks is trimmed to nothing and must leave no comma behind.
  expect([greetingFor("  "), greetingFor(" <Haus> ")]).toEqual([
    greeting,
    `${greeting}, &lt;Haus&gt;`,
  ]);
});

test.each([
  [1, 9, "Du hast diese Woche 1 Seite bearbeitet."],
  [3, 9, "Du hast diese Woche 3 Seiten bearbeitet."],
  [0, 1, "1 Notiz insgesamt."],
  [0, 9, "9 Notizen insgesamt."],
])("%i pages edited of %i notes", (edited, total, line) => {
  expect(dashboardSubLineText(edited, total)).toBe(line);
});

test("a note's label names its category and two of its tags", () => {
  const tags = ["Bahn", "Hotel", "Budget"];
  expect(noteTagLabel(note("Urlaub/Reisen/n.md", { tags }))).toBe("Reisen · Bahn, Hotel");
  // A note at the root has no category, so the dot goes too.
  expect(noteTagLabel(note("n.md", { tags }))).toBe("Bahn, Hotel");
  expect(noteTagLabel(note("n.md"))).toBe("");
});

test("the way back to the last note names all of its title, as text", () => {
  const html = dashboardContextLineText(note("A/n.md", { title: "Plan: <Haus>" }));
  expect(html).toContain(">Weiterarbeiten:</span>");
  expect(html).toContain(">Plan: &lt;Haus&gt;</strong>");
  expect(dashboardContextLineText(undefined)).toBe("");

  // The title may follow or precede the words; both orders must give the same prefix.
  for (const text of ["Verder met {title}", "{title} Verder met"]) {
    registerLanguagePacks([{ code: "nl", appEntries: { "home.continueWorking": text } }]);
    setLanguage("nl");
    const parts = continueWorkingParts(note("A/n.md", { title: "Plan: Haus" }));
    expect(parts).toEqual({ prefix: "Verder met", title: "Plan: Haus" });
  }
  setLanguage("de");
});
