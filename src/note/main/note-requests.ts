// What the page of a note asks about the other notes.

import { inTurns } from "../../basics/common/steps";
import { type AnswersOf, inWiki } from "../../bridge/main/registry";
import { backlinkSnippet } from "../../editor/common/excerpt";
import { findNotesLinkingToTitle, readLinksInSteps } from "../../editor/common/wikilink-refs";
import type { SearchDocument } from "../../wiki/common/records";
import { text, textList, wholeNumber } from "../../wiki/main/argument-rules";
import { textsOfRevision } from "../../wiki/main/wiki-texts";
import type { LinkingNote } from "../common/channels";
import { rankNotes } from "../common/note-ranking";

/**
 * Limits the list, not the count: 20 matches give 8 notes and a `count` of 20.
 */
const MOST_SUGGESTIONS = 8;
const revisionRule = wholeNumber("revision");

/**
 * The rules in each list stand in the order in which the handler takes its arguments after
 * `projectPath`.
 */
export const noteRequests: AnswersOf<"note"> = {
  "note:findLinkingNotes": inWiki(
    [revisionRule, text("relPath"), textList("titles")],
    async (projectPath, revision, relPath, titles) => {
      const documents = await textsOfRevision(projectPath, revision);
      await inTurns(readLinksInSteps(documents));
      // Keyed by path, so a note that links to several of the titles is listed once. A Map keeps
      // the order of insertion: the matches of the first title lead.
      const notes = new Map<string, LinkingNote>();
      for (const title of titles) {
        for (const document of findNotesLinkingToTitle(documents, relPath, title)) {
          // The first title that matches decides the snippet. For "Brot" and "Teig", a note with
          // links to both keeps the one made for "Brot".
          if (!notes.has(document.relPath)) {
            notes.set(document.relPath, linkingNote(document, title));
          }
        }
      }
      return [...notes.values()];
    },
  ),
  "note:suggestNotes": inWiki(
    [revisionRule, text("query"), textList("recentRelPaths")],
    async (projectPath, revision, query, recentRelPaths) => {
      const documents = await textsOfRevision(projectPath, revision);
      const ranked = rankNotes(documents, query, recentRelPaths);
      const notes = ranked
        .slice(0, MOST_SUGGESTIONS)
        .map(({ relPath, title, category }) => ({ relPath, title, category }));
      return { notes, count: ranked.length };
    },
  ),
};

/** Its folder, or what its front matter says where it lies in none. */
function linkingNote(document: SearchDocument, linkedTitle: string): LinkingNote {
  const { relPath, title, body, categoryPath, mainCategory, subCategory } = document;
  // An empty `categoryPath` falls through to the front matter: "Haus" and "Garten" give "Haus /
  // Garten", one of them alone stands without the slash, and neither gives an empty string.
  const category = categoryPath || [mainCategory, subCategory].filter(Boolean).join(" / ");
  return { relPath, title, category, snippet: backlinkSnippet(body, linkedTitle) };
}
