// The record of the open wiki and the list of known ones.
import { basename } from "node:path";
import type { ProjectConfig } from "../../wiki/common/records";
import { readAppState, writeAppState } from "../../wiki/main/app-state";
import { cleanupOrphanedTempFiles } from "../../wiki/main/atomic-write";
import { rememberKnownProject } from "../../wiki/main/known-projects";
import { cloneProjectConfig } from "../../wiki/main/project";
import { messageOf, type Shell } from "./shell";

/** Answers false, and changes nothing, for a wiki that is no longer the open one. */
export function adoptCurrentProjectConfig(
  shell: Shell,
  projectPath: string,
  config: ProjectConfig,
): boolean {
  if (!projectPath || projectPath !== shell.currentProject.path) return false;
  try {
    cleanupOrphanedTempFiles(projectPath);
  } catch {
    // Leftovers cost nothing but space; the next call tries again.
  }
  shell.currentProject = { path: projectPath, config: cloneProjectConfig(config) };
  return true;
}

export function rememberOpenedProject(projectPath: string, config: ProjectConfig): void {
  try {
    const name = typeof config.wikiName === "string" && config.wikiName.trim();
    const wiki = { path: projectPath, name: name || basename(projectPath) };
    writeAppState({ knownProjects: rememberKnownProject(readAppState().knownProjects, wiki) });
  } catch (error) {
    console.error(
      "[Vrelka Wiki] Wiki konnte nicht in die Liste der bekannten Wikis übernommen werden:",
      messageOf(error),
    );
  }
}
