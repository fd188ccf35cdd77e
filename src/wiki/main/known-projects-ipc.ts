// The requests of the wiki switcher: list, switch to and forget known wikis, and look at a folder
// that the user chose. Refusals are answers; only what goes wrong is raised.
import { readdirSync } from "node:fs";
import { isAbsolute } from "node:path";
import { type AnswersTo, anyValue, fromMainWindow } from "../../bridge/main/registry";
import type {
  FolderInspection,
  SwitchAnswer,
  WikiFolderAnswer,
} from "../common/known-wiki-records";
import type { OpenProject, ProjectConfig } from "../common/records";
import type { AppState } from "./app-state";
import {
  describeKnownProjects,
  forgetKnownProject,
  inspectKnownProject,
  invalidProjectMessage,
  isFolder,
  missingProjectMessage,
  normalizeKnownProjects,
  normalizeProjectPath,
} from "./known-projects";
import { isDirWritable, readProjectConfig } from "./project";

export interface KnownWikiRequestOptions {
  getCurrentProject: () => OpenProject | null | undefined;
  readAppState: () => AppState;
  /**
   * Callers hand over just the keys they change, so an implementation that replaced the whole
   * state would lose the others.
   */
  writeAppState: (partial: AppState) => unknown;
  /** Opens a wiki. */
  onProjectReady: (projectPath: string, config: ProjectConfig) => void;
  /** Opens the set-up window for a folder without a wiki. */
  onCreateWikiInFolder?: (folderPath: string) => WikiFolderAnswer;
  /** Whether the user chose this folder in a native dialog. Known wikis pass without it. */
  isAuthorizedDialogPath?: (folderPath: string) => boolean;
}

const NO_FOLDER = "Es wurde kein Wiki-Ordner angegeben.";
const NOT_AUTHORIZED = "Der gewählte Ordner ist nicht freigegeben.";

export function knownWikiRequests(
  options: KnownWikiRequestOptions,
): AnswersTo<`projects:${string}`> {
  const { readAppState, writeAppState, isAuthorizedDialogPath } = options;
  // These helpers ask again on each call, because the list and the open wiki can change while the
  // same handlers stay in use.
  const knownProjects = () => normalizeKnownProjects(readAppState().knownProjects);
  const isKnown = (path: string) => knownProjects().some((wiki) => wiki.path === path);
  const currentPath = () => normalizeProjectPath(options.getCurrentProject()?.path);

  function authorizedFolder(value: unknown): string | null {
    // The value comes from a window and can be anything. A relative path would depend on the
    // working directory of the process, and Node's file functions raise an error for a NUL
    // character.
    if (typeof value !== "string" || value.includes("\0") || !isAbsolute(value)) return null;
    const path = normalizeProjectPath(value);
    // The normalized path is what gets checked and returned, so the callers work with the same
    // spelling that was approved. An empty result leaves here too and counts as a refusal.
    if (!path || !isAuthorizedDialogPath || isAuthorizedDialogPath(path)) return path;
    return isKnown(path) ? path : null;
  }

  return {
    "projects:getKnown": fromMainWindow([], () => ({
      currentPath: currentPath(),
      projects: describeKnownProjects(knownProjects(), currentPath()),
    })),

    "projects:switchTo": fromMainWindow([anyValue], (value): SwitchAnswer => {
      const path = normalizeProjectPath(value);
      if (!path) return { ok: false, reason: "invalid", message: NO_FOLDER };
      // Membership is checked before the disk is touched, so this request can't be used to open or
      // probe a folder outside the list.
      if (!isKnown(path)) {
        const message = "Dieses Wiki steht nicht in der Liste der bekannten Wikis.";
        return { ok: false, reason: "unknown", message };
      }
      // Answering early keeps the open wiki from being opened a second time; `unchanged` lets the
      // caller tell this from a real switch.
      if (path === currentPath()) return { ok: true, unchanged: true };
      const { status, config } = inspectKnownProject(path);
      if (status === "missing") {
        return { ok: false, reason: status, message: missingProjectMessage(path) };
      }
      if (!config) return { ok: false, reason: "invalid", message: invalidProjectMessage(path) };
      // Reached only with a readable configuration, so a failed switch leaves the remembered path
      // as it was. The path is stored before the wiki opens.
      writeAppState({ lastProjectPath: path });
      options.onProjectReady(path, config);
      return { ok: true };
    }),

    "projects:forget": fromMainWindow([anyValue], (value): WikiFolderAnswer => {
      const path = normalizeProjectPath(value);
      if (!path) return { ok: false, message: NO_FOLDER };
      // Checked before anything is written. Forgetting changes the list in the app state and
      // leaves the choice of open wiki alone.
      if (path === currentPath()) {
        const message = "Das gerade geöffnete Wiki kann nicht aus der Liste entfernt werden.";
        return { ok: false, message };
      }
      writeAppState({ knownProjects: forgetKnownProject(knownProjects(), path) });
      return { ok: true };
    }),

    "projects:inspectFolder": fromMainWindow([anyValue], (value): FolderInspection => {
      const path = authorizedFolder(value);
      // The refusal carries a null path instead of repeating the one that was asked for.
      return path
        ? inspectFolderForOpening(path)
        : { status: "invalid", path: null, writable: false, message: NOT_AUTHORIZED };
    }),

    "projects:createInFolder": fromMainWindow([anyValue], (value): WikiFolderAnswer => {
      const path = authorizedFolder(value);
      if (!path) return { ok: false, message: NOT_AUTHORIZED };
      // The folder is inspected again here, since it may have changed after the user saw an
      // earlier answer.
      const folder = inspectFolderForOpening(path);
      if (folder.status === "wiki") {
        const message =
          "In diesem Ordner gibt es bereits ein Vrelka-Wiki. Es wurde nichts verändert.";
        return { ok: false, message };
      }
      // Covers three cases at once: a missing folder and a broken configuration come without
      // `writable`, and a folder without write permission has it as false. The message from the
      // inspection fits each of them.
      if (!folder.writable) return { ok: false, message: folder.message };
      if (!options.onCreateWikiInFolder) {
        return { ok: false, message: "Der Einrichtungsassistent ist gerade nicht verfügbar." };
      }
      return options.onCreateWikiInFolder(path);
    }),
  };
}

/** Changes nothing, except that reading may repair a damaged configuration from its copy. */
export function inspectFolderForOpening(folderPath: unknown): FolderInspection {
  const path = normalizeProjectPath(folderPath);
  if (!path) {
    return { status: "missing", path, message: "Es wurde kein Ordner angegeben." };
  }
  if (!isFolder(path)) {
    return { status: "missing", path, message: `Der Ordner „${path}“ wurde nicht gefunden.` };
  }
  try {
    // An answer without a configuration means that there is no wiki yet, while an error means that
    // there is one which can't be read. Keeping them apart prevents a damaged wiki from being
    // offered as an empty folder.
    if (readProjectConfig(path)) return { status: "wiki", path };
  } catch (error) {
    // Falls back to the general message when something other than an Error was thrown or its
    // message is empty.
    const message = (error instanceof Error && error.message) || invalidProjectMessage(path);
    return { status: "invalid", path, message };
  }
  const writable = isDirWritable(path);
  const message = writable
    ? `Im Ordner „${path}“ gibt es noch kein Vrelka-Wiki.`
    : `Im Ordner „${path}“ gibt es kein Vrelka-Wiki, und die App darf dort auch keins anlegen (keine Schreibrechte). Bitte wähle einen anderen Ordner. Es wurde nichts verändert.`;
  return { status: "no-wiki", path, writable, entryCount: countEntries(path), message };
}

function countEntries(folder: string): number | null {
  try {
    // Counts direct entries, hidden ones included: a file beside a subfolder with ten files gives
    // 2.
    return readdirSync(folder).length;
  } catch {
    // null means that the number is unknown, which 0 would pass off as an empty folder.
    return null;
  }
}
