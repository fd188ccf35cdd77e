// Puts a newly drawn page into the content area. Pages are drawn again while they are in use: lists stay
// open and where they were scrolled to, and filters keep what was typed into them.
import { els } from "../state";
import { leftPlace, scrolledLists } from "./left-places";
import { renderedHash } from "./route";

/** Shows the rest of a list, or hides it again. */
const LIST_OPENER = "[data-opens-list]";

let drawnHash: string | null = null;
let drawnPage: HTMLElement | null = null;

/** Where lists are to be scrolled to that a waiting page doesn't have yet. */
let unreached = new Map<string, number>();

/** `fill` adds what can be built only once the page has its place and size. */
export function replaceContent(page: HTMLElement, fill = () => {}): void {
  // A note may have been shown in between.
  const isSamePage = drawnHash === renderedHash && drawnPage?.isConnected === true;
  if (!isSamePage) unreached = new Map(leftPlace(renderedHash));
  for (const [id, offset] of isSamePage ? scrolledLists() : []) unreached.set(id, offset);
  const filters = isSamePage ? typedFilters() : [];
  const opened = isSamePage ? openedLists() : [];
  drawnHash = renderedHash;
  drawnPage = page;
  if (isSamePage) {
    // It stays where it was scrolled to, so that lists build the rows that show there.
    const { scrollTop, clientHeight } = els.contentScroll;
    page.style.minHeight = `${scrollTop + clientHeight}px`;
  }
  els.contentScroll.replaceChildren(page);
  fill();
  for (const id of opened) document.getElementById(id)?.click();
  for (const filter of filters) typeAgain(filter);
  reachPlaces();
}

/** Also called by a list that was opened in turns, once its entries are there. */
export function reachPlaces(): void {
  if (!drawnPage || drawnPage.querySelector(`${LIST_OPENER}[aria-busy="true"]`)) return;
  drawnPage.style.minHeight = "";
  for (const [id, offset] of unreached) {
    const list = document.getElementById(id);
    if (!list) continue;
    list.scrollTop = offset;
    if (list.scrollTop > 0) unreached.delete(id);
  }
}

const openedLists = (): string[] =>
  [...els.contentScroll.querySelectorAll(`${LIST_OPENER}[aria-expanded="true"]`)].map(
    ({ id }) => id,
  );

/** The button can't be pressed again while the work goes on, which may draw the page anew. */
export async function whileDisabled<Result>(
  button: HTMLButtonElement | HTMLInputElement,
  work: () => Promise<Result>,
): Promise<Result> {
  button.disabled = true;
  try {
    return await work();
  } finally {
    button.disabled = false;
  }
}

const typedFilters = (): HTMLInputElement[] =>
  [...els.contentScroll.querySelectorAll<HTMLInputElement>("input[type=search]")].filter(
    ({ value }) => value !== "",
  );

function typeAgain({ id, value, selectionStart, selectionEnd }: HTMLInputElement): void {
  const field = document.getElementById(id);
  if (!(field instanceof HTMLInputElement)) return;
  field.value = value;
  field.setSelectionRange(selectionStart, selectionEnd);
  field.dispatchEvent(new Event("input", { bubbles: true }));
}
