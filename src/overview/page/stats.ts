// The statistics in the classic look, which serves every design but the second.
import { element } from "../../frame/page/element";
import { drawStats } from "./stats-page";

export const renderStatsPage = (): Promise<void> =>
  drawStats({
    page: "overview-page",
    figures: "stats-widget",
    figure: "stat-chip",
    number: "stat-num",
    label: "stat-label",
    columns: "stats-columns",
    block: "stats-block",
    buildHeader: (title) => element("h2", { class: "tag-section-heading" }, title),
    bars: "stats-bar-list",
    bar: "stats-bar-row",
    barLabel: "stats-bar-label",
    barTrack: "stats-bar-track",
    barFill: "stats-bar-fill",
    barCount: "stats-bar-count",
    tags: "tag-cloud",
    tag: "tag-chip",
    tagCount: "tag-count",
  });
