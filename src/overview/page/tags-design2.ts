// The overview of tags in the second design.
import { element } from "../../frame/page/element";
import { makeKeyboardActivatable } from "../../frame/page/keyboard-activation";
import { t } from "../../i18n/page/i18n";
import type { TagEntry } from "../common/tags-data";
import { noteIcon } from "./home-design2-row";
import { openNote } from "./note-entry";
import { tagEntryLabel } from "./tags";
import { drawTags } from "./tags-page";

/**
 * Draws the tags page of the second design by handing drawTags a set of classes, ids and a row
 * builder; the order of building and filling is decided there. drawTags calls the builder with an
 * entry and a finished date label and gets back a row that opens its note. The `excerpt` selector
 * has to match the class the builder gives its excerpt span.
 */
export const renderTagsOverviewDesign2 = (activeTag?: string): Promise<void> =>
  drawTags(
    {
      page: "tags-view-d2",
      cloud: "d2-tag-cloud",
      chip: "d2-tag-chip",
      count: "d2-tag-count",
      actions: {
        button: "d2-tag-action-btn",
        dangerButton: "d2-tag-action-btn danger",
        idEnd: "D2",
      },
      list: { class: "d2-tags-list", id: "tagNotesListD2" },
      buildRow: buildTagRowDesign2,
      excerpt: ".d2-tags-excerpt",
    },
    activeTag,
  );

export function buildTagRowDesign2(entry: TagEntry, dateLabel: string): HTMLElement {
  const { note, relPath, title, excerpt } = entry;
  const row = element(
    "div",
    { class: "d2-tags-row", "data-relpath": relPath },
    noteIcon("d2-tags-icon", note, "notes"),
    element("span", { class: "d2-tags-title" }, title),
    element("span", { class: "d2-tags-excerpt" }, excerpt),
    element("span", { class: "d2-tags-meta" }, tagEntryLabel(entry)),
    element("span", { class: "d2-tags-date" }, dateLabel),
  );
  row.addEventListener("click", () => openNote(entry));
  // A div takes no focus and answers no key by itself, so the click alone would leave out whoever
  // works without a mouse.
  makeKeyboardActivatable(row, { label: t("app.openAria", { title }) });
  return row;
}
