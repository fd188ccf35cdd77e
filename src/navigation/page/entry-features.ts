// What the flows on categories, notes and wikis give to the rest of the page.
import type { NavigationFeatures } from "../../frame/page/features";
import { initAddNewMenu, wireCategoryButtons } from "./add-menu";
import { showContextMenu } from "./entry-menu";
import { createMainCategoryFlow, createSubCategoryFlow } from "./new-category";
import { handleMenuOpenProjectRequest } from "./open-wiki";
import { confirmRenameDespiteLinks } from "./rename-entry";
import { performDelete } from "./trash-entry";
import { wireWikiSwitcher } from "./wiki-switcher";

export const entryFeatures = {
  createMainCategoryFlow,
  createSubCategoryFlow,
  showContextMenu,
  performDelete,
  confirmRenameDespiteLinks,
  handleMenuOpenProjectRequest,
} satisfies Partial<NavigationFeatures>;

/** Called once, when the page loads. */
export function wireEntryControls(): void {
  initAddNewMenu();
  wireCategoryButtons();
  wireWikiSwitcher();
}
