// A press on a menu's own button closes the open menu. The click that follows must not open it again.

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
