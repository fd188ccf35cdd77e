// The inbox in the second design.
import type { IncomingRow } from "./incoming-data";
import { buildIncomingRow, drawIncomingList } from "./incoming-list";

/**
 * Differs from the classic look only in what it hands to drawIncomingList. The ids end in D2, so
 * code that looks up an element by its id has to know which look is drawn.
 */
export const renderIncomingDesign2 = (): Promise<void> =>
  drawIncomingList({
    page: "incoming-view-d2",
    // The two elements go in as they are, without a header around them.
    buildHead: (title, subtitle) => [title, subtitle],
    section: "d2-incoming-section",
    header: "d2-incoming-section-header",
    list: { id: "incomingListD2", class: "d2-incoming-list" },
    bulk: {
      group: "d2-incoming-bulk-actions",
      status: { id: "incomingSelectionStatusD2", class: "d2-incoming-selection-status" },
      button: "d2-incoming-action-btn",
      selectAllId: "btnSelectAllIncomingD2",
      clearId: "btnClearIncomingSelectionD2",
      deleteId: "btnDeleteSelectedIncomingD2",
    },
    buildRow: buildIncomingRowDesign2,
  });

/**
 * Stands on its own so that a row can also be built without drawing the list. It leaves out
 * hasTooltips, which the classic rows set.
 */
export const buildIncomingRowDesign2 = (row: IncomingRow, dateLabel: string): HTMLElement =>
  buildIncomingRow(row, dateLabel, {
    row: "d2-incoming-row",
    select: "d2-incoming-row-select",
    checkbox: "d2-incoming-checkbox",
    open: "d2-incoming-open",
    icon: "d2-incoming-icon",
    title: "d2-incoming-title",
    preview: "d2-incoming-excerpt",
    type: "d2-incoming-meta",
    date: "d2-incoming-date",
  });
