// What plugins may ask about the notes. A hidden note is no result, no link's source or target, and
// makes no difference in any message.

import { isRecord } from "../../../basics/common/objects";
import { extractWikiLinks, findSimilarTitles } from "../../../editor/common/wikilink-edits";
import { foldTitle, maskCodeRegions, titlesLinkedFrom } from "../../../editor/common/wikilink-refs";
import { tMain } from "../../../i18n/main/i18n-main";
import type { SearchDocument } from "../../../wiki/common/records";
import { findByPath, normalizePath } from "./access-rules";
import { PluginGateError } from "./plugin-services";
import { extractTasks, type TaskLine } from "./task-lines";

export const MAX_LISTED_NOTES = 5000;
/**
 * In code units, like the length of a string.
 */
export const MAX_READ_CHARS = 30_000;
const MAX_TASKS = 500;
const MAX_SEARCH_RESULTS = 20;
const SNIPPET_CHARS = 180;

/**
 * The id joins path and line, as in "Haus/Plan.md:4", so it changes when the note moves or lines
 * are added above the task.
 */
export type PluginTask = Omit<TaskLine, "lineIndex"> & {
  id: string;
  path: string;
  noteTitle: string;
  category: string;
  lineIndex: number;
  /** Those of the note. */
  tags: string[];
};

/** `visibleDocs` is asked after the parameters have been checked. */
export function createNoteQueries(visibleDocs: () => Promise<SearchDocument[]>) {
  return {
    // Adds up points for each token, and one token that occurs anywhere is enough. For "konto
    // geld", a note "Konto" in "Haus/Geld" with "Konto" in its body gets 5 + 1 for the first token
    // and 2 for the second, 8 in all.
    async search(params: unknown) {
      const query = isRecord(params) ? params.query : undefined;
      if (typeof query !== "string" || query === "" || query.length > 200) {
        throw badRequest(tMain("err.pl.badQuery"));
      }
      const limit = limitOption(optionsObject(params).limit, 8, MAX_SEARCH_RESULTS);
      const tokens = searchTokens(query);
      // Signs or single letters alone leave no token; that is an empty result, not an error, and
      // the notes aren't even read.
      if (tokens.length === 0) return [];
      const scored = (await visibleDocs()).map((document) => {
        const { title, tags, place } = foldedFields(document);
        const body = foldText(document.body);
        let score = 0;
        for (const token of tokens) {
          if (title.includes(token)) score += 5;
          if (tags.some((tag) => tag.includes(token))) score += 3;
          if (place.includes(token)) score += 2;
          if (body.includes(token)) score += 1;
        }
        return { document, score };
      });
      return best(scored, limit, ({ relPath }) => relPath).map((document) => ({
        path: document.relPath,
        title: document.title,
        category: placeOf(document),
        tags: textTags(document).slice(0, 10),
        snippet: makeSnippet(document, tokens),
      }));
    },

    // Gives at most the first 30,000 code units of the body; `truncated` tells that there is more.
    async read(params: unknown) {
      const path = isRecord(params) ? params.path : undefined;
      if (typeof path !== "string" || path.length > 500) throw badRequest(tMain("err.pl.badPath"));
      // A path that can't be normalized, a missing note and a hidden one all end in the same
      // answer, so a plugin can't tell them apart.
      const document = normalizePath(path) === null ? null : findByPath(await visibleDocs(), path);
      if (!document) throw notFound();
      return {
        path: document.relPath,
        title: document.title,
        category: placeOf(document),
        tags: textTags(document).slice(0, 20),
        body: document.body.slice(0, MAX_READ_CHARS),
        truncated: document.body.length > MAX_READ_CHARS,
      };
    },

    // Keeps the order of the documents and gives the category fields one by one, where the other
    // answers have a single place.
    list: async () =>
      (await visibleDocs()).slice(0, MAX_LISTED_NOTES).map((document) => ({
        path: document.relPath,
        title: document.title,
        category: document.category,
        mainCategory: document.mainCategory,
        categoryPath: document.categoryPath,
        tags: textTags(document),
        archived: document.archived === true,
        created: isoText(document.created),
        modified: isoText(document.modified),
      })),

    async getBacklinks(params: unknown) {
      const options = optionsObject(params);
      const limit = limitOption(options.limit, 20, 50);
      const message = tMain("err.pl.badPathOrTitle");
      const path = optionalText(options.path, 500, message);
      const title = optionalText(options.title, 500, message);
      if (!path && !title) throw badRequest(tMain("err.pl.needPathOrTitleKey"));
      const documents = await visibleDocs();
      const wanted = foldTitle(title);
      // The path wins when both are given. Of several notes with the same title, the first is
      // taken.
      const target = path
        ? findByPath(documents, path)
        : documents.find((document) => foldTitle(document.title) === wanted);
      if (!target) throw notFound();
      // Links name titles and not paths, so from here on only the title counts, even if the note
      // was asked for by path.
      const folded = foldTitle(target.title);
      const backlinks = [];
      for (const document of documents) {
        if (document === target || !titlesLinkedFrom(document).includes(folded)) continue;
        const links = extractWikiLinks(document.body).filter(
          (link) => foldTitle(link.target) === folded,
        );
        // Each linking note appears once, with its first link and the number of all: three links
        // from one note are one entry with a count of 3. The limit therefore counts notes.
        const [first] = links;
        if (!first) continue;
        backlinks.push({
          path: document.relPath,
          title: document.title,
          category: placeOf(document),
          line: first.line,
          snippet: first.snippet,
          count: links.length,
        });
        if (backlinks.length === limit) break;
      }
      return { target: { path: target.relPath, title: target.title }, backlinks };
    },

    async getBrokenLinks(params: unknown) {
      const options = optionsObject(params);
      const limit = limitOption(options.limit, 30, 100);
      const path = optionalText(options.path, 500, tMain("err.pl.badPath"));
      const documents = await visibleDocs();
      // Three outcomes: undefined without a path, which means all notes; null for a path that no
      // visible note has; otherwise the one note to check.
      const only = path ? findByPath(documents, path) : undefined;
      if (only === null) throw notFound();
      // Built from visible notes only, so a link to a hidden note looks broken just like one to a
      // note that doesn't exist.
      const known = new Set(documents.map(({ title }) => foldTitle(title)));
      const brokenLinks = [];
      for (const document of only ? [only] : documents) {
        if (titlesLinkedFrom(document).every((title) => known.has(title))) continue;
        for (const { target, raw, line, snippet } of extractWikiLinks(document.body)) {
          if (known.has(foldTitle(target))) continue;
          brokenLinks.push({
            sourcePath: document.relPath,
            sourceTitle: document.title,
            target,
            raw,
            line,
            snippet,
            suggestions: findSimilarTitles(target, documents, 3).map(({ title, relPath }) => ({
              title,
              path: relPath,
            })),
          });
          // The limit counts links here, so it can end the search in the middle of a note.
          if (brokenLinks.length === limit) return { brokenLinks };
        }
      }
      return { brokenLinks };
    },

    async suggestLinkTargets(params: unknown) {
      const options = optionsObject(params);
      const limit = limitOption(options.limit, 15, 50);
      const query = optionalText(options.query, 200, tMain("err.pl.badQuery"));
      const path = optionalText(options.path, 500, tMain("err.pl.badPath"));
      if (!query && !path) throw badRequest(tMain("err.pl.needQueryOrPath"));
      const documents = await visibleDocs();
      const source = path ? findByPath(documents, path) : undefined;
      if (source === null) throw notFound();
      // Without a source this leaves out nothing; with one, a note is never suggested as a target
      // for itself.
      const candidates = documents.filter((document) => document !== source);
      const mentioned = source ? mentionedTitles(source, candidates) : new Set<SearchDocument>();
      // A query decides alone which notes are found; the path then only leaves out its own note
      // and fills `mentionedInText`. Without a query there must have been a path, and a path
      // without a note has thrown above, so the source is there.
      const found = query
        ? matchingTitles(query, candidates, limit)
        : relatedNotes(source as SearchDocument, candidates, mentioned, limit);
      return {
        suggestions: found.map((document) => ({
          title: document.title,
          path: document.relPath,
          category: placeOf(document),
          tags: textTags(document).slice(0, 10),
          mentionedInText: mentioned.has(document),
        })),
      };
    },

    async getTasks(): Promise<{ tasks: PluginTask[]; truncated?: true }> {
      const documents = (await visibleDocs()).filter(({ archived }) => archived !== true);
      const all = documents.flatMap((document) =>
        tasksOf(document).map((task) => ({ document, task })),
      );
      const isCut = all.length > MAX_TASKS;
      // All tasks keep the order of their notes as long as they fit. Only when there are more than
      // 500 are they sorted first, so that the cut takes finished tasks before open ones.
      const tasks = (isCut ? all.toSorted(byUrgency).slice(0, MAX_TASKS) : all).map(
        ({ document, task: { lineIndex, ...task } }) => ({
          id: `${document.relPath}:${lineIndex}`,
          path: document.relPath,
          noteTitle: document.title,
          category: placeOf(document),
          ...task,
          lineIndex,
          tags: textTags(document),
        }),
      );
      return isCut ? { tasks, truncated: true } : { tasks };
    },
  };
}

export function badRequest(message: string): PluginGateError {
  return new PluginGateError("BAD_REQUEST", message);
}

/**
 * One message for every case, so it can't reveal that a hidden note exists.
 */
export function notFound(): PluginGateError {
  return new PluginGateError("NOT_FOUND", tMain("err.pl.noteNotFound"));
}

/**
 * Missing parameters count as no options, but anything else that isn't a record is refused.
 */
export function optionsObject(params: unknown): Record<string, unknown> {
  if (params === undefined || params === null) return {};
  if (isRecord(params)) return params;
  throw badRequest(tMain("err.plugin.badRequest"));
}

/** Only an absent limit takes the default. */
function limitOption(value: unknown, fallback: number, max: number): number {
  if (value === undefined) return fallback;
  // `Number.isInteger` converts nothing, so "5" and null are refused as well as 0 and 2.5.
  if (Number.isInteger(value) && Number(value) >= 1 && Number(value) <= max) return Number(value);
  throw badRequest(tMain("err.pl.badLimit", { max }));
}

/** A blank text counts as absent; any other is taken as it is. */
function optionalText(value: unknown, max: number, message: string): string {
  if (value === undefined) return "";
  if (typeof value !== "string" || value.length > max) throw badRequest(message);
  return value.trim() === "" ? "" : value;
}

/**
 * Only the best step that fits counts. For "geld", the title "Geld" gets 100, "Geldsorgen" 80 and
 * "Mein Geld" 60. For "geld haus", "Haus und Geld" gets 45 because it has both words, and "Geld"
 * alone 35.
 */
function matchingTitles(
  query: string,
  candidates: SearchDocument[],
  limit: number,
): SearchDocument[] {
  const wanted = foldTitle(query);
  const tokens = searchTokens(query);
  // The weakest reason, for misspelt queries: it counts only where nothing else has matched.
  const similar = new Set(findSimilarTitles(query, candidates, limit));
  const scored = candidates.map((document) => {
    const title = foldTitle(document.title);
    const { tags, place } = foldedFields(document);
    let score = 0;
    if (title === wanted) score = 100;
    else if (title.startsWith(wanted)) score = 80;
    else if (title.includes(wanted)) score = 60;
    else if (tokens.length > 0 && tokens.every((token) => title.includes(token))) score = 45;
    else if (tokens.some((token) => title.includes(token))) score = 35;
    else if (tokens.some((token) => [...tags, place].some((text) => text.includes(token)))) {
      score = 20;
    } else if (similar.has(document)) score = 10;
    return { document, score };
  });
  return best(scored, limit, ({ title }) => title);
}

/** First those that the text names, then those that share tags or the category. */
function relatedNotes(
  source: SearchDocument,
  candidates: SearchDocument[],
  mentioned: ReadonlySet<SearchDocument>,
  limit: number,
): SearchDocument[] {
  const linked = titlesLinkedFrom(source);
  const { tags: own, place } = foldedFields(source);
  // Mentioned notes are put in front below, and linked ones need no suggestion, so neither is
  // scored.
  const scored = candidates
    .filter((document) => !mentioned.has(document) && !linked.includes(foldTitle(document.title)))
    .map((document) => {
      const fields = foldedFields(document);
      const shared = fields.tags.filter((tag) => own.includes(tag)).length;
      // Two notes without any category are not neighbours, hence the check for an empty place.
      const isNeighbour = place !== "" && place === fields.place;
      // Two shared tags and the same category make 5, so a single shared tag outweighs the
      // category.
      return { document, score: shared * 2 + (isNeighbour ? 1 : 0) };
    });
  // The mentioned notes alone can fill the limit, so the joined list has to be cut again.
  return [...mentioned, ...best(scored, limit, ({ title }) => title)].slice(0, limit);
}

/** Notes whose title stands in the text as a word of its own, but not as a link. */
function mentionedTitles(
  source: SearchDocument,
  candidates: SearchDocument[],
): Set<SearchDocument> {
  const linked = new Set(titlesLinkedFrom(source));
  // Code and links are blanked before the search, so a title that stands only there isn't counted
  // as mentioned.
  const text = foldText(maskBrackets(maskCodeRegions(source.body)));
  const titles = candidates.map(({ title }) => foldTitle(title));
  // `wordsAmong` sorts titles by their first three signs, so shorter ones can't be looked for.
  const sought = titles.filter((title) => title.length >= 3 && !linked.has(title));
  const found = wordsAmong(new Set(sought), text);
  // `titles` has the same order as `candidates`, so the index leads back to the note. Several
  // notes with one title are all taken.
  return new Set(candidates.filter((_document, index) => found.has(titles[index] ?? "")));
}

/** Blanks "[[…]]" on one line. A pattern would take its time over a text full of brackets. */
function maskBrackets(text: string): string {
  const parts: string[] = [];
  const END = /[\]\n]/g;
  let position = 0;
  let start = text.indexOf("[[");
  while (start !== -1) {
    END.lastIndex = start + 2;
    const end = END.exec(text)?.index;
    // With no bracket or line end left, no later group can close either, and the rest stays as it
    // is.
    if (end === undefined) break;
    // A single "]" or the end of the line closes nothing, so that stretch stays readable.
    const isGroup = text.startsWith("]]", end);
    if (isGroup) {
      // As many blanks as signs: "[[Plan]]" becomes eight spaces, and the words around it don't
      // grow together.
      parts.push(text.slice(position, start), " ".repeat(end + 2 - start));
      position = end + 2;
    }
    // The search goes on behind the place already examined and never back, so the time grows only
    // with the length of the text.
    start = text.indexOf("[[", isGroup ? position : end + 1);
  }
  return parts.join("") + text.slice(position);
}

/**
 * Which of the titles, of three signs at least, stand in the text as words of their own. All are looked for
 * at once: a text of megabytes takes its time to go through.
 */
function wordsAmong(titles: ReadonlySet<string>, text: string): Set<string> {
  // Lengths of the titles by their first three signs: "konto" and "kontoauszug" both stand under
  // "kon", with 5 and 11. At most places in a text one lookup then shows that no title starts
  // there.
  const lengths = new Map<string, Set<number>>();
  for (const title of titles) {
    const start = title.slice(0, 3);
    lengths.set(start, (lengths.get(start) ?? new Set()).add(title.length));
  }
  const found = new Set<string>();
  for (let at = 0; at < text.length; at += 1) {
    const possible = lengths.get(text.slice(at, at + 3));
    if (!possible) continue;
    // Titles can begin alike, so each possible length is tried at the same place.
    for (const length of possible) {
      const word = text.slice(at, at + length);
      if (titles.has(word) && !found.has(word) && standsAlone(text, at, length)) found.add(word);
    }
  }
  return found;
}

function standsAlone(text: string, at: number, length: number): boolean {
  // Two code units, since a letter outside the basic plane takes two and the pattern has to see it
  // whole. At the edges of the text the slice is empty, which counts as standing alone.
  const before = text.slice(Math.max(0, at - 2), at);
  const after = text.slice(at + length, at + length + 2);
  // "konto" is found in "konto, neu" but not in "kontoauszug", where a letter follows.
  return !/[\p{L}\p{N}]$/u.test(before) && !/^[\p{L}\p{N}]/u.test(after);
}

/**
 * Splits at whatever is neither letter nor digit: "Konto, 5 x" leaves only "konto". More than
 * eight tokens are cut, which bounds the work for each note.
 */
function searchTokens(query: string): string[] {
  return foldText(query)
    .split(/[^\p{L}\p{N}]+/u)
    .filter((piece) => piece.length >= 2)
    .slice(0, 8);
}

/**
 * Notes without any point are dropped, so there may be fewer results than the limit. Equal scores
 * are ordered by the tie breaker in German sorting, which keeps the order steady between calls.
 */
function best(
  scored: { document: SearchDocument; score: number }[],
  limit: number,
  tieBreaker: (document: SearchDocument) => string,
): SearchDocument[] {
  const { compare } = new Intl.Collator("de");
  return scored
    .filter(({ score }) => score > 0)
    .sort(
      (left, right) =>
        right.score - left.score || compare(tieBreaker(left.document), tieBreaker(right.document)),
    )
    .slice(0, limit)
    .map(({ document }) => document);
}

/**
 * Starts 40 signs before the earliest token in the body: a hit at 100 shows the signs from 60 up
 * to 240, with an ellipsis on each side where text was left out. If the tokens matched only the
 * title, tags or category, it shows the beginning.
 */
function makeSnippet(document: SearchDocument, tokens: string[]): string {
  const { body } = document;
  const folded = foldText(body);
  // Tokens that the body lacks give -1 and must go, or they would always win as the smallest
  // place.
  const places = tokens.map((token) => folded.indexOf(token)).filter((place) => place >= 0);
  const start = places.length > 0 ? Math.max(0, Math.min(...places) - 40) : 0;
  const text = body
    .slice(start, start + SNIPPET_CHARS)
    .replace(/\s+/g, " ")
    .trim();
  return `${start > 0 ? "… " : ""}${text}${start + SNIPPET_CHARS < body.length ? " …" : ""}`;
}

/**
 * What a search compares, folded once for each document. The body isn't kept here; `search` folds
 * it each time.
 */
interface FoldedFields {
  title: string;
  tags: string[];
  place: string;
}

/** Documents are the same objects as before while their notes are unchanged. */
const folds = new WeakMap<SearchDocument, FoldedFields>();
/**
 * The same list is handed out at each call, so nobody may change it. Entries go when their
 * document does.
 */
const tasksByDocument = new WeakMap<SearchDocument, TaskLine[]>();

function foldedFields(document: SearchDocument): FoldedFields {
  const known = folds.get(document);
  if (known) return known;
  const fields = {
    title: foldText(document.title),
    tags: textTags(document).map(foldText),
    place: foldText(placeOf(document)),
  };
  folds.set(document, fields);
  return fields;
}

function tasksOf(document: SearchDocument): TaskLine[] {
  const known = tasksByDocument.get(document);
  if (known) return known;
  const tasks = extractTasks(document.body);
  tasksByDocument.set(document, tasks);
  return tasks;
}

/** Open tasks by their day, then those without one, then what is done. */
function byUrgency(one: { task: TaskLine }, other: { task: TaskLine }): number {
  // Compared as text: a day that starts with a digit comes before "a", and "a" before "done". So
  // "2026-01-05" precedes a task without a day, and a finished one comes last whatever its day.
  const rank = ({ task }: { task: TaskLine }) => (task.completed ? "done" : (task.due ?? "a"));
  const [first, second] = [rank(one), rank(other)];
  return first === second ? 0 : first < second ? -1 : 1;
}

function foldText(text: string): string {
  // Asking for the normal form is slow, and below U+0300 every text has it.
  return (/[\u0300-\uffff]/.test(text) ? text.normalize("NFC") : text).toLowerCase();
}

/**
 * An empty path falls back to the category as well. The result is empty for a note without either,
 * which `relatedNotes` checks for.
 */
function placeOf(document: SearchDocument): string {
  return document.categoryPath || document.category || "";
}

/**
 * Tags may be something other than a list of texts: a lone text gives no tags, and numbers in a
 * list are left out.
 */
function textTags({ tags }: SearchDocument): string[] {
  return (Array.isArray(tags) ? tags : []).filter((tag) => typeof tag === "string");
}

function isoText(value: unknown): string | null {
  // `toISOString` throws on an invalid date, so that one becomes null first.
  if (value instanceof Date) return Number.isNaN(value.getTime()) ? null : value.toISOString();
  // A text is passed on trimmed but not converted, so it need not be in ISO form.
  return typeof value === "string" && value.trim() !== "" ? value.trim() : null;
}
