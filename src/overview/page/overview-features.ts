// What the rest of the main window uses of the overview pages.
import type { Features } from "../../frame/page/features";
import { renderArchive, renderArchiveDesign2, renderArchiveDesign4 } from "./archive";
import { homeViews, prepare } from "./home-features";
import { renderKnowledgeCareDesign4 } from "./knowledge-care-design4";
import { renderKnowledgeCare, renderKnowledgeCareDesign2 } from "./knowledge-care-sections";
import { prepareStats, renderStatsPage, renderStatsPageDesign2 } from "./stats";
import { renderTagsOverview, renderTagsOverviewDesign2 } from "./tags";
import { renderTrash, renderTrashDesign2, renderTrashDesign4 } from "./trash";

/**
 * `satisfies` checks the entries against the views the frame knows but keeps their exact types.
 * `Partial` lets this object leave out views. Tags and statistics bring no `design4` of their own.
 */
export const overviewViews = {
  home: homeViews,
  "knowledge-care": {
    classic: renderKnowledgeCare,
    design2: renderKnowledgeCareDesign2,
    design4: renderKnowledgeCareDesign4,
    prepare,
  },
  archive: {
    classic: renderArchive,
    design2: renderArchiveDesign2,
    design4: renderArchiveDesign4,
    prepare,
  },
  trash: {
    classic: renderTrash,
    design2: renderTrashDesign2,
    design4: renderTrashDesign4,
    prepare,
  },
  tags: {
    // Wrapped so that nothing the caller passes reaches the function, which then draws without a
    // chosen tag. Under "tags/" the same functions stand bare and do receive the arguments.
    classic: () => renderTagsOverview(),
    design2: () => renderTagsOverviewDesign2(),
    prepare,
  },
  "tags/": {
    classic: renderTagsOverview,
    design2: renderTagsOverviewDesign2,
    prepare,
  },
  stats: {
    classic: renderStatsPage,
    design2: renderStatsPageDesign2,
    // The work starts when `prepare` is called, not when this module loads, and the caller gets
    // its outcome under `ready`.
    prepare: () => ({ ready: prepareStats() }),
  },
} satisfies Partial<Features["views"]>;
