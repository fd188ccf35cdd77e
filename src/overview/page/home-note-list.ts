// A list of notes on the classic start page: its first rows, and all of them on demand.
import { element } from "../../frame/page/element";
import type { NoteNode } from "../../wiki/common/records";
import { bindShowMore, showMoreButton } from "./show-more";

const MOST_VISIBLE_ROWS = 12;

export interface NoteArea {
  /** Begins the ids of the area, its list and its button. */
  name: "recent" | "all";
  title: string;
  first: NoteNode[];
  rest: () => NoteNode[];
  total: number;
  buildRow: (note: NoteNode) => HTMLElement;
}

export function noteArea({ name, title, first, rest, total, buildRow }: NoteArea): HTMLElement {
  const heading = element("h2", { class: "dashboard-section-title" }, title);
  const header = element("div", { class: "dashboard-section-header" }, heading);
  const list = element(
    "div",
    { class: "dashboard-list", id: `${name}List` },
    ...first.map(buildRow),
  );
  if (total > first.length) {
    const button = showMoreButton({ class: "dashboard-show-more", id: `${name}ShowMore` }, total);
    header.append(button);
    bindShowMore(button, {
      list,
      rest,
      total,
      build: buildRow,
      scroller: list,
      onToggle: (isOpen) =>
        isOpen
          ? fitNoteListHeight(list, total, MOST_VISIBLE_ROWS)
          : fitNoteListHeight(list, first.length),
    });
  }
  return element(
    "section",
    { class: `dashboard-section ${name}`, id: `${name}Section` },
    header,
    list,
  );
}

/** Limits a list with more rows than may be seen at once; it scrolls then. */
export function fitNoteListHeight(
  list: HTMLElement | null,
  totalRows: number,
  maxVisibleRows = totalRows,
): void {
  if (!list) return;
  const row = list.querySelector(".dashboard-row");
  const isLong = row !== null && totalRows > maxVisibleRows;
  list.classList.toggle("is-scrolling", isLong);
  list.style.maxHeight = isLong ? `${row.getBoundingClientRect().height * maxVisibleRows}px` : "";
}
