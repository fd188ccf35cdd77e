// Shows the folder that the note lies in, and moves the note to another one.
import { Folder } from "lucide-static";
import { escapeHtml } from "../../basics/common/escape-html";
import { parentOf } from "../../basics/common/paths";
import { collectAllCategories, noteCategoryLabel } from "../../frame/page/categories";
import type { PickerEntry } from "../../frame/page/dialogs/prompt-dialog";
import { showQuickFeedback } from "../../frame/page/dialogs/toast";
import { element } from "../../frame/page/element";
import { mutateEntryPath } from "../../frame/page/entry-mutation";
import { features } from "../../frame/page/features";
import { moveEntry } from "../../frame/page/filesystem";
import { svgIcon } from "../../frame/page/icons";
import { chooseFromMenu } from "../../frame/page/menus/menu-button";
import { renderSimpleContextMenuItems } from "../../frame/page/menus/menu-items";
import { state } from "../../frame/page/state";
import { t } from "../../i18n/page/i18n";
import { wireMenuButton } from "./button-menu";
import type { HeaderPart, ShownNote } from "./shown-note";

/**
 * Builds a header button that names the note's folder and, when clicked, opens a menu of the other
 * folders. The click runs from the menu to the shared path mutation, and a completed move ends in
 * a toast that offers to undo it. The button is empty until show() fills it, so show() has to run
 * again whenever another folder is to be displayed.
 */
export function categoryBadge(note: ShownNote): HeaderPart {
  const name = element("span", { class: "category-badge-name" });
  const badge = element(
    "button",
    { type: "button", id: "noteCategoryBadge", class: "category-badge" },
    svgIcon(Folder),
    name,
  );
  wireMenuButton(badge, () => void openCategoryMoveMenu(note, badge));
  return {
    element: badge,
    show() {
      name.textContent = noteCategoryLabel(note);
      badge.title = t("editor.changeCategory");
      // A label that comes out empty is filtered away, so the dash stands only between two real
      // parts.
      const parts = [name.textContent, t("app.ed.changeCategoryAria")];
      badge.setAttribute("aria-label", parts.filter(Boolean).join(" – "));
    },
  };
}

/** Completes with the path of the chosen category, or with nothing. */
export async function showCategoryMoveMenu(
  anchor: HTMLElement,
  options: readonly PickerEntry[],
): Promise<string | undefined> {
  // The labels go into an HTML string, so they are escaped here; the path travels beside them as
  // data and comes back as the target of the chosen entry.
  const items = options.map(({ relPath, label }) => ({
    label: `→ ${escapeHtml(label)}`,
    data: { target: relPath },
  }));
  const heading = escapeHtml(t("editor.moveToCategory"));
  const chosen = await chooseFromMenu(anchor, {
    label: t("editor.chooseCategoryMenu"),
    html: `<div class="context-menu-label">${heading}</div>${renderSimpleContextMenuItems(items)}`,
  });
  return chosen?.target;
}

async function openCategoryMoveMenu(note: ShownNote, badge: HTMLElement): Promise<void> {
  // The note's present folder is left out, since moving it there would change nothing. If no other
  // folder remains, a short message takes the place of an empty menu.
  const folder = parentOf(note.relPath);
  const options = collectAllCategories(state.tree).filter(({ relPath }) => relPath !== folder);
  if (options.length === 0) {
    showQuickFeedback(t("app.ed.noOtherCategory"));
    return;
  }
  const target = await showCategoryMoveMenu(badge, options);
  // The path is read again after the menu has closed, because the note's record may have changed
  // in the meantime. The test is against undefined, so that an empty path still counts as a
  // choice.
  if (target !== undefined) await moveNote(note.relPath, target);
}

async function moveNote(relPath: string, target: string): Promise<void> {
  const moved = await mutateEntryPath({
    sourceRelPath: relPath,
    actionLabel: t("common.move"),
    // Passed as a function, so that mutateEntryPath decides when the move runs.
    mutate: () => moveEntry(relPath, target),
  });
  // A move without a result brings no toast; otherwise the toast gets the old path together with
  // that result.
  if (moved) features.navigation.showMoveUndoToast(relPath, moved);
}
