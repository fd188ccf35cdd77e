// Takes icons, places in the order, scroll positions and collapsed groups along after entries moved or
// went to the trash. The file operation stands whatever happens here.
import { messageOf } from "../../basics/common/errors";
import type { MoveUndo } from "../common/batch-records";
import type { ProjectConfig } from "../common/records";
import {
  type EntrySettings,
  migrateConfigPaths,
  placesInOrder,
  removeConfigPaths,
  returnSettings,
  settingsOf,
} from "./config-paths";
import { type ProjectConfigListener, requireProjectConfig, updateProjectConfig } from "./project";
import { moveUnsavedText } from "./unsaved-text";

export type PathMove = Pick<MoveUndo, "oldRelPath" | "newRelPath" | "place">;

/** For the undo of a move, so it has to be asked before. */
export function formerPlaces(projectPath: string, relPaths: string[]): Map<string, number> {
  try {
    return placesInOrder(requireProjectConfig(projectPath), relPaths);
  } catch {
    return new Map();
  }
}

/** For the undo of a deletion, so it has to be asked before. */
export function formerSettings(projectPath: string, relPath: string): EntrySettings {
  try {
    return settingsOf(requireProjectConfig(projectPath), relPath);
  } catch {
    return {};
  }
}

export function syncConfigOnPathReturn(
  projectPath: string,
  relPath: string,
  settings: EntrySettings,
  onProjectConfigLoaded?: ProjectConfigListener,
): void {
  const change = (draft: ProjectConfig) => returnSettings(draft, relPath, settings);
  const failure = `[Vrelka Wiki] Einstellungen konnten nach der Wiederherstellung nicht angepasst werden (${relPath}):`;
  followUp(projectPath, [{ change, failure }], onProjectConfigLoaded);
}

export function syncConfigOnPathMutation(
  projectPath: string,
  moves: PathMove[],
  onProjectConfigLoaded?: ProjectConfigListener,
): void {
  for (const { oldRelPath, newRelPath } of moves) {
    moveUnsavedText(projectPath, oldRelPath, newRelPath);
  }
  const followUps = moves
    .filter(({ oldRelPath, newRelPath }) => oldRelPath && newRelPath && oldRelPath !== newRelPath)
    // Each place counts the entries before it, so those return first.
    .sort((a, b) => (a.place ?? 0) - (b.place ?? 0))
    .map(({ oldRelPath, newRelPath, place }) => ({
      change: (draft: ProjectConfig) => migrateConfigPaths(draft, oldRelPath, newRelPath, place),
      failure: `[Vrelka Wiki] Einstellungen konnten nach dem Verschieben/Umbenennen nicht angepasst werden (${oldRelPath} → ${newRelPath}):`,
    }));
  followUp(projectPath, followUps, onProjectConfigLoaded);
}

export function syncConfigOnPathDeletion(
  projectPath: string,
  relPaths: string[],
  onProjectConfigLoaded?: ProjectConfigListener,
): void {
  const followUps = relPaths.filter(Boolean).map((relPath) => ({
    change: (draft: ProjectConfig) => removeConfigPaths(draft, relPath),
    failure: `[Vrelka Wiki] Einstellungen konnten nach dem Löschen nicht bereinigt werden (${relPath}):`,
  }));
  followUp(projectPath, followUps, onProjectConfigLoaded);
}

/** One write for all of them: a batch can hold hundreds of notes. */
function followUp(
  projectPath: string,
  followUps: { change: (draft: ProjectConfig) => void; failure: string }[],
  onProjectConfigLoaded: ProjectConfigListener | undefined,
): void {
  if (followUps.length === 0) return;
  try {
    const config = updateProjectConfig(projectPath, (draft) => {
      for (const { change } of followUps) change(draft);
    });
    onProjectConfigLoaded?.(projectPath, config);
  } catch (error) {
    const message = messageOf(error);
    for (const { failure } of followUps) console.warn(failure, message);
  }
}
