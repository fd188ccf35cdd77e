// Knowledge care in the second design.
import { element } from "../../frame/page/element";
import { buildCareRow } from "./knowledge-care";
import { type CareRow, drawCareSections } from "./knowledge-care-sections";

/**
 * Draws knowledge care by handing drawCareSections the class names, the id ending and the two
 * builders of this design; checking, texts and lists are left to the shared code.
 */
export const renderKnowledgeCareDesign2 = (): Promise<void> =>
  drawCareSections({
    page: "knowledge-care-view-d2",
    section: "d2-kc-section",
    list: "d2-kc-list",
    idEnd: "D2",
    buildHeader: (text) =>
      element(
        "header",
        { class: "d2-kc-section-header" },
        element("h2", {}, text),
        element("span", { class: "d2-kc-section-rule", "aria-hidden": "true" }),
      ),
    buildRow: buildKnowledgeCareRowDesign2,
  });

/**
 * Gives no `end` element, so the row closes with its excerpt or, if present, its meta.
 */
export const buildKnowledgeCareRowDesign2 = (row: CareRow): HTMLElement =>
  buildCareRow(row, "d2-kc-row", {
    icon: "d2-kc-icon",
    title: "d2-kc-title",
    excerpt: "d2-kc-excerpt",
    meta: "d2-kc-meta",
  });
