// The wikis that this installation has opened before, and what the wiki switcher is told of them.

export interface KnownWiki {
  name: string;
  path: string;
  /** ISO 8601, or null when the wiki was never opened. */
  lastOpened: string | null;
}

export type KnownWikiStatus = "ok" | "missing" | "invalid";

export interface KnownWikiView extends KnownWiki {
  isCurrent: boolean;
  status: KnownWikiStatus;
}

export interface KnownWikis {
  currentPath: string | null;
  projects: KnownWikiView[];
}

export type FolderInspection =
  | { status: "wiki"; path: string }
  | {
      status: "no-wiki";
      path: string;
      writable: boolean;
      /** Hidden entries count too; null when the folder cannot be listed. */
      entryCount: number | null;
      message: string;
    }
  | { status: "invalid" | "missing"; path: string | null; message: string; writable?: false };

export type SwitchAnswer =
  | { ok: true; unchanged?: true }
  | { ok: false; reason: "invalid" | "unknown" | "missing"; message: string };

export type WikiFolderAnswer = { ok: true } | { ok: false; message: string };
