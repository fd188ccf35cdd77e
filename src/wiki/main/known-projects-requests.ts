// The requests of the wiki switcher: list, switch to and forget known wikis, and look at a folder
// that the user chose. Refusals are answers; only what goes wrong is raised.
import { readdirSync } from "node:fs";
import { isAbsolute } from "node:path";
import { type AnswersTo, anyValue, fromMainWindow } from "../../bridge/main/registry";
import { tMain } from "../../i18n/main/i18n-main";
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
   * Receives a part of the state, such as `lastProjectPath` alone, and is expected to keep the
   * remaining keys.
   */
  writeAppState: (partial: AppState) => unknown;
  /** Opens a wiki. */
  onProjectReady: (projectPath: string, config: ProjectConfig) => void;
  /** Opens the set-up window for a folder without a wiki. */
  onCreateWikiInFolder?: (folderPath: string) => WikiFolderAnswer;
  /** Whether the user chose this folder in a native dialog. Known wikis pass without it. */
  isAuthorizedDialogPath?: (folderPath: string) => boolean;
}

export function knownWikiRequests(
  options: KnownWikiRequestOptions,
): AnswersTo<`projects:${string}`> {
  const { readAppState, writeAppState, isAuthorizedDialogPath } = options;
  // Read from the app state for each question instead of once at the start, so that a wiki
  // forgotten a moment ago no longer counts as known.
  const knownProjects = () => normalizeKnownProjects(readAppState().knownProjects);
  const isKnown = (path: string) => knownProjects().some((wiki) => wiki.path === path);
  const currentPath = () => normalizeProjectPath(options.getCurrentProject()?.path);

  // Turns a value from the window into a normalized path, or null when it is refused. Type, NUL
  // characters and absoluteness are tested on the raw value, before normalizing could hide what
  // was sent.
  function authorizedFolder(value: unknown): string | null {
    if (typeof value !== "string" || value.includes("\0") || !isAbsolute(value)) return null;
    const path = normalizeProjectPath(value);
    if (!path || !isAuthorizedDialogPath || isAuthorizedDialogPath(path)) return path;
    // A folder that no dialog approved can still pass by being in the list, which lets known wikis
    // be inspected without choosing them again.
    return isKnown(path) ? path : null;
  }

  return {
    "projects:getKnown": fromMainWindow([], () => ({
      currentPath: currentPath(),
      projects: describeKnownProjects(knownProjects(), currentPath()),
    })),

    "projects:switchTo": fromMainWindow([anyValue], (value): SwitchAnswer => {
      const path = normalizeProjectPath(value);
      if (!path) return { ok: false, reason: "invalid", message: tMain("err.wikis.noFolder") };
      // The list decides which folders this request may open; a path from a dialog doesn't pass
      // here unless it is also known.
      if (!isKnown(path)) {
        const message = tMain("err.wikis.unknown");
        return { ok: false, reason: "unknown", message };
      }
      if (path === currentPath()) return { ok: true, unchanged: true };
      const { status, config } = inspectKnownProject(path);
      // A missing folder gets its own reason, so the window can tell it from a folder that is
      // there but has no usable configuration.
      if (status === "missing") {
        return { ok: false, reason: status, message: missingProjectMessage(path) };
      }
      if (!config) return { ok: false, reason: "invalid", message: invalidProjectMessage(path) };
      // Both steps wait until every refusal is ruled out. If opening raises an error, the new path
      // has already been handed to the app state.
      writeAppState({ lastProjectPath: path });
      options.onProjectReady(path, config);
      return { ok: true };
    }),

    "projects:forget": fromMainWindow([anyValue], (value): WikiFolderAnswer => {
      const path = normalizeProjectPath(value);
      if (!path) return { ok: false, message: tMain("err.wikis.noFolder") };
      // The open wiki has to stay in the list, so this refusal comes before the write.
      if (path === currentPath()) {
        const message = tMain("err.wikis.isOpen");
        return { ok: false, message };
      }
      writeAppState({ knownProjects: forgetKnownProject(knownProjects(), path) });
      return { ok: true };
    }),

    "projects:inspectFolder": fromMainWindow([anyValue], (value): FolderInspection => {
      const path = authorizedFolder(value);
      return path
        ? inspectFolderForOpening(path)
        : {
            status: "invalid",
            path: null,
            writable: false,
            message: tMain("err.wikis.notAuthorized"),
          };
    }),

    "projects:createInFolder": fromMainWindow([anyValue], (value): WikiFolderAnswer => {
      const path = authorizedFolder(value);
      if (!path) return { ok: false, message: tMain("err.wikis.notAuthorized") };
      const folder = inspectFolderForOpening(path);
      // Tested before `writable`, because the answer for an existing wiki has no such field and
      // would otherwise be refused without a message.
      if (folder.status === "wiki") {
        const message = tMain("err.wikis.exists");
        return { ok: false, message };
      }
      // After this line the folder exists, holds no wiki and can be written to; missing and
      // invalid folders stop here because their answers lack `writable`.
      if (!folder.writable) return { ok: false, message: folder.message };
      if (!options.onCreateWikiInFolder) {
        return { ok: false, message: tMain("err.wikis.noWizard") };
      }
      // The answer of the set-up callback is passed on as it is, so it decides whether the request
      // succeeded.
      return options.onCreateWikiInFolder(path);
    }),
  };
}

/** Changes nothing, except that reading may repair a damaged configuration from its copy. */
export function inspectFolderForOpening(folderPath: unknown): FolderInspection {
  const path = normalizeProjectPath(folderPath);
  if (!path) {
    return { status: "missing", path, message: tMain("err.wikis.noPath") };
  }
  // Comes before the configuration is read, so that a deleted folder is reported as missing and
  // not as a folder without a wiki.
  if (!isFolder(path)) {
    return { status: "missing", path, message: tMain("err.wikis.gone", { path }) };
  }
  try {
    if (readProjectConfig(path)) return { status: "wiki", path };
  } catch (error) {
    // The text of the error tells more about the cause than the general message, which steps in
    // for an empty text or a thrown value that is no Error.
    const message = (error instanceof Error && error.message) || invalidProjectMessage(path);
    return { status: "invalid", path, message };
  }
  // A read-only folder keeps the status "no-wiki"; `writable` and the message carry the
  // difference, and creating a wiki there is refused later.
  const writable = isDirWritable(path);
  const message = writable
    ? tMain("err.wikis.none", { path })
    : tMain("err.wikis.noneReadOnly", { path });
  return { status: "no-wiki", path, writable, entryCount: countEntries(path), message };
}

function countEntries(folder: string): number | null {
  try {
    // Looks one level deep, so a subfolder counts as one entry whatever it contains.
    return readdirSync(folder).length;
  } catch {
    // A folder that can't be listed still gets a complete inspection, just with an unknown count.
    return null;
  }
}
