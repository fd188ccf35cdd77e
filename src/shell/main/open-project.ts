// The record of the open wiki and the list of known ones.

import { basename } from "node:path";
import { messageOf } from "../../basics/common/errors";
import { cleanupOrphanedTempFiles } from "../../basics/main/atomic-write";
import type { ProjectConfig } from "../../wiki/common/records";
import { readSetting } from "../../wiki/common/settings";
import { readAppState, writeAppState } from "../../wiki/main/app-state";
import { finishCategoryMove } from "../../wiki/main/category-moves";
import { keepWikiRules } from "../../wiki/main/entry-rules";
import { rememberKnownProject } from "../../wiki/main/known-projects";
import { cloneProjectConfig } from "../../wiki/main/project";
import { saveTextOfBefore } from "../../wiki/main/unsaved-text";
import { byItself } from "../../wiki/main/write-order";
import type { Shell } from "./shell";

const ONE_HOUR = 60 * 60 * 1000;
const CLEARING_DELAY = 5000;

/** The wiki that was looked through last. */
let cleared = { projectPath: "", time: 0 };

/** Answers false, and changes nothing, for a wiki that is no longer the open one. */
export function adoptCurrentProjectConfig(
  shell: Shell,
  projectPath: string,
  config: ProjectConfig,
): boolean {
  if (!projectPath || projectPath !== shell.currentProject.path) return false;
  clearLeftovers(projectPath);
  shell.currentProject = { path: projectPath, config: cloneProjectConfig(config) };
  return true;
}

/** Leftovers cost nothing but space, and looking for them goes through the whole wiki. */
function clearLeftovers(projectPath: string): void {
  const isFresh = cleared.projectPath === projectPath && Date.now() - cleared.time < ONE_HOUR;
  if (isFresh) return;
  cleared = { projectPath, time: Date.now() };
  // The page that waits for its first notes comes first.
  setTimeout(() => cleanupOrphanedTempFiles(projectPath), CLEARING_DELAY).unref();
}

export function rememberOpenedProject(projectPath: string, config: ProjectConfig): void {
  keepWikiRules(projectPath, config);
  void byItself(() => finishCategoryMove(projectPath, config));
  saveWaitingText(projectPath);
  try {
    const name = readSetting(config, "wikiName").trim();
    const wiki = { path: projectPath, name: name || basename(projectPath) };
    writeAppState({ knownProjects: rememberKnownProject(readAppState().knownProjects, wiki) });
  } catch (error) {
    console.error(
      "[Vrelka Wiki] Wiki konnte nicht in die Liste der bekannten Wikis übernommen werden:",
      messageOf(error),
    );
  }
}

function saveWaitingText(projectPath: string): void {
  try {
    saveTextOfBefore(projectPath);
  } catch (error) {
    console.warn("[Vrelka Wiki] Wartender Text wurde nicht gespeichert:", messageOf(error));
  }
}
