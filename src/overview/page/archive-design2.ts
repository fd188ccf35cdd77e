// The archive in the second design.
import { element } from "../../frame/page/element";
import { makeKeyboardActivatable } from "../../frame/page/keyboard-activation";
import { t } from "../../i18n/page/i18n";
import type { ArchiveEntry } from "../common/archive-data";
import { archiveHead, emptyArchive } from "./archive";
import { drawArchive, restoreNoteButton } from "./archive-page";
import { noteTagLabel } from "./dashboard-texts";
import { noteIcon } from "./home-design2-row";
import { addSelectionCheckbox, openNote } from "./note-entry";

/**
 * Draws the archive as plain rows with icon, title, excerpt, tag, date and a restore button. The
 * page parts are handed to drawArchive, which picks the notes, formats the dates and calls the row
 * builder for the entries. Excerpts that arrive later are written into the rows through the
 * selector given here.
 */
export const renderArchiveDesign2 = (): Promise<void> =>
  drawArchive({
    page: "archive-view-d2",
    buildEmpty: emptyArchive,
    buildFrame: (count, list) => [...archiveHead(count), list],
    list: { class: "d2-archive-list", id: "archiveNotesList" },
    buildRow: buildArchiveRowDesign2,
    excerpt: ".d2-archive-excerpt",
  });

export function buildArchiveRowDesign2(entry: ArchiveEntry, dateLabel: string): HTMLElement {
  const { note, relPath, title, excerpt } = entry;
  // The late excerpts find their note through the closest data-relpath, so the excerpt span has to
  // stay inside an element that carries it.
  const row = element("div", { class: "d2-archive-row", "data-relpath": relPath });
  addSelectionCheckbox(row, entry, "d2-selectable");
  row.append(
    noteIcon("d2-archive-icon", note, "notes"),
    element("span", { class: "d2-archive-title" }, title),
    element("span", { class: "d2-archive-excerpt" }, excerpt),
    element("span", { class: "d2-archive-meta" }, noteTagLabel(note)),
    element("span", { class: "d2-archive-date" }, dateLabel),
    restoreNoteButton(entry, "d2-archive-restore", t("archiveView.restoreBtn")),
  );
  // Clicks on the restore button do not get here, because that button stops them.
  row.addEventListener("click", () => openNote(entry));
  makeKeyboardActivatable(row, { label: t("app.openAria", { title }) });
  return row;
}
