import type {
  ArchiveSummary,
  BatchSnapshotEntry,
  MovedEntry,
  MoveSummary,
  MoveUndo,
  MoveUndoEntry,
  MoveUndoSummary,
  TagOperation,
  TagSnapshotEntry,
  TagSummary,
  TagUndoEntry,
  TagUndoSummary,
  TrashSummary,
} from "./batch-records";
import type {
  FolderInspection,
  KnownWikis,
  SwitchAnswer,
  WikiFolderAnswer,
} from "./known-wiki-records";
import type {
  FrontMatter,
  NoteRecord,
  ProjectConfig,
  SavedConfig,
  SearchDocument,
  TreeNode,
  WrittenNote,
} from "./records";
import type { SettingKey } from "./settings";
import type { TrashListItem } from "./trash-records";

/** The settings as they stand once they have followed; absent when they can't be read. */
type Followed<Answer> = Answer & { config?: ProjectConfig };

export interface WikiRequests {
  "fs:listTree": () => TreeNode[];
  /** The tree without its notes, which takes a moment even in a large wiki. */
  "fs:listCategories": () => TreeNode[];
  "fs:getSearchDocuments": () => SearchDocument[];
  "fs:reorderChildren": (parentRelPath: string, orderedNames: string[]) => SavedConfig;
  "fs:setCategoryIcon": (relPath: string, icon: string) => SavedConfig;
  "fs:setProjectSetting": (key: SettingKey, value: unknown) => SavedConfig;
  "fs:changeTemplate": (key: string, change: Record<string, unknown> | null) => SavedConfig;
  "fs:saveAttachment": (fileName: string, data: Uint8Array) => { fileName: string };
  "fs:deleteAttachment": (fileName: string) => { deleted: boolean };
  "fs:createMainCategory": (name: string) => { relPath: string; name: string };
  "fs:createSubCategory": (
    mainCategoryRelPath: string,
    name: string,
  ) => { relPath: string; name: string };
  "fs:createNote": (
    categoryRelPath: string,
    title: string,
    templateBody?: string | null,
    options?: Record<string, unknown> | null,
  ) => { relPath: string; frontmatter: FrontMatter };
  "fs:resolveTemplateVariables": (text: string, title: string) => string;
  "fs:readNote": (relPath: string) => NoteRecord;
  "fs:writeNote": (
    relPath: string,
    body?: string | null,
    frontmatterPatch?: Record<string, unknown> | null,
    expectedVersion?: string | null,
  ) => WrittenNote;
  "fs:writeNoteAnew": (
    relPath: string,
    body: string,
    frontmatter: Record<string, unknown>,
  ) => WrittenNote;
  /** Kept in memory until the note is saved, and written when the page ends before that. */
  "fs:keepUnsavedText": (relPath: string, body: string, version: string | null) => undefined;
  "fs:forgetUnsavedText": () => undefined;
  /** The notes that unsaved text was given because its own one could not take it. */
  "fs:listNotesBeside": () => string[];
  "fs:forgetNoteBeside": (relPath: string) => undefined;
  "fs:collectNotesByTags": (tags: string[]) => TagSnapshotEntry[];
  "fs:applyTagOperation": (operation: TagOperation, snapshot: TagSnapshotEntry[]) => TagSummary;
  "fs:undoTagOperation": (undoEntries: TagUndoEntry[]) => TagUndoSummary;
  "fs:collectNoteSnapshots": (relPaths: string[]) => BatchSnapshotEntry[];
  "fs:applyBatchMove": (
    snapshot: BatchSnapshotEntry[],
    targetRelPath: string,
  ) => Followed<MoveSummary>;
  "fs:applyBatchArchive": (snapshot: BatchSnapshotEntry[]) => ArchiveSummary;
  "fs:applyBatchTrash": (snapshot: BatchSnapshotEntry[]) => Followed<TrashSummary>;
  "fs:undoBatchMove": (undoEntries: MoveUndoEntry[]) => Followed<MoveUndoSummary>;
  "fs:renameEntry": (relPath: string, newName: string) => Followed<{ relPath: string }>;
  "fs:moveEntry": (relPath: string, targetCategoryRelPath: string) => Followed<MovedEntry>;
  "fs:undoMove": (move: MoveUndo) => Followed<MovedEntry>;
  "fs:deleteEntry": (relPath: string) => Followed<{ trashRelPath: string }>;
  "fs:listTrash": () => TrashListItem[];
  "fs:restoreFromTrash": (trashRelPath: string) => { relPath: string };
  "fs:deleteFromTrash": (trashRelPaths: string[]) => { ok: true; deleted: number };
  /** `seen` are names in the trash; what the user has not seen stays. */
  "fs:emptyTrash": (seen?: string[]) => { ok: true };
  /** Shows the trash's folder in the desktop's file manager. */
  "fs:openTrashFolder": () => undefined;
  "projects:getKnown": () => KnownWikis;
  "projects:switchTo": (projectPath: string) => SwitchAnswer;
  "projects:forget": (projectPath: string) => WikiFolderAnswer;
  "projects:inspectFolder": (folderPath: string) => FolderInspection;
  "projects:createInFolder": (folderPath: string) => WikiFolderAnswer;
}
