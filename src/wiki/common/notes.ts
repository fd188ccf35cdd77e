// What both processes must judge alike about a note.
import type { FrontMatter } from "./records";

/**
 * Error codes do not reach a page: the message of a refused save begins with this text, and what
 * follows is for the user.
 */
export const NOTE_CONFLICT_MARKER = "VRELKA_WIKI_NOTE_CONFLICT:";

/** Of the folder or file at the end of a path. */
export const nameOf = (relPath: string): string => relPath.slice(relPath.lastIndexOf("/") + 1);

/** Only a plain `true` counts: a text such as "no" in a foreign note must not hide it. */
export function isArchived(frontmatter: FrontMatter): boolean {
  return Object.hasOwn(frontmatter, "archived") && frontmatter.archived === true;
}
