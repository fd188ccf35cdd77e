// The categories of a tree, as pickers offer them, and the one that a note is shown under.
import { t } from "../../i18n/page/i18n";
import type { FolderNode, NoteNode, TreeNode } from "../../wiki/common/records";
import type { PickerEntry } from "./dialogs/prompt-dialog";

export const collectMainCategories = (tree: TreeNode[]): PickerEntry[] =>
  tree.filter(isFolder).map(({ relPath, name }) => ({ relPath, label: name }));

/** The folders inside the main categories: where notes are created. */
export const collectSubCategories = (tree: TreeNode[]): PickerEntry[] =>
  tree.filter(isFolder).flatMap(subCategories);

/** Each main category with its subcategories: where a note can be moved to. */
export const collectAllCategories = (tree: TreeNode[]): PickerEntry[] =>
  tree.filter(isFolder).flatMap((main) => {
    const label = t("app.picker.mainSuffix", { name: main.name });
    return [{ relPath: main.relPath, label }, ...subCategories(main)];
  });

/** Empty for a note that lies in no category. */
export const noteCategoryLabel = ({
  relPath,
  frontmatter,
}: Pick<NoteNode, "relPath" | "frontmatter">): string =>
  String(frontmatter.category || relPath.split("/").at(-2) || "");

const subCategories = (main: FolderNode): PickerEntry[] =>
  main.children.filter(isFolder).map(({ relPath, name }) => ({
    relPath,
    label: `${main.name} / ${name}`,
  }));

const isFolder = (node: TreeNode): node is FolderNode => node.type === "folder";
