// Where the user's rules about hidden notes are kept: in the state of this installation, by the folder of
// their wiki. They follow each entry that gets another path.
import { existsSync } from "node:fs";
import { join } from "node:path";
import { isDeepStrictEqual } from "node:util";
import { isRecord, ownValue, withOwnValue } from "../../../basics/common/objects";
import { readAppState, writeAppState } from "../../../wiki/main/app-state";
import type { EntryRules } from "../../../wiki/main/entry-rules";
import type { PluginAccessRules } from "../../common/records";
import { normalizeRules, rulesAfterMove, rulesAfterRetagging } from "./access-rules";

/** Counts the changes, for whoever has taken the rules along to another thread. */
let changes = 0;

export function readAccessRules(projectPath: string): PluginAccessRules {
  return normalizeRules(ownValue(readAppState().pluginAccess, projectPath));
}

export function writeAccessRules(projectPath: string, rules: PluginAccessRules): void {
  const { pluginAccess } = readAppState();
  const stored = isRecord(pluginAccess) ? pluginAccess : {};
  writeAppState({ pluginAccess: withOwnValue(stored, projectPath, rules) });
  changes += 1;
}

/** What the wiki tells of every new path and tag. */
export const accessRules: EntryRules = {
  followPath,
  followTag(projectPath, from, to) {
    const rules = readAccessRules(projectPath);
    const changed = rulesAfterRetagging(rules, from, to);
    if (!isDeepStrictEqual(changed, rules)) writeAccessRules(projectPath, changed);
  },
};

function followPath(projectPath: string, from: string, to: string): (() => void) | undefined {
  const after = (keepsFormer: boolean) => {
    const rules = readAccessRules(projectPath);
    const changed = rulesAfterMove(rules, from, to, { keepsFormer });
    return isDeepStrictEqual(changed, rules) ? undefined : changed;
  };
  const write = (rules: PluginAccessRules | undefined) => {
    if (rules) writeAccessRules(projectPath, rules);
  };
  write(after(true));
  return after(false) && (() => write(after(false)));
}

/**
 * For what another device has moved, before anything of it arrives here. A note that goes into a new category
 * counts as that category renamed, since others of the former one may have been left behind.
 */
export function followMovesElsewhere(
  projectPath: string,
  moves: readonly { oldRelPath: string; newRelPath: string }[],
): void {
  const before = readAccessRules(projectPath);
  if (before.folders.length + before.notes.length === 0) return;
  const places = new Set<string>();
  for (const { oldRelPath, newRelPath } of moves) {
    places.add(JSON.stringify([oldRelPath, newRelPath]));
    const [from, to] = withoutCommonEnd(oldRelPath, newRelPath);
    const isNew = from && to && !existsSync(join(projectPath, to));
    if (isNew) places.add(JSON.stringify([from, to]));
  }
  let rules = before;
  for (const place of places) {
    const [from, to] = JSON.parse(place);
    rules = rulesAfterMove(rules, from, to, { keepsFormer: true });
  }
  if (!isDeepStrictEqual(rules, before)) writeAccessRules(projectPath, rules);
}

function withoutCommonEnd(one: string, other: string): [string, string] {
  const [names, others] = [one.split("/"), other.split("/")];
  while (names.length > 0 && names.at(-1) === others.at(-1)) {
    names.pop();
    others.pop();
  }
  return [names.join("/"), others.join("/")];
}

/** Asks again when an entry and its rules have moved on while `ask` was reading the notes. */
export async function withCurrentRules<Answer>(ask: () => Promise<Answer>): Promise<Answer> {
  for (;;) {
    const before = changes;
    const answer = await ask();
    if (changes === before) return answer;
  }
}
