// Texts that lose their place to another version of the same file: they get a name of their own beside
// it, or go into the trash under such a name.
import { rmSync } from "node:fs";
import { posix } from "node:path";
import { getMainLanguage, tMain } from "../../i18n/main/i18n-main";
import { titleText } from "../../wiki/common/notes";
import { copyRules } from "../../wiki/main/entry-rules";
import { readNoteRaw, writeNoteRaw } from "../../wiki/main/note-files";
import { moveFileOrFolderToTrash } from "../../wiki/main/trash";
import { writeWikiFile } from "./sync-paths";

export function archiveDiscardedContentToTrash(
  projectPath: string,
  relPath: string,
  content: Buffer,
): void {
  const copy = sideCopyPath(projectPath, relPath, tMain("names.discarded"));
  trashText(projectPath, copy, content);
}

/** The trash keeps where a file lay, so the text stands there for a moment, and not when that fails. */
export function trashText(projectPath: string, relPath: string, content: Buffer): void {
  const path = writeWikiFile(projectPath, relPath, content);
  try {
    moveFileOrFolderToTrash(projectPath, path);
  } catch (error) {
    rmSync(path, { force: true });
    throw error;
  }
}

export function sideCopyPath(projectPath: string, relPath: string, kind: string): string {
  const extension = posix.extname(relPath);
  const stamp = new Date().toISOString().replace(/[:.]/g, "-");
  const name = relPath.slice(0, relPath.length - extension.length);
  const copy = `${name} (${kind} ${stamp})${extension}`;
  copyRules(projectPath, relPath, copy);
  return copy;
}

/** Lists show titles, so the copy needs one of its own. */
export function retitleSideCopy(path: string): void {
  const { frontmatter, body, invalidFrontmatter } = readNoteRaw(path);
  const title = titleText(frontmatter.title, "");
  if (!title || invalidFrontmatter) return;
  const language = getMainLanguage();
  const locale = language === "en" ? "en-GB" : language;
  const date = new Date().toLocaleString(locale, { dateStyle: "medium", timeStyle: "short" });
  const ownTitle = tMain("names.localVersion", { title, date });
  writeNoteRaw(path, { ...frontmatter, title: ownTitle }, body);
}
