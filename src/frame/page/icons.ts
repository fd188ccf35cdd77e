// Shows the icon of a note or category: a picture of the icon library or an emoji.
import { escapeHtml } from "../../editor/common/escape-html";
import { element } from "./element";
import { features } from "./features";

const DEFAULT_ICON = "docs/file-text";
/** What older notes store for "no icon of its own". */
const PAGE_EMOJI = "📄";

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
