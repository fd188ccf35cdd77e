// The inbox as both processes know it. Entries may come from older versions, so any field may be
// missing or of another type.

export interface IncomingEntry {
  id?: unknown;
  type?: unknown;
  title?: unknown;
  [field: string]: unknown;
}

/** Where the content of a draft comes from. */
export interface IncomingSourceMetadata {
  incomingId?: string | null;
  importType?: string | null;
  sourceUrl?: string | null;
  imageUrl?: string | null;
  pageTitle?: string | null;
  fileName?: string | null;
  sourceLabel?: string | null;
  capturedAt?: string | null;
}

export interface IncomingImagePreview {
  fileName: string;
  mimeType: string;
  dataUrl: string;
}

export type IncomingDeleteResult =
  | { deleted: false }
  /** A copy of the entry's file may stay behind, never an entry without its file. */
  | { deleted: true; attachmentCleanupFailed: boolean };

/** Times are ISO texts in UTC. */
export interface WebClipperStatus {
  receiverReady: boolean;
  browserConnected: boolean;
  lastBrowserConnectionAt: string | null;
  lastClipAt: string | null;
  lastError: string | null;
}
