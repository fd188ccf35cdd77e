// What the search box asks of the back end.
import { type AnswersOf, inWiki } from "../../bridge/main/registry";
import { plainRecord, text, textList, wholeNumber } from "../../wiki/main/argument-rules";
import { textsOfRevision } from "../../wiki/main/wiki-texts";
import type { SearchOptions } from "../common/channels";
import { ARCHIVED_STATUSES, NO_FILTERS } from "../common/search-filters";
import { SEARCH_FIELDS } from "../common/search-scopes";
import { getFilterOptions, rebuildIndex, searchWithDetails, speedUpSearches } from "./search";

/** The wiki that searches see, as soon as its notes are read. */
let followed: { projectPath: string; isReady: Promise<unknown> } | null = null;

/**
 * Both kinds of question go through `ready` first, so they work even if no `search:rebuildIndex`
 * came before.
 */
export const searchRequests: AnswersOf<"search"> = {
  "search:rebuildIndex": inWiki([wholeNumber("revision")], follow),
  "search:searchWithDetails": inWiki(
    [text("query", { mayBeEmpty: true }), wholeNumber("limit"), searchOptions],
    async (projectPath, query, limit, options) => {
      await ready(projectPath);
      const answer = await searchWithDetails(query, limit, options);
      // Started after the answer is known and not awaited, so it doesn't hold the answer up; a
      // failure is just logged.
      speedUpSearches().catch((error) => {
        console.error("[Vrelka Wiki] Der Suchindex konnte nicht gebaut werden:", error);
      });
      return answer;
    },
  ),
  "search:getFilterOptions": inWiki([], async (projectPath) => {
    await ready(projectPath);
    return getFilterOptions();
  }),
};

async function follow(projectPath: string, revision: number): Promise<{ applied: boolean }> {
  const reading = textsOfRevision(projectPath, revision);
  // Wrapped in an object so that, should `rebuildIndex` return a promise, `isReady` wouldn't wait
  // for it.
  const applying = reading.then((documents) => ({ result: rebuildIndex(documents) }));
  // A rebuild of the same wiki keeps the old `isReady`, so searches don't wait for it.
  if (followed?.projectPath !== projectPath) {
    const wiki = { projectPath, isReady: applying };
    followed = wiki;
    applying.catch(() => {
      // After a failure the next search reads again. The comparison spares another wiki that was
      // followed meanwhile.
      if (followed === wiki) followed = null;
    });
  }
  return (await applying).result;
}

async function ready(projectPath: string): Promise<void> {
  // Whoever searches learns of the failure.
  if (followed?.projectPath !== projectPath) follow(projectPath, 0).catch(() => {});
  // `follow` sets `followed` before its first `await`, so the new promise is already here.
  await followed?.isReady;
}

function searchOptions(value: unknown): SearchOptions {
  const { fields = SEARCH_FIELDS, filters = NO_FILTERS } = plainRecord("options")(value);
  const { category, tags, archived } = plainRecord("filters")(filters);
  const status = ARCHIVED_STATUSES.find((known) => known === archived);
  if (!status) throw new TypeError("archived ist nicht zulässig.");
  // Unknown and repeated fields drop out, and the order is that of `SEARCH_FIELDS`: "body",
  // "title", "x" become "title", "body".
  const wanted = textList("fields")(fields);
  return {
    fields: SEARCH_FIELDS.filter((field) => wanted.includes(field)),
    filters: {
      category: text("category", { mayBeEmpty: true })(category),
      tags: textList("tags")(tags),
      archived: status,
    },
  };
}
