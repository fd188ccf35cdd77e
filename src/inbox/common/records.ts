// What the pages read of the inbox. Entries may come from older versions, so any field may be missing
// or of another type.

export interface IncomingEntry {
  id?: unknown;
  type?: unknown;
  title?: unknown;
  [field: string]: unknown;
}

/** Where the content of a draft comes from. */
export interface IncomingSourceMetadata {
  sourceLabel?: string | null;
  fileName?: string | null;
  sourceUrl?: string | null;
}
