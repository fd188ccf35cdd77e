// What the user has laid down for entries outside the wiki's folder, by path or by tag, holds for every new
// path and tag as well. It does so before an entry gets them, so that nobody finds it without.
import { readdirSync } from "node:fs";
import { join } from "node:path";
import { messageOf } from "../../basics/common/errors";
import { ownValue } from "../../basics/common/objects";
import { nameOf, parentOf } from "../../basics/common/paths";
import type { ProjectConfig } from "../common/records";
import { readProjectConfig } from "./project";
import { readTrashIndex, trashDirOf } from "./trash-index";
import { entryExists, isNoteName, resolveSafe } from "./wiki-paths";

export interface EntryRules {
  /** Lays down for the path `to` what holds for `from`. */
  followPath(projectPath: string, from: string, to: string): FollowedRules;
  followTag(projectPath: string, from: string, to: string): void;
  /** Lays down for a wiki in a folder that is new here what holds for it elsewhere. */
  followWiki(projectPath: string, config: ProjectConfig): void;
}

export interface FollowedRules {
  /** Ends them for the former path. Nothing when the entry has none there that others don't need. */
  endForFormer?: (() => void) | undefined;
  /** The entry has not moved after all. */
  takeBack(): void;
}

let rules: EntryRules = {
  followPath: () => ({ takeBack() {} }),
  followTag() {},
  followWiki() {},
};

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
  const followed = from === to ? undefined : rules.followPath(projectPath, from, to);
  try {
    move();
  } catch (error) {
    if (!lies(projectPath, to)) attempt(followed?.takeBack);
    throw error;
  }
  if (followed?.endForFormer && !isTaken(projectPath, from, to)) attempt(followed.endForFormer);
}

/** Whatever becomes of it, too much is hidden and never too little. */
function attempt(change: (() => void) | undefined): void {
  try {
    change?.();
  } catch (error) {
    console.warn("[Vrelka Wiki] Regeln gelten auch für einen anderen Ort:", messageOf(error));
  }
}

/** For a copy that gets its path before it is written. */
export function copyRules(projectPath: string, from: string, to: string): void {
  rules.followPath(projectPath, from, to);
}

const lies = (projectPath: string, relPath: string) =>
  entryExists(resolveSafe(projectPath, relPath));

/** Rules don't tell letter case. */
const fold = (path: string) => path.normalize("NFC").toLowerCase();

/** Also by what would come back there from the trash, or from a device that knows a category by its old name. */
function isTaken(projectPath: string, relPath: string, newRelPath: string): boolean {
  try {
    if (namesakesOf(projectPath, relPath).some((path) => path !== newRelPath)) return true;
    const server = ownValue(ownValue(readProjectConfig(projectPath), "sync"), "url");
    if (server && !isNoteName(relPath)) return true;
    const trashed = readTrashIndex(trashDirOf(projectPath)).values();
    return [...trashed].some(({ originalRelPath }) => fold(originalRelPath) === fold(relPath));
  } catch {
    return true;
  }
}

/** The paths of all entries for which the rules of this path hold. */
function namesakesOf(projectPath: string, relPath: string): string[] {
  if (relPath === "") return [""];
  const name = fold(nameOf(relPath));
  return namesakesOf(projectPath, parentOf(relPath)).flatMap((folder) =>
    readdirSync(join(projectPath, folder))
      .filter((other) => fold(other) === name)
      .map((other) => join(folder, other)),
  );
}
