// The notes on the start page of the fourth design: cards, and the items of the quick access.
import { noteCategoryLabel } from "../../frame/page/categories";
import { element } from "../../frame/page/element";
import { makeKeyboardActivatable } from "../../frame/page/keyboard-activation";
import { noteRoute } from "../../frame/page/route";
import { t } from "../../i18n/page/i18n";
import type { NoteNode } from "../../wiki/common/records";
import { D4_ICONS } from "../common/dashboard-icons";
import { dashboardNoteTitle } from "../common/dashboard-view-model";
import { addSelectionCheckbox, openNote } from "./note-entry";

export function buildDashboardNoteCardDesign4(
  note: NoteNode,
  excerpt: string,
  dateLabel: string,
): HTMLElement {
  const { relPath } = note;
  const title = dashboardNoteTitle(note);
  const category = noteCategoryLabel(note);
  const card = element("a", {
    class: "d4-dash-note-card",
    href: noteRoute(relPath),
    draggable: "false",
    "data-relpath": relPath,
  });
  const checkbox = addSelectionCheckbox(card, { relPath, title }, "selectable-card");
  card.append(
    element(
      "span",
      { class: "d4-dash-note-top" },
      element("span", { class: "d4-dash-note-title" }, title),
      element("span", { class: "d4-dash-note-date" }, dateLabel),
    ),
    element(
      "span",
      { class: "d4-dash-note-meta" },
      ...(category ? [element("span", { class: "d4-dash-cat-pill" }, category)] : []),
      element("span", { class: "d4-dash-note-path" }, relPath),
    ),
  );
  showExcerpt(card, excerpt);
  card.addEventListener("click", (event) => {
    event.preventDefault();
    if (checkbox) checkbox.click();
    else openNote(note);
  });
  makeKeyboardActivatable(card, { label: t("app.openAria", { title }) });
  return card;
}

/** The texts may come after the card. */
export function showExcerpt(card: HTMLElement, excerpt: string): void {
  const shown = card.querySelector(".d4-dash-note-excerpt");
  if (shown?.textContent === excerpt) return;
  shown?.remove();
  if (!excerpt) return;
  const line = element("span", { class: "d4-dash-note-excerpt" }, excerpt);
  card.querySelector(".d4-dash-note-top")?.after(line);
}

export function buildQuickItem(note: NoteNode): HTMLElement {
  const title = dashboardNoteTitle(note).replace(/\.md$/i, "");
  const item = element("div", { class: "d4-dash-quick-item", "data-relpath": note.relPath });
  item.innerHTML = D4_ICONS.star;
  item.append(element("span", { class: "d4-dash-quick-title" }, title));
  item.addEventListener("click", () => openNote(note));
  makeKeyboardActivatable(item, { label: t("app.openAria", { title }) });
  return item;
}
