// The two halves of an entry's path inside a wiki.

/** Of the folder or file at the end of a path. */
export const nameOf = (relPath: string): string => relPath.slice(relPath.lastIndexOf("/") + 1);

/** Empty at the top level. */
export const parentOf = (relPath: string): string =>
  relPath.slice(0, Math.max(0, relPath.lastIndexOf("/")));
