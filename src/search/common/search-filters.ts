// Narrows a search to a category, tags and archived or other notes.
import type { SearchDocument } from "../../wiki/common/records";

export interface SearchFilters {
  /** A category path; empty for every category. */
  category: string;
  /** A note must carry all of them. */
  tags: string[];
  /** "active" hides archived notes; it is the normal state and counts as no filter. */
  archived: ArchivedStatus;
}

export const ARCHIVED_STATUSES = ["active", "archived", "all"] as const;
export type ArchivedStatus = (typeof ARCHIVED_STATUSES)[number];

export const NO_FILTERS: Readonly<SearchFilters> = { category: "", tags: [], archived: "active" };

export function areFiltersSet({ category, tags, archived }: Readonly<SearchFilters>): boolean {
  return category !== "" || tags.length > 0 || archived !== "active";
}

export function docMatchesFilters(
  document: SearchDocument,
  { category, tags, archived }: Readonly<SearchFilters>,
): boolean {
  if (archived !== "all" && (document.archived === true) !== (archived === "archived"))
    return false;
  if (category && categoryPathOf(document) !== category) return false;
  return tags.every((tag) => tagsOf(document).includes(tag));
}

export function categoryPathOf(document: SearchDocument): string {
  if (document.categoryPath) return document.categoryPath;
  return [...new Set([document.mainCategory, document.subCategory].filter(Boolean))].join(" / ");
}

export function tagsOf(document: SearchDocument): string[] {
  return Array.isArray(document.tags) ? document.tags.map((tag) => String(tag ?? "")) : [];
}
