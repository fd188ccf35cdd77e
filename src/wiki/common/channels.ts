import type {
  FrontMatter,
  NoteRecord,
  SavedConfig,
  SearchDocument,
  TreeNode,
  WrittenNote,
} from "./records";

export interface WikiRequests {
  "fs:listTree": () => TreeNode[];
  "fs:getSearchDocuments": () => SearchDocument[];
  "fs:reorderChildren": (parentRelPath: string, orderedNames: string[]) => SavedConfig;
  "fs:setCategoryIcon": (relPath: string, icon: string) => SavedConfig;
  "fs:setProjectSetting": (key: string, value: unknown) => SavedConfig;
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
  "fs:collectNotesByTags": (tags: string[]) => unknown;
  "fs:applyTagOperation": (operation: unknown, snapshot: unknown) => unknown;
  "fs:undoTagOperation": (undoEntries: unknown) => unknown;
  "fs:collectNoteSnapshots": (relPaths: string[]) => unknown;
  "fs:applyBatchMove": (snapshot: unknown, targetRelPath: string) => unknown;
  "fs:applyBatchArchive": (snapshot: unknown) => unknown;
  "fs:applyBatchTrash": (snapshot: unknown) => unknown;
  "fs:undoBatchMove": (undoEntries: unknown) => unknown;
  "fs:renameEntry": (relPath: string, newName: string) => { relPath: string };
  "fs:moveEntry": (relPath: string, targetCategoryRelPath: string) => { relPath: string };
  "fs:deleteEntry": (relPath: string) => { trashRelPath: string };
  "fs:listTrash": () => unknown;
  "fs:restoreFromTrash": (trashRelPath: string) => { relPath: string };
  "fs:deleteFromTrash": (trashRelPaths: string[]) => unknown;
  "fs:emptyTrash": () => unknown;
  "projects:getKnown": () => unknown;
  "projects:switchTo": (projectPath: string) => unknown;
  "projects:forget": (projectPath: string) => unknown;
  "projects:inspectFolder": (folderPath: string) => unknown;
  "projects:createInFolder": (folderPath: string) => unknown;
}
