// The toolbar's menus for headings and lists.
import {
  editorHasSelection,
  insertAtCursor,
  transformCurrentLine,
  transformSelectedLines,
} from "../../editor/page/editor";
import { closeHtmlContextMenu, createHtmlContextMenu } from "../../frame/page/context-menu";
import { hasJustClosedItsMenu, rememberDismissal } from "../../frame/page/menu-button";
import { renderSimpleContextMenuItems, type SimpleMenuItem } from "../../frame/page/menu-items";
import { type MessageKey, t } from "../../i18n/page/i18n";
import { headingTransform, LIST_STARTS, type ListType, toListItems } from "../common/line-formats";

const LIST_TEXTS: Record<ListType, [sign: string, name: MessageKey, placeholder: MessageKey]> = {
  ul: ["•", "editor.bulletList", "editor.bulletListPlaceholder"],
  ol: ["1.", "editor.numberedList", "editor.numberedListPlaceholder"],
  checklist: ["☑", "editor.checkList", "editor.checklistPlaceholder"],
};

export function openHeadingMenu(button: HTMLElement): void {
  const levels = [1, 2, 3, 4, 5, 6].map((level) => ({
    label: `H${level}`,
    data: { "heading-level": level },
  }));
  const none = { label: t("editor.noHeading"), data: { "heading-level": 0 } };
  openMenu(button, "editor.headingMenu", [...levels, { separator: true }, none], (item) => {
    transformCurrentLine(headingTransform(Number(item.dataset.headingLevel)));
  });
}

export function openListMenu(button: HTMLElement): void {
  const types = Object.keys(LIST_TEXTS) as ListType[];
  const items = types.map((type) => {
    const [sign, name] = LIST_TEXTS[type];
    return { label: `${sign} ${t(name)}`, data: { "list-type": type } };
  });
  openMenu(button, "editor.listGroup", items, (item) =>
    makeList(item.dataset.listType as ListType),
  );
}

function makeList(type: ListType): void {
  const placeholder = t(LIST_TEXTS[type][2]);
  if (editorHasSelection())
    transformSelectedLines((lines) => toListItems(lines, type, placeholder));
  else insertAtCursor(`\n${LIST_STARTS[type]}${placeholder}\n`);
}

/** The text gets the focus back, not the button: the menu was opened to write. */
function openMenu(
  button: HTMLElement,
  name: MessageKey,
  items: SimpleMenuItem[],
  choose: (item: HTMLElement) => void,
): void {
  if (hasJustClosedItsMenu(button)) return;
  button.setAttribute("aria-expanded", "true");
  const menu = createHtmlContextMenu({
    html: renderSimpleContextMenuItems(items),
    trigger: button,
    label: t(name),
    onDismiss: () => {
      button.setAttribute("aria-expanded", "false");
      rememberDismissal(button);
    },
  });
  menu.addEventListener("click", ({ target }) => {
    const item = (target as Element).closest<HTMLElement>("button");
    if (!item) return;
    closeHtmlContextMenu(menu, { reason: "action", restoreFocus: false });
    button.setAttribute("aria-expanded", "false");
    choose(item);
  });
}
