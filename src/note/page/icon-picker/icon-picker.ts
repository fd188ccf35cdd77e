// Lets the user choose a picture of the icon library or an emoji: for the text of the open note, or for
// an entry of the tree.
import { insertAtCursor } from "../../../editor/page/open-text";
import { element } from "../../../frame/page/element";
import { hasJustClosedItsMenu } from "../../../frame/page/menus/menu-button";
import { t } from "../../../i18n/page/i18n";
import { openPopover } from "../popover";
import { createEmojiTab } from "./emoji-tab";
import { enlargeOnHover } from "./hover-preview";
import { createLibraryTab } from "./library-tab";
import { buildPicker } from "./picker-surface";

/**
 * With `onSelect` the picker closes after one choice; an empty text stands for no icon. Without it
 * every choice is inserted into the open note.
 */
export async function showIconPicker(
  anchor: HTMLElement,
  onSelect?: (icon: string) => void,
): Promise<void> {
  if (hasJustClosedItsMenu(anchor)) return;
  const [library, emoji] = await Promise.all([
    import("../../common/icon-library"),
    import("../../common/emoji-catalogue"),
  ]);
  const select = (icon: string) => {
    close();
    onSelect?.(icon);
  };
  const picker = buildPicker((redrawing) => {
    const choose = (icon: string, text: string) => (onSelect ? select(icon) : insertBeside(text));
    const actions = { ...redrawing, choose };
    return { library: createLibraryTab(library, actions), emoji: createEmojiTab(emoji, actions) };
  });
  picker.surface.setAttribute(
    "aria-label",
    onSelect ? t("contextMenu.changeIcon") : t("editor.insertEmoji"),
  );
  if (onSelect) picker.search.after(removeButton(() => select("")));
  const close = openPopover(picker.surface, anchor, enlargeOnHover(picker.results));
  picker.search.focus();
}

/** The text goes into the editor, while those who use the keyboard stay at what they chose. */
function insertBeside(text: string): void {
  const focused = document.activeElement;
  insertAtCursor(text);
  if (focused instanceof HTMLElement && focused.matches(":focus-visible")) focused.focus();
}

function removeButton(remove: () => void): HTMLButtonElement {
  const look = { type: "button", class: "icon-picker-remove btn" };
  const button = element("button", look, t("app.icons.removeIcon"));
  button.addEventListener("click", remove);
  return button;
}
