// The id that keeps the backups of several wikis in one folder apart.
import { randomBytes } from "node:crypto";
import { messageOf } from "../../basics/common/errors";
import type { ProjectConfig } from "../../wiki/common/records";
import { updateProjectConfig } from "../../wiki/main/project";
import { isBackupScope } from "./backup-names";

/** Makes the id when the wiki has none. Null when that fails; the backup then has the older name. */
export function ensureBackupScopeId(projectPath: string, config: ProjectConfig): string | null {
  if (isBackupScope(config.wikiId)) return config.wikiId;
  try {
    const { wikiId } = updateProjectConfig(projectPath, (draft) => {
      if (!isBackupScope(draft.wikiId)) draft.wikiId = randomBytes(4).toString("hex");
    });
    config.wikiId = wikiId;
    return wikiId as string;
  } catch (error) {
    console.warn("[Vrelka Wiki] Backup-Kennung konnte nicht angelegt werden:", messageOf(error));
    return null;
  }
}
