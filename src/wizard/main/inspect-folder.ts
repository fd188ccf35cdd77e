// Looks at a folder that may become a wiki.
import { readdirSync, statfsSync } from "node:fs";
import { messageOf } from "../../basics/common/errors";
import { tMain } from "../../i18n/main/i18n-main";
import { isDirWritable, readProjectConfig } from "../../wiki/main/project";
import type { WizardFolderInspection } from "../common/channels";

/** Never fails. It writes nothing, except that a broken configuration is repaired from its copy. */
export function inspectProjectFolder(folder: string): WizardFolderInspection {
  // Hidden entries count too. Null means that the folder could not be read, and `empty` then stays
  // null instead of claiming an empty folder.
  const entryCount = valueOrNull(() => readdirSync(folder).length);
  return {
    path: folder,
    writable: isDirWritable(folder),
    ...inspectConfig(folder),
    empty: entryCount === null ? null : entryCount === 0,
    entryCount,
    freeBytes: valueOrNull(() => {
      // `bavail` counts the blocks open to ordinary users, without the reserved ones: 1000 blocks
      // of 4096 bytes give 4096000.
      const { bavail, bsize } = statfsSync(folder);
      return bavail * bsize;
    }),
  };
}

/**
 * A folder without a configuration answers false without an error, a broken one false with a text.
 * The text is never empty, so the two can be told apart.
 */
function inspectConfig(
  folder: string,
): Pick<WizardFolderInspection, "alreadyConfigured" | "projectConfigError"> {
  try {
    return { alreadyConfigured: readProjectConfig(folder) !== null, projectConfigError: null };
  } catch (error) {
    const projectConfigError = messageOf(error) || tMain("err.cfg.existingInvalid");
    return { alreadyConfigured: false, projectConfigError };
  }
}

function valueOrNull<T>(probe: () => T): T | null {
  try {
    return probe();
  } catch {
    return null;
  }
}
