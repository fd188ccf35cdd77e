// In which parts of the notes a search looks.

export const SEARCH_FIELDS = ["title", "body", "tags", "categories"] as const;
export type SearchField = (typeof SEARCH_FIELDS)[number];

export const SEARCH_SCOPES = {
  all: SEARCH_FIELDS,
  title: ["title"],
  body: ["body"],
  tags: ["tags"],
  categories: ["categories"],
} as const satisfies Record<string, readonly SearchField[]>;
export type SearchScope = keyof typeof SEARCH_SCOPES;
