// Chooses the wiki to open at start, and offers another known one when the last is missing.

import { resolve } from "node:path";
import { messageOf } from "../../basics/common/errors";
import { inTurns } from "../../basics/common/steps";
import { tMain } from "../../i18n/main/i18n-main";
import type { ProjectConfig, SearchDocument } from "../../wiki/common/records";
import { readSetting } from "../../wiki/common/settings";
import { readAppState, writeAppState } from "../../wiki/main/app-state";
import {
  inspectKnownProject,
  lostProjectMessage,
  normalizeKnownProjects,
} from "../../wiki/main/known-projects";
import { cloneProjectConfig, isValidProject } from "../../wiki/main/project";
import { documentsOf } from "../../wiki/main/search-documents";
import { readAhead } from "../../wiki/main/wiki-listing";
import { prepareTree } from "../../wiki/main/wiki-tree";
import { createMainWindow } from "./main-window";
import { rememberOpenedProject } from "./open-project";
import type { Shell } from "./shell";
import { handleProjectReady } from "./switch-wiki";

/**
 * A known wiki that can be opened in place of the missing one, with the configuration read while
 * looking for it.
 */
interface Fallback {
  path: string;
  name: string;
  config: ProjectConfig;
}

/** Reads the notes while the window host starts, so that the page finds them and their tree ready. */
export async function readAheadLastWiki(): Promise<readonly SearchDocument[]> {
  const path = readAppState().lastProjectPath;
  // The stored state may hold anything, so both its type and the folder are checked; without a
  // usable wiki there is nothing to read ahead.
  if (typeof path !== "string" || !isValidProject(path)) return [];
  // The order matters: what readAhead returns goes into prepareTree, and the listing from there
  // gives the documents.
  const since = await readAhead(path);
  const listed = prepareTree(path, since);
  // A page that waits for its tree gets it between the steps.
  return inTurns(documentsOf(path, listed), 0);
}

/**
 * Ends in one of three ways: the last wiki opens, another known one takes its place, or the wizard
 * starts. A first start has no stored path and goes to the wizard without a question.
 */
export async function openStartupProject(shell: Shell, openWizard: () => void): Promise<void> {
  const stored = readAppState().lastProjectPath;
  const path = typeof stored === "string" ? stored : "";
  const { config } = path ? inspectKnownProject(path) : { config: null };
  if (config) {
    console.log(`[Vrelka Wiki] Bekanntes Projekt gefunden: ${path}`);
    // Set before the window is created, so that the shell already names the wiki when
    // createMainWindow gets it. No old wiki has to be left here, so handleProjectReady isn't
    // needed.
    shell.currentProject = { path, config: cloneProjectConfig(config) };
    rememberOpenedProject(path, config);
    createMainWindow(shell);
    return;
  }
  const fallback = await askForStartupFallbackProject(shell, path);
  if (fallback) {
    // Noted first, because handleProjectReady leaves writing this path to its callers.
    noteLastProject(fallback.path);
    handleProjectReady(shell, fallback.path, fallback.config);
    return;
  }
  console.log("[Vrelka Wiki] Kein Projekt bekannt — starte Setup-Wizard.");
  openWizard();
}

/** A state that can't be written must not keep the chosen wiki closed. */
function noteLastProject(path: string): void {
  try {
    writeAppState({ lastProjectPath: path });
  } catch (error) {
    console.error("[Vrelka Wiki] Letztes Wiki konnte nicht gemerkt werden:", messageOf(error));
  }
}

/** Nothing is deleted or changed by asking: the missing wiki stays known. */
async function askForStartupFallbackProject(
  shell: Shell,
  lastPath: string,
): Promise<Fallback | undefined> {
  if (lastPath === "") return undefined;
  const fallback = findFallback(lastPath);
  const openWizard = tMain("dialog.openWizard");
  // The wizard is the last button in both cases, so cancelId, the last index, means the wizard
  // when the message is dismissed.
  const buttons = fallback
    ? [tMain("dialog.openFallback", { name: fallback.name }), openWizard]
    : [openWizard];
  try {
    const answer = await shell.desktop.showMessage({
      kind: "warning",
      title: tMain("dialog.wikiMissingTitle"),
      message: tMain("dialog.wikiMissingMessage"),
      detail: `${lostProjectMessage(lastPath)}\n\n${tMain("dialog.wikiMissingNothingChanged")}`,
      buttons,
      defaultId: 0,
      cancelId: buttons.length - 1,
    });
    // With a fallback, 0 opens it and 1 is the wizard. Without one the wizard itself is 0, and the
    // undefined fallback leads there as well.
    return answer === 0 ? fallback : undefined;
  } catch (error) {
    console.error(
      "[Vrelka Wiki] Hinweis zum fehlenden Wiki konnte nicht angezeigt werden:",
      messageOf(error),
    );
    // A message that fails counts like choosing the wizard, so the start still goes on.
    return undefined;
  }
}

function findFallback(lastPath: string): Fallback | undefined {
  for (const { path, name } of normalizeKnownProjects(readAppState().knownProjects)) {
    // The stored path is made absolute before comparing, "/w/ida/" to "/w/ida", so that the
    // missing wiki isn't offered as its own replacement.
    if (path === resolve(lastPath)) continue;
    const { status, config } = inspectKnownProject(path);
    // The first wiki in list order that passes wins; the later ones aren't inspected.
    if (status !== "ok" || !config) continue;
    return { path, name: readSetting(config, "wikiName").trim() || name, config };
  }
  return undefined;
}
