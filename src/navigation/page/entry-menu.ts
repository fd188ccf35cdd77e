// The menu of a note or category, with everything that can be done to the entry.
import { Archive, ArrowDown, ArrowRight, ArrowUp, Palette, Pencil, Trash2 } from "lucide-static";
import { escapeHtml } from "../../basics/common/escape-html";
import { showFailure } from "../../frame/page/entry-mutation";
import { type EntryType, features } from "../../frame/page/features";
import { setCategoryIcon } from "../../frame/page/filesystem";
import { closeHtmlContextMenu, createHtmlContextMenu } from "../../frame/page/menus/context-menu";
import {
  renderSimpleContextMenuItems,
  type SimpleMenuItem,
} from "../../frame/page/menus/menu-items";
import type { MenuPoint } from "../../frame/page/menus/menu-position";
import { refreshAll } from "../../frame/page/refresh";
import { t } from "../../i18n/page/i18n";
import { focusEntryRow, placesAround } from "./entry-focus";
import { moveCategoryFlow, moveNoteToOtherCategoryFlow } from "./move-entry";
import { renameEntryFlow } from "./rename-entry";
import { findSiblingEntries, moveEntryByOffset } from "./sibling-order";
import { performDelete } from "./trash-entry";

/**
 * One entry of the menu. `name` links the drawn button to its action, so it must be unique within
 * a menu.
 */
interface EntryAction {
  name: string;
  label: string;
  /** Markup of a line drawing. */
  icon: string;
  /**
   * Whatever it returns is awaited before the focus is set again.
   */
  run: () => unknown;
  danger?: true;
}

/** Without a point the menu opens below the element that it belongs to. */
export function showContextMenu(
  relPath: string,
  anchorEl: HTMLElement,
  type: EntryType = "note",
  position: MenuPoint | null = null,
): void {
  const actions = entryActions(relPath, anchorEl, type);
  const menu = createHtmlContextMenu({
    html: renderSimpleContextMenuItems(actions.flatMap(menuItems)),
    trigger: anchorEl,
    label: type === "note" ? t("contextMenu.noteActions") : t("contextMenu.categoryActions"),
    position,
  });
  // One listener serves all buttons. A click beside them finds no name, hence no action, and
  // leaves the menu open.
  menu.addEventListener("click", ({ target }) => {
    const name = (target as Element).closest("button")?.dataset.action;
    const action = actions.find((candidate) => candidate.name === name);
    if (!action) return;
    closeHtmlContextMenu(menu, { reason: "action" });
    // The places are worked out here, before the action runs, because afterwards the entry may be
    // gone and its neighbours couldn't be found from it.
    void runAction(action, placesAround(relPath));
  });
}

/**
 * Tries the entry, its neighbours and its parent in turn. A focus that the action has already put
 * elsewhere in the page stays there. If the action throws, no row is focused.
 */
async function runAction({ run }: EntryAction, places: string[]): Promise<void> {
  await run();
  focusEntryRow(...places);
}

function entryActions(relPath: string, anchorEl: HTMLElement, type: EntryType): EntryAction[] {
  // An entry that isn't found counts as index 0 of an empty list. It then gets neither "up" (0 >
  // 0) nor "down" (0 < -1). Of three siblings, the first gets only "down", the middle one both.
  const { siblings = [], index = 0 } = findSiblingEntries(relPath) ?? {};
  const isNote = type === "note";
  const actions: (EntryAction | false)[] = [
    {
      name: "rename",
      label: t("contextMenu.rename"),
      icon: Pencil,
      run: () => renameEntryFlow(relPath, type),
    },
    {
      name: "icon",
      label: t("contextMenu.changeIcon"),
      icon: Palette,
      // The picker calls back once an icon is chosen. changeIcon reports a failed save itself, so
      // its promise can be left alone.
      run: () => features.note.showIconPicker(anchorEl, (icon) => void changeIcon(relPath, icon)),
    },
    {
      name: "move",
      label: t("contextMenu.move"),
      icon: ArrowRight,
      run: () => (isNote ? moveNoteToOtherCategoryFlow(relPath) : moveCategoryFlow(relPath, type)),
    },
    index > 0 && {
      name: "move-up",
      label: t("contextMenu.moveUp"),
      icon: ArrowUp,
      run: () => moveEntryByOffset(relPath, -1),
    },
    index < siblings.length - 1 && {
      name: "move-down",
      label: t("contextMenu.moveDown"),
      icon: ArrowDown,
      run: () => moveEntryByOffset(relPath, 1),
    },
    isNote && {
      name: "archive",
      label: t("contextMenu.archive"),
      icon: Archive,
      run: () => features.note.archiveNoteFlow(relPath),
    },
    {
      name: "delete",
      label: t("contextMenu.trash"),
      icon: Trash2,
      run: () => performDelete(relPath, type),
      danger: true,
    },
  ];
  // Entries whose condition failed are `false` and drop out here; the order of the rest is the
  // order in the menu.
  return actions.filter((action) => action !== false);
}

/**
 * Gives a list, because a dangerous action brings a separator with it. The icon goes in as markup,
 * so the label has to be escaped before the two are joined.
 */
function menuItems({ name, label, icon, danger }: EntryAction): SimpleMenuItem[] {
  const drawing = `<span class="context-menu-icon" aria-hidden="true">${icon}</span>`;
  const item = { label: drawing + escapeHtml(label), data: { action: name } };
  return danger ? [{ separator: true }, { ...item, danger }] : [item];
}

/**
 * Redraws only after a successful save; a failure is shown and leaves the page as it was.
 */
async function changeIcon(relPath: string, icon: string): Promise<void> {
  try {
    await setCategoryIcon(relPath, icon);
  } catch (error) {
    await showFailure(t("app.ed.saveFailedTitle"), error);
    return;
  }
  await refreshAll();
}
