// The toolbar's menus for headings and lists.
import { escapeHtml } from "../../basics/common/escape-html";
import {
  editorHasSelection,
  insertAtCursor,
  transformCurrentLine,
  transformSelectedLines,
} from "../../editor/page/open-text";
import { chooseFromMenu } from "../../frame/page/menus/menu-button";
import { renderSimpleContextMenuItems } from "../../frame/page/menus/menu-items";
import { type MessageKey, t } from "../../i18n/page/i18n";
import { headingTransform, LIST_STARTS, type ListType, toListItems } from "../common/line-formats";
import { signedLabel } from "./button-menu";

/**
 * The record must name each `ListType`, so a new type doesn't compile until it has its texts here.
 * The order of the keys is the order in the menu; the placeholder is needed only by `makeList`.
 */
const LIST_TEXTS: Record<ListType, [sign: string, name: MessageKey, placeholder: MessageKey]> = {
  ul: ["•", "editor.bulletList", "editor.bulletListPlaceholder"],
  ol: ["1.", "editor.numberedList", "editor.numberedListPlaceholder"],
  checklist: ["☑", "editor.checkList", "editor.checklistPlaceholder"],
};

export async function openHeadingMenu(button: HTMLElement): Promise<void> {
  const levels = [1, 2, 3, 4, 5, 6].map((level) => ({
    label: `H${level}`,
    data: { "heading-level": level },
  }));
  // The items become HTML, so the translated text is escaped first; the fixed labels H1 to H6 need
  // no escaping.
  const none = { label: escapeHtml(t("editor.noHeading")), data: { "heading-level": 0 } };
  const chosen = await chooseFromMenu(button, {
    label: t("editor.headingMenu"),
    html: renderSimpleContextMenuItems([...levels, { separator: true }, none]),
    restoreFocus: false,
  });
  // The test is for the choice itself, not for its level: "no heading" comes back as "0" and must
  // still reach the transform as the number 0. A menu closed without a choice changes nothing.
  if (chosen) transformCurrentLine(headingTransform(Number(chosen.headingLevel)));
}

export async function openListMenu(button: HTMLElement): Promise<void> {
  const items = Object.entries(LIST_TEXTS).map(([type, [sign, name]]) => ({
    label: signedLabel(`${sign} ${t(name)}`),
    data: { "list-type": type },
  }));
  const chosen = await chooseFromMenu(button, {
    label: t("editor.listGroup"),
    html: renderSimpleContextMenuItems(items),
    restoreFocus: false,
  });
  if (chosen) makeList(chosen.listType as ListType);
}

/**
 * Selected lines are turned into items where they stand. Without a selection, a single new item
 * with the placeholder is inserted on a line of its own.
 */
export function makeList(type: ListType): void {
  const placeholder = t(LIST_TEXTS[type][2]);
  if (editorHasSelection())
    transformSelectedLines((lines) => toListItems(lines, type, placeholder));
  else insertAtCursor(`\n${LIST_STARTS[type]}${placeholder}\n`);
}
