// Shows the folder that the note lies in, and moves the note to another one.
import { Folder } from "lucide-static";
import { escapeHtml } from "../../editor/common/escape-html";
import { collectAllCategories } from "../../frame/page/categories";
import { closeHtmlContextMenu, createHtmlContextMenu } from "../../frame/page/context-menu";
import { element } from "../../frame/page/element";
import { mutateEntryPath } from "../../frame/page/entry-mutation";
import { features } from "../../frame/page/features";
import { moveEntry } from "../../frame/page/filesystem";
import { hasJustClosedItsMenu, rememberDismissal } from "../../frame/page/menu-button";
import { renderSimpleContextMenuItems } from "../../frame/page/menu-items";
import type { PickerEntry } from "../../frame/page/picker-dialog";
import { state } from "../../frame/page/state";
import { showQuickFeedback } from "../../frame/page/toast";
import { t } from "../../i18n/page/i18n";

import type { HeaderPart, ShownNote } from "./shown-note";
import { svgIcon } from "./svg-icon";

export function categoryBadge(note: ShownNote): HeaderPart {
  const name = element("span", { class: "category-badge-name" });
  const badge = element(
    "button",
    { type: "button", id: "noteCategoryBadge", class: "category-badge", "aria-haspopup": "menu" },
    svgIcon(Folder),
    name,
  );
  badge.addEventListener("click", () => openCategoryMoveMenu(note, badge));
  badge.addEventListener("contextmenu", (event) => {
    event.preventDefault();
    event.stopPropagation();
    openCategoryMoveMenu(note, badge);
  });
  return {
    element: badge,
    show() {
      const { category, mainCategory } = note.frontmatter;
      name.textContent = String(category || mainCategory || "");
      badge.title = t("editor.changeCategory");
      const parts = [name.textContent, t("app.ed.changeCategoryAria")];
      badge.setAttribute("aria-label", parts.filter(Boolean).join(" – "));
    },
  };
}

export function showCategoryMoveMenu(
  anchor: HTMLElement,
  options: readonly PickerEntry[],
  onSelect: (relPath: string) => void,
): void {
  const items = options.map(({ relPath, label }) => ({
    label: `→ ${escapeHtml(label)}`,
    data: { target: relPath },
  }));
  const heading = escapeHtml(t("editor.moveToCategory"));
  const menu = createHtmlContextMenu({
    html: `<div class="context-menu-label">${heading}</div>${renderSimpleContextMenuItems(items)}`,
    trigger: anchor,
    label: t("editor.chooseCategoryMenu"),
    onDismiss: () => rememberDismissal(anchor),
  });
  menu.addEventListener("click", ({ target }) => {
    const item = (target as Element).closest<HTMLElement>("button");
    if (item?.dataset.target === undefined) return;
    closeHtmlContextMenu(menu, { reason: "action" });
    onSelect(item.dataset.target);
  });
}

function openCategoryMoveMenu(note: ShownNote, badge: HTMLElement): void {
  if (hasJustClosedItsMenu(badge)) return;
  const folder = note.relPath.split("/").slice(0, -1).join("/");
  const options = collectAllCategories(state.tree).filter(({ relPath }) => relPath !== folder);
  if (options.length === 0) showQuickFeedback(t("app.ed.noOtherCategory"));
  else showCategoryMoveMenu(badge, options, (target) => void moveNote(note.relPath, target));
}

async function moveNote(relPath: string, target: string): Promise<void> {
  const moved = await mutateEntryPath({
    sourceRelPath: relPath,
    actionLabel: t("common.move"),
    mutate: () => moveEntry(relPath, target),
  });
  if (moved) features.navigation.showMoveUndoToast(relPath, moved);
}
