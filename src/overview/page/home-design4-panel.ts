// A list on the start page of the fourth design: its head, its first entries, and all of them on demand.
import { element } from "../../frame/page/element";
import { D4_ICONS } from "../common/dashboard-icons";
import { bindShowMore, showMoreButton } from "./show-more";

export interface ListPanel<Item> {
  /** Part of the ids of the panel, its list and its button. */
  name: "Recent" | "All" | "Quick" | "Cat";
  icon: keyof typeof D4_ICONS;
  heading: string;
  count: string;
  first: Item[];
  rest: () => readonly Item[];
  total: number;
  build: (item: Item) => HTMLElement;
  /** Ten thousand entries are built as they come into view. */
  isLong?: boolean;
  /** In place of a list without entries. */
  emptyText?: string;
}

export function listPanel<Item>({
  name,
  icon,
  heading,
  count,
  first,
  rest,
  total,
  build,
  isLong = false,
  emptyText = "",
}: ListPanel<Item>): HTMLElement {
  const sign = element("span", { class: "d4-panel-title-icon", "aria-hidden": "true" });
  sign.innerHTML = D4_ICONS[icon];
  const header = element(
    "header",
    { class: "d4-dash-panel-header" },
    element("h3", { class: "d4-dash-panel-title" }, sign, heading),
  );
  if (count) header.append(element("span", { class: "d4-badge-count" }, count));

  const list = element("div", { class: "d4-dash-list", id: `d4Dash${name}List` });
  if (first.length > 0) list.append(...first.map(build));
  else list.append(element("p", { class: "d4-dash-empty" }, emptyText));
  if (total > first.length) {
    const id = `d4Dash${name}ShowMore`;
    const button = showMoreButton({ class: "d4-dash-show-more", id }, total);
    header.append(button);
    bindShowMore(button, {
      list,
      rest,
      total,
      build,
      ...(isLong && { scroller: list, columns: () => columnsOf(list) }),
      onToggle: (isOpen) => list.classList.toggle("is-expanded", isOpen),
    });
  }
  return element("section", { class: "d4-dash-panel", id: `d4Dash${name}Section` }, header, list);
}

const columnsOf = (list: HTMLElement): number =>
  getComputedStyle(list).gridTemplateColumns.split(" ").length;
