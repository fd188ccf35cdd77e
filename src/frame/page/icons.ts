// Icons: those of notes and categories, from the library or as emoji, and the window's line drawings.
import { escapeHtml } from "../../basics/common/escape-html";
import { element } from "./element";
import { features } from "./features";

const DEFAULT_ICON = "docs/file-text";
/** What older notes store for "no icon of its own". */
const PAGE_EMOJI = "📄";

const parsed = new Map<string, Element>();

export function renderIconHtml(icon: unknown, fallback = DEFAULT_ICON): string {
  const chosen = String(icon || fallback);
  const value = chosen === PAGE_EMOJI ? DEFAULT_ICON : chosen;
  const path = features.note.resolveIconLibraryPath(value);
  return path ? `<img class="lib-icon" src="${escapeHtml(path)}" alt="">` : escapeHtml(value);
}

export function createDialogInlineIcon(id: string): HTMLImageElement {
  return element("img", {
    class: "lib-icon dialog-inline-icon",
    src: `assets/icon-library/${id}.svg`,
    alt: "",
  });
}

/** Of the markup of a line drawing. It follows size and colour of its place. */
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
