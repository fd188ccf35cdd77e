// Texts that plugins must not see stay hidden when another device sends them for another path: one that two
// notes have swapped, that has come back, or that got a new name and more text at once.
import { existsSync, readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { parentOf } from "../../../basics/common/paths";
import { noteBodyVersion } from "../../../wiki/main/note-files";
import { parseNoteText } from "../../../wiki/main/note-text";
import { exactTimeOf } from "../../../wiki/main/note-values";
import { getSearchDocuments } from "../../../wiki/main/search-documents";
import { readTrashIndex, trashDirOf } from "../../../wiki/main/trash-index";
import { loadNotes } from "../../../wiki/main/wiki-listing";
import { isNoteName } from "../../../wiki/main/wiki-paths";
import { createBlocker, emptyRules, isBlocked, isFolderBlocked } from "./access-rules";
import { followMovesElsewhere, readAccessRules, writeAccessRules } from "./access-store";

/** Answers what is to hear of each text before it is written. It knows those that are hidden when it hears the first. */
export function followHiddenTexts(
  projectPath: string,
): (relPath: string, content: Buffer) => Promise<void> {
  let hidden: Promise<Map<string, string>> | undefined;
  const newFolders = new Set<string>();
  return async (relPath, content) => {
    hidden ??= findHiddenTexts(projectPath);
    const folder = parentOf(relPath);
    if (folder && !existsSync(join(projectPath, folder))) newFolders.add(folder);
    const known = await hidden;
    const signs = isNoteName(relPath) ? signsOfText(String(content)) : [];
    const place = signs.map((sign) => known.get(sign)).find(Boolean);
    if (!place) return;
    const oldRelPath = parentOf(place);
    const isCategoryHidden =
      oldRelPath !== "" && isFolderBlocked(oldRelPath, readAccessRules(projectPath));
    // Others follow it into a new category, or came just before.
    if (isCategoryHidden && newFolders.has(folder)) {
      followMovesElsewhere(projectPath, [{ oldRelPath, newRelPath: folder }]);
    }
    const rules = readAccessRules(projectPath);
    const isHiddenItself = (path: string) =>
      isBlocked({ relPath: path }, { ...emptyRules(), notes: rules.notes });
    // One that has a rule of its own may leave the hidden category again.
    const isSafe = isHiddenItself(place) ? isHiddenItself(relPath) : isBlocked({ relPath }, rules);
    if (isSafe) return;
    writeAccessRules(projectPath, { ...rules, notes: [...rules.notes, relPath] });
  };
}

/** By wiki. A text can be away for a while: its place has another one, and it has not come to the new place yet. */
const remembered = new Map<string, Map<string, string>>();

/** What they are known by, with their paths. */
async function findHiddenTexts(projectPath: string): Promise<Map<string, string>> {
  // A tag comes along in the text.
  const rules = { ...readAccessRules(projectPath), tags: [] };
  const hidden = new Map<string, string>();
  if (rules.folders.length + rules.notes.length === 0) return hidden;
  const isHidden = createBlocker(rules);
  const know = (relPath: string, signs: string[]) => {
    for (const sign of signs) hidden.set(sign, relPath);
  };
  for (const [sign, relPath] of remembered.get(projectPath) ?? []) {
    if (isHidden({ relPath })) know(relPath, [sign]);
  }
  const since = await loadNotes(projectPath);
  for (const { relPath, path } of listDeletedNotes(projectPath)) {
    if (isHidden({ relPath })) know(relPath, signsOfText(readFileSync(path, "utf8")));
  }
  const visible: string[] = [];
  for (const document of getSearchDocuments(projectPath, since)) {
    const { relPath, created } = document;
    if (isHidden(document)) know(relPath, signsOf(created, document.body));
    else visible.push(exactTimeOf(created) ?? "");
  }
  // Some programs give many notes the same time.
  for (const time of visible) hidden.delete(time);
  remembered.set(projectPath, hidden);
  return hidden;
}

/** With their former paths. A trash that can't be read says nothing. */
function listDeletedNotes(projectPath: string): { relPath: string; path: string }[] {
  const trash = trashDirOf(projectPath);
  try {
    return [...readTrashIndex(trash)].flatMap(([name, { originalRelPath, type }]) => {
      const inside = type === "folder" ? readdirSync(join(trash, name), { recursive: true }) : [""];
      return inside
        .map((path) => ({
          relPath: join(originalRelPath, String(path)),
          path: join(trash, name, String(path)),
        }))
        .filter(({ relPath }) => isNoteName(relPath));
    });
  } catch {
    return [];
  }
}

function signsOfText(text: string): string[] {
  try {
    const { stored, body } = parseNoteText(text);
    return signsOf(stored.created, body);
  } catch {
    return signsOf(undefined, text);
  }
}

/** The first one that is known decides. An empty text says nothing. */
function signsOf(created: unknown, body: string): string[] {
  const time = exactTimeOf(created);
  if (time) return [time, noteBodyVersion(time + body)];
  return body.trim() ? [noteBodyVersion(body)] : [];
}
