// What the flows on categories, notes and wikis give to the rest of the page.
import type { NavigationFeatures } from "../../frame/page/features";
import { showContextMenu } from "./entry-menu";
import { createMainCategoryFlow, createSubCategoryFlow } from "./new-category";
import { handleMenuOpenProjectRequest } from "./open-wiki";
import { confirmRenameDespiteLinks } from "./rename-entry";
import { performDelete } from "./trash-entry";

export const entryFeatures = {
  createMainCategoryFlow,
  createSubCategoryFlow,
  showContextMenu,
  performDelete,
  confirmRenameDespiteLinks,
  handleMenuOpenProjectRequest,
} satisfies Partial<NavigationFeatures>;
