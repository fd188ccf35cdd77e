// The archive in the classic look, which also serves the third design and downloaded ones.
import { element } from "../../frame/page/element";
import { t } from "../../i18n/page/i18n";
import type { ArchiveEntry } from "../common/archive-data";
import { D4_ICONS, renderDashboardIcon } from "../common/dashboard-icons";
import { drawArchive, restoreNoteButton } from "./archive-page";
import { buildDashboardRow } from "./dashboard-row";
import { emptyState } from "./empty-state";

export const renderArchive = (): Promise<void> =>
  drawArchive({
    page: "overview-page",
    buildEmpty: emptyArchive,
    buildFrame: (count, list) => [
      ...archiveHead(count),
      element("section", { class: "dashboard-section all archive-section" }, list),
    ],
    list: { class: "dashboard-list", id: "archiveNotesList" },
    scrollsList: true,
    buildRow,
    excerpt: ".dr-excerpt",
  });

export const emptyArchive = (): HTMLElement[] => [
  archiveHeading(),
  emptyState(D4_ICONS.archive, "archiveView.emptyStateClassic"),
];

export const archiveHead = (count: string): HTMLElement[] => [
  archiveHeading(),
  element("p", { class: "home-sub" }, `${count}.`),
];

const archiveHeading = (): HTMLElement =>
  element("h1", { class: "home-heading" }, t("archiveView.title"));

function buildRow(entry: ArchiveEntry, dateLabel: string): HTMLElement {
  const icon = renderDashboardIcon("notes");
  const row = buildDashboardRow(entry.note, entry.excerpt, dateLabel, false, icon);
  row.classList.add("archive-row");
  row.append(restoreNoteButton(entry, "dr-restore", `↩ ${t("archiveView.restoreBtn")}`));
  return row;
}
