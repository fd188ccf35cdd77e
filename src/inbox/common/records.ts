// The inbox as both processes know it. Entries may come from older versions, so any field may be
// missing or of another type.

export interface IncomingEntry {
  id?: unknown;
  type?: unknown;
  title?: unknown;
  /** What was typed when the page ended without a word. */
  draft?: KeptDraft;
  [field: string]: unknown;
}

/** A draft without what its entry holds. */
export interface KeptDraft {
  title: string;
  content: string;
  target?: AppendTarget | undefined;
}

/** The note to extend, as it was when the draft was prepared. */
export interface AppendTarget {
  relPath: string;
  body: string;
  version: string;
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

/** One installation of a browser; the same browser may be there twice. */
export interface DetectedBrowser {
  id: string;
  name: string;
  engine: "chromium" | "firefox";
  installType: "system" | "flatpak";
  execPath?: string;
  flatpakId?: string;
  /** Can be prepared by its id alone. */
  tableBrowser?: true;
  verified?: boolean;
  /** Takes the extension only by hand. */
  blocked?: true;
}

export interface BrowserDetectionResult {
  platform: string;
  supported: boolean;
  flatpakStatus: "ok" | "unavailable" | "failed" | null;
  browsers: DetectedBrowser[];
}

/** What a browser finds at its next complete start. */
export interface WebClipperPrepareResult {
  prepared: true;
  browser: string;
  extensionId: string;
  extensionVersion: string;
  crxPath: string;
  registrationPath: string;
  removedLegacyRegistrationPaths: string[];
  crxUpdated: boolean;
  browserRestartRequired: true;
  crxSha256: string;
}

export interface PreparedBrowser extends WebClipperPrepareResult {
  /** Without it the extension can't reach the application before that starts anew. */
  nativeHostRefreshed: boolean;
  /** Why not, else empty. */
  nativeHostError: string;
}

export interface FlatpakHostPermissionStatus {
  supported: boolean;
  installed: boolean;
  granted: boolean;
}
