// Takes an entry's icon, place in the order, scroll position and collapsed groups along after the
// entry moved or went to the trash. The file operation stands whatever happens here.
import type { ProjectConfig } from "../common/records";
import { migrateConfigPaths, removeConfigPaths } from "./config-paths";
import { updateProjectConfig } from "./project";

export type ProjectConfigListener = (projectPath: string, config: ProjectConfig) => void;

export function syncConfigOnPathMutation(
  projectPath: string,
  oldRelPath: string,
  newRelPath: string,
  onProjectConfigLoaded?: ProjectConfigListener,
): void {
  if (!oldRelPath || !newRelPath || oldRelPath === newRelPath) return;
  try {
    const config = updateProjectConfig(projectPath, (draft) => {
      migrateConfigPaths(draft, oldRelPath, newRelPath);
    });
    onProjectConfigLoaded?.(projectPath, config);
  } catch (error) {
    console.warn(
      `[Vrelka Wiki] Einstellungen konnten nach dem Verschieben/Umbenennen nicht angepasst werden (${oldRelPath} → ${newRelPath}):`,
      error instanceof Error ? error.message : error,
    );
  }
}

export function syncConfigOnPathDeletion(
  projectPath: string,
  relPath: string,
  onProjectConfigLoaded?: ProjectConfigListener,
): void {
  if (!relPath) return;
  try {
    const config = updateProjectConfig(projectPath, (draft) => {
      removeConfigPaths(draft, relPath);
    });
    onProjectConfigLoaded?.(projectPath, config);
  } catch (error) {
    console.warn(
      `[Vrelka Wiki] Einstellungen konnten nach dem Löschen nicht bereinigt werden (${relPath}):`,
      error instanceof Error ? error.message : error,
    );
  }
}
