// Links that follow the new titles of a plan's notes. Titles are compared by their folds here.
import { rewriteWikiLinksOutsideCode } from "../../../editor/common/wikilink-edits";
import { canBeLinked, foldTitle, titlesLinkedFrom } from "../../../editor/common/wikilink-refs";
import { tMain } from "../../../i18n/main/i18n-main";
import type { SearchDocument } from "../../../wiki/common/records";
import { withoutHidden } from "../../common/shown-text";
import { normalizePath } from "../calls/access-rules";
import { fold } from "./plan-format";
import type { LinkItem, ReadNote, StructureItem, TitleChange, WikiView } from "./plan-items";
import { countChanges } from "./text-comparison";

/**
 * Counts per rename, not per plan: two renames with different linking notes can lead to 100
 * updates.
 */
const MAX_LINK_UPDATES = 50;

/**
 * One update for each note that links to any of the renamed ones. `edited` are the folded paths of notes
 * whose text the plan changes itself. Renames whose links stay as they are get a warning.
 */
export function planLinkUpdates(
  renames: readonly StructureItem[],
  view: WikiView,
  edited: ReadonlySet<string>,
  firstIndex: number,
  readNote: ReadNote,
): LinkItem[] {
  // Counted as if every rename had been done, so that two notes trading titles don't look like a
  // clash: each title still has one note afterwards.
  const titlesAfter = countTitles(view.all, renames);
  // Keyed by the document object itself, so a note that links to several renamed ones gets one
  // update with several title changes. The map keeps insertion order, which the indexes at the end
  // rely on.
  const updates = new Map<SearchDocument, TitleChange[]>();
  for (const rename of renames) {
    const { index, relPath, oldTitle = "", newTitle = "" } = rename;
    // The renamed note is left out, so its links to itself are neither updated nor counted.
    const linking = view.visible.filter(
      (document) =>
        document.relPath !== relPath && titlesLinkedFrom(document).includes(foldTitle(oldTitle)),
    );
    const warning = whyLinksStay(rename, linking.length, view.all, titlesAfter);
    if (warning) rename.warnings.push({ code: "links-not-updated", message: warning });
    // With equal folds the links still match, so there is nothing to rewrite and nothing to warn
    // of.
    if (warning || foldTitle(oldTitle) === foldTitle(newTitle)) continue;

    // Notes whose text the plan already changes are skipped, as a second change to the same text
    // would start from an outdated body. The fallback covers paths that normalizePath gives no
    // result for. `edited` must be folded the same way.
    const free = linking.filter(
      (document) => !edited.has(fold(normalizePath(document.relPath) ?? document.relPath)),
    );
    for (const document of free.slice(0, MAX_LINK_UPDATES)) {
      const changes = updates.get(document) ?? [];
      updates.set(document, [...changes, { index, oldTitle, newTitle }]);
    }
    // The count may be zero or negative, for instance 10 - 50 for ten free notes, and then adds no
    // warning. With 60 free notes, 50 are updated and the warning says 10.
    const warn = (count: number, text: (count: number) => string) =>
      count > 0 && rename.warnings.push({ code: "links-not-updated", message: text(count) });
    const title = oldTitle;
    warn(linking.length - free.length, (count) => tMain("err.plan.warnLinks", { count, title }));
    warn(free.length - MAX_LINK_UPDATES, (count) =>
      tMain("err.plan.warnLinksLimit", { count, title, limit: MAX_LINK_UPDATES }),
    );
  }
  // The place is counted before planUpdate may drop a note, so indexes stay unique but can have
  // gaps: with a first index of 5 and the second of three dropped, 5 and 7 remain.
  return [...updates].flatMap(([document, titles], place) =>
    planUpdate(document, titles, firstIndex + place, readNote),
  );
}

/** Answers how many notes will have a title once these changes are done, as far as one can see. */
export function countTitles(
  documents: readonly SearchDocument[],
  changes: readonly { relPath: string; newTitle?: string }[],
): (title: string) => number {
  const renames = changes.filter(({ newTitle }) => newTitle !== undefined);
  const newTitles = new Map(renames.map(({ relPath, newTitle }) => [relPath, newTitle]));
  // Hidden characters are removed before folding, so that two titles that look alike to the reader
  // count as one.
  const looks = (title: string) => foldTitle(withoutHidden(title));
  const counts = new Map<string, number>();
  for (const { relPath, title } of documents) {
    const look = looks(newTitles.get(relPath) ?? title);
    counts.set(look, (counts.get(look) ?? 0) + 1);
  }
  return (title) => counts.get(looks(title)) ?? 0;
}

/** A link to a title that several notes have would open any of them. */
function whyLinksStay(
  { oldTitle = "", newTitle = "" }: StructureItem,
  count: number,
  all: readonly SearchDocument[],
  titlesAfter: (title: string) => number,
): string | undefined {
  // The order of the checks decides which warning wins. A taken new title is reported even if no
  // note links here; the other reasons matter just for existing links.
  const [oldFold, newFold] = [foldTitle(oldTitle), foldTitle(newTitle)];
  if (oldFold === newFold) return undefined;
  // The renamed note is itself among those counted, so 1 is the normal result and 2 means that
  // another note has the title too.
  if (titlesAfter(newTitle) > 1) {
    return count > 0
      ? tMain("err.plan.warnTitleTakenLinks", { title: newTitle, oldTitle, count })
      : tMain("err.plan.warnTitleTaken", { title: newTitle });
  }
  if (count === 0) return undefined;
  // Looks at the titles as they are now. If two notes share the old title, a link can't be said to
  // mean the renamed one.
  if (all.filter(({ title }) => foldTitle(title) === oldFold).length > 1) {
    return tMain("err.plan.warnLinksShared", { count, title: oldTitle });
  }
  return canBeLinked(newTitle)
    ? undefined
    : tMain("err.plan.warnLinksUnwritable", { count, title: newTitle });
}

function planUpdate(
  { relPath, title, category }: SearchDocument,
  titles: TitleChange[],
  index: number,
  readNote: ReadNote,
): LinkItem[] {
  let note: ReturnType<ReadNote>;
  try {
    // The list of links came from the search documents, so the text is read afresh here. A note
    // that can't be read loses its update without a warning.
    note = readNote(relPath);
  } catch {
    return [];
  }
  const { text, rewritten } = rewriteWikiLinksOutsideCode(note.body, newTitlesOf(titles));
  // The links may all stand in code, where they stay as they are, or be gone from the text by now.
  // Either way there is no item to show.
  if (rewritten.length === 0 || text === note.body) return [];
  const pairs = titles.map(({ oldTitle, newTitle }) => `[[${oldTitle}]] → [[${newTitle}]]`);
  return [
    {
      kind: "links",
      index,
      type: "edit",
      relPath,
      title,
      category,
      summary: tMain("err.plan.summaryLinkUpdate", { titles: pairs.join(", ") }),
      diff: countChanges(note.body, text),
      warnings: [],
      baseVersion: note.version,
      titles,
    },
  ];
}

/**
 * Keys are folded so that a link in another spelling finds its new title; the values keep the
 * spelling of the new title. If two old titles had the same fold, the later one would win.
 */
export function newTitlesOf(titles: readonly TitleChange[]): Map<string, string> {
  return new Map(titles.map(({ oldTitle, newTitle }) => [foldTitle(oldTitle), newTitle]));
}
