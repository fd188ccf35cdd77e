// Lets the keyboard use elements that only react to clicks, such as rows and cards.

/** The element's click handler stays the only action. */
export function makeKeyboardActivatable(
  element: HTMLElement,
  { label, role = "button" }: { label?: string; role?: string } = {},
): void {
  element.tabIndex = 0;
  element.setAttribute("role", role);
  if (label) element.setAttribute("aria-label", label);
  element.addEventListener("keydown", (event) => {
    const activates = event.key === "Enter" || (event.key === " " && role === "button");
    // Keys pressed in a control inside the element belong to that control.
    if (!activates || event.target !== element) return;
    event.preventDefault();
    element.click();
  });
}
