// The requests by which the main window reads and changes the open wiki. A page never names a wiki's
// folder: all its paths are relative to the open one.
import {
  type Answer,
  type AnswersTo,
  type ArgumentRules,
  anyValue,
  fromMainWindow,
  inWiki,
} from "../../bridge/main/registry";
import type {
  BatchSnapshotEntry,
  MoveUndo,
  MoveUndoEntry,
  TagSnapshotEntry,
  TagUndoEntry,
} from "../common/batch-records";
import type { ProjectConfig, SavedConfig } from "../common/records";
import {
  bytes,
  entry,
  entryList,
  optional,
  plainRecord,
  tagOperation,
  text,
  textList,
} from "./argument-rules";
import { deleteAttachment, saveAttachment } from "./attachments";
import { settleCategory } from "./category-moves";
import {
  formerPlaces,
  type PathMove,
  syncConfigOnPathDeletion,
  syncConfigOnPathMutation,
} from "./config-follow-up";
import {
  applyBatchArchive,
  applyBatchMove,
  applyBatchTrash,
  snapshotNotesForBatch,
  undoBatchMove,
} from "./note-batches";
import {
  createMainCategory,
  createNote,
  createSubCategory,
  readNote,
  resolveTemplateVariables,
  writeNote,
  writeNoteAnew,
} from "./notes";
import { forgetNoteBeside, listNotesBeside } from "./notes-beside";
import {
  cloneProjectConfigForRenderer,
  configAdopter,
  type ProjectConfigListener,
  requireProjectConfig,
} from "./project";
import { moveEntry, renameEntry, returnEntry } from "./rename-move";
import { getSearchDocuments } from "./search-documents";
import { applyTagOperation, collectNotesByTags, undoTagBatch } from "./tag-operations";
import { deleteEntry, deleteFromTrash, emptyTrash, listTrash, restoreFromTrash } from "./trash";
import { requireTrashFolder } from "./trash-index";
import { forgetUnsavedText, keepUnsavedText, settleUnsavedText } from "./unsaved-text";
import { loadNotes } from "./wiki-listing";
import {
  changeTemplate,
  reorderChildren,
  setCategoryIcon,
  setProjectSetting,
} from "./wiki-settings";
import { arrangeTree, listCategories, listProjectTree } from "./wiki-tree";
import { besideOthers, byItself, relocationsDone } from "./write-order";

/**
 * Everything the requests need from outside. requireOpenWiki is asked anew where a request has
 * been waiting, so it must answer for the present moment and not from a remembered value.
 */
export interface FilesystemRequestOptions {
  /** Raises an error while no wiki is open. */
  requireOpenWiki: () => string;
  /** Told of every configuration of the open wiki that was read or written here. */
  onProjectConfigLoaded?: ProjectConfigListener;
  /** Held around every change of many notes. */
  runExclusiveSyncMutation: <T>(operation: () => Promise<T>) => Promise<T>;
  /** In the desktop's file manager. */
  openFolder: (path: string) => Promise<void>;
}

/**
 * The labels become part of the message for a refused argument. Two rules can share a label and
 * still differ in whether the text may be empty, as in renameEntry and moveEntry.
 */
const PATH_OR_NAME = text("Pfad oder Name");
const REL_PATH = text("relPath");
const NAME_OR_TARGET = text("Name oder Zielpfad");
const LIST = "Einträge";

/**
 * For writes that may go on beside one another. inWiki checks the arguments and finds the folder
 * first; only then does the change enter the order of writes, so a refused request never takes a
 * turn.
 */
function changing<Values extends unknown[], Value>(
  rules: ArgumentRules<Values>,
  change: (projectPath: string, ...values: Values) => Value | Promise<Value>,
): Answer<Value> {
  return inWiki(rules, (...given) => besideOthers(() => change(...given)));
}

/**
 * For requests that move, delete or restore a whole entry. A category takes all its notes with it,
 * so such a step must not fall into the middle of another change that still works with the old
 * paths.
 */
function relocating<Values extends unknown[], Value>(
  rules: ArgumentRules<Values>,
  relocate: (projectPath: string, ...values: Values) => Value | Promise<Value>,
): Answer<Value> {
  return inWiki(rules, (...given) => byItself(() => relocate(...given)));
}

/**
 * Returns a table from channel to answer and registers nothing itself. The return type demands an
 * answer for each "fs:" channel, so a new channel without one doesn't compile. How an answer is
 * wrapped decides its guards: fromMainWindow for requests that find the wiki themselves or need
 * none, inWiki for those that need its folder, changing, relocating and exclusively for writes.
 */
export function filesystemRequests({
  requireOpenWiki,
  onProjectConfigLoaded,
  runExclusiveSyncMutation,
  openFolder,
}: FilesystemRequestOptions): AnswersTo<`fs:${string}`> {
  const adoptConfig = configAdopter(onProjectConfigLoaded);

  /** Changes of many notes and a sync keep each other out. */
  function exclusively<Values extends unknown[], Value>(
    rules: ArgumentRules<Values>,
    work: (projectPath: string, ...values: Values) => Promise<Value>,
  ): Answer<Value> {
    // The turn among the writes is taken first and the lock against the sync inside it. If a sync
    // refuses the operation, nothing has been changed yet and the error goes to the page.
    return changing(rules, (projectPath, ...values) =>
      runExclusiveSyncMutation(() => work(projectPath, ...values)),
    );
  }

  /** Otherwise the page would write its former settings over those that have followed an entry. */
  function withConfig<Values extends unknown[], Value>(
    change: (projectPath: string, ...values: Values) => Value | Promise<Value>,
  ) {
    // The configuration is read only after the change is done, since it would otherwise still name
    // the old paths. If it can't be read, the spread adds nothing and the answer has no config at
    // all: a renaming then gives just { relPath: "A/T" }.
    return async (projectPath: string, ...values: Values) => {
      const answer = await change(projectPath, ...values);
      const config = readConfigForPage(projectPath);
      return { ...answer, ...(config && { config }) };
    };
  }

  /** What names the old place of an entry takes over the new one. */
  async function settle<Moved extends { relPath: string }>(
    projectPath: string,
    oldRelPath: string,
    moved: Moved,
    place?: number,
  ): Promise<Moved> {
    // The settings have to name the new path before settleCategory works on it. When that step
    // yields a configuration of its own, the listener must hear of it as well, or it would keep
    // the one from the move. A place is given only when a move is undone.
    followMoves(projectPath, [{ oldRelPath, newRelPath: moved.relPath, place }]);
    const config = await settleCategory(projectPath, moved.relPath);
    if (config) onProjectConfigLoaded?.(projectPath, config);
    return moved;
  }

  /** Many notes may be new or changed: they are read in short turns before they are listed. */
  async function afterLoading<Value>(
    list: (projectPath: string, since: number) => Value | Promise<Value>,
  ): Promise<Value> {
    // Waits for entries on the move, so that the listing doesn't meet a category halfway between
    // two paths. The open wiki is asked for again after loading, because it may have been closed
    // or changed while the notes were read.
    await relocationsDone();
    const since = await loadNotes(requireOpenWiki());
    return list(requireOpenWiki(), since);
  }

  const savedConfig = (projectPath: string, config: ProjectConfig): SavedConfig => ({
    saved: true,
    config: adoptConfig(projectPath, config),
  });

  // Call this once the files lie at their new paths, and only for those that did move. A place in
  // a move tells where among its new neighbours the entry is to stand.
  function followMoves(projectPath: string, moves: PathMove[]): void {
    syncConfigOnPathMutation(projectPath, moves, onProjectConfigLoaded);
  }

  // Only for entries that are really gone, since their settings are given up.
  function followDeletions(projectPath: string, relPaths: string[]): void {
    syncConfigOnPathDeletion(projectPath, relPaths, onProjectConfigLoaded);
  }

  return {
    "fs:listTree": fromMainWindow([], () =>
      afterLoading((projectPath, since) => {
        // Nothing is awaited between reading the tree and reading the configuration, so both
        // describe the same moment.
        const tree = listProjectTree(projectPath, since);
        const config = requireProjectConfig(projectPath);
        onProjectConfigLoaded?.(projectPath, config);
        return arrangeTree(tree, config);
      }),
    ),
    "fs:listCategories": inWiki([], (projectPath) =>
      arrangeTree(listCategories(projectPath), requireProjectConfig(projectPath)),
    ),
    "fs:getSearchDocuments": fromMainWindow([], () => afterLoading(getSearchDocuments)),
    "fs:reorderChildren": changing(
      [text("parentRelPath", { mayBeEmpty: true }), textList("orderedNames")],
      (projectPath, parentRelPath, orderedNames) =>
        savedConfig(projectPath, reorderChildren(projectPath, parentRelPath, orderedNames)),
    ),
    "fs:setCategoryIcon": changing(
      [REL_PATH, text("icon", { mayBeEmpty: true })],
      (projectPath, relPath, icon) =>
        savedConfig(projectPath, setCategoryIcon(projectPath, relPath, icon)),
    ),
    "fs:setProjectSetting": inWiki([text("key"), anyValue], (projectPath, key, value) =>
      savedConfig(projectPath, setProjectSetting(projectPath, key, value)),
    ),
    "fs:changeTemplate": inWiki(
      [text("key"), optional(plainRecord("change"))],
      (projectPath, key, change) =>
        savedConfig(projectPath, changeTemplate(projectPath, key, change)),
    ),
    "fs:saveAttachment": changing([text("fileName"), bytes], saveAttachment),
    "fs:deleteAttachment": changing([PATH_OR_NAME], deleteAttachment),
    "fs:createMainCategory": changing([PATH_OR_NAME], createMainCategory),
    "fs:createSubCategory": changing([REL_PATH, NAME_OR_TARGET], createSubCategory),
    "fs:createNote": changing(
      [
        text("categoryRelPath"),
        text("title"),
        optional(text("templateBody", { mayBeEmpty: true })),
        optional(plainRecord("options")),
      ],
      createNote,
    ),
    "fs:resolveTemplateVariables": fromMainWindow(
      [text("text", { mayBeEmpty: true }), text("title", { mayBeEmpty: true })],
      resolveTemplateVariables,
    ),
    "fs:readNote": inWiki([PATH_OR_NAME], readNote),
    "fs:writeNote": inWiki(
      [
        REL_PATH,
        optional(text("body", { mayBeEmpty: true })),
        optional(plainRecord("frontmatterPatch")),
        optional(text("expectedVersion", { mayBeEmpty: true })),
      ],
      (projectPath, relPath, body, ...rest) => {
        // The write is wrapped in a function so that settleUnsavedText can run it at the right
        // time. It enters the order of writes only then, not while unsaved text is still being
        // settled.
        const save = () => besideOthers(() => writeNote(projectPath, relPath, body, ...rest));
        // Without a body only the frontmatter changes. Text kept for this note is still unsaved
        // then, so it must not count as settled.
        return body === undefined ? save() : settleUnsavedText(projectPath, relPath, save);
      },
    ),
    "fs:writeNoteAnew": changing(
      [REL_PATH, text("body", { mayBeEmpty: true }), plainRecord("frontmatter")],
      writeNoteAnew,
    ),
    "fs:keepUnsavedText": inWiki(
      [
        REL_PATH,
        text("body", { mayBeEmpty: true }),
        optional(text("version", { mayBeEmpty: true })),
      ],
      keepUnsavedText,
      { mayBeAway: true },
    ),
    "fs:forgetUnsavedText": fromMainWindow([], forgetUnsavedText),
    "fs:listNotesBeside": inWiki([], listNotesBeside, { whileLocked: () => [] }),
    "fs:forgetNoteBeside": inWiki([REL_PATH], forgetNoteBeside),
    "fs:collectNotesByTags": fromMainWindow([textList(LIST)], (tags) =>
      afterLoading((projectPath, since) => collectNotesByTags(projectPath, tags, since)),
    ),
    "fs:applyTagOperation": exclusively(
      [tagOperation, entryList<TagSnapshotEntry>("snapshot", "relPath")],
      applyTagOperation,
    ),
    "fs:undoTagOperation": exclusively([entryList<TagUndoEntry>(LIST, "relPath")], undoTagBatch),
    "fs:collectNoteSnapshots": inWiki([textList(LIST)], snapshotNotesForBatch),
    "fs:applyBatchMove": exclusively(
      [entryList<BatchSnapshotEntry>("snapshot", "relPath"), text("targetRelPath")],
      withConfig(async (projectPath, snapshot, targetRelPath) => {
        // The places have to be read before the move, for afterwards the settings no longer list
        // the notes among their old neighbours.
        const paths = snapshot.map(({ relPath }) => relPath);
        const places = formerPlaces(projectPath, paths);
        const summary = await applyBatchMove(projectPath, snapshot, targetRelPath);
        const moved = summary.results.filter((result) => result.status === "changed");
        // Skipped and failed notes are still where they were, so only those reported as "changed"
        // are followed.
        followMoves(projectPath, moved);
        // Set after followMoves, which would otherwise take the former place for the one wanted in
        // the target category. The filter keeps the same objects, so the place written here
        // reaches the page inside summary.results, and the page sends it back with the undo.
        for (const note of moved) note.place = places.get(note.relPath);
        return summary;
      }),
    ),
    "fs:undoBatchMove": exclusively(
      [entryList<MoveUndoEntry>("undoEntries", "newRelPath")],
      withConfig(async (projectPath, undoEntries) => {
        // The undo may skip notes, for instance when their old place is taken, so the settings are
        // moved back just for the restored ones.
        const summary = await undoBatchMove(projectPath, undoEntries);
        const restored = summary.results.filter((result) => result.status === "restored");
        // Joins two lists that name the same path differently: newRelPath in the request is where
        // the move had put the note, and so is relPath in the result. For a note moved to B/S/zwei
        // 2.md that path is the key that finds its place.
        const places = new Map(undoEntries.map(({ newRelPath, place }) => [newRelPath, place]));
        followMoves(
          projectPath,
          restored.map(({ relPath, restoredRelPath }) => ({
            oldRelPath: relPath,
            newRelPath: restoredRelPath,
            place: places.get(relPath),
          })),
        );
        return summary;
      }),
    ),
    "fs:applyBatchArchive": exclusively(
      [entryList<BatchSnapshotEntry>(LIST, "relPath")],
      applyBatchArchive,
    ),
    "fs:applyBatchTrash": exclusively(
      [entryList<BatchSnapshotEntry>(LIST, "relPath")],
      withConfig(async (projectPath, snapshot) => {
        // Settings are removed only for notes that went to the trash; a note selected twice is
        // reported as changed once and skipped after that.
        const summary = await applyBatchTrash(projectPath, snapshot);
        const trashed = summary.results.filter((result) => result.status === "changed");
        followDeletions(
          projectPath,
          trashed.map(({ relPath }) => relPath),
        );
        return summary;
      }),
    ),
    "fs:renameEntry": relocating(
      [REL_PATH, NAME_OR_TARGET],
      withConfig((projectPath, relPath, newName) =>
        settle(projectPath, relPath, renameEntry(projectPath, relPath, newName)),
      ),
    ),
    "fs:moveEntry": relocating(
      [REL_PATH, text("Name oder Zielpfad", { mayBeEmpty: true })],
      withConfig(async (projectPath, relPath, targetRelPath) => {
        // Must come before moveEntry, as the old order is lost once the settings have followed.
        const place = formerPlaces(projectPath, [relPath]).get(relPath);
        const moved = moveEntry(projectPath, relPath, targetRelPath);
        // The place is added to the answer but not given to settle, for it belongs to the old
        // category and not to the target. undoMove receives it again and there passes it on to
        // settle.
        return { ...(await settle(projectPath, relPath, moved)), place };
      }),
    ),
    "fs:undoMove": relocating(
      [entry<MoveUndo>("move", "newRelPath")],
      withConfig((projectPath, move) =>
        settle(projectPath, move.newRelPath, returnEntry(projectPath, move), move.place),
      ),
    ),
    "fs:deleteEntry": relocating(
      [PATH_OR_NAME],
      withConfig((projectPath, relPath) => {
        // The deletion comes first: if it raises an error, the settings of the entry are left
        // alone.
        const trashed = deleteEntry(projectPath, relPath);
        followDeletions(projectPath, [relPath]);
        return trashed;
      }),
    ),
    "fs:listTrash": inWiki([], listTrash),
    "fs:restoreFromTrash": relocating([PATH_OR_NAME], restoreFromTrash),
    "fs:deleteFromTrash": changing([textList(LIST)], deleteFromTrash),
    "fs:emptyTrash": changing([optional(textList(LIST))], emptyTrash),
    "fs:openTrashFolder": inWiki([], async (projectPath) => {
      // The folder is looked up before the file manager is called, so an error there opens
      // nothing. The request ends only when openFolder has finished.
      await openFolder(requireTrashFolder(projectPath));
      return undefined;
    }),
  };
}

/** What was done to the entries stands, also when the settings can't be read. */
function readConfigForPage(projectPath: string): ProjectConfig | undefined {
  // This runs after the files have been changed. An error passed on from here would make a
  // finished renaming or deletion look failed to the page, so it is swallowed.
  try {
    return cloneProjectConfigForRenderer(requireProjectConfig(projectPath));
  } catch {
    // withConfig then leaves the key out, and the page keeps the settings it has.
    return undefined;
  }
}
