// Menus that belong to a button of the note page.
import { escapeHtml } from "../../editor/common/escape-html";
import {
  closeHtmlContextMenu,
  createHtmlContextMenu,
  isContextMenuKeyboardEvent,
} from "../../frame/page/context-menu";
import { hasJustClosedItsMenu, rememberDismissal } from "../../frame/page/menu-button";

interface ButtonMenu {
  label: string;
  html: string;
  /** `false` leaves the focus to what the choice does. */
  restoreFocus?: boolean;
}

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

/** Completes with the data of the chosen entry, or with null when the menu was dismissed. */
export function chooseFromMenu(
  button: HTMLElement,
  { label, html, restoreFocus = true }: ButtonMenu,
): Promise<DOMStringMap | null> {
  if (hasJustClosedItsMenu(button)) return Promise.resolve(null);
  button.setAttribute("aria-expanded", "true");
  return new Promise((resolve) => {
    const end = (choice: DOMStringMap | null) => {
      button.setAttribute("aria-expanded", "false");
      resolve(choice);
    };
    const menu = createHtmlContextMenu({
      html,
      trigger: button,
      label,
      onDismiss: () => {
        rememberDismissal(button);
        end(null);
      },
    });
    menu.addEventListener("click", ({ target }) => {
      const item = (target as Element).closest<HTMLElement>("button");
      if (!item) return;
      closeHtmlContextMenu(menu, { reason: "action", restoreFocus });
      end(item.dataset);
    });
  });
}
