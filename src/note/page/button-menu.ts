// Menus that belong to a button of the note page.
import { escapeHtml } from "../../basics/common/escape-html";
import { isContextMenuKeyboardEvent } from "../../frame/page/menus/context-menu";

/** The markup of an entry whose text begins with a sign, which stands in a column of its own. */
export function signedLabel(text: string): string {
  const [, sign, name] = /^([^\p{L}\s]{1,2}) (.+)$/su.exec(text) ?? [];
  if (!sign || !name) return escapeHtml(text);
  return `<span class="menu-sign">${escapeHtml(sign)}</span> ${escapeHtml(name)}`;
}

/** A click opens the menu, and so does everything that asks for a context menu. */
export function wireMenuButton(
  button: HTMLElement,
  open: () => void,
  popup: "menu" | "dialog" = "menu",
): void {
  button.setAttribute("aria-haspopup", popup);
  button.setAttribute("aria-expanded", "false");
  button.addEventListener("click", open);
  button.addEventListener("contextmenu", (event) => {
    event.preventDefault();
    event.stopPropagation();
    open();
  });
  button.addEventListener("keydown", (event) => {
    if (!isContextMenuKeyboardEvent(event)) return;
    event.preventDefault();
    open();
  });
}
