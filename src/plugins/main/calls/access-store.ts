// Where the user's rules about hidden notes are kept: in the state of this installation, by the folder of
// their wiki. They follow each entry that gets another path, and a wiki that comes into another folder.
import { existsSync } from "node:fs";
import { join } from "node:path";
import { isDeepStrictEqual } from "node:util";
import { messageOf } from "../../../basics/common/errors";
import { ownValue } from "../../../basics/common/objects";
import type { ProjectConfig } from "../../../wiki/common/records";
import { readAppState, readWikiState, writeWikiState } from "../../../wiki/main/app-state";
import type { EntryRules, FollowedRules } from "../../../wiki/main/entry-rules";
import { getSearchDocuments } from "../../../wiki/main/search-documents";
import { isNoteName } from "../../../wiki/main/wiki-paths";
import type { PluginAccessRules } from "../../common/records";
import { createBlocker, normalizeRules, rulesAfterMove, rulesAfterRetagging } from "./access-rules";

const STATE_KEY = "pluginAccess";

/** Counts the changes, for whoever has taken the rules along to another thread. */
let changes = 0;

/** With what a copy of the wiki needs that was made earlier, or in another folder. */
interface StoredRules extends Partial<PluginAccessRules> {
  /** When the wiki was made, which its copies tell as well. */
  wiki?: unknown;
  /** Rules for places that entries have left since. */
  former?: unknown;
}

/** Of the wikis opened here, in case that the state can't be written. */
const opened = new Map<string, StoredRules>();

export function readAccessRules(projectPath: string): PluginAccessRules {
  return normalizeRules(entryOf(projectPath));
}

const entryOf = (projectPath: string) =>
  readWikiState(STATE_KEY, projectPath) ?? opened.get(projectPath);

export function writeAccessRules(
  projectPath: string,
  rules: PluginAccessRules,
  more: StoredRules = {},
): void {
  const entry = { ...(entryOf(projectPath) as object), ...rules, ...more };
  writeWikiState(STATE_KEY, projectPath, entry);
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
  followWiki,
};

function followPath(projectPath: string, from: string, to: string): FollowedRules {
  if (!isNoteName(from)) hideByPath(projectPath, from);
  const after = (keepsFormer: boolean) => {
    const rules = readAccessRules(projectPath);
    const changed = rulesAfterMove(rules, from, to, { keepsFormer });
    return isDeepStrictEqual(changed, rules) ? undefined : changed;
  };
  const before = readAccessRules(projectPath);
  const both = after(true);
  if (both) writeAccessRules(projectPath, both);
  const endForFormer = () => {
    const [present, rules] = [readAccessRules(projectPath), after(false)];
    if (!rules) return;
    // A backup, or the folder that the wiki has left, still has the entry at its former place.
    const former = [ownValue(entryOf(projectPath), "former"), rulesWithout(present, rules)];
    writeAccessRules(projectPath, rules, { former: joinRules(former) });
  };
  return {
    endForFormer: after(false) && endForFormer,
    takeBack() {
      const added = both && rulesWithout(both, before);
      if (added) writeAccessRules(projectPath, rulesWithout(readAccessRules(projectPath), added));
    },
  };
}

function rulesWithout(rules: PluginAccessRules, others: PluginAccessRules): PluginAccessRules {
  const rest = (kind: keyof PluginAccessRules) =>
    rules[kind].filter((rule) => !others[kind].includes(rule));
  return { folders: rest("folders"), tags: rest("tags"), notes: rest("notes") };
}

/** A note that only its head hides gets a new head with its category. */
function hideByPath(projectPath: string, category: string): void {
  const rules = readAccessRules(projectPath);
  if (!rules.folders.some((rule) => !rule.includes("/"))) return;
  const isHidden = createBlocker({ ...rules, tags: [] });
  const hidden = getSearchDocuments(projectPath)
    .filter(({ relPath }) => relPath.startsWith(`${category}/`) && !isHidden({ relPath }))
    // As copies: a head that can't be read stays as it is.
    .filter(({ relPath, category, mainCategory }) => isHidden({ relPath, category, mainCategory }))
    .map(({ relPath }) => relPath);
  if (hidden.length > 0) {
    writeAccessRules(projectPath, { ...rules, notes: [...rules.notes, ...hidden] });
  }
}

/** The same wiki may have been moved by hand, restored from a backup, or left here as a copy. */
function followWiki(projectPath: string, { created: wiki }: ProjectConfig): void {
  const own = entryOf(projectPath);
  const before = ownValue(own, "wiki");
  if (typeof wiki !== "string" || before === wiki) return;
  const all = Object.values(readAppState()[STATE_KEY] ?? {});
  const others = all.filter((rules) => ownValue(rules, "wiki") === wiki);
  const found = own ? [own] : others.flatMap((rules) => [rules, ownValue(rules, "former")]);
  const rules = joinRules(found);
  try {
    // Another one lay here, and may be opened elsewhere.
    if (typeof before === "string") {
      writeAccessRules(before, normalizeRules(own), own as StoredRules);
    }
    writeAccessRules(projectPath, rules, { wiki });
  } catch (error) {
    opened.set(projectPath, { ...rules, wiki });
    console.warn("[Vrelka Wiki] Gesperrte Notizen nicht gemerkt:", messageOf(error));
  }
}

function joinRules(all: readonly unknown[]): PluginAccessRules {
  const join = (kind: keyof PluginAccessRules) =>
    all.flatMap((rules) => ownValue(rules, kind) ?? []);
  return normalizeRules({ folders: join("folders"), tags: join("tags"), notes: join("notes") });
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
