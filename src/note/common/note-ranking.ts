// Puts the notes that fit a typed title into the order in which they are offered.
import { canBeLinked } from "../../editor/common/wikilink-refs";

export interface LinkableNote {
  relPath: string;
  title: string;
  category: string;
}

/** Equal titles first, then those that begin with the query; among them the ones used last. */
export function rankNotes<Note extends LinkableNote>(
  notes: readonly Note[],
  query: string,
  recentRelPaths: readonly string[],
): Note[] {
  const wanted = query.toLowerCase();
  const recency = new Map(recentRelPaths.map((relPath, index) => [relPath, index]));
  return notes
    .flatMap((note) => {
      const title = note.title.toLowerCase();
      const place = title.indexOf(wanted);
      if (place < 0 || !canBeLinked(note.title)) return [];
      const tier = title === wanted ? 0 : place === 0 ? 1 : 2;
      return [{ note, tier, recency: recency.get(note.relPath) ?? recency.size }];
    })
    .sort((a, b) => a.tier - b.tier || a.recency - b.recency)
    .map(({ note }) => note);
}
