// The two halves of an entry's path.
import { getAncestorPaths } from "../../frame/page/routes/active-nav";

/** Empty at the top level. */
export const parentOf = (relPath: string): string => getAncestorPaths(relPath).at(-1) ?? "";

/** The name of the folder or file. */
export const nameOf = (relPath: string): string => relPath.split("/").at(-1) ?? "";
