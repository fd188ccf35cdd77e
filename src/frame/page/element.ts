// Builds elements without markup, so that a text can never turn into markup.
type Attributes = Readonly<Record<string, string | number | boolean | null | undefined>>;

/** `true` writes an empty attribute; `false` and missing values write none. */
export function element<Name extends keyof HTMLElementTagNameMap>(
  name: Name,
  attributes: Attributes = {},
  ...children: (Node | string)[]
): HTMLElementTagNameMap[Name] {
  const made = document.createElement(name);
  for (const [attribute, value] of Object.entries(attributes)) {
    if (value === false || value === null || value === undefined) continue;
    made.setAttribute(attribute, value === true ? "" : String(value));
  }
  made.append(...children);
  return made;
}

/**
 * For rows and cards that react to clicks: their click handler stays the only action. A button would
 * hide the controls inside it from screen readers, a link doesn't.
 */
export function makeKeyboardActivatable(
  element: HTMLElement,
  { label, role = "link" }: { label?: string; role?: string } = {},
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
