// Creates main categories and the subcategories inside them.

import { nameOf } from "../../basics/common/paths";
import { collectMainCategories } from "../../frame/page/categories";
import { showConfirmDialog } from "../../frame/page/dialogs/dialog";
import { showCategoryPickerModal, showPromptModal } from "../../frame/page/dialogs/prompt-dialog";
import { showFailure } from "../../frame/page/entry-mutation";
import { createMainCategory, createSubCategory } from "../../frame/page/filesystem";
import { refreshAll } from "../../frame/page/refresh";
import { showEntryInTree } from "../../frame/page/routes/active-nav";
import { state } from "../../frame/page/state";
import { t } from "../../i18n/page/i18n";

/**
 * Resolves without a result whether the category was created, the prompt was cancelled or the
 * creation failed. A caller that needs to know has to look into the tree afterwards, as
 * `chooseMainCategory` does.
 */
export async function createMainCategoryFlow({
  description = t("app.newMain.description"),
  defaultValue = t("app.newMain.default"),
}: {
  description?: string;
  defaultValue?: string;
} = {}): Promise<void> {
  const name = await showPromptModal({
    title: t("app.newMain.title"),
    description,
    defaultValue,
    emptyHint: t("app.newMain.empty"),
  });
  if (name === null) return;
  try {
    const { relPath } = await createMainCategory(name);
    // The refresh comes first, because the new category must be in the tree before it can be shown
    // there. The path is the one the back end returned, not one built from the typed name.
    await refreshAll();
    showEntryInTree(relPath);
  } catch (error) {
    await showFailure(t("app.newMain.failed"), error);
  }
}

/** Without a main category the user chooses one, or creates the first. */
export async function createSubCategoryFlow(
  mainRelPath: string | null = null,
  {
    description = null,
    defaultValue = t("app.newSub.default"),
  }: { description?: string | null; defaultValue?: string } = {},
): Promise<void> {
  // A given path skips the choice. Null from the choice means that there is still no main category
  // or that the user cancelled, and the flow ends silently.
  const parent = mainRelPath ?? (await chooseMainCategory());
  if (parent === null) return;
  const name = await showPromptModal({
    title: t("app.newSub.title"),
    description: description ?? t("app.newSub.description", { main: nameOf(parent) }),
    defaultValue,
    emptyHint: t("app.newSub.empty"),
  });
  if (name === null) return;
  try {
    // Same order as for a main category: create, refresh, then show.
    const { relPath } = await createSubCategory(parent, name);
    await refreshAll();
    showEntryInTree(relPath);
  } catch (error) {
    await showFailure(t("app.newSub.failed"), error);
  }
}

/**
 * With no main category the user is offered to create one, a single one is taken without asking,
 * and from two on the picker decides. Null stands for no choice.
 */
async function chooseMainCategory(): Promise<string | null> {
  if (collectMainCategories(state.tree).length === 0) {
    const create = await showConfirmDialog({
      title: t("app.newSub.needMainTitle"),
      message: t("app.newSub.needMainBody"),
      confirmLabel: t("app.newSub.createMain"),
      cancelLabel: t("app.cancel"),
    });
    if (!create) return null;
    await createMainCategoryFlow();
  }
  // Collected a second time, since the flow above may have refreshed the tree. If the creation was
  // cancelled or failed, the list is still empty, and the null at the end stops the subcategory as
  // well.
  const categories = collectMainCategories(state.tree);
  if (categories.length > 1) {
    return showCategoryPickerModal(categories, t("app.newSub.whichMain"));
  }
  return categories[0]?.relPath ?? null;
}
