// Makes a wiki of a folder that the user chooses, as long as there is no set-up window.
import { mkdirSync } from "node:fs";
import { basename, join } from "node:path";
import { getMainLanguage, tMain } from "../../i18n/main/i18n-main";
import { handleProjectReady } from "../../shell/main/project";
import { requestQuit } from "../../shell/main/quit";
import type { Shell } from "../../shell/main/shell";
import { writeAppState } from "../../wiki/main/app-state";
import {
  defaultBackupPath,
  readProjectConfig,
  TRASH_DIRNAME,
  writeProjectConfig,
} from "../../wiki/main/project";

/**
 * A cancelled dialog quits the program. A folder that is already a wiki is opened as it is. If its
 * configuration can't be read, the error leaves here before `createWiki` could run.
 */
export async function chooseFirstFolder(shell: Shell): Promise<void> {
  const folder = await shell.desktop.chooseFolder({ title: tMain("dialog.selectProjectTitle") });
  if (!folder) {
    requestQuit(shell);
    return;
  }
  const config = readProjectConfig(folder) ?? createWiki(folder);
  writeAppState({ lastProjectPath: folder });
  handleProjectReady(shell, folder, config);
}

/**
 * Asks nothing, so the wiki is named after its folder and starts without app lock or sync. The
 * configuration is written after the trash folder, which may already exist thanks to `recursive`.
 */
function createWiki(folder: string) {
  mkdirSync(join(folder, TRASH_DIRNAME), { recursive: true });
  const config = {
    version: "1.0.0",
    created: new Date().toISOString(),
    wikiName: basename(folder),
    uiDesign: "classic",
    accentKey: "orange",
    appLock: { enabled: false },
    editor: { tabSize: 2, autoSave: 30 },
    backupPath: defaultBackupPath(),
    language: getMainLanguage(),
    sync: { enabled: false },
  };
  return writeProjectConfig(folder, config, { create: true });
}
