// Shows a picture of the icon library larger, with its name, while the pointer rests on it.
import { element } from "../../../frame/page/element";

/**
 * Listens on the container of the icons and shows one enlarged picture after a short rest of the
 * pointer. The timer and the preview are shared by the handlers, and hiding clears both.
 */
const DELAY_MS = 350;
const GAP = 6;
const MARGIN = 8;

/** Returns how to end it. */
export function enlargeOnHover(icons: HTMLElement): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let preview: HTMLElement | undefined;
  const hide = () => {
    clearTimeout(timer);
    preview?.remove();
  };
  icons.addEventListener("pointerover", ({ target }) => {
    const icon = (target as Element).closest<HTMLElement>(".icon-lib-btn");
    // Each move onto another element ends the old preview and starts the delay again, even within
    // one tile.
    hide();
    if (!icon) return;
    timer = setTimeout(() => {
      preview = buildPreview(icon);
      document.body.append(preview);
      // Placed after it is appended, because its width can't be measured before.
      placeAbove(preview, icon);
    }, DELAY_MS);
  });
  icons.addEventListener("pointerleave", hide);
  return hide;
}

function buildPreview(icon: HTMLElement): HTMLElement {
  const { src } = icon.querySelector("img") as HTMLImageElement;
  return element(
    "div",
    { class: "icon-hover-preview", "aria-hidden": "true" },
    element("img", { class: "lib-icon icon-hover-preview-img", src, alt: "" }),
    icon.dataset.label ?? "",
  );
}

function placeAbove(preview: HTMLElement, icon: HTMLElement): void {
  const { left, top } = icon.getBoundingClientRect();
  // Keeps it off the right edge: in a window 1000 wide, a preview of 200 for an icon at 900 starts
  // at 792.
  const leftmost = Math.min(left, window.innerWidth - preview.offsetWidth - MARGIN);
  preview.style.left = `${leftmost}px`;
  // Counted from the lower edge, so the height isn't needed: with a window 800 high and an icon at
  // 300, it is 506.
  preview.style.bottom = `${window.innerHeight - top + GAP}px`;
}
