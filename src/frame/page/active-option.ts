// Marks the option of a list that the keys have reached, while the focus stays in the field above it.

export function markActiveOption(
  input: HTMLElement,
  options: ArrayLike<HTMLElement>,
  active: number,
): void {
  Array.from(options).forEach((option, index) => {
    option.classList.toggle("active", index === active);
    option.setAttribute("aria-selected", String(index === active));
  });
  const option = options[active];
  if (option) input.setAttribute("aria-activedescendant", option.id);
  else input.removeAttribute("aria-activedescendant");
  option?.scrollIntoView({ block: "nearest" });
}
