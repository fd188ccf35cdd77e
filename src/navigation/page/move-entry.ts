// Moves an entry of the wiki into another category, which the user picks.

import { parentOf } from "../../basics/common/paths";
import { collectAllCategories, collectMainCategories } from "../../frame/page/categories";
import { showCategoryPickerModal } from "../../frame/page/dialogs/prompt-dialog";
import { showQuickFeedback } from "../../frame/page/dialogs/toast";
import { mutateEntryPath } from "../../frame/page/entry-mutation";
import type { EntryType } from "../../frame/page/features";
import { moveEntry } from "../../frame/page/filesystem";
import { state } from "../../frame/page/state";
import { t } from "../../i18n/page/i18n";
import { focusEntryRow } from "./entry-focus";
import { showMoveUndoToast } from "./move-undo";

/** The path of the wiki's top level, where a subcategory becomes a main category. */
const TOP_LEVEL = "";

/**
 * The category that holds the note already is left out, as moving there would change nothing: for
 * `A/n.md` the picker offers everything but `A`. With no other category the user gets a short
 * notice instead of an empty picker.
 */
export async function moveNoteToOtherCategoryFlow(relPath: string): Promise<void> {
  const categories = collectAllCategories(state.tree).filter(
    (category) => category.relPath !== parentOf(relPath),
  );
  if (categories.length === 0) {
    showQuickFeedback(t("contextMenu.noOtherCategoryFeedback"));
    return;
  }
  const title = t("contextMenu.moveNoteCategoryPickerTitle");
  await move(relPath, await showCategoryPickerModal(categories, title));
}

/**
 * The targets are main categories other than the moved one and its present parent. With the main
 * categories `A` and `B`, the subcategory `A/S` can go to the top level or to `B`, while `A`
 * itself can go only to `B`.
 */
export async function moveCategoryFlow(relPath: string, type: EntryType): Promise<void> {
  const kind = t("category.mainCategory");
  const targets = collectMainCategories(state.tree)
    .filter((category) => category.relPath !== relPath && category.relPath !== parentOf(relPath))
    .map((category) => ({ ...category, label: `${category.label} (${kind})` }));
  // A main category lies at the top level already, so only a subcategory is offered it.
  if (type === "subCategory") {
    targets.unshift({ relPath: TOP_LEVEL, label: t("contextMenu.topLevelTargetLabel") });
  }
  if (targets.length === 0) {
    showQuickFeedback(t("contextMenu.noTargetCategoryFeedback"));
    return;
  }
  const title = t("contextMenu.moveCategoryPickerTitle");
  await move(relPath, await showCategoryPickerModal(targets, title));
}

async function move(relPath: string, target: string | null): Promise<void> {
  // Null is a cancelled choice. The empty path is a real target, the top level, so a test for
  // falsy values would break that move.
  if (target === null) return;
  const moved = await mutateEntryPath({
    sourceRelPath: relPath,
    actionLabel: t("common.move"),
    mutate: () => moveEntry(relPath, target),
  });
  if (!moved) return;
  // Undo and focus work with the path that the move returned, since the entry may have got another
  // name in its new folder.
  showMoveUndoToast(relPath, moved);
  focusEntryRow(moved.relPath);
}
