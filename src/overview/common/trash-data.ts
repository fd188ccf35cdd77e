// What the trash page lists.
import type { TrashListItem } from "../../wiki/common/trash-records";

export interface TrashViewModel {
  totalCount: number;
  /** In the back end's order: what was deleted last comes first. */
  entries: TrashListItem[];
}

export function buildTrashViewModel(items: unknown): TrashViewModel {
  const entries = (Array.isArray(items) ? items : []).map(
    ({ trashRelPath, type, title, originalRelPath, deletedAt }: TrashListItem) => ({
      trashRelPath,
      type,
      title,
      originalRelPath,
      deletedAt,
    }),
  );
  return { totalCount: entries.length, entries };
}
