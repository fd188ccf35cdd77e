// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from "vitest";
import { bumpTextsRevision } from "../../frame/page/filesystem";
import { render } from "../../frame/page/routes/render";
import { setCurrentRoute } from "../../frame/page/routes/route";
import { els, setProject, setTree } from "../../frame/page/state";
import { connectFeatures } from "../../frame/page/test-features";
import { loadMainWindowPage } from "../../frame/page/test-page";
import type { NoteNode, SearchDocument } from "../../wiki/common/records";
import { buildKnowledgeCareViewModel } from "../common/knowledge-care-data";
import { brokenTargetText } from "./knowledge-care";
import { calculateKnowledgeHealthScore } from "./knowledge-care-figures";
import { overviewViews } from "./overview-features";

/**
 * Hoisted above the imports, so `window.vrelkaAPI` is in place before any page module loads, and
 * `navigateTo` exists when the equally hoisted `vi.mock` factory below refers to it.
 */
const { findCareIssues, navigateTo } = vi.hoisted(() => {
  const findCareIssues = vi.fn(async (): Promise<unknown> => ({}));
  Object.assign(window, { vrelkaAPI: { texts: { findCareIssues } } });
  return { findCareIssues, navigateTo: vi.fn() };
});
vi.mock("../../frame/page/routes/router", () => ({ navigateTo }));

loadMainWindowPage();
connectFeatures({ views: overviewViews });

/**
 * Held for the whole file, so the tests empty this one element and never swap it for another.
 */
const content = els.contentScroll;
const texts = (selector: string) =>
  [...content.querySelectorAll(selector)].map(({ textContent }) => textContent);

/** Notes by title with their texts; all of them have a tag. */
async function showCare(uiDesign: string, notes: Record<string, string>): Promise<void> {
  // Every note lies directly in the folder "Haus", so the title "Brot" becomes the path
  // "Haus/Brot.md", which the opened route must show later.
  const nodes = Object.keys(notes).map((title): NoteNode => {
    const name = `${title}.md`;
    return { type: "note", name, relPath: `Haus/${name}`, frontmatter: { title, tags: ["a"] } };
  });
  const documents = nodes.map(({ relPath, frontmatter: { title } }) => ({
    relPath,
    body: notes[String(title)],
  })) as SearchDocument[];
  // The stubbed search answers with what the real builder finds in these notes, so the lists are
  // tested together with the data they get.
  findCareIssues.mockResolvedValue(buildKnowledgeCareViewModel({ notes: nodes, documents }));
  await draw(uiDesign, nodes);
}

/**
 * Awaiting this is not enough to see a result: `drawKnowledgeCare` starts its search without
 * waiting for it. That is why the tests poll with `vi.waitFor`.
 */
async function draw(uiDesign: string, nodes: NoteNode[] = []): Promise<void> {
  bumpTextsRevision();
  setProject({ path: "/wiki", config: { uiDesign } });
  // The tree must hold the same notes as the stubbed answer, because the page itself searches
  // `state.tree` for notes without tags.
  setTree([{ type: "folder", name: "Haus", relPath: "Haus", children: nodes }]);
  setCurrentRoute("#knowledge-care", { replace: true });
  await render();
}

// `drawKnowledgeCare` leaves a page standing when it finds its class in the content area. Without
// emptying, the result of the case before could be taken for the new one. Calls are cleared so
// that `navigateTo` is counted per case.
beforeEach(() => {
  content.replaceChildren();
  vi.clearAllMocks();
});

test.each([
  ["classic", "#brokenWikiLinksList", ".dr-title", "#emptyNotesList"],
  ["design2", "#brokenWikiLinksListD2", ".d2-kc-title", "#emptyNotesListD2"],
  ["design4", "#d4KcLinksList", ".d4-kc-row-title", "#d4KcContentList"],
])("%s lists what needs attention and opens it", async (design, links, title, empty) => {
  // "Plan" is missing for two notes and "Zeit" for one, so Anna and Ende are expected ahead of
  // Brot. The text of Leer is a single space, which has to count as empty.
  await showCare(design, { Brot: "[[Zeit]]", Anna: "[[Plan]]", Ende: "[[Plan]]", Leer: " " });
  await vi.waitFor(() => expect(texts(`${links} ${title}`)).toEqual(["Anna", "Ende", "Brot"]));
  expect(texts(`${empty} ${title}`)).toEqual(["Leer"]);
  expect(content.textContent).toContain("Jede Notiz besitzt mindestens ein Schlagwort.");
  // The last entry is Brot by the order checked above. The key goes to the direct child of the
  // list, since the row itself is what can be activated.
  const row = content.querySelector(`${links} > :last-child`);
  expect(row?.textContent?.match(/Zeit/g), "the missing note is named once").toHaveLength(1);
  row?.dispatchEvent(new KeyboardEvent("keydown", { key: "Enter" }));
  // Comparing all calls also proves that Enter opens the note just once. The slash of the path
  // arrives encoded as %2F, so it stays within one part of the route.
  expect(navigateTo.mock.calls).toEqual([["#note/Haus%2FBrot.md"]]);
});

test.each(["classic", "design2", "design4"])("%s says when the check failed", async (design) => {
  // The failure is logged on purpose. The spy keeps the test output quiet and lets the last line
  // check that the log entry was made.
  const log = vi.spyOn(console, "error").mockImplementation(() => {});
  findCareIssues.mockRejectedValue(new Error("weg"));
  await draw(design);
  await vi.waitFor(() =>
    expect(content.textContent).toContain("Wikilinks konnten nicht geprüft werden."),
  );
  expect(log).toHaveBeenCalled();
});

test("the score counts links and empty notes, and names one link in the singular", async () => {
  // Eight empty notes cost 2 points each and the one broken link of Anna costs 5, so 100 − 16 − 5
  // gives the 79% below.
  const empty = Object.fromEntries(Array.from({ length: 8 }, (_, index) => [`Leer ${index}`, ""]));
  await showCare("design4", { Anna: "[[Plan]]", ...empty });
  await vi.waitFor(() =>
    expect(texts(".d4-kc-score-val, .d4-kc-status-pill")).toEqual([
      "79%",
      "Handlungsbedarf · 1 defekter Link",
    ]),
  );
});

// The rows cover the plain sum (100 − 15 − 8 = 77), the floor at 0, and a wiki without notes,
// which scores 100 whatever the other counts are.
test.each([
  [10, 3, 4, 77],
  [10, 30, 0, 0],
  [0, 5, 5, 100],
])("%i notes, %i broken links and %i empty notes score %i", (notes, broken, empty, score) => {
  expect(calculateKnowledgeHealthScore(notes, broken, empty)).toBe(score);
});

test("a missing target tells how many notes want it only when there are several", () => {
  expect(brokenTargetText({ target: "Plan", targetNoteCount: 1 })).toBe("Fehlendes Ziel: Plan");
  expect(brokenTargetText({ target: "Plan", targetNoteCount: 2 })).toBe(
    "Fehlendes Ziel: Plan · in 2 Notizen verlinkt",
  );
});
