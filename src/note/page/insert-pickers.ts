// Lists from which ready-made blocks are inserted into the open note.
import { insertAtCursor } from "../../editor/page/open-text";
import { element } from "../../frame/page/element";
import { svgIcon } from "../../frame/page/icons";
import { hasJustClosedItsMenu } from "../../frame/page/menus/menu-button";
import { t } from "../../i18n/page/i18n";
import { followArrowKeys } from "./arrow-keys";
import {
  BAUSTEINE_PICKER_TYPES,
  CALLOUT_PICKER_TYPES,
  SUMMEN_CHECKLISTE_TEMPLATES,
} from "./insert-tables";
import { openPopover, type PopoverPlace } from "./popover";

/**
 * One entry of a picker. The `data` pairs are spread into the attributes of its button, so their
 * keys must be complete attribute names, and `text` goes into the note exactly as it stands here.
 */
interface Block {
  icon: Element | string;
  label: string;
  /** How the entry is found in the page. */
  data: Record<string, string | number>;
  text: string;
  /** A line sets it apart from those before it. */
  startsGroup?: boolean;
}

export function showCalloutPicker(place: PopoverPlace): void {
  // Both lines start with the quote sign, and the blank line at the end closes the quote, so that
  // what follows in the note isn't drawn into the callout. The type "tip" gives "> [!tip]" with
  // the translated label as its title, then the placeholder as the quoted text.
  const blocks = CALLOUT_PICKER_TYPES.map(({ type, icon, label }) => ({
    icon,
    label: t(label),
    data: { "data-callout-type": type },
    text: `\n> [!${type}] ${t(label)}\n> ${t("editor.calloutPlaceholder")}\n\n`,
  }));
  showInsertPicker(place, "callout-picker", t("editor.calloutPickerTitle"), blocks);
}

export function showSummenChecklistePicker(place: PopoverPlace): void {
  const blocks = SUMMEN_CHECKLISTE_TEMPLATES.map(({ type, icon, label }) => ({
    icon: svgIcon(icon),
    label: t(label),
    data: { "data-summen-type": type },
    text: t(`editor.summenSnippet.${type}`),
  }));
  showInsertPicker(place, "callout-picker summen-picker", t("editor.summenTitle"), blocks);
}

export function showBausteinePicker(place: PopoverPlace): void {
  const blocks = BAUSTEINE_PICKER_TYPES.map(({ key, icon }, index) => ({
    icon: svgIcon(icon),
    label: t(`editor.${key}`),
    data: { "data-baustein-index": index },
    text: t(`editor.blocksSnippet.${key}`),
    startsGroup: key === "kanban",
  }));
  showInsertPicker(place, "callout-picker", t("editor.insertBlock"), blocks);
}

function showInsertPicker(place: PopoverPlace, look: string, title: string, blocks: Block[]): void {
  // A press on the button whose menu was open has already closed it; without this return the same
  // press would open it again. A place that is no element skips the check.
  if (place instanceof HTMLElement && hasJustClosedItsMenu(place)) return;
  const entries = blocks.flatMap(({ icon, label, data, text, startsGroup }) => {
    const button = element(
      "button",
      { type: "button", class: "callout-picker-btn", ...data },
      element("span", { class: "callout-picker-icon", "aria-hidden": "true" }, icon),
      label,
    );
    button.addEventListener("click", () => {
      insertAtCursor(text);
      close();
    });
    // Flattened, so that the line and its button are siblings in the list.
    return startsGroup ? [element("hr"), button] : [button];
  });
  const list = element("div", { class: "callout-picker-list" }, ...entries);
  const picker = element(
    "div",
    { class: `${look} emoji-picker`, role: "group", "aria-label": title },
    element("div", { class: "emoji-group-label" }, title),
    list,
  );
  followArrowKeys(list)();
  const close = openPopover(picker, place);
  // The first entry takes the focus, so it must be a button and not a line: the first block may
  // not start a group. An empty list focuses nothing.
  entries[0]?.focus({ preventScroll: true });
}
