// How the notes of the wiki spread over its categories, as bars on the start page of the fourth design.
import { element } from "../../frame/page/element";
import { features } from "../../frame/page/features";
import { flattenNotes } from "../../frame/page/filesystem";
import { makeKeyboardActivatable } from "../../frame/page/keyboard-activation";
import { noteRoute } from "../../frame/page/route";
import { navigateTo } from "../../frame/page/router";
import { setD4ActiveFolder } from "../../frame/page/sidebar";
import { expandGroups } from "../../frame/page/state";
import { t } from "../../i18n/page/i18n";
import type { FolderNode, TreeNode } from "../../wiki/common/records";
import { D4_ICONS } from "../common/dashboard-icons";
import { activeNotes } from "../common/dashboard-view-model";

export interface CategoryBarEntry {
  displayName: string;
  name: string;
  relPath: string;
  /** The main category of a subcategory. */
  parentRel: string | null;
  /** Notes at any depth, without the archived ones. */
  count: number;
  firstNoteRelPath: string | null;
}

/** Notes beside subcategories count in no bar. The fullest categories come first. */
export function categoryBars(tree: TreeNode[]): CategoryBarEntry[] {
  return tree
    .filter(isFolder)
    .flatMap((main) => {
      const subCategories = main.children.filter(isFolder);
      if (subCategories.length === 0) return [barEntry(main, null)];
      return subCategories.map((sub) => barEntry(sub, main));
    })
    .sort((one, other) => other.count - one.count);
}

export function buildCatRow(entry: CategoryBarEntry, largest: number): HTMLElement {
  const { displayName, relPath, count } = entry;
  const row = element("div", {
    class: "d4-dash-cat-row",
    "data-relpath": relPath,
    title: displayName,
  });
  row.innerHTML = D4_ICONS.folder;
  const fill = element("span", { class: "d4-dash-cat-bar-fill" });
  fill.style.width = `${Math.round((count * 100) / largest)}%`;
  row.append(
    element("span", { class: "d4-dash-cat-name" }, displayName),
    element("span", { class: "d4-dash-cat-bar" }, fill),
    element("span", { class: "d4-dash-cat-count" }, String(count)),
  );
  row.addEventListener("click", () => openCategory(entry));
  makeKeyboardActivatable(row, { label: t("app.openCategoryAria", { name: displayName }) });
  return row;
}

/** Shows its notes in the column beside the sidebar, and the first of them in the content. */
function openCategory({ relPath, parentRel, firstNoteRelPath }: CategoryBarEntry): void {
  const { navigation } = features;
  setD4ActiveFolder(relPath);
  document.body.classList.remove("d4-system-view");
  expandGroups(parentRel === null ? [relPath] : [parentRel, relPath]);
  navigation.renderNavTree();
  navigation.updateSelectionBarPlacement();
  navigation.renderD4NotesColumn(relPath);
  if (firstNoteRelPath !== null) void navigateTo(noteRoute(firstNoteRelPath));
}

function barEntry({ name, relPath, children }: FolderNode, main: FolderNode | null) {
  const notes = activeNotes(flattenNotes(children));
  return {
    displayName: main ? `${main.name} / ${name}` : name,
    name,
    relPath,
    parentRel: main?.relPath ?? null,
    count: notes.length,
    firstNoteRelPath: notes[0]?.relPath ?? null,
  };
}

const isFolder = (node: TreeNode): node is FolderNode => node.type === "folder";
