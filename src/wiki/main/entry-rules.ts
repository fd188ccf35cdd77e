// What the user has laid down for entries outside the wiki's folder, by path or by tag, holds for every new
// path and tag as well. It does so before an entry gets them, so that nobody finds it without.
import { messageOf } from "../../basics/common/errors";
import { ownValue } from "../../basics/common/objects";
import type { ProjectConfig } from "../common/records";
import { readProjectConfig } from "./project";
import { readTrashIndex, trashDirOf } from "./trash-index";
import { entryExists, isNoteName, resolveSafe } from "./wiki-paths";

export interface EntryRules {
  /**
   * Lays down for the path `to` what holds for `from`. Answers what ends it for `from`, and nothing when the
   * entry has no rules.
   */
  followPath(projectPath: string, from: string, to: string): (() => void) | undefined;
  followTag(projectPath: string, from: string, to: string): void;
  /** Lays down for a wiki in a folder that is new here what holds for it elsewhere. */
  followWiki(projectPath: string, config: ProjectConfig): void;
}

let rules: EntryRules = { followPath: () => undefined, followTag: () => {}, followWiki: () => {} };

export function setEntryRules(entryRules: EntryRules): void {
  rules = entryRules;
}

/** Before any note has the new tag. */
export function keepTagRules(projectPath: string, from: string, to: string): void {
  rules.followTag(projectPath, from, to);
}

/** Before anybody asks for its notes. */
export function keepWikiRules(projectPath: string, config: ProjectConfig): void {
  rules.followWiki(projectPath, config);
}

/** For everything that gives an entry, or a copy of it, another path. */
export function withItsRules(
  projectPath: string,
  from: string,
  to: string,
  move: () => void,
): void {
  const endForFormer = from === to ? undefined : rules.followPath(projectPath, from, to);
  move();
  if (!endForFormer || isTaken(projectPath, from)) return;
  try {
    endForFormer();
  } catch (error) {
    console.warn("[Vrelka Wiki] Regeln gelten weiter für den alten Ort:", messageOf(error));
  }
}

/** For a copy that gets its path before it is written. */
export function copyRules(projectPath: string, from: string, to: string): void {
  rules.followPath(projectPath, from, to);
}

/** Also by what would come back there from the trash, or from a device that knows a category by its old name. */
function isTaken(projectPath: string, relPath: string): boolean {
  try {
    if (entryExists(resolveSafe(projectPath, relPath))) return true;
    const server = ownValue(ownValue(readProjectConfig(projectPath), "sync"), "url");
    if (server && !isNoteName(relPath)) return true;
    const trashed = readTrashIndex(trashDirOf(projectPath)).values();
    return [...trashed].some(({ originalRelPath }) => originalRelPath === relPath);
  } catch {
    return true;
  }
}
