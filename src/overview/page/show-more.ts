// The buttons that open a list of a start page to all its entries, and close it again.
import { type Steps, type Work, workInTurns } from "../../basics/common/steps";
import { element } from "../../frame/page/element";
import { longListEntries } from "../../frame/page/long-list";
import { reachPlaces } from "../../frame/page/routes/replace-content";
import { t } from "../../i18n/page/i18n";

export interface OpenableList<Item> {
  /** Holds its first entries already. The button may stand at its end. */
  list: HTMLElement;
  /** Worked out when the list is opened, in turns where that takes long. */
  rest: () => readonly Item[] | Steps<readonly Item[]>;
  total: number;
  build: (item: Item) => HTMLElement;
  /** What scrolls the open list, when it is a list of rows. */
  scroller?: HTMLElement;
  /** How many entries stand side by side there. */
  columns?: () => number;
  onToggle?: (isOpen: boolean) => void;
}

const showAllText = (total: number): string => t("home.showAllCount", { count: total });

export function showMoreButton(
  attributes: { class: string; id: string },
  total: number,
): HTMLButtonElement {
  return element(
    "button",
    { type: "button", ...attributes, "data-opens-list": "", "aria-expanded": "false" },
    showAllText(total),
  );
}

export function bindShowMore<Item>(
  button: HTMLElement,
  { list, rest, total, build, scroller, columns = () => 1, onToggle }: OpenableList<Item>,
): void {
  const end = button.parentElement === list ? button : null;
  const lastOfFirst = end ? end.previousElementSibling : list.lastElementChild;

  let work: Work | null = null;

  const show = (items: readonly Item[]) => {
    const rowHeight = (lastOfFirst?.getBoundingClientRect().height ?? 0) / columns();
    const entries = scroller
      ? longListEntries(items, build, { scroller, rowHeight })
      : items.map(build);
    for (const entry of entries) list.insertBefore(entry, end);
    onToggle?.(true);
  };
  const open = () => {
    const found = rest();
    if (!("next" in found)) {
      show(found);
      return;
    }
    button.ariaBusy = "true";
    work = workInTurns(found, (items) => {
      button.ariaBusy = null;
      show(items);
      reachPlaces();
    });
  };
  const close = () => {
    work?.stop();
    button.ariaBusy = null;
    while (lastOfFirst?.nextElementSibling && lastOfFirst.nextElementSibling !== end) {
      lastOfFirst.nextElementSibling.remove();
    }
    list.scrollTop = 0;
    onToggle?.(false);
  };
  button.addEventListener("click", () => {
    const isOpen = button.getAttribute("aria-expanded") !== "true";
    button.setAttribute("aria-expanded", String(isOpen));
    button.textContent = isOpen ? t("home.showLess") : showAllText(total);
    if (isOpen) open();
    else close();
  });
}
