// @vitest-environment jsdom
import { expect, it, vi } from "vitest";
import { fillLongList } from "./long-list";

const ROW = 20;
const HEIGHT = 200;

it("builds the rows that show, and others where the list is scrolled to", async () => {
  // The elements observed at the moment; `tell` reports on them in place of a browser.
  const places = new Set<Element>();
  let tell: (changes: unknown[]) => void = () => {};
  vi.stubGlobal(
    "IntersectionObserver",
    class {
      constructor(callback: typeof tell) {
        tell = callback;
      }
      observe = (place: Element) => places.add(place);
      unobserve = (place: Element) => places.delete(place);
    },
  );
  const scroller = document.body.appendChild(document.createElement("div"));
  const list = scroller.appendChild(document.createElement("div"));
  let scrolled = 0;
  const heightOf = (entry: Element) =>
    entry.localName === "p" ? ROW : Number.parseFloat((entry as HTMLElement).style.height);
  // jsdom lays nothing out, so positions are computed: the heights of all earlier siblings, less
  // the scrolled distance. A row counts 20 pixels, an empty block its own style height.
  Element.prototype.getBoundingClientRect = function (this: Element) {
    if (this === scroller) return { top: 0, bottom: HEIGHT } as DOMRect;
    let top = -scrolled;
    for (let at = this.previousElementSibling; at; at = at.previousElementSibling) {
      top += heightOf(at);
    }
    return { top, bottom: top + heightOf(this), height: heightOf(this) } as DOMRect;
  };
  const items = Array.from({ length: 5000 }, (_, index) => String(index));
  const build = (text: string) => Object.assign(document.createElement("p"), { textContent: text });
  fillLongList(list, items, build, scroller);
  const rows = () => Array.from(list.querySelectorAll("p"), ({ textContent }) => textContent);
  const height = () => [...list.children].reduce((sum, entry) => sum + heightOf(entry), 0);
  // Ten rows fit into 200 pixels, and with the measured first one 11 are built. The other 4989 are
  // blocks of up to 512 rows.
  expect(rows().length).toBeLessThan(20);
  expect(height()).toBe(5000 * ROW);

  scrolled = 4000 * ROW;
  // Measured after scrolling, and from a copy, because building changes the set.
  const changes = [...places].map((target) => {
    const boundingClientRect = target.getBoundingClientRect();
    const isIntersecting = boundingClientRect.top < HEIGHT && boundingClientRect.bottom > 0;
    return { target, isIntersecting, boundingClientRect };
  });
  tell(changes);
  await vi.waitFor(() => expect(rows()).toContain("4009"));
  // Rows must take the place of their block, not land at the end.
  expect(rows()).toEqual([...rows()].sort((one, other) => Number(one) - Number(other)));
  // The block from row 3595 is split into portions of 16. Five of them lie within 600 pixels of
  // the view, so at most 80 rows join the first 11.
  expect(rows().length).toBeLessThan(150);
  expect(height()).toBe(5000 * ROW);
});
