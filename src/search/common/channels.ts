import type { SearchFilters } from "./search-filters";
import type { SearchField } from "./search-scopes";

export interface SearchResult {
  relPath: string;
  title: string;
  icon: string;
  categoryPath: string;
  tags: string[];
  snippet: string;
}

export interface SearchAnswer {
  results: SearchResult[];
  hasMore: boolean;
}

export interface SearchOptions {
  fields?: readonly SearchField[];
  filters?: Readonly<SearchFilters>;
}

/** Over all notes, archived ones too. */
export interface FilterOptions {
  categories: string[];
  tags: string[];
}

export interface SearchRequests {
  /** `revision` names the state of the wiki that searches shall see. Not applied once a newer one came. */
  "search:rebuildIndex": (revision: number) => { applied: boolean };
  "search:searchWithDetails": (
    query: string,
    limit: number,
    options: SearchOptions,
  ) => SearchAnswer;
  "search:getFilterOptions": () => FilterOptions;
}
