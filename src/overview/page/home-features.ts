// What the window needs of the overviews from its start: the start page, and what it knows of the notes.
import type { OverviewFeatures, RouteViews } from "../../frame/page/features";
import { lastEditedNote, prepareDashboard, quickAccessNotes } from "./dashboard-data";
import { renderHome } from "./home";
import { renderHomeDesign2 } from "./home-design2";
import { renderHomeDesign4 } from "./home-design4";
import { countKnowledgeCareIssues } from "./knowledge-care-figures";

export const prepare = () => ({ ready: prepareDashboard() });

export const homeViews: RouteViews = {
  classic: renderHome,
  design2: renderHomeDesign2,
  design4: renderHomeDesign4,
  prepare,
};

export const overviewFeatures = {
  lastEditedNote,
  quickAccessNotes,
  countKnowledgeCareIssues,
} satisfies Partial<OverviewFeatures>;
