// Menus that a button opens. A press on that button closes the open menu, and the click that follows
// must not open it again.
import { closeHtmlContextMenu, createHtmlContextMenu } from "./context-menu";

interface ButtonMenu {
  label: string;
  html: string;
  className?: string;
  /** `false` leaves the focus to what the choice does. */
  restoreFocus?: boolean;
}

const CLICK_AFTER_PRESS_MS = 250;

const dismissals = new WeakMap<HTMLElement, number>();

/** For the menu's `onDismiss`. */
export function rememberDismissal(button: HTMLElement): void {
  dismissals.set(button, performance.now());
}

export function hasJustClosedItsMenu(button: HTMLElement): boolean {
  return (
    performance.now() - (dismissals.get(button) ?? -CLICK_AFTER_PRESS_MS) < CLICK_AFTER_PRESS_MS
  );
}

/** Completes with the data of the chosen entry, or with null when the menu was dismissed. */
export function chooseFromMenu(
  button: HTMLElement,
  { restoreFocus = true, ...content }: ButtonMenu,
): Promise<DOMStringMap | null> {
  if (hasJustClosedItsMenu(button)) return Promise.resolve(null);
  button.setAttribute("aria-expanded", "true");
  return new Promise((resolve) => {
    const end = (choice: DOMStringMap | null) => {
      button.setAttribute("aria-expanded", "false");
      resolve(choice);
    };
    const menu = createHtmlContextMenu({
      ...content,
      trigger: button,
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
