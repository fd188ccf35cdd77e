/** Calls back whenever the element's size changes; returns the function that ends it. */
export function watchSize(element: Element, onResize: () => void): () => void {
  // A document without layout, as in tests, has no sizes.
  if (typeof ResizeObserver === "undefined") return () => {};
  const observer = new ResizeObserver(onResize);
  observer.observe(element);
  return () => observer.disconnect();
}

/**
 * Tab reaches what scrolls while some of it is out of sight, and only then; the arrow keys do the rest.
 * Without `content` only the size of the scrollers themselves changes. Returns the function that ends it.
 */
export function letKeysScroll(
  scrollers: readonly HTMLElement[],
  content: readonly Element[] = [],
): () => void {
  if (typeof ResizeObserver === "undefined") return () => {};
  const observer = new ResizeObserver((changes) => {
    const changed = content.length > 0 ? scrollers : changes.map(({ target }) => target);
    // All are measured before one is changed: the engine would lay the page out for each.
    const stops = changed.filter(isCut);
    for (const scroller of changed) {
      (scroller as HTMLElement).tabIndex = stops.includes(scroller) ? 0 : -1;
    }
  });
  for (const element of [...scrollers, ...content]) observer.observe(element);
  return () => observer.disconnect();
}

const isCut = ({ scrollWidth, clientWidth, scrollHeight, clientHeight }: Element): boolean =>
  scrollWidth > clientWidth + 1 || scrollHeight > clientHeight + 1;
