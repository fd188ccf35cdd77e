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
