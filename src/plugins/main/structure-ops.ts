// Changes to folders, names, marks and templates, as plans need them, and the way back for each.

import { existsSync, statSync } from "node:fs";
import { basename, dirname } from "node:path/posix";
import { messageOf } from "../../shell/main/shell";
import type { ProjectConfig } from "../../wiki/common/records";
import { settleCategory } from "../../wiki/main/category-moves";
import {
  formerPlaces,
  type PathMove,
  syncConfigOnPathDeletion,
  syncConfigOnPathMutation,
} from "../../wiki/main/config-follow-up";
import { createMainCategory, createSubCategory, readNote, writeNote } from "../../wiki/main/notes";
import { isRecord } from "../../wiki/main/object-utils";
import {
  type ProjectConfigListener,
  readProjectConfig,
  updateProjectConfig,
} from "../../wiki/main/project";
import { moveEntry, renameEntry, returnEntry } from "../../wiki/main/rename-move";
import { deleteEntry, restoreFromTrash } from "../../wiki/main/trash";
import { resolveWikiEntrySafe } from "../../wiki/main/wiki-paths";
import { byItself } from "../../wiki/main/write-order";
import type { StructuralUndo, UndoEntry } from "./activity-store";

/**
 * Carries out changes to the entries, marks and templates of the open wiki, and reverses them from
 * an `UndoEntry`. Moves, renames and deletions act on the files first and then let the project
 * settings follow; `undo` goes back through the same helpers, so the settings follow there too.
 * After a move or rename, the notes of a category are settled later, when the caller already has
 * its result. Operations that change something let errors through, whereas `undo` turns them into
 * a refusal. What `noteMarks` reads is also what an undo compares before it restores marks.
 */
export interface NoteMarks {
  pinned: boolean;
  archived: boolean;
  archivedAt: string | null;
  body: string;
}

/**
 * Taken from the factory, so a new operation joins the type without a second declaration.
 */
export type StructureOps = ReturnType<typeof createStructureOps>;

/** `getProjectPath` raises an error when no wiki is open; each call works in the wiki open then. */
export function createStructureOps({
  getProjectPath,
  onProjectConfigLoaded,
}: {
  getProjectPath(): string;
  onProjectConfigLoaded?: ProjectConfigListener;
}) {
  // A missing entry, a path that can't be resolved and no open wiki all give undefined, so the
  // existence checks built on this don't throw.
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

  /** The settings follow at once, the notes of a category in short turns while other changes wait. */
  function follow(projectPath: string, move: PathMove): void {
    syncConfigOnPathMutation(projectPath, [move], onProjectConfigLoaded);
    // A single note needs no more than the settings above.
    if (!statusOf(move.newRelPath)?.isDirectory()) return;
    // Nobody waits for this: the move is already done, so a failure is only logged. The path was
    // taken at the start, so the work stays with the wiki of the move even if another one is
    // opened meanwhile.
    byItself(() => settleCategory(projectPath, move.newRelPath)).then(
      (config) => config && onProjectConfigLoaded?.(projectPath, config),
      (error) => console.warn("[Vrelka Wiki] Kategorie nicht angepasst:", messageOf(error)),
    );
  }

  const operations = {
    folderExists: (relPath: string) => statusOf(relPath)?.isDirectory() ?? false,
    entryExists: (relPath: string) => statusOf(relPath) !== undefined,
    /** Two spellings of one entry, where the file system doesn't tell them apart. */
    isSameEntry(relPath: string, other: string) {
      const [one, two] = [statusOf(relPath), statusOf(other)];
      // Inode numbers are unique only within one device, hence both comparisons. Two missing
      // entries are not the same one.
      return one !== undefined && one.ino === two?.ino && one.dev === two.dev;
    },
    createMainCategory: (name: string) => createMainCategory(getProjectPath(), name),
    createSubCategory: (parent: string, name: string) =>
      createSubCategory(getProjectPath(), parent, name),

    moveEntry(relPath: string, target: string) {
      const projectPath = getProjectPath();
      // Has to be read before the move, since `follow` changes the settings for the old path.
      const place = formerPlaces(projectPath, [relPath]).get(relPath);
      const moved = moveEntry(projectPath, relPath, target);
      follow(projectPath, { oldRelPath: relPath, newRelPath: moved.relPath });
      // Compared with undefined because 0 is a place too.
      return { ...moved, ...(place !== undefined && { place }) };
    },

    renameEntry(relPath: string, newName: string) {
      const projectPath = getProjectPath();
      const renamed = renameEntry(projectPath, relPath, newName);
      follow(projectPath, { oldRelPath: relPath, newRelPath: renamed.relPath });
      return renamed;
    },

    deleteEntry(relPath: string) {
      const projectPath = getProjectPath();
      const deleted = deleteEntry(projectPath, relPath);
      // Comes after the deletion, so one that throws leaves the settings as they were.
      syncConfigOnPathDeletion(projectPath, [relPath], onProjectConfigLoaded);
      return deleted;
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

    // The key is set inside the callback, so `changeConfig` must have run it before the return. If
    // the key made from the clock is taken, a number from 2 upwards is added: custom-abc,
    // custom-abc-2, custom-abc-3.
    addTemplate(label: string, body: string): { key: string } {
      let key = "";
      changeConfig((draft) => {
        const templates = templatesOf(draft);
        const taken = new Set(templates.map((template) => isRecord(template) && template.key));
        const base = `custom-${Date.now().toString(36)}`;
        key = base;
        for (let number = 2; taken.has(key); number += 1) key = `${base}-${number}`;
        draft.customTemplates = [...templates, { key, label, body, custom: true }];
      });
      return { key };
    },

    removeTemplate(key: string): boolean {
      // Entries that are no records count as others, so a removal keeps them.
      const isOther = (template: unknown) => !isRecord(template) || template.key !== key;
      // An unknown key returns before the settings are written, and `undo` reports it as changed.
      if (templatesOf(readProjectConfig(getProjectPath())).every(isOther)) return false;
      changeConfig((draft) => {
        draft.customTemplates = templatesOf(draft).filter(isOther);
      });
      return true;
    },

    /** "changed": the entry is no longer as the plugin left it. */
    undo(entry: UndoEntry): StructuralUndo {
      try {
        // This is the function declared below, not this method calling itself: a method's name is
        // no variable in its body.
        return undo(entry);
      } catch {
        return { ok: false, reason: "changed" };
      }
    },
  };

  // Chooses the way back by the action. An entry that lacks the data its action needs is refused
  // as changed, an unknown action as an error. On success, `path` tells where the entry lies now,
  // or repeats the recorded path for marks and templates.
  function undo(entry: UndoEntry): StructuralUndo {
    const { relPath, newPath = "", oldName, oldTitle, retitled, place } = entry;
    switch (entry.action) {
      case "note.move":
      case "category.move": {
        if (!operations.entryExists(newPath)) return CHANGED;
        const projectPath = getProjectPath();
        const move = { oldRelPath: relPath, newRelPath: newPath };
        // Gets the move as it was carried out, while `back` below describes the opposite direction
        // for the settings. For A/x.md moved to B/x.md, that is A to B here and B to A there. The
        // new path is the one returned, which need not be the recorded one.
        const { relPath: path } = returnEntry(projectPath, {
          ...move,
          ...(retitled && { retitled }),
        });
        const back = {
          oldRelPath: newPath,
          newRelPath: path,
          ...(place !== undefined && { place }),
        };
        follow(projectPath, back);
        return { ok: true, path };
      }
      case "note.delete":
      case "category.delete":
        if (!entry.trashPath) return CHANGED;
        return { ok: true, path: restoreFromTrash(getProjectPath(), entry.trashPath).relPath };
      case "note.rename":
      case "category.rename": {
        if (!oldName || !operations.entryExists(newPath)) return CHANGED;
        const { relPath: path } = operations.renameEntry(newPath, oldName);
        // A title may hold what no file name can, and links follow the title.
        const isSameFile = basename(path, ".md") === oldName;
        // Skipped when the file didn't get exactly its old name back, such as "Rosen 2" instead of
        // "Rosen".
        if (oldTitle && isSameFile) operations.setMarks(path, { title: oldTitle });
        return { ok: true, path };
      }
      case "note.pin":
      case "note.unpin":
      case "note.archive":
      case "note.unarchive": {
        const { restore, expect } = entry;
        if (!restore || !expect) return CHANGED;
        const marks = new Map<string, unknown>(Object.entries(operations.noteMarks(relPath)));
        // Only the marks named in `expect` count, compared strictly. If a plugin pinned a note and
        // the user has unpinned it since, false meets an expected true and nothing is written.
        if (Object.entries(expect).some(([name, value]) => marks.get(name) !== value)) {
          return CHANGED;
        }
        operations.setMarks(relPath, restore);
        return { ok: true, path: relPath };
      }
      case "note.save-template":
        return entry.templateKey && operations.removeTemplate(entry.templateKey)
          ? { ok: true, path: relPath }
          : CHANGED;
      default:
        return { ok: false, reason: "error" };
    }
  }

  return operations;
}

/**
 * Shared by all refusals above, so it must not be modified. Standing below its users is fine, as
 * they run only once the module has loaded.
 */
const CHANGED = { ok: false, reason: "changed" } as const;

/** Empty for the top level. */
export function parentOf(relPath: string): string {
  // "A/B/c.md" gives "A/B"; for "c.md" `dirname` returns a dot.
  const parent = dirname(relPath);
  return parent === "." ? "" : parent;
}

/**
 * Settings that are missing or hold no array give an empty list. The elements stay unknown, so
 * callers check each one.
 */
function templatesOf(config: ProjectConfig | null): unknown[] {
  const templates = config?.customTemplates;
  return Array.isArray(templates) ? templates : [];
}
