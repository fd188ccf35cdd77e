// The buttons that open a list of a start page to all its entries, and close it again.
import { element } from "../../frame/page/element";
import { longListEntries } from "../../frame/page/long-list";
import { t } from "../../i18n/page/i18n";

export interface OpenableList<Item> {
  /** Holds its first entries already. The button may stand at its end. */
  list: HTMLElement;
  /** Worked out when the list is opened. */
  rest: () => readonly Item[];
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
  attributes: { class: string; id?: string },
  total: number,
): HTMLButtonElement {
  return element(
    "button",
    { type: "button", ...attributes, "aria-expanded": "false" },
    showAllText(total),
  );
}

export function bindShowMore<Item>(
  button: HTMLElement,
  { list, rest, total, build, scroller, columns = () => 1, onToggle }: OpenableList<Item>,
): void {
  const end = button.parentElement === list ? button : null;
  const lastOfFirst = end ? end.previousElementSibling : list.lastElementChild;

  const open = () => {
    const rowHeight = (lastOfFirst?.getBoundingClientRect().height ?? 0) / columns();
    const entries = scroller
      ? longListEntries(rest(), build, { scroller, rowHeight })
      : rest().map(build);
    for (const entry of entries) list.insertBefore(entry, end);
  };
  const close = () => {
    while (lastOfFirst?.nextElementSibling && lastOfFirst.nextElementSibling !== end) {
      lastOfFirst.nextElementSibling.remove();
    }
    list.scrollTop = 0;
  };
  button.addEventListener("click", () => {
    const isOpen = button.getAttribute("aria-expanded") !== "true";
    if (isOpen) open();
    else close();
    button.setAttribute("aria-expanded", String(isOpen));
    button.textContent = isOpen ? t("home.showLess") : showAllText(total);
    onToggle?.(isOpen);
  });
}
