// Carries out what a drop asks for. Both answer the entry's path afterwards, or null when nothing
// happened; the user has then been told why.

import { nameOf, parentOf } from "../../basics/common/paths";
import { mutateEntryPath, reportOrderFailure } from "../../frame/page/entry-mutation";
import { moveEntry, reorderChildren } from "../../frame/page/filesystem";
import { refreshAll } from "../../frame/page/refresh";
import { t } from "../../i18n/page/i18n";
import { showMoveUndoToast } from "./move-undo";

export async function moveInto(
  dragged: string,
  category: string,
  afterMutation?: (entry: { relPath: string }) => Promise<unknown>,
): Promise<string | null> {
  const moved = await mutateEntryPath({
    isDragged: true,
    sourceRelPath: dragged,
    actionLabel: t("common.move"),
    mutate: () => moveEntry(dragged, category),
    afterMutation,
  });
  // Dropped where it was, an entry has not moved.
  if (moved && moved.relPath !== dragged) showMoveUndoToast(dragged, moved);
  return moved?.relPath ?? null;
}

/** `order` gives the names of the folder; a moved entry may have got another name on the way. */
export async function placeIn(
  dragged: string,
  folder: string,
  order: (name: string) => string[],
): Promise<string | null> {
  const store = (relPath: string) => reorderChildren(folder, order(nameOf(relPath)));
  if (parentOf(dragged) !== folder) {
    return moveInto(dragged, folder, ({ relPath }) => store(relPath));
  }
  try {
    await store(dragged);
  } catch (error) {
    await reportOrderFailure(error);
    return null;
  }
  await refreshAll();
  return dragged;
}
