// The requests by which the main window reads and changes the open wiki. A page never names a wiki's
// folder: all its paths are relative to the open one.
import type { Result } from "../../bridge/common/contract";
import type { RequestEvent, RequestRegistry } from "../../bridge/main/registry";
import type { DesktopWindow } from "../../desktop/desktop";
import { tMain } from "../../i18n/main/i18n-main";
import type {
  BatchSnapshotEntry,
  MoveUndoEntry,
  TagSnapshotEntry,
  TagUndoEntry,
} from "../common/batch-records";
import type { WikiRequests } from "../common/channels";
import type { OpenProject, ProjectConfig, SavedConfig } from "../common/records";
import {
  type ArgumentRules,
  anyValue,
  bytes,
  checkArguments,
  entryList,
  optional,
  plainRecord,
  tagOperation,
  text,
  textList,
} from "./argument-rules";
import { deleteAttachment, saveAttachment } from "./attachments";
import {
  type PathMove,
  type ProjectConfigListener,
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
} from "./notes";
import { cloneProjectConfigForRenderer, requireProjectConfig } from "./project";
import { moveEntry, renameEntry } from "./rename-move";
import { getSearchDocuments } from "./search-documents";
import { applyTagOperation, collectNotesByTags, undoTagBatch } from "./tag-operations";
import { deleteEntry, deleteFromTrash, emptyTrash, listTrash, restoreFromTrash } from "./trash";
import { loadNotes } from "./wiki-listing";
import { reorderChildren, setCategoryIcon, setProjectSetting } from "./wiki-settings";
import { applyCategoryIcons, applyChildOrder, listProjectTree } from "./wiki-tree";

/**
 * The open wiki and the main window are passed as functions, because either can change after
 * registration. They are asked at each request, so a handler never works with the wiki that was
 * open when it was registered.
 */
export interface FilesystemIpcOptions {
  registry: RequestRegistry;
  getCurrentProject: () => OpenProject | null | undefined;
  /**
   * If both this and isTrustedSender are left out, the test built by isFromWindow finds no main
   * window and refuses every request.
   */
  getMainWindow?: () => DesktopWindow | null | undefined;
  /** Told of every configuration of the open wiki that was read or written here. */
  onProjectConfigLoaded?: ProjectConfigListener;
  /** Held around every change of many notes. */
  runExclusiveSyncMutation: <T>(operation: () => Promise<T>) => Promise<T>;
  /** Replaces the test that the main window's own page asks. */
  isTrustedSender?: (event: RequestEvent) => boolean;
}

/**
 * Limits the handlers to channels whose name begins with "fs:", so a misspelt or foreign channel
 * already fails to compile.
 */
type FileChannel = Extract<keyof WikiRequests, `fs:${string}`>;
/**
 * A handler may answer at once or later. Most single-entry requests below work synchronously, the
 * batches return promises.
 */
type Answer<C extends FileChannel> = Result<C> | Promise<Result<C>>;

/**
 * The label turns up in the message when an argument is refused. Where an empty text is
 * acceptable, the rule has to say so with mayBeEmpty.
 */
const PATH_OR_NAME = text("Pfad oder Name");
const REL_PATH = text("relPath");
const NAME_OR_TARGET = text("Name oder Zielpfad");
const LIST = "Einträge";

/**
 * Each request passes the same stages: the sender is tested, the arguments are checked against the
 * rules, and then the work runs, mostly wrapped by inWiki or exclusively, which put the folder of
 * the open wiki in front of the page's arguments. Call it once the registry is ready; nothing
 * touches a wiki until a request arrives.
 */
export function registerFilesystemIpc(options: FilesystemIpcOptions): void {
  const { registry, getCurrentProject, onProjectConfigLoaded, runExclusiveSyncMutation } = options;
  // A test given in the options replaces the window test altogether; the two are not combined.
  const isTrustedSender = options.isTrustedSender ?? isFromWindow(options.getMainWindow);

  // Values ties the rules to the work: the tuple that the rules yield is the parameter list of the
  // work, so a rule added or removed without the matching parameter doesn't compile.
  function handle<C extends FileChannel, Values extends unknown[]>(
    channel: C,
    rules: ArgumentRules<Values>,
    work: (...values: Values) => Answer<C>,
  ): void {
    // The sender is tested before the arguments are looked at, so a foreign sender gets the same
    // error whatever it sends. The code on the error lets the caller tell this refusal from
    // others.
    registry.handle(channel, (event, ...args) => {
      if (!isTrustedSender(event)) {
        const error = new Error("IPC-Aufruf stammt nicht aus dem Hauptfenster.");
        throw Object.assign(error, { code: "IPC_SENDER_INVALID" });
      }
      // The raw arguments go no further than checkArguments; the work receives only what it
      // returns.
      return work(...checkArguments(channel, rules, args));
    });
  }

  /** Runs in the open wiki. */
  function inWiki<Values extends unknown[], Value>(
    work: (projectPath: string, ...values: Values) => Value,
  ): (...values: Values) => Value {
    // The wiki is looked up when the request runs, not when inWiki is called during registration.
    // With none open, the request fails before the work has begun.
    return (...values) => {
      const projectPath = getCurrentProject()?.path;
      if (!projectPath) throw new Error(tMain("err.noProject"));
      return work(projectPath, ...values);
    };
  }

  /** Changes of many notes and a sync keep each other out. */
  function exclusively<Values extends unknown[], Value>(
    work: (projectPath: string, ...values: Values) => Promise<Value>,
  ): (...values: Values) => Promise<Value> {
    // inWiki stands inside the exclusive operation, so the folder is looked up when the operation
    // starts and not when the request arrives. A wiki opened in between is therefore the one that
    // is changed.
    return (...values) => runExclusiveSyncMutation(() => inWiki(work)(...values));
  }

  /** Many notes may be new or changed: they are read in short turns before they are listed. */
  async function afterLoading<Value>(
    list: (projectPath: string, since: number) => Value,
  ): Promise<Value> {
    // Loading is awaited, and the user can close or change the wiki meanwhile. That is why the
    // open wiki is asked for a second time before the list is built.
    const since = await inWiki(loadNotes)();
    return inWiki(list)(since);
  }

  // The listener is given the configuration itself, the page a clone, so both learn of the same
  // state from one write.
  function savedConfig(projectPath: string, config: ProjectConfig): SavedConfig {
    onProjectConfigLoaded?.(projectPath, config);
    return { saved: true, config: cloneProjectConfigForRenderer(config) };
  }

  // Call this after the files have moved, with the paths they really got, since the settings refer
  // to entries by their path.
  function followMoves(projectPath: string, moves: PathMove[]): void {
    syncConfigOnPathMutation(projectPath, moves, onProjectConfigLoaded);
  }

  // The counterpart for entries that are gone: call it only with paths whose deletion has
  // succeeded.
  function followDeletions(projectPath: string, relPaths: string[]): void {
    syncConfigOnPathDeletion(projectPath, relPaths, onProjectConfigLoaded);
  }

  handle("fs:listTree", [], () =>
    afterLoading((projectPath, since) => {
      // From here to the answer nothing is awaited, so no other request can change tree or
      // configuration between the two reads. The children are put in order first and then given
      // their icons, both from the configuration the listener was told of.
      const tree = listProjectTree(projectPath, since);
      const config = requireProjectConfig(projectPath);
      onProjectConfigLoaded?.(projectPath, config);
      return applyCategoryIcons(applyChildOrder(tree, "", config.childOrder), config.categoryIcons);
    }),
  );
  handle("fs:getSearchDocuments", [], () => afterLoading(getSearchDocuments));

  handle(
    "fs:reorderChildren",
    [text("parentRelPath", { mayBeEmpty: true }), textList("orderedNames")],
    inWiki((projectPath, parentRelPath, orderedNames) =>
      savedConfig(projectPath, reorderChildren(projectPath, parentRelPath, orderedNames)),
    ),
  );
  handle(
    "fs:setCategoryIcon",
    [REL_PATH, text("icon", { mayBeEmpty: true })],
    inWiki((projectPath, relPath, icon) =>
      savedConfig(projectPath, setCategoryIcon(projectPath, relPath, icon)),
    ),
  );
  handle(
    "fs:setProjectSetting",
    [text("key"), anyValue],
    inWiki((projectPath, key, value) =>
      savedConfig(projectPath, setProjectSetting(projectPath, key, value)),
    ),
  );
  handle("fs:saveAttachment", [text("fileName"), bytes], inWiki(saveAttachment));
  handle("fs:deleteAttachment", [PATH_OR_NAME], inWiki(deleteAttachment));

  handle("fs:createMainCategory", [PATH_OR_NAME], inWiki(createMainCategory));
  handle("fs:createSubCategory", [REL_PATH, NAME_OR_TARGET], inWiki(createSubCategory));
  handle(
    "fs:createNote",
    [
      text("categoryRelPath"),
      text("title"),
      optional(text("templateBody", { mayBeEmpty: true })),
      optional(plainRecord("options")),
    ],
    inWiki(createNote),
  );
  // The only handler here that needs no open wiki: it is registered without inWiki, and its texts
  // come from the page alone.
  handle(
    "fs:resolveTemplateVariables",
    [text("text", { mayBeEmpty: true }), text("title", { mayBeEmpty: true })],
    resolveTemplateVariables,
  );
  handle("fs:readNote", [PATH_OR_NAME], inWiki(readNote));
  handle(
    "fs:writeNote",
    [
      REL_PATH,
      optional(text("body", { mayBeEmpty: true })),
      optional(plainRecord("frontmatterPatch")),
      optional(text("expectedVersion", { mayBeEmpty: true })),
    ],
    inWiki(writeNote),
  );

  // afterLoading hands on just the folder and the loading mark, so the tags reach
  // collectNotesByTags through the closure.
  handle("fs:collectNotesByTags", [textList(LIST)], (tags) =>
    afterLoading((projectPath, since) => collectNotesByTags(projectPath, tags, since)),
  );
  handle(
    "fs:applyTagOperation",
    [tagOperation, entryList<TagSnapshotEntry>("snapshot", "relPath")],
    exclusively(applyTagOperation),
  );
  handle(
    "fs:undoTagOperation",
    [entryList<TagUndoEntry>(LIST, "relPath")],
    exclusively(undoTagBatch),
  );

  // Taking snapshots changes nothing, so it needn't keep a sync out, unlike the batches that later
  // use them.
  handle("fs:collectNoteSnapshots", [textList(LIST)], inWiki(snapshotNotesForBatch));
  handle(
    "fs:applyBatchMove",
    [entryList<BatchSnapshotEntry>("snapshot", "relPath"), text("targetRelPath")],
    exclusively(async (projectPath, snapshot, targetRelPath) => {
      // Only notes reported as "changed" have a new place. Were the skipped and failed ones passed
      // on too, their settings would leave notes that are still where they were.
      const summary = await applyBatchMove(projectPath, snapshot, targetRelPath);
      const moved = summary.results.filter((result) => result.status === "changed");
      followMoves(projectPath, moved);
      return summary;
    }),
  );
  handle(
    "fs:undoBatchMove",
    [entryList<MoveUndoEntry>("undoEntries", "newRelPath")],
    exclusively(async (projectPath, undoEntries) => {
      // In an undo result relPath is where the note lay until now and restoredRelPath where it
      // went, so they become old and new path in that order. A note going back from B/T/zwei.md to
      // A/S/zwei.md yields oldRelPath B/T/zwei.md.
      const summary = await undoBatchMove(projectPath, undoEntries);
      const restored = summary.results.filter((result) => result.status === "restored");
      followMoves(
        projectPath,
        restored.map(({ relPath, restoredRelPath }) => ({
          oldRelPath: relPath,
          newRelPath: restoredRelPath,
        })),
      );
      return summary;
    }),
  );
  // Archived notes keep their path, so no settings have to follow.
  handle(
    "fs:applyBatchArchive",
    [entryList<BatchSnapshotEntry>(LIST, "relPath")],
    exclusively(applyBatchArchive),
  );
  handle(
    "fs:applyBatchTrash",
    [entryList<BatchSnapshotEntry>(LIST, "relPath")],
    exclusively(async (projectPath, snapshot) => {
      // As with moves, settings are dropped only for notes that really went to the trash.
      const summary = await applyBatchTrash(projectPath, snapshot);
      const trashed = summary.results.filter((result) => result.status === "changed");
      followDeletions(
        projectPath,
        trashed.map(({ relPath }) => relPath),
      );
      return summary;
    }),
  );

  handle(
    "fs:renameEntry",
    [REL_PATH, NAME_OR_TARGET],
    inWiki((projectPath, relPath, newName) => {
      // The settings follow the path that renameEntry reports, not the name asked for: renaming
      // A/B to "T" gives the relPath A/T. If the renaming fails, the error skips the follow-up and
      // the settings stay.
      const renamed = renameEntry(projectPath, relPath, newName);
      followMoves(projectPath, [{ oldRelPath: relPath, newRelPath: renamed.relPath }]);
      return renamed;
    }),
  );
  handle(
    "fs:moveEntry",
    [REL_PATH, text("Name oder Zielpfad", { mayBeEmpty: true })],
    inWiki((projectPath, relPath, targetRelPath) => {
      const moved = moveEntry(projectPath, relPath, targetRelPath);
      followMoves(projectPath, [{ oldRelPath: relPath, newRelPath: moved.relPath }]);
      return moved;
    }),
  );
  handle(
    "fs:deleteEntry",
    [PATH_OR_NAME],
    inWiki((projectPath, relPath) => {
      // The deletion comes first, so an entry that couldn't be deleted keeps its settings.
      const trashed = deleteEntry(projectPath, relPath);
      followDeletions(projectPath, [relPath]);
      return trashed;
    }),
  );
  handle("fs:listTrash", [], inWiki(listTrash));
  handle("fs:restoreFromTrash", [PATH_OR_NAME], inWiki(restoreFromTrash));
  handle("fs:deleteFromTrash", [textList(LIST)], inWiki(deleteFromTrash));
  handle("fs:emptyTrash", [], inWiki(emptyTrash));
}

/**
 * Builds the default sender test. The window is fetched at each request, so a main window created
 * after the registration, or in place of an earlier one, is recognised.
 */
function isFromWindow(getWindow: FilesystemIpcOptions["getMainWindow"]) {
  return ({ window, mainFrame }: RequestEvent): boolean => {
    const mainWindow = getWindow?.();
    // The sender must be the very same window object, still alive, and the request must come from
    // its main frame; one from a frame embedded in the page is refused.
    return Boolean(mainWindow && !mainWindow.destroyed && window === mainWindow && mainFrame);
  };
}
