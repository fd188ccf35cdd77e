// @vitest-environment jsdom
import { expect, test, vi } from "vitest";
import { refreshAll } from "../../frame/page/refresh";
import { loadMainWindowPage } from "../../frame/page/test-page";
import type { TreeNode } from "../../wiki/common/records";
import { createSubCategoryFlow } from "./new-category";

/**
 * A small back end in memory: a new main category is added to `tree`, so the next listing contains
 * it. A new subcategory is only recorded by the mock and never shows up in the tree.
 */
const { tree, createSubCategory } = vi.hoisted(() => {
  const tree: TreeNode[] = [];
  const createMainCategory = async (name: string) => {
    tree.push({ type: "folder", name, relPath: name, children: [] });
    return { relPath: name, name };
  };
  const createSubCategory = vi.fn(async (main: string, name: string) => ({
    relPath: `${main}/${name}`,
    name,
  }));
  // Hands out a copy, so a later push reaches the page only through a new listing.
  const lists = { listTree: async () => [...tree], listTrash: async () => [] };
  Object.assign(window, { vrelkaAPI: { fs: { ...lists, createMainCategory, createSubCategory } } });
  return { tree, createSubCategory };
});

loadMainWindowPage();

/** Waits for the dialog with this title, fills its field and confirms. */
async function answer(title: string, text?: string): Promise<void> {
  // The flows show their dialogs one after another; waiting for the title keeps the click from
  // hitting the wrong one.
  await vi.waitFor(() => expect(document.querySelector(".prompt-title")?.textContent).toBe(title));
  const field = document.querySelector<HTMLInputElement>(".prompt-input");
  // A confirmation has no field, and without a text the field keeps what it holds.
  if (field && text !== undefined) field.value = text;
  document.querySelector<HTMLElement>('[data-action="ok"]')?.click();
}

test("the first subcategory gets its main category on the way, a later one is asked for it", async () => {
  const first = createSubCategoryFlow();
  await answer("Hauptkategorie erforderlich");
  await answer("Name der neuen Hauptkategorie", "Haushalt");
  await answer("Name der neuen Unterkategorie", "Rezepte");
  await first;
  expect(createSubCategory).toHaveBeenLastCalledWith("Haushalt", "Rezepte");

  // A second main category makes the picker appear, as a single one is taken without asking. Its
  // name and "constructor" below are properties that plain objects inherit, so a lookup by name in
  // such an object would go astray.
  tree.push({ type: "folder", name: "__proto__", relPath: "__proto__", children: [] });

  await refreshAll();
  const second = createSubCategoryFlow();
  await answer("In welcher Hauptkategorie?", "__proto__");
  await answer("Name der neuen Unterkategorie", "constructor");
  await second;
  expect(createSubCategory).toHaveBeenLastCalledWith("__proto__", "constructor");
});
