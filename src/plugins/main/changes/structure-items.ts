// Works out what becomes of notes and categories that a plan creates, moves, renames or deletes.
import { nameOf, parentOf } from "../../../basics/common/paths";
import { foldTitle, titlesLinkedFrom } from "../../../editor/common/wikilink-refs";
import { tMain } from "../../../i18n/main/i18n-main";
import type { PlanPreview, PlanWarning } from "../../common/records";
import { isCategoryBlockedOrContainsBlocked, isFolderBlocked } from "../calls/access-rules";
import type { StructureAction } from "./plan-format";
import { diffOf, type Planned, previewOf, type StructureItem, type WikiView } from "./plan-items";

const MAX_LISTED_TITLES = 10;

export function planStructureAction(
  action: StructureAction,
  index: number,
  view: WikiView,
): Planned<StructureItem> {
  return action.type === "create-category"
    ? planNewCategory(action, index, view)
    : planExistingEntry(action, index, view);
}

function planNewCategory(
  action: Extract<StructureAction, { type: "create-category" }>,
  index: number,
  { ops, rules }: WikiView,
): Planned<StructureItem> {
  const { path, parent, name } = action;
  // The rules are asked before the disk, so a blocked path gets the same answer whether or not it
  // exists.
  if (isFolderBlocked(path, rules) || (parent && isFolderBlocked(parent, rules))) {
    return { status: "blocked-folder" };
  }
  if (parent && !ops.folderExists(parent)) return { status: "not-found" };
  if (ops.entryExists(path)) return { status: "already-exists" };
  const preview = previewOf(
    [],
    [
      parent
        ? tMain("err.plan.lineCreateSub", { parent, name })
        : tMain("err.plan.lineCreateMain", { name }),
    ],
  );
  return plannedItem(action, index, parent, preview, {
    relPath: path,
    newPath: path,
    title: name,
    entryKind: "category",
    summary: parent ? tMain("err.plan.summaryCreateSub") : tMain("err.plan.summaryCreateMain"),
  });
}

/**
 * Move and delete return from their own branches; what remains after them is a rename.
 */
function planExistingEntry(
  action: Exclude<StructureAction, { type: "create-category" }>,
  index: number,
  view: WikiView,
): Planned<StructureItem> {
  const { ops, rules } = view;
  const source = findSource(action.path, view);
  if (!source) return { status: "not-found" };
  const { relPath, title, isNote } = source;
  const parent = parentOf(relPath);
  // Serves all three actions. `fields` is spread last, here and in `plannedItem`, so a deletion
  // can replace the preview, the empty warnings and the default check mark.
  const item = (
    summary: string,
    after: string,
    fields: Partial<StructureItem> = {},
  ): Planned<StructureItem> =>
    plannedItem(action, index, parent, previewOf([relPath], [after]), {
      relPath,
      title,
      entryKind: isNote ? "note" : "category",
      summary,
      ...fields,
    });

  if (action.type === "move") {
    const { target } = action;
    if (isFolderBlocked(target, rules)) return { status: "blocked-folder" };
    if (!ops.folderExists(target)) return { status: "target-not-found" };
    // Has to come before the next check: the entry itself lies at `newPath` when the folder stays
    // the same, and would be reported as already existing.
    if (parent === target) return { status: "no-change" };
    const newPath = `${target}/${nameOf(relPath)}`;
    if (ops.entryExists(newPath)) return { status: "already-exists" };
    const summary = isNote ? tMain("err.plan.summaryMoveNote") : tMain("err.plan.summaryMoveSub");
    return item(summary, newPath, { newPath });
  }

  if (action.type === "delete") {
    // What goes along with the entry: a note only itself, a category everything visible at any
    // depth below it. The slash keeps "Home2/a.md" from counting as part of "Home".
    const held = isNote
      ? view.visible.filter((document) => document.relPath === relPath)
      : view.visible.filter((document) => document.relPath.startsWith(`${relPath}/`));
    const warning: PlanWarning = {
      code: "non-empty-category",
      count: held.length,
      message: tMain("err.plan.warnNonEmpty", { count: held.length }),
    };
    // The line in the preview only tells what happens to the entry, so it isn't counted as added
    // text.
    const preview = { ...previewOf([relPath], [tMain("err.plan.lineTrash")]), addedLines: 0 };
    return item(
      isNote ? tMain("err.plan.summaryTrashNote") : tMain("err.plan.summaryTrashCategory"),
      tMain("err.plan.lineTrash"),
      {
        preview,
        defaultChecked: false,
        deletedTitles: held.map((document) => document.title),
        deletedPaths: held.map((document) => document.relPath),
        warnings: !isNote && held.length > 0 ? [warning] : [],
      },
    );
  }

  const { newName } = action;
  // A note "a/b.md" with the new name "c" becomes "a/c.md"; a category "b" on the main level
  // becomes "c", without a leading slash.
  const newPath = `${parent && `${parent}/`}${newName}${isNote ? ".md" : ""}`;
  // Only a category gets a new folder path by this; a note stays in the folder it is in.
  if (!isNote && isFolderBlocked(newPath, rules)) return { status: "blocked-folder" };
  if (newPath === relPath) return { status: "no-change" };
  // Where the file system ignores case, renaming "home" to "Home" finds the entry itself at the
  // new path, which must not stop the rename.
  if (ops.entryExists(newPath) && !ops.isSameEntry(newPath, relPath)) {
    return { status: "already-exists" };
  }
  const summary = isNote
    ? tMain("err.plan.summaryRenameNote")
    : tMain("err.plan.summaryRenameCategory");
  return item(summary, newPath, { newPath, oldTitle: title, newTitle: newName });
}

function plannedItem(
  action: StructureAction,
  index: number,
  parent: string,
  preview: PlanPreview,
  fields: Pick<StructureItem, "relPath" | "title" | "entryKind" | "summary"> &
    Partial<StructureItem>,
): Planned<StructureItem> {
  // The defaults come first and `fields` last; any key given there wins, even one that is
  // explicitly undefined.
  return {
    item: {
      kind: "structure",
      structure: true,
      index,
      type: action.type,
      action,
      category: parent || tMain("err.plan.mainLevel"),
      diff: diffOf(preview),
      warnings: [],
      preview,
      defaultChecked: true,
      ...fields,
    },
  };
}

/** A category that holds anything hidden looks to the plugin as if it weren't there. */
function findSource(path: string, { ops, index, all, rules }: WikiView) {
  if (/\.md$/i.test(path)) {
    const document = index.get(path);
    // It may have gone with its category, by an earlier change of the same plan.
    if (!document || !ops.entryExists(document.relPath)) return undefined;
    // The path comes from the index entry, not from the plugin's spelling, and everything after
    // works with it.
    return { relPath: document.relPath, title: document.title, isNote: true };
  }
  if (!ops.folderExists(path) || isCategoryBlockedOrContainsBlocked(path, all, rules)) {
    return undefined;
  }
  return { relPath: path, title: nameOf(path), isNote: false };
}

/** Names the notes whose links will lead nowhere. */
export function addDeleteWarnings(items: readonly StructureItem[], { visible }: WikiView): void {
  // Collected over all items first: a note that the same plan deletes needs no warning about its
  // own links.
  const gone = new Set(items.flatMap((item) => item.deletedPaths ?? []));
  const others = visible.filter((document) => !gone.has(document.relPath));
  for (const item of items) {
    // Items that delete nothing have no titles here and are skipped below. Folding lets titles
    // match in spite of differences in spelling that `foldTitle` levels out.
    const titles = new Set((item.deletedTitles ?? []).map(foldTitle));
    if (titles.size === 0) continue;
    const linking = others.filter((document) =>
      titlesLinkedFrom(document).some((title) => titles.has(title)),
    );
    // Two linking notes of the same title are named, and counted, once.
    const names = [...new Set(linking.map(({ title }) => title))];
    if (names.length === 0) continue;
    // With 12 linking titles, 10 are listed and `count` is 2; with 10 or fewer it is 0 and the
    // shorter message is used.
    const linkingNotes = names.slice(0, MAX_LISTED_TITLES);
    const listed = linkingNotes.join(", ");
    const count = names.length - linkingNotes.length;
    const message =
      count > 0
        ? tMain("err.plan.warnLinkedFromMore", { titles: listed, count })
        : tMain("err.plan.warnLinkedFrom", { titles: listed });
    // Added to the item's own list, next to a warning about a category that isn't empty. A second
    // run over the same items would add it twice.
    item.warnings.push({ code: "broken-links", message, linkingNotes });
  }
}
