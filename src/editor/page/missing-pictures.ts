// In place of a picture that can't be loaded stands its description. The engine would draw a frame,
// as wide as the picture should have been.

/** The preview compares its blocks by their markup: take the marks away before it does. */
export function unmarkMissingPictures(pane: HTMLElement): void {
  for (const wrap of pane.querySelectorAll("[data-missing]")) wrap.removeAttribute("data-missing");
}

export function markMissingPictures(pane: HTMLElement): void {
  for (const image of pane.querySelectorAll<HTMLImageElement>(".img-size-wrap > img")) {
    const mark = () => {
      const wrap = image.parentElement;
      const isMissing = image.complete && image.naturalWidth === 0;
      if (isMissing) wrap?.setAttribute("data-missing", image.alt || "🖼");
      else wrap?.removeAttribute("data-missing");
    };
    image.onload = mark;
    image.onerror = mark;
    mark();
  }
}
