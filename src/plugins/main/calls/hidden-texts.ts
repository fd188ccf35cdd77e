// Texts that plugins must not see stay hidden when another device sends them for another path: one that two
// notes have swapped, that has come back, or that got a new name and more text at once.
import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { noteBodyVersion } from "../../../wiki/main/note-files";
import { parseNoteText } from "../../../wiki/main/note-text";
import { getSearchDocuments } from "../../../wiki/main/search-documents";
import { readTrashIndex, trashDirOf } from "../../../wiki/main/trash-index";
import { loadNotes } from "../../../wiki/main/wiki-listing";
import { isNoteName } from "../../../wiki/main/wiki-paths";
import { createBlocker, isBlocked } from "./access-rules";
import { followMovesElsewhere, readAccessRules, writeAccessRules } from "./access-store";

/** To the millisecond, so that no other note has it. */
const EXACT_TIME = /^\d{4}-\d\d-\d\dT.*\.\d{3}Z$/;

/** Answers what is to hear of each text before it is written. It knows those that are hidden when it hears the first. */
export function followHiddenTexts(
  projectPath: string,
): (relPath: string, content: Buffer) => Promise<void> {
  let hidden: Promise<Map<string, string>> | undefined;
  return async (relPath, content) => {
    hidden ??= findHiddenTexts(projectPath);
    const sign = isNoteName(relPath) && signOfText(String(content));
    const place = sign ? (await hidden).get(sign) : undefined;
    const isOpen = () => !isBlocked({ relPath }, readAccessRules(projectPath));
    if (!place || !isOpen()) return;
    // Others may follow it into a new category.
    followMovesElsewhere(projectPath, [{ oldRelPath: place, newRelPath: relPath }]);
    if (!isOpen()) return;
    const rules = readAccessRules(projectPath);
    writeAccessRules(projectPath, { ...rules, notes: [...rules.notes, relPath] });
  };
}

/** What they are known by, with their paths. */
async function findHiddenTexts(projectPath: string): Promise<Map<string, string>> {
  const rules = readAccessRules(projectPath);
  const hidden = new Map<string, string>();
  if (rules.folders.length + rules.notes.length === 0) return hidden;
  const isHidden = createBlocker(rules);
  const since = await loadNotes(projectPath);
  for (const { relPath, path } of listDeletedNotes(projectPath)) {
    if (isHidden({ relPath })) hidden.set(signOfText(readFileSync(path, "utf8")), relPath);
  }
  const visible: string[] = [];
  for (const document of getSearchDocuments(projectPath, since)) {
    const { relPath, created } = document;
    if (isHidden(document))
      hidden.set(
        signOf(created, () => document.body),
        relPath,
      );
    else if (isExact(created)) visible.push(created);
  }
  // Some programs give many notes the same time.
  for (const time of visible) hidden.delete(time);
  hidden.delete("");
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

function signOfText(text: string): string {
  try {
    const { stored, body } = parseNoteText(text);
    return signOf(stored.created, () => body);
  } catch {
    return signOf(undefined, () => text);
  }
}

/** When a note was made stays in its head, whatever becomes of its name and its text. */
function signOf(created: unknown, readBody: () => string): string {
  if (isExact(created)) return created;
  const body = readBody();
  return body.trim() && noteBodyVersion(body);
}

function isExact(created: unknown): created is string {
  return typeof created === "string" && EXACT_TIME.test(created);
}
