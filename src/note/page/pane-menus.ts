// Opens the menus of the editor and the preview, by a right click or by a key.
import { editorHasSelection, moveEditorCursorToCoords } from "../../editor/page/open-text";
import { focusedElement } from "../../frame/page/focus";
import { isContextMenuKeyboardEvent } from "../../frame/page/menus/context-menu";
import { showEditorRightClickMenu } from "../../frame/page/menus/editor-context-menu";
import type { MenuItemDefinition } from "../../frame/page/menus/menu-items";
import { contextMenuPointForElement, type MenuPoint } from "../../frame/page/menus/menu-position";
import { buildEditorMenuItems, buildPreviewMenuItems } from "./editor-menu";

export function wireEditorContextMenus(editor: HTMLElement, preview: HTMLElement): void {
  wireMenu(editor, buildEditorMenuItems, ({ clientX, clientY }) => {
    // A selection stays as it is, so that the menu can act on it. Without one, the cursor first
    // goes to the place of the click. The menu key skips this step and leaves the cursor where it
    // is.
    if (!editorHasSelection()) moveEditorCursorToCoords(clientX, clientY);
  });
  wireMenu(preview, () => buildPreviewMenuItems(preview));
}

function wireMenu(
  pane: HTMLElement,
  buildItems: () => MenuItemDefinition[],
  beforeClickMenu?: (point: MenuPoint) => void,
): void {
  const open = (event: Event, { clientX, clientY }: MenuPoint) => {
    // A keyboard event has no coordinates, so both ways of opening are brought into this one
    // shape, with the pane as target whatever element inside it was hit.
    const request = {
      clientX,
      clientY,
      currentTarget: pane,
      preventDefault: () => event.preventDefault(),
    };
    const place = { left: clientX, top: clientY };
    // The entries are built anew for each opening, after the cursor has moved, and the focus is
    // noted before the menu shows.
    showEditorRightClickMenu(request, buildItems(), place, focusedElement());
  };
  // Fields inside, such as that of the search, keep the menu that all fields have.
  const isInField = ({ target }: Event) => (target as Element).closest("input") !== null;
  pane.addEventListener("contextmenu", (event) => {
    // Returning before preventDefault lets the event go on untouched to whatever else handles it.
    if (isInField(event)) return;
    beforeClickMenu?.(event);
    open(event, event);
  });
  pane.addEventListener("keydown", (event) => {
    if (!isContextMenuKeyboardEvent(event) || isInField(event)) return;
    open(event, contextMenuPointForElement(pane));
  });
}
