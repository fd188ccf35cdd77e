// The notes that a wiki link can name, found by their titles.
import { foldTitle } from "./wikilink-refs";

/** One note of the wiki; a link resolves to the first one whose title matches. */
export interface NoteIndexEntry {
  title: string;
  relPath: string;
}

const known = new WeakMap<readonly NoteIndexEntry[], ReadonlyMap<string, string>>();

/**
 * By folded title. Works it out once for each list, since folding every title of a large wiki on each
 * key would be felt: nobody may change a list that was handed over.
 */
export function pathsByTitle(noteIndex: readonly NoteIndexEntry[]): ReadonlyMap<string, string> {
  const before = known.get(noteIndex);
  if (before) return before;
  const paths = new Map<string, string>();
  for (const { title, relPath } of noteIndex) {
    const folded = foldTitle(title);
    if (!paths.has(folded)) paths.set(folded, relPath);
  }
  known.set(noteIndex, paths);
  return paths;
}
