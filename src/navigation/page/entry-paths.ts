// The two halves of an entry's path.
import { getAncestorPaths } from "../../frame/page/routes/active-nav";

export { nameOf } from "../../wiki/common/notes";

/** Empty at the top level. */
export const parentOf = (relPath: string): string => getAncestorPaths(relPath).at(-1) ?? "";
