// What the overview of tags shows, and the start pages of it.
import type { NoteNode } from "../../wiki/common/records";
import { noteTags } from "./dashboard-view-model";

export interface TagCloudViewModel {
  totalTagCount: number;
  /** The most used ones first. Letter case makes another tag. */
  tags: { name: string; count: number }[];
}

export function buildTagCloudViewModel(notes: readonly NoteNode[] = []): TagCloudViewModel {
  const counts = new Map<string, number>();
  for (const name of notes.flatMap(noteTags)) counts.set(name, (counts.get(name) ?? 0) + 1);
  const tags = [...counts]
    .map(([name, count]) => ({ name, count }))
    .sort((one, other) => other.count - one.count);
  return { totalTagCount: tags.length, tags };
}
