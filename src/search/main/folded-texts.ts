// The texts of notes as searches compare them, folded once for each version of a note.
import type { SearchDocument } from "../../wiki/common/records";
import { normalizeForDisplay } from "../common/fold";
import { tagsOf } from "../common/search-filters";
import type { SearchField } from "../common/search-scopes";

export type FieldTexts = Record<SearchField, string>;

/**
 * Keyed by the document object itself: a changed note has to come as a new object, or its old
 * texts are returned. Entries vanish along with their documents.
 */
const known = new WeakMap<SearchDocument, FieldTexts>();

/**
 * Fields are folded apart, so a search can be limited to some of them. Missing category parts are
 * skipped.
 */
export function foldedTexts(document: SearchDocument): FieldTexts {
  const before = known.get(document);
  if (before) return before;
  const { title, body, mainCategory, subCategory, categoryPath } = document;
  const texts = {
    title: normalizeForDisplay(title),
    body: normalizeForDisplay(body),
    tags: normalizeForDisplay(tagsOf(document).join(" ")),
    categories: normalizeForDisplay(
      [mainCategory, subCategory, categoryPath].filter(Boolean).join(" "),
    ),
  };
  known.set(document, texts);
  return texts;
}
