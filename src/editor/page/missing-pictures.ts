// In place of a picture that can't be loaded, or not yet, stands its description. The engine would draw
// a frame as wide as the picture should have been.

/** Pictures of the wiki are there sooner; their descriptions would only flash. */
const PATIENCE_MS = 300;

/** The preview compares its blocks by their markup: take the marks away before it does. */
export function unmarkMissingPictures(pane: HTMLElement): void {
  for (const wrap of pane.querySelectorAll("[data-missing]")) wrap.removeAttribute("data-missing");
}

export function markMissingPictures(pane: HTMLElement): void {
  for (const image of pane.querySelectorAll<HTMLImageElement>(".img-size-wrap > img")) {
    const mark = () => {
      const wrap = image.parentElement;
      if (image.naturalWidth === 0) wrap?.setAttribute("data-missing", image.alt || "🖼");
      else wrap?.removeAttribute("data-missing");
    };
    image.onload = mark;
    image.onerror = mark;
    if (image.complete) mark();
    else setTimeout(mark, PATIENCE_MS);
  }
}
