// What the overviews tell of all texts. Each version of a note is looked through once.

import { inTurns } from "../../basics/common/steps";
import { type AnswersOf, inWiki } from "../../bridge/main/registry";
import { excerptOf } from "../../editor/common/excerpt";
import { stripMarkdownSyntax } from "../../editor/common/markdown-text";
import { countWikiLinks } from "../../editor/common/wikilink-refs";
import type { SearchDocument } from "../../wiki/common/records";
import { textList, wholeNumber } from "../../wiki/main/argument-rules";
import { listNotes, textsOfRevision } from "../../wiki/main/wiki-texts";
import {
  type KnowledgeCareViewModel,
  searchKnowledgeCareIssues,
} from "../common/knowledge-care-data";

/**
 * Answers questions about the notes of a wiki as they stand in one revision: broken links and
 * empty notes, totals of links and words, and short excerpts. A handler fetches the documents with
 * textsOfRevision, then adds up a number per note, picks excerpts or asks for the care issues. The
 * counts and the issues are remembered in weak maps keyed by object identity, so a result is
 * reused while the same document or the same array is handed in again.
 */
type Texts = readonly SearchDocument[];

const EXCERPT_LENGTH = 60;

/**
 * Holds the promise rather than the finished result, so a request that comes while the search is
 * still running shares it.
 */
const careIssues = new WeakMap<Texts, Promise<KnowledgeCareViewModel>>();
const revisionRule = wholeNumber("revision");

const linksOf = rememberedCount(({ body }) => countWikiLinks(body));
/**
 * Splitting leaves empty strings at the ends, which the filter drops: " one two " gives four parts
 * and counts as 2, and a blank body counts as 0.
 */
const wordsOf = rememberedCount(
  ({ body }) => stripMarkdownSyntax(body).split(/\s+/).filter(Boolean).length,
);

export const overviewRequests: AnswersOf<"overview"> = {
  "overview:findCareIssues": inWiki([revisionRule], async (projectPath, revision) => {
    const { brokenLinks, emptyNotes } = await findCareIssues(projectPath, revision);
    return { brokenLinks, emptyNotes };
  }),
  "overview:countCareIssues": inWiki([revisionRule], async (projectPath, revision) => {
    // Adds the lengths of three lists, so a note that stands in two of them counts twice: 2 broken
    // links, 3 untagged and 1 empty note make 6.
    const found = await findCareIssues(projectPath, revision);
    return found.brokenLinks.length + found.notesWithoutTags.length + found.emptyNotes.length;
  }),
  "overview:countLinks": inWiki([revisionRule], async (projectPath, revision) =>
    sum(await textsOfRevision(projectPath, revision), linksOf),
  ),
  "overview:countWords": inWiki([revisionRule], async (projectPath, revision) => {
    const documents = await textsOfRevision(projectPath, revision);
    // Words of archived notes are left out, while the link count above takes the archived ones
    // too.
    return sum(
      documents.filter(({ archived }) => !archived),
      wordsOf,
    );
  }),
  "overview:readExcerpts": inWiki(
    [revisionRule, textList("relPaths")],
    async (projectPath, revision, relPaths) => {
      const wanted = new Set(relPaths);
      const documents = await textsOfRevision(projectPath, revision);
      const excerpts = new Map(
        documents
          .filter(({ relPath }) => wanted.has(relPath))
          .map((document) => [document.relPath, excerptFrom(document)]),
      );
      // The page matches answers to paths by index, so the answer keeps the order and length of
      // relPaths, with an empty string for a path that has no document.
      return relPaths.map((relPath) => excerpts.get(relPath) ?? "");
    },
  ),
};

/** New notes begin with their title, which stands beside the excerpt already. */
const excerptFrom = ({ title, body }: Pick<SearchDocument, "title" | "body">): string =>
  excerptOf(body, EXCERPT_LENGTH, title);

async function findCareIssues(
  projectPath: string,
  revision: number,
): Promise<KnowledgeCareViewModel> {
  const documents = await textsOfRevision(projectPath, revision);
  const known = careIssues.get(documents);
  if (known) return known;
  // Nothing is awaited between the lookup and the set below, so two calls with the same array
  // cannot both start a search.
  const notes = listNotes(projectPath);
  const issues = inTurns(searchKnowledgeCareIssues({ notes, documents }));
  careIssues.set(documents, issues);
  return issues;
}

function rememberedCount(count: (document: SearchDocument) => number) {
  const counts = new WeakMap<SearchDocument, number>();
  return (document: SearchDocument): number => {
    // A remembered 0 is kept as well, since ?? counts again on undefined but not on 0.
    const known = counts.get(document) ?? count(document);
    counts.set(document, known);
    return known;
  };
}

function sum(documents: Texts, countOf: (document: SearchDocument) => number): Promise<number> {
  function* add() {
    let all = 0;
    for (const document of documents) {
      all += countOf(document);
      yield;
    }
    return all;
  }
  return inTurns(add());
}
