// The inbox in the classic look, which also serves the third design and downloaded ones.
import { element } from "../../frame/page/element";
import { buildIncomingRow, drawIncomingList } from "./incoming-list";

/**
 * Gives drawIncomingList only the names, ids and builders of this look; loading, selecting and
 * drawing happen there. The ids differ from those of the second design, so a change to one look
 * doesn't reach the other.
 */
export const renderIncoming = (): Promise<void> =>
  drawIncomingList({
    page: "overview-page incoming-view",
    // Title and subtitle share one div inside the header row, whereas the second design places
    // them bare.
    buildHead: (title, subtitle) => [
      element("header", { class: "home-header-row" }, element("div", {}, title, subtitle)),
    ],
    section: "dashboard-section",
    header: "dashboard-section-header",
    list: { id: "incomingList", class: "dashboard-list" },
    bulk: {
      group: "incoming-bulk-actions",
      status: { id: "incomingSelectionStatus", class: "incoming-selection-status" },
      button: "btn",
      selectAllId: "btnSelectAllIncoming",
      clearId: "btnClearIncomingSelection",
      deleteId: "btnDeleteSelectedIncoming",
    },
    // Of the two looks that use buildIncomingRow, this one alone asks for tooltips.
    buildRow: (row, dateLabel) =>
      buildIncomingRow(row, dateLabel, {
        row: "dashboard-row incoming-row",
        select: "incoming-row-select",
        checkbox: "incoming-select-checkbox",
        open: "incoming-row-open",
        icon: "dr-icon",
        title: "dr-title",
        preview: "dr-excerpt",
        type: "dr-tag",
        date: "dr-date",
        hasTooltips: true,
      }),
  });
