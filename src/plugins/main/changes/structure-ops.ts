// Changes to folders, names, marks and templates, as plans need them, and the way back for each.

import { existsSync, rmdirSync, statSync } from "node:fs";
import { dirname } from "node:path/posix";
import { messageOf } from "../../../basics/common/errors";
import { isRecord } from "../../../basics/common/objects";
import type { ProjectConfig } from "../../../wiki/common/records";
import { settleCategory } from "../../../wiki/main/category-moves";
import {
  formerPlaces,
  formerSettings,
  type PathMove,
  syncConfigOnPathDeletion,
  syncConfigOnPathMutation,
  syncConfigOnPathReturn,
} from "../../../wiki/main/config-follow-up";
import { noteBodyVersion } from "../../../wiki/main/note-files";
import { titleAsBefore } from "../../../wiki/main/note-values";
import {
  createMainCategory,
  createSubCategory,
  readNote,
  writeNote,
} from "../../../wiki/main/notes";
import {
  type ProjectConfigListener,
  readProjectConfig,
  updateProjectConfig,
} from "../../../wiki/main/project";
import { moveEntry, renameEntry, returnEntry } from "../../../wiki/main/rename-move";
import { deleteEntry, restoreFromTrash } from "../../../wiki/main/trash";
import { resolveWikiEntrySafe } from "../../../wiki/main/wiki-paths";
import type { UndoData } from "./recorded-plan";

export interface NoteMarks {
  pinned: boolean;
  archived: boolean;
  archivedAt: string | null;
  body: string;
}

export type StructureOps = ReturnType<typeof createStructureOps>;

/** `getProjectPath` raises an error when no wiki is open; each call works in the wiki open then. */
export function createStructureOps({
  getProjectPath,
  onProjectConfigLoaded,
}: {
  getProjectPath(): string;
  onProjectConfigLoaded?: ProjectConfigListener;
}) {
  function statusOf(relPath: string) {
    try {
      const path = resolveWikiEntrySafe(getProjectPath(), relPath);
      return existsSync(path) ? statSync(path) : undefined;
    } catch {
      return undefined;
    }
  }

  function changeConfig(change: (draft: ProjectConfig) => void): void {
    const projectPath = getProjectPath();
    const config = updateProjectConfig(projectPath, change);
    onProjectConfigLoaded?.(projectPath, config);
  }

  /** Categories whose notes still name their former place. */
  const unsettled: { projectPath: string; relPath: string }[] = [];

  /** The settings follow at once. */
  function follow(projectPath: string, move: PathMove): void {
    syncConfigOnPathMutation(projectPath, [move], onProjectConfigLoaded);
    const relPath = move.newRelPath;
    if (statusOf(relPath)?.isDirectory()) unsettled.push({ projectPath, relPath });
  }

  const operations = {
    folderExists: (relPath: string) => statusOf(relPath)?.isDirectory() ?? false,
    entryExists: (relPath: string) => statusOf(relPath) !== undefined,
    /** Two spellings of one entry, where the file system doesn't tell them apart. */
    isSameEntry(relPath: string, other: string) {
      const [one, two] = [statusOf(relPath), statusOf(other)];
      return one !== undefined && one.ino === two?.ino && one.dev === two.dev;
    },
    createMainCategory: (name: string) => createMainCategory(getProjectPath(), name),
    createSubCategory: (parent: string, name: string) =>
      createSubCategory(getProjectPath(), parent, name),

    moveEntry(relPath: string, target: string) {
      const projectPath = getProjectPath();
      const place = formerPlaces(projectPath, [relPath]).get(relPath);
      const moved = moveEntry(projectPath, relPath, target);
      follow(projectPath, { oldRelPath: relPath, newRelPath: moved.relPath });
      return { ...moved, ...(place !== undefined && { place }) };
    },

    renameEntry(relPath: string, newName: string) {
      const projectPath = getProjectPath();
      const title = titleOf(relPath);
      const renamed = renameEntry(projectPath, relPath, newName);
      follow(projectPath, { oldRelPath: relPath, newRelPath: renamed.relPath });
      return { ...renamed, retitled: { from: title, to: titleOf(renamed.relPath) } };
    },

    /** Answers also what the user's settings held of it. */
    deleteEntry(relPath: string) {
      const projectPath = getProjectPath();
      const settings = formerSettings(projectPath, relPath);
      const deleted = deleteEntry(projectPath, relPath);
      syncConfigOnPathDeletion(projectPath, [relPath], onProjectConfigLoaded);
      return { ...deleted, settings };
    },

    /** Read as everywhere: any value pins a note, and only what is exactly true archives it. */
    noteMarks(relPath: string): NoteMarks {
      const { frontmatter, body } = readNote(getProjectPath(), relPath);
      const { pinned, archived, archivedAt } = frontmatter;
      return {
        pinned: Boolean(pinned),
        archived: archived === true,
        archivedAt: archivedAt ? String(archivedAt) : null,
        body,
      };
    },

    setMarks: (relPath: string, patch: Record<string, unknown>) =>
      writeNote(getProjectPath(), relPath, null, patch),

    addTemplate(label: string, body: string): { key: string; version: string } {
      let key = "";
      changeConfig((draft) => {
        const templates = templatesOf(draft);
        const taken = new Set(templates.map((template) => isRecord(template) && template.key));
        const base = `custom-${Date.now().toString(36)}`;
        key = base;
        for (let number = 2; taken.has(key); number += 1) key = `${base}-${number}`;
        draft.customTemplates = [...templates, { key, label, body, custom: true }];
      });
      return { key, version: templateVersion({ label, body }) };
    },

    /** False when it is gone already, or has another version. */
    removeTemplate(key: string, version?: string): boolean {
      const isOther = (template: unknown) =>
        !isRecord(template) ||
        template.key !== key ||
        (version !== undefined && templateVersion(template) !== version);
      if (templatesOf(readProjectConfig(getProjectPath())).every(isOther)) return false;
      changeConfig((draft) => {
        draft.customTemplates = templatesOf(draft).filter(isOther);
      });
      return true;
    },

    /** Has to follow all changes. Takes its time, and until then nothing else may move. */
    async settle(): Promise<void> {
      for (const { projectPath, relPath } of unsettled.splice(0)) {
        try {
          const config = await settleCategory(projectPath, relPath);
          if (config) onProjectConfigLoaded?.(projectPath, config);
        } catch (error) {
          console.warn("[Vrelka Wiki] Kategorie nicht angepasst:", messageOf(error));
        }
      }
    },

    /** Answers where the entry lies then; nothing when it is no longer as the plugin left it. */
    takeBack,
  };

  /** Of the note itself; nothing for a category, or when the name of the file is the title. */
  function titleOf(relPath: string): unknown {
    if (statusOf(relPath)?.isDirectory() !== false) return undefined;
    return readNote(getProjectPath(), relPath).frontmatter.title;
  }

  function takeBack(
    entry: string,
    formerPath: string,
    undo: Exclude<UndoData, { kind: "text" }>,
  ): string | undefined {
    const projectPath = getProjectPath();
    switch (undo.kind) {
      case "place": {
        const { place, retitled } = undo;
        if (!operations.entryExists(entry)) return undefined;
        if (retitled && titleOf(entry) !== retitled.to) return undefined;
        const move = { oldRelPath: formerPath, newRelPath: entry };
        const title = retitled && { retitled: { from: undefined, ...retitled } };
        const { relPath } = returnEntry(projectPath, { ...move, ...title }, titleAsBefore);
        const order = place === undefined ? {} : { place };
        follow(projectPath, { oldRelPath: entry, newRelPath: relPath, ...order });
        return relPath;
      }
      case "trash": {
        const { name, settings } = undo;
        const { relPath } = restoreFromTrash(projectPath, name, titleAsBefore);
        if (settings) syncConfigOnPathReturn(projectPath, relPath, settings, onProjectConfigLoaded);
        return relPath;
      }
      case "category":
        // Only an empty one goes.
        rmdirSync(resolveWikiEntrySafe(projectPath, entry));
        syncConfigOnPathDeletion(projectPath, [entry], onProjectConfigLoaded);
        return entry;
      case "marks": {
        const marks = new Map<string, unknown>(Object.entries(operations.noteMarks(entry)));
        const isAsLeft = Object.entries(undo.expect).every(
          ([name, value]) => marks.get(name) === value,
        );
        if (!isAsLeft) return undefined;
        operations.setMarks(entry, undo.restore);
        return entry;
      }
      case "template":
        return operations.removeTemplate(undo.key, undo.version) ? entry : undefined;
    }
  }

  return operations;
}

/** Empty for the top level. */
export function parentOf(relPath: string): string {
  const parent = dirname(relPath);
  return parent === "." ? "" : parent;
}

function templatesOf(config: ProjectConfig | null): unknown[] {
  const templates = config?.customTemplates;
  return Array.isArray(templates) ? templates : [];
}

const templateVersion = ({ label, body }: Record<string, unknown>) =>
  noteBodyVersion(JSON.stringify([label, body]));
