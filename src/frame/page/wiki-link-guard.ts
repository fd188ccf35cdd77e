// Wiki links in a preview are anchors to "#", so that Tab reaches them. Following that address would
// lead to the home page; what a click does is up to the view.

/** Called once, when the page loads. */
export function guardWikiLinkClicks(): void {
  document.addEventListener(
    "click",
    (event) => {
      const { target } = event;
      if (target instanceof Element && target.closest("a.wiki-link")) event.preventDefault();
    },
    true,
  );
}
