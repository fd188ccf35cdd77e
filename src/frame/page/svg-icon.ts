// Turns the markup of a line drawing into an element that follows size and colour of its place.

const parsed = new Map<string, Element>();

export function svgIcon(markup: string): Element {
  let icon = parsed.get(markup);
  if (!icon) {
    const template = document.createElement("template");
    template.innerHTML = markup.trim();
    icon = template.content.firstElementChild as Element;
    icon.setAttribute("class", "icon");
    icon.setAttribute("aria-hidden", "true");
    for (const fixed of ["width", "height", "stroke-width"]) icon.removeAttribute(fixed);
    parsed.set(markup, icon);
  }
  return icon.cloneNode(true) as Element;
}
