// One row of the trash as the pages see it.

export interface TrashListItem {
  /** The entry's name in the trash folder; it differs from the original name after a clash. */
  trashRelPath: string;
  type: "note" | "folder";
  title: string;
  originalRelPath: string;
  /** ISO 8601. */
  deletedAt: string;
}
