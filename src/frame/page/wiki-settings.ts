// Saves settings of the open wiki that the frame itself offers to change.
import { vrelkaAPI } from "../../bridge/page/api";
import type { ProjectConfig } from "../../wiki/common/records";
import { applyPersistedProjectConfig } from "./live-config";

export async function updateWikiSettings(patch: ProjectConfig): Promise<void> {
  applyPersistedProjectConfig((await vrelkaAPI.settings.update(patch)) as ProjectConfig);
}
