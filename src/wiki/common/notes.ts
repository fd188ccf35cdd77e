// What both processes must judge alike about a note.
import { nameOf } from "../../basics/common/paths";
import type { FrontMatter, NoteNode } from "./records";

/**
 * Error codes do not reach a page: the message of a refused save begins with this text, and what
 * follows is for the user.
 */
export const NOTE_CONFLICT_MARKER = "VRELKA_WIKI_NOTE_CONFLICT:";

/** Of a note's file, or of a title that looks like one. */
export const withoutEnding = (name: string): string => name.replace(/\.md$/i, "");

/**
 * What a note is called wherever it is named: without a title, like its file. `bare` also takes the
 * ending from a title that looks like a file's name, where that is only shown and never looked up.
 */
export function noteTitle(
  { relPath, frontmatter }: Pick<NoteNode, "relPath" | "frontmatter">,
  { bare = false } = {},
): string {
  const title = titleText(frontmatter.title, withoutEnding(nameOf(relPath)));
  return bare ? withoutEnding(title) : title;
}

/** Always a text, so that a title such as 2024 stands as it was typed. */
export function titleText(value: unknown, fallback: string): string {
  const text = textOf(value);
  return text.trim() ? text : fallback;
}

/** Whatever another tool wrote into the front matter; a list or a record is no text. */
export function textOf(value: unknown): string {
  if (typeof value === "string") return value;
  return typeof value === "number" || typeof value === "boolean" ? String(value) : "";
}

/** Only a plain `true` counts: a text such as "no" in a foreign note must not hide it. */
export function isArchived(frontmatter: FrontMatter): boolean {
  return Object.hasOwn(frontmatter, "archived") && frontmatter.archived === true;
}
