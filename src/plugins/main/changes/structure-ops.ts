// Changes to folders, names, marks and templates, as plans need them, and the way back for each.

import { existsSync, rmdirSync, statSync } from "node:fs";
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
  INCOMING_DIRNAME,
  type ProjectConfigListener,
  readProjectConfig,
  updateProjectConfig,
} from "../../../wiki/main/project";
import { moveEntry, renameEntry, returnEntry } from "../../../wiki/main/rename-move";
import { deleteEntry, findInTrash, restoreFromTrash } from "../../../wiki/main/trash";
import { isProjectSystemEntry, resolveWikiEntrySafe } from "../../../wiki/main/wiki-paths";
import type { UndoData } from "./recorded-plan";

/**
 * The body is included so that an undo can also require the text to be unchanged; `takeBack`
 * compares these fields by name.
 */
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
  // Answers undefined for a missing entry, for a path that can't be resolved and when no wiki is
  // open, so the checks built on it say no instead of raising an error.
  function statusOf(relPath: string) {
    try {
      const path = resolveWikiEntrySafe(getProjectPath(), relPath);
      return existsSync(path) ? statSync(path) : undefined;
    } catch {
      return undefined;
    }
  }

  /** Which no plan may reach. */
  function isInInbox(relPath: string): boolean {
    // Only the first segment matters, which covers everything below the inbox. Comparing entries
    // instead of names also catches another spelling of the folder.
    const [first = ""] = relPath.split("/");
    return (
      isProjectSystemEntry(getProjectPath(), INCOMING_DIRNAME, "") &&
      operations.isSameEntry(first, INCOMING_DIRNAME)
    );
  }

  // All changes to the templates go through here, so that the listener gets the configuration that
  // results.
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
    // Looked up at the new path, so this may only run after the move. Only folders are queued,
    // together with their wiki, because another one may be open by the time `settle` runs.
    if (statusOf(relPath)?.isDirectory()) unsettled.push({ projectPath, relPath });
  }

  // Has a name because functions around it call its members; the ones declared further down are
  // hoisted and can be listed here already.
  const operations = {
    folderExists: (relPath: string) =>
      statusOf(relPath)?.isDirectory() === true && !isInInbox(relPath),
    entryExists: (relPath: string) => statusOf(relPath) !== undefined,
    /** Two spellings of one entry, where the file system doesn't tell them apart. */
    isSameEntry(relPath: string, other: string) {
      const [one, two] = [statusOf(relPath), statusOf(other)];
      // An inode number is only unique within one device, so both have to match. Two missing
      // entries are not the same entry.
      return one !== undefined && one.ino === two?.ino && one.dev === two.dev;
    },
    createMainCategory: (name: string) => createMainCategory(getProjectPath(), name),
    createSubCategory: (parent: string, name: string) =>
      createSubCategory(getProjectPath(), parent, name),

    moveEntry(relPath: string, target: string) {
      const projectPath = getProjectPath();
      const moved = moveEntry(projectPath, relPath, target);
      follow(projectPath, { oldRelPath: relPath, newRelPath: moved.relPath });
      return moved;
    },

    renameEntry(relPath: string, newName: string) {
      const projectPath = getProjectPath();
      // Has to be read before the rename, while the note still lies at the old path. For a
      // category both titles are undefined and `retitled` is left out.
      const from = titleOf(relPath);
      const renamed = renameEntry(projectPath, relPath, newName);
      follow(projectPath, { oldRelPath: relPath, newRelPath: renamed.relPath });
      const to = titleOf(renamed.relPath);
      return { ...renamed, ...(to !== undefined && { retitled: { from, to } }) };
    },

    /** Among its neighbours, when the user has put them in order. */
    placeOf: (relPath: string) => formerPlaces(getProjectPath(), [relPath]).get(relPath),

    titleOf,

    /** What the user's settings hold of it. */
    settingsOf: (relPath: string) => formerSettings(getProjectPath(), relPath),

    deleteEntry(relPath: string) {
      const projectPath = getProjectPath();
      const deleted = deleteEntry(projectPath, relPath);
      // Reached only when the deletion succeeded; after an error the settings still match the
      // entry that stayed.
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

    addTemplate(label: string, body: string): { key: string; version: string } {
      // Set inside the change, where the existing keys are known, and read once `changeConfig` has
      // returned.
      let key = "";
      changeConfig((draft) => {
        const templates = templatesOf(draft);
        const taken = new Set(templates.map((template) => isRecord(template) && template.key));
        const base = `custom-${Date.now().toString(36)}`;
        key = base;
        // Two templates added within the same millisecond share a base: the second gets the suffix
        // "-2", a third "-3".
        for (let number = 2; taken.has(key); number += 1) key = `${base}-${number}`;
        draft.customTemplates = [...templates, { key, label, body, custom: true }];
      });
      return { key, version: templateVersion({ label, body }) };
    },

    /** False when it is gone already, or has another version. */
    removeTemplate(key: string, version?: string): boolean {
      // True for every template that has to stay. Without a version the key alone decides; with
      // one, a template whose label or body was edited since is kept.
      const isOther = (template: unknown) =>
        !isRecord(template) ||
        template.key !== key ||
        (version !== undefined && templateVersion(template) !== version);
      // Asked first, so that nothing is written and no listener called when there is nothing to
      // remove.
      if (templatesOf(readProjectConfig(getProjectPath())).every(isOther)) return false;
      changeConfig((draft) => {
        draft.customTemplates = templatesOf(draft).filter(isOther);
      });
      return true;
    },

    /** Has to follow all changes. Takes its time, and until then nothing else may move. */
    async settle(): Promise<void> {
      // Emptied before the first wait: a second call doesn't repeat the work, and folders queued
      // in the meantime are left for the next one.
      for (const { projectPath, relPath } of unsettled.splice(0)) {
        try {
          const config = await settleCategory(projectPath, relPath);
          if (config) onProjectConfigLoaded?.(projectPath, config);
        } catch (error) {
          // One failure doesn't hold up the other categories, and the plan's result stays as it
          // is. The category isn't queued again.
          console.warn("[Vrelka Wiki] Kategorie nicht angepasst:", messageOf(error));
        }
      }
    },

    takeBack,
    takeBackUnfinished,
  };

  /** Of the note itself; nothing for a category, or when the name of the file is the title. */
  function titleOf(relPath: string): unknown {
    // Compared with false on purpose: a missing entry gives undefined and a folder true, and
    // neither can be read as a note.
    if (statusOf(relPath)?.isDirectory() !== false) return undefined;
    return readNote(getProjectPath(), relPath).frontmatter.title;
  }

  /** Answers where the entry lies then; nothing when it is no longer as the plugin left it. */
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
        // A title that was changed again since is left alone, and so is the place of the note.
        if (retitled && titleOf(entry) !== retitled.to) return undefined;
        // Describes the move as the plan made it, from the former path to the present one;
        // `follow` below gets the way back. That uses the returned path, which need not be
        // `formerPath`.
        const move = { oldRelPath: formerPath, newRelPath: entry };
        const title = retitled && { retitled: { from: undefined, ...retitled } };
        const { relPath } = returnEntry(projectPath, { ...move, ...title }, titleAsBefore);
        // Compared with undefined because 0 is a number too and must not be dropped.
        const order = place === undefined ? {} : { place };
        follow(projectPath, { oldRelPath: entry, newRelPath: relPath, ...order });
        return relPath;
      }
      case "trash": {
        const { name, settings } = undo;
        // Nothing tells which entry in the trash is meant; only `takeBackUnfinished` searches for
        // it.
        if (name === undefined) return undefined;
        const { relPath } = restoreFromTrash(projectPath, name, titleAsBefore);
        if (settings) syncConfigOnPathReturn(projectPath, relPath, settings, onProjectConfigLoaded);
        return relPath;
      }
      case "category":
        // Only an empty one goes.
        rmdirSync(resolveWikiEntrySafe(projectPath, entry));
        // `rmdirSync` raises an error for a folder that holds anything, so the settings are
        // touched only once the folder is gone.
        syncConfigOnPathDeletion(projectPath, [entry], onProjectConfigLoaded);
        return entry;
      case "marks": {
        const marks = new Map<string, unknown>(Object.entries(operations.noteMarks(entry)));
        // Only the names in `expect` are compared, strictly. If the plugin left `archived` true
        // and it is false now, nothing is restored.
        const isAsLeft = Object.entries(undo.expect).every(
          ([name, value]) => marks.get(name) === value,
        );
        if (!isAsLeft) return undefined;
        operations.setMarks(entry, undo.restore);
        return entry;
      }
      case "template":
        // A template has no path of its own to report; `entry` only signals success.
        return operations.removeTemplate(undo.key, undo.version) ? entry : undefined;
    }
  }

  /** The same after a sudden end: it may never have been changed, or be back already. */
  function takeBackUnfinished(
    entry: string,
    formerPath: string,
    undo: Exclude<UndoData, { kind: "text" }>,
    since: string,
  ): string | undefined {
    const projectPath = getProjectPath();
    const { entryExists, isSameEntry } = operations;
    switch (undo.kind) {
      case "place": {
        const { retitled, ...others } = undo;
        // One of them is another entry, and nothing tells which.
        const areBoth = entryExists(entry) && entryExists(formerPath);
        // Both paths may exist and still be one entry, when just the case of the name was changed.
        if (areBoth && !isSameEntry(entry, formerPath)) return undefined;
        // The title follows the file, and the end may have come between them.
        if (entryExists(entry)) {
          // With a change from "A" to "B", a note still titled "A" goes back without the title
          // step. One titled "B" gets its title back as well, and "C" is refused by the check in
          // `takeBack`.
          const isRetitled = retitled && titleOf(entry) !== retitled.from;
          return takeBack(entry, formerPath, isRetitled ? undo : others);
        }
        if (!entryExists(formerPath)) return undefined;
        // The file is back, or never left, but the title is still the new one. Null is passed when
        // the note had no title of its own.
        if (retitled && titleOf(formerPath) === retitled.to) {
          operations.setMarks(formerPath, { title: retitled.from ?? null });
        }
        // The settings may still name the other path, even though no file has to move.
        follow(projectPath, { oldRelPath: entry, newRelPath: formerPath });
        return formerPath;
      }
      case "trash": {
        // The plan may have ended before it recorded the name, so the trash is searched by former
        // path and time. When nothing is found, an entry at its former path counts as taken back.
        const name = findInTrash(projectPath, formerPath, since);
        if (name !== undefined) return takeBack(entry, formerPath, { ...undo, name });
        return entryExists(formerPath) ? formerPath : undefined;
      }
      case "category":
        // A category that doesn't exist counts as taken back.
        return entryExists(entry) ? takeBack(entry, formerPath, undo) : entry;
      case "marks":
      case "template":
        // Marks or a template that no longer match give `entry` here, where `takeBack` alone
        // answers undefined. Errors still reach the caller.
        return takeBack(entry, formerPath, undo) ?? entry;
    }
  }

  return operations;
}

/**
 * A missing configuration or a value that isn't a list counts as no templates; the entries
 * themselves remain unchecked.
 */
function templatesOf(config: ProjectConfig | null): unknown[] {
  const templates = config?.customTemplates;
  return Array.isArray(templates) ? templates : [];
}

/**
 * Encoded as a pair, so that "ab" with "c" differs from "a" with "bc". The key has no part in the
 * version.
 */
const templateVersion = ({ label, body }: Record<string, unknown>) =>
  noteBodyVersion(JSON.stringify([label, body]));
