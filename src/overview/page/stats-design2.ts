// The statistics in the second design.
import { element } from "../../frame/page/element";
import { drawStats } from "./stats-page";

/**
 * Only class names and the header differ from the other designs; `drawStats` does the work. The
 * promise settles once the page stands, which can be before the words are counted.
 */
export const renderStatsPageDesign2 = (): Promise<void> =>
  drawStats({
    page: "stats-view-d2",
    figures: "d2-stats-headline",
    figure: "d2-stats-metric",
    number: "d2-stats-num",
    label: "d2-stats-label",
    columns: "d2-stats-columns",
    block: "d2-stats-section",
    // Called once for each of the two blocks, so it has to build a new element every time: a node
    // can stand in only one place.
    buildHeader: (title) =>
      element(
        "header",
        { class: "d2-stats-section-header" },
        element("h2", {}, title),
        element("span", { class: "d2-stats-section-rule", "aria-hidden": "true" }),
      ),
    bars: "d2-stats-bar-list",
    bar: "d2-stats-bar-row",
    barLabel: "d2-stats-bar-label",
    barTrack: "d2-stats-bar-track",
    barFill: "d2-stats-bar-fill",
    barCount: "d2-stats-bar-count",
    tags: "d2-stats-tag-cloud",
    tag: "d2-stats-tag-chip",
    tagCount: "d2-stats-tag-count",
  });
