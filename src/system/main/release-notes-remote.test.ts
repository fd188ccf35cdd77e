/*
 * Checks how published notes are fetched and turned into plain text, with a fake `fetch` in place
 * of the network. Most tests set one answer and compare the whole result or null; the last ones
 * call the parser directly to measure its processor time and its limits.
 */
import { beforeEach, expect, it, vi } from "vitest";
import { fetchReleaseNotes, parseBody } from "./release-notes-remote";

// The build normally sets these two. They are read as parameter defaults at the time of a call, so
// stubbing them after the import is early enough.
vi.stubGlobal("APPLICATION_HOMEPAGE", "https://codeberg.org/vrelka/wiki");
vi.stubGlobal("APPLICATION_UPDATE_FEED", "");
const fetchImpl = vi.fn<typeof fetch>();
const notes = (version = "2.9.3") => fetchReleaseNotes(version, { fetchImpl });
const answer = (release: unknown) => fetchImpl.mockResolvedValue(Response.json(release));

/**
 * "verloren" is a bullet before any section and is dropped; "LEER" holds nothing but a rule and is
 * dropped too. That same rule before "English" marks the start of the second language.
 */
const BODY = `# Vrelka-Wiki 2.9.3
Eine [kleine](https://a.example/(x)) Version.
- verloren

## ✨ NEU
- **\`Suche\`**: findet \`alles\`
Ohne Strich

## LEER
---

### English
## NEW
* Search`;

beforeEach(() => fetchImpl.mockReset());

it("reads both languages of a published version as plain text", async () => {
  answer({ body: BODY });
  expect(await notes("v2.9.3 ")).toEqual({
    version: "2.9.3",
    url: "https://codeberg.org/vrelka/wiki/releases",
    de: {
      intro: "Eine kleine Version.",
      sections: [{ title: "✨ NEU", items: ["Suche: findet alles", "Ohne Strich"] }],
    },
    en: { intro: "", sections: [{ title: "NEW", items: ["Search"] }] },
  });
  const address = "https://codeberg.org/api/v1/repos/vrelka/wiki/releases/tags/v2.9.3";
  expect(fetchImpl.mock.lastCall?.[0]).toBe(address);
});

it.each([
  ["a draft", { body: BODY, draft: true }],
  ["no text", { body: 1 }],
  ["nothing but an intro", { body: "Nur Text" }],
  ["too much", { body: `${BODY}${"x".repeat(262_144)}` }],
])("takes %s for no notes", async (_name, release) => {
  answer(release);
  expect(await notes()).toBeNull();
});

it("asks for plain versions alone, and follows to no other server", async () => {
  // Both fail the version pattern, so no request is made.
  expect([await notes("2.9"), await notes("2.9.3/../x")]).toEqual([null, null]);
  expect(fetchImpl).not.toHaveBeenCalled();
  const headers = { location: "https://b.example/" };
  fetchImpl.mockResolvedValue(new Response(null, { status: 302, headers }));
  expect(await notes()).toBeNull();
  expect(fetchImpl).toHaveBeenCalledOnce();
});

it.each(["[", "[a](", "**a", "`a\n", "## English\n\n", "---\n", "- [a](b(\n"])(
  "is not kept busy by %j",
  (part) => {
    // Processor time is in microseconds, so the bound is 0.2 seconds, and waiting for other
    // processes does not count.
    const started = process.cpuUsage();
    parseBody(`## A\n- b\n${part.repeat(262_144 / part.length)}`);
    expect(process.cpuUsage(started).user).toBeLessThan(200_000);
  },
);

it("keeps to its limits", () => {
  // Every limit is passed by a little: 31 sections, 101 items, 900 characters. The 3162 lines stay
  // below the limit of 5000, so that one does not interfere.
  const section = `## A\n${`- ${"x".repeat(900)}\n`.repeat(101)}`;
  const sections = parseBody(section.repeat(31))?.de.sections;
  expect(sections).toHaveLength(30);
  expect(sections?.[0]?.items).toHaveLength(100);
  expect(sections?.[0]?.items[0]).toHaveLength(800);
});
