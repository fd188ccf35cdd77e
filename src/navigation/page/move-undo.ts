// Offers to take back a move, of one entry or of many notes.

import { nameOf, parentOf } from "../../basics/common/paths";
import { showBatchUndoToast, summarizeBatchMoveUndoResult } from "../../frame/page/dialogs/batches";
import { showMessageDialog } from "../../frame/page/dialogs/dialog";
import { showUndoToast } from "../../frame/page/dialogs/toast";
import { mutateEntryPath, titleOfNote } from "../../frame/page/entry-mutation";
import { findNode, getTree, undoBatchMove, undoMove } from "../../frame/page/filesystem";
import { noteCountLabel } from "../../frame/page/format";
import { changeBesideOpenNote } from "../../frame/page/open-note-batch";
import { state } from "../../frame/page/state";
import { t } from "../../i18n/page/i18n";
import type { MovedEntry, MoveUndoEntry } from "../../wiki/common/batch-records";

/**
 * The texts are fixed when the toast appears and come from the path after the move: for `B/n 2.md`
 * the target is "B". At the top level the parent's name is empty, and a label takes its place.
 */
export function showMoveUndoToast(formerRelPath: string, moved: MovedEntry): void {
  const { relPath, place, retitled } = moved;
  const item = titleOfNote(relPath);
  const target = nameOf(parentOf(relPath)) || t("contextMenu.topLevel");
  showUndoToast({
    message: t("contextMenu.movedToast", { item, target }),
    onUndo: async () => {
      // The entry may have moved on while the toast was up, so the tree is fetched anew. If that
      // fails, the tree in memory has to do.
      const tree = await getTree().catch(() => state.tree);
      if (!findNode(tree, relPath)) {
        await showMessageDialog({
          title: t("contextMenu.undoNoLongerPossibleTitle"),
          message: t("contextMenu.undoNoLongerPossibleMsg", { item, target }),
        });
        return;
      }
      await mutateEntryPath({
        sourceRelPath: relPath,
        actionLabel: t("common.move"),
        // `place` and `retitled` go back just as the move reported them.
        mutate: () => undoMove({ oldRelPath: formerRelPath, newRelPath: relPath, place, retitled }),
      });
    },
  });
}

export function showBatchMoveUndoToast(changedEntries: MoveUndoEntry[]): void {
  showBatchUndoToast({
    message: t("app.undoBatch.moved", { count: noteCountLabel(changedEntries.length) }),
    undo: () =>
      changeBesideOpenNote({
        change: () => undoBatchMove(changedEntries),
        // The open note follows only when its own result says "restored": `B/n.md` then becomes
        // `A/n.md`. If it was skipped, failed or was not part of the batch, it stays open under
        // its present path.
        placeAfter({ results }, open) {
          const outcome = results.find(({ relPath }) => relPath === open);
          return outcome?.status === "restored" ? outcome.restoredRelPath : open;
        },
      }),
    summarize: summarizeBatchMoveUndoResult,
    failedText: t("app.undoBatch.failedBody"),
  });
}
