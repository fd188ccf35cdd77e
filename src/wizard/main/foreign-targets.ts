// A wiki from elsewhere may name a backup folder and a server of its own. They are taken over only when
// the user says so: everything written in the wiki would go there.

import { isRecord, ownValue } from "../../basics/common/objects";
import type { MessageOptions } from "../../desktop/desktop";
import { tMain } from "../../i18n/main/i18n-main";
import type { ProjectConfig } from "../../wiki/common/records";

interface ForeignTargets {
  backupPath: string;
  syncUrl: string;
}

interface Review {
  config: ProjectConfig;
  isKnown: boolean;
  showBox(question: MessageOptions): Promise<number>;
  updateConfig(mutate: (draft: ProjectConfig) => void): ProjectConfig;
}

/** Answers the configuration to open the wiki with. */
export async function reviewForeignTargets(review: Review): Promise<ProjectConfig> {
  const { config, isKnown, showBox, updateConfig } = review;
  const { backupPath, syncUrl } = foreignTargetsOf(config);
  if (isKnown || (!backupPath && !syncUrl)) return config;
  const answer = await showBox({
    kind: "warning",
    title: tMain("err.wizard.foreignTitle"),
    message: tMain("err.wizard.foreignMessage"),
    detail: tMain("err.wizard.foreignDetail", { backup: backupPath || "–", sync: syncUrl || "–" }),
    buttons: [tMain("err.wizard.foreignAdopt"), tMain("err.wizard.foreignSkip")],
    defaultId: 1,
    cancelId: 1,
  });
  if (answer === 0) return config;
  try {
    return updateConfig(removeForeignTargets);
  } catch (error) {
    throw new Error(tMain("err.wizard.foreignRemoveFailed"), { cause: error });
  }
}

export function foreignTargetsOf(config: ProjectConfig): ForeignTargets {
  return {
    backupPath: trimmed(ownValue(config, "backupPath")),
    syncUrl: trimmed(ownValue(ownValue(config, "sync"), "url")),
  };
}

function removeForeignTargets(draft: ProjectConfig): void {
  delete draft.backupPath;
  const { sync } = draft;
  if (!isRecord(sync)) return;
  delete sync.url;
  delete sync.username;
  delete sync.allowSelfSignedCertificate;
  if (isRecord(sync.autoSync)) sync.autoSync.enabled = false;
}

function trimmed(value: unknown): string {
  return typeof value === "string" ? value.trim() : "";
}
