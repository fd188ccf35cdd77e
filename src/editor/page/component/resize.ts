/** Calls back whenever the element's size changes; returns the function that ends it. */
export function watchSize(element: Element, onResize: () => void): () => void {
  // A document without layout, as in tests, has no sizes.
  if (typeof ResizeObserver === "undefined") return () => {};
  const observer = new ResizeObserver(onResize);
  observer.observe(element);
  return () => observer.disconnect();
}
