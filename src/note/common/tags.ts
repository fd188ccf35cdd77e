// Tags as they are typed in a field, and as the notes of a wiki use them.
import type { NoteNode } from "../../wiki/common/records";

export interface TagUse {
  name: string;
  /** On how many notes. */
  count: number;
}

/** Split at commas; a tag that is given twice keeps its first place. */
export function parseTags(text: string): string[] {
  const tags = text.split(",").map((tag) => tag.trim());
  return [...new Set(tags.filter(Boolean))];
}

export const readTags = (tags: unknown): string[] => (Array.isArray(tags) ? tags.map(String) : []);

/** The most used first; among equals, the one that the tree meets first. */
export function countTags(notes: readonly NoteNode[]): TagUse[] {
  const counts = new Map<string, number>();
  for (const { frontmatter } of notes) {
    for (const tag of readTags(frontmatter.tags)) counts.set(tag, (counts.get(tag) ?? 0) + 1);
  }
  return Array.from(counts, ([name, count]) => ({ name, count })).sort((a, b) => b.count - a.count);
}

const fold = (text: string): string => text.trim().toLocaleLowerCase("de");

/** What the last tag of the field may become; tags that stand before it are not offered again. */
export function suggestTags(fieldText: string, known: readonly TagUse[], limit: number): TagUse[] {
  const pieces = fieldText.split(",");
  const typed = pieces.pop()?.trim() ?? "";
  const needle = fold(typed);
  if (!needle) return [];
  const used = new Set(pieces.map(fold));
  return known
    .filter(({ name }) => fold(name).includes(needle) && !used.has(fold(name)) && name !== typed)
    .slice(0, limit);
}

/** The field's text with the last tag replaced, ready for the next one. */
export function completeTag(fieldText: string, chosen: string): string {
  const before = fieldText.split(",").slice(0, -1);
  return `${[...before.map((tag) => tag.trim()).filter(Boolean), chosen].join(", ")}, `;
}
