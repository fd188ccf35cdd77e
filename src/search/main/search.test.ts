/*
 * Runs one set of six notes through searchWithDetails twice, first against the plain texts and
 * then against the word index, and expects the same answers from both. Further cases cover
 * snippets, the mapping of matches back to the original text, and changes to the wiki. The search
 * module keeps its state between tests, so each group loads its own notes with rebuildIndex before
 * it searches. The order of the two runs matters: once speedUpSearches has run, the index stays in
 * use until a wiki without known notes, or too many old versions, replaces it.
 */
import { beforeEach, describe, expect, it } from "vitest";
import type { SearchDocument } from "../../wiki/common/records";
import { normalizeForDisplay } from "../common/fold";
import { NO_FILTERS } from "../common/search-filters";
import { SEARCH_SCOPES } from "../common/search-scopes";
import { findDisplayMatch } from "./excerpt";
import {
  getFilterOptions,
  rebuildIndex,
  rebuildIndexAhead,
  searchWithDetails,
  speedUpSearches,
} from "./search";

/**
 * The first two parts of the path become the category, so "Reise/Hotels/1" gets "Reise / Hotels".
 * The title falls back to the path, which makes parts of the path findable as title words.
 */
function note(relPath: string, fields: Partial<SearchDocument> = {}): SearchDocument {
  const [mainCategory = "", subCategory = ""] = relPath.split("/");
  return {
    relPath,
    title: relPath,
    body: "",
    tags: [],
    icon: "",
    category: "",
    mainCategory,
    subCategory,
    categoryPath: `${mainCategory} / ${subCategory}`,
    archived: false,
    modified: null,
    created: null,
    ...fields,
  };
}

/**
 * The last character of each path names the note in the expected strings. Note 6 carries the text
 * "true" instead of a boolean and has to count as not archived.
 */
const NOTES = [
  note("Reise/Hotels/1", { title: "Notizen zum Hotel in Wien", tags: ["wien", "teuer"] }),
  note("Reise/Hotels/2", { title: "Hotel", body: "Ein Hotelzimmer an der Straße. E-Mail: a@b.de" }),
  note("Reise/Hotels/3", { title: "Gut", body: "Das Hotel. Ein Hotel wie kein Hotel, Hotel." }),
  note("Reise/Bahn/4", { title: "Über Zimmer", body: "Zug nach Wien", tags: ["wien"] }),
  note("Reise/Bahn/5", { title: "Alt", body: "Hotel Wien", archived: true }),
  note("Reise/Bahn/6", { title: "Kein Ja", archived: "true" as unknown as boolean }),
];

async function paths(query: string, options?: Parameters<typeof searchWithDetails>[2]) {
  // One string keeps both the hits and their order: "213" means note 2 first, then 1, then 3.
  const { results } = await searchWithDetails(query, 30, options);
  return results.map((result) => result.relPath.at(-1)).join("");
}

describe.each([
  ["in the texts", async () => {}],
  ["by the index", speedUpSearches],
])("finding notes %s", (_, prepare) => {
  beforeEach(async () => {
    await rebuildIndex(NOTES);
    await prepare();
  });

  // For "hotel", notes 2 and 1 lead because the word is in their titles, and the shorter title
  // wins. "zimmer" also finds "Hotelzimmer", but after the note where it begins a word; "zi" is
  // below the three letters needed for matches within words.
  it.each([
    ["hotel", undefined, "213"],
    ["zimmer", undefined, "42"],
    ["zi", undefined, "4"],
    ["uber", undefined, "4"],
    ["STRASSE", undefined, "2"],
    ["wien hotel", undefined, "1"],
    ["hotel rei", undefined, "312"],
    ["telzim an", undefined, "2"],
    ["e-mail", undefined, "2"],
    ["a@b", undefined, "2"],
    ["hotel", "body", "32"],
    ["wien", "tags", "14"],
    ["hotel", "categories", "312"],
    ["hotel", "title", "21"],
    ["", undefined, ""],
    ["xyz", undefined, ""],
  ] as const)("%j in %s gives %j", async (query, scope, expected) => {
    expect(await paths(query, { fields: SEARCH_SCOPES[scope ?? "all"] })).toBe(expected);
  });

  // A category counts only as the whole path, so "Reise" finds nothing. Without query and filters
  // the answer stays empty instead of listing the wiki.
  it.each([
    ["", { tags: ["wien"] }, "14"],
    ["", { tags: ["wien", "teuer"] }, "1"],
    ["wien", { archived: "archived" }, "5"],
    ["wien", { archived: "all" }, "145"],
    ["", { category: "Reise / Bahn" }, "46"],
    ["", { category: "Reise" }, ""],
    ["", {}, ""],
  ] as const)("%j with the filters %j gives %j", async (query, filters, expected) => {
    const all = { ...NO_FILTERS, ...filters, tags: [...("tags" in filters ? filters.tags : [])] };
    expect(await paths(query, { filters: all })).toBe(expected);
  });

  it("tells whether there are more notes than asked for", async () => {
    expect(await searchWithDetails("hotel", 3)).toMatchObject({ hasMore: false });
    // Three notes match, and the search asks for one more than the limit, so the third shows that
    // there is more.
    const two = await searchWithDetails("hotel", 2);
    expect(two).toMatchObject({ hasMore: true, results: { length: 2 } });
  });

  it("offers the categories and tags of all notes", () => {
    expect(getFilterOptions()).toEqual({
      categories: ["Reise / Bahn", "Reise / Hotels"],
      tags: ["teuer", "wien"],
    });
  });
});

describe("excerpts", () => {
  it("shows the surroundings of the first match without marks", async () => {
    const body = `${"a ".repeat(80)}**🚀 [[Ziel|U\u0308ber]]** [x](y) ${"b ".repeat(80)}`;
    await rebuildIndex([note("a/b/1", { body }), note("a/b/2", { body: "# Kurz" })]);
    const snippets = async (query: string) =>
      (await searchWithDetails(query)).results.map((result) => result.snippet);
    const [snippet] = await snippets("uber");
    // The heading, link and bold marks are gone, while the decomposed umlaut keeps its two code
    // units.
    expect(snippet).toMatch(/^…a( a)+ 🚀 U\u0308ber x( b)+…$/);
    // Note 2 matches by its title "a/b/2" and ranks second, because note 1 holds the word far more
    // often. Its body has no match, so the snippet shows the body's beginning.
    expect((await snippets("a"))[1]).toBe("Kurz");
  });

  it("covers whole characters", () => {
    const body = "🚀 Große U\u0308bung";
    const match = (query: string) => {
      const found = findDisplayMatch(body, normalizeForDisplay(body), query);
      return found && body.slice(found.start, found.end);
    };
    // Folding changes lengths: "gross" has five letters but covers the four of "Groß". When the
    // whole query is not found, a single word of it can still give the place.
    expect([match("gross"), match("uB"), match("fehlt übung"), match("x")]).toEqual([
      "Groß",
      "U\u0308b",
      "U\u0308bung",
      undefined,
    ]);
  });
});

describe("following the wiki", () => {
  beforeEach(async () => {
    await rebuildIndex(NOTES);
    await speedUpSearches();
  });

  it("finds what was added and loses what is gone, without another order", async () => {
    // Notes are recognised by object identity, so a changed note has to be a new object, while
    // NOTES[2] is passed on as it was.
    const changed = { ...(NOTES[3] as SearchDocument), body: "Jetzt mit Neuwort" };
    const archived = { ...(NOTES[0] as SearchDocument), archived: true };
    await rebuildIndex([archived, ...NOTES.slice(2, 3), changed, note("a/b/9")]);
    expect(await paths("neuw")).toBe("4");
    expect(await paths("zug")).toBe("");
    expect(await paths("hotel")).toBe("3");
    const filters = { ...NO_FILTERS, archived: "all", category: "a / b" } as const;
    expect(await paths("", { filters })).toBe("9");
  });

  it("applies only the newest of overlapping changes, also while the index is built", async () => {
    const seven = note("a/b/7", { title: "Sieben" });
    // Neither call is awaited before the other starts, so the second overtakes the first while it
    // is still reading.
    const first = rebuildIndex([...NOTES, note("a/b/8", { title: "Siebenacht" })]);
    const second = rebuildIndex([seven, ...NOTES]);
    expect(await Promise.all([first, second])).toEqual([{ applied: false }, { applied: true }]);
    expect(await paths("sieben")).toBe("7");

    await rebuildIndex([seven]);
    const building = speedUpSearches();
    await rebuildIndex([note("a/b/6", { title: "Sechs" })]);
    await building;
    // This has no effect, since reading ahead counts only before the first change.
    await rebuildIndexAhead([seven]);
    expect([await paths("sieben"), await paths("sechs")]).toEqual(["", "6"]);
  });
});
