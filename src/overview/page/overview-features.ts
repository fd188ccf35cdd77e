// What the rest of the main window uses of the overview pages.
import type { OverviewFeatures } from "../../frame/page/features";
import { renderArchive } from "./archive";
import { renderArchiveDesign2 } from "./archive-design2";
import { renderArchiveDesign4 } from "./archive-design4";
import { lastEditedNote, quickAccessNotes } from "./dashboard-data";
import { renderHome } from "./home";
import { renderHomeDesign2 } from "./home-design2";
import { renderHomeDesign4 } from "./home-design4";
import { renderKnowledgeCare } from "./knowledge-care";
import { renderKnowledgeCareDesign2 } from "./knowledge-care-design2";
import { renderKnowledgeCareDesign4 } from "./knowledge-care-design4";
import { countKnowledgeCareIssues } from "./knowledge-care-issues";
import { renderStatsPage } from "./stats";
import { renderStatsPageDesign2 } from "./stats-design2";
import { renderTagsOverview } from "./tags";
import { renderTagsOverviewDesign2 } from "./tags-design2";
import { renderTrash } from "./trash";
import { renderTrashDesign2 } from "./trash-design2";
import { renderTrashDesign4 } from "./trash-design4";

export const overviewFeatures: Partial<OverviewFeatures> = {
  renderHome,
  renderHomeDesign2,
  renderHomeDesign4,
  renderKnowledgeCare,
  renderKnowledgeCareDesign2,
  renderKnowledgeCareDesign4,
  renderArchive,
  renderArchiveDesign2,
  renderArchiveDesign4,
  renderTrash,
  renderTrashDesign2,
  renderTrashDesign4,
  renderTagsOverview,
  renderTagsOverviewDesign2,
  renderStatsPage,
  renderStatsPageDesign2,
  lastEditedNote,
  quickAccessNotes,
  countKnowledgeCareIssues,
};
