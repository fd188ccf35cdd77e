// What the back end tells the pages about updates of the application.

export interface UpdateStatus {
  phase: UpdatePhase;
  /** Null only where a page could not ask the back end. */
  currentVersion: string | null;
  availableVersion: string | null;
  /** Whole number from 0 to 100. */
  downloadPercent: number | null;
  /** When the last check succeeded, as ISO 8601. */
  lastCheckAt: string | null;
  /** The stage that failed. */
  errorType: "check" | "download" | "install" | "unavailable" | null;
  /** For the user, in the language of the moment it was sent. */
  errorMessage: string | null;
  errorDetails: string | null;
  errorCategory: UpdateErrorCategory | null;
  updaterAvailable: boolean;
  /** A downloaded update can be installed now. */
  installReady: boolean;
  /** Page of the offered version, else of all versions. */
  releaseUrl: string | null;
}

export type UpdatePhase =
  | "idle"
  | "unavailable"
  | "checking"
  | "updateAvailable"
  | "upToDate"
  | "downloading"
  | "downloaded"
  | "installing"
  | "error";

export type UpdateErrorCategory =
  | "unavailable"
  | "full"
  | "integrity"
  | "permission"
  | "network"
  | "server"
  | "http"
  | "download"
  | "install"
  | "check";

export interface UpdateSettings {
  checkOnStart: boolean;
  autoDownload: boolean;
  /** Takes precedence over `autoDownload`. */
  confirmBeforeDownload: boolean;
  lastCheckAt: string | null;
}

/** The answer to a request to download or install. */
export interface UpdateStart {
  started: boolean;
  reason?: string;
  error?: string;
  details?: string;
}

/** The notes of one version, as they are published. */
export interface LiveReleaseNotes {
  version: string;
  url: string;
  de: ReleaseNotes;
  en: ReleaseNotes | null;
}

export interface ReleaseNotes {
  intro: string;
  sections: { title: string; items: string[] }[];
}
