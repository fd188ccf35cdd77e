// Works out what a plan's actions would do to the wiki as it is now: the lines that the user sees before
// anything happens, and the same again right before each action is carried out.
import { findNewBrokenTargets } from "../../../editor/common/wikilink-edits";
import { tMain } from "../../../i18n/main/i18n-main";
import type { SearchDocument } from "../../../wiki/common/records";
import { noteBodyVersion } from "../../../wiki/main/note-files";
import type {
  DiffSummary,
  PlanDialogItem,
  PlanPreview,
  PlanWarning,
  PluginAccessRules,
} from "../../common/records";
import type { PathIndex } from "../calls/access-rules";
import {
  applyAction,
  type CommandAction,
  MAX_BODY_AFTER,
  type StructureAction,
  type TextAction,
} from "./plan-format";
import { withSumsOfTickedTask } from "./quick-edit";
import type { StructureOps } from "./structure-ops";
import { diffSummary } from "./text-comparison";
import { changedPart, type TextUndo } from "./text-undo";

/**
 * Share of a note's old lines that a replace must remove to earn the "almost-all" warning. The
 * comparison is inclusive, so exactly half is enough.
 */
const ALMOST_ALL_RATIO = 0.5;

export type PlanStatus =
  | "applied"
  | "denied"
  | "write-disabled"
  | "conflict"
  | "not-found"
  | "text-not-found"
  | "ambiguous"
  | "too-large"
  | "bad-body"
  | "no-change"
  | "blocked-folder"
  | "already-exists"
  | "target-not-found"
  | "error";

/**
 * `warnings` is filled in stages: addMissingTargets and planLinkUpdates push onto the array of a
 * finished item, so it must not be shared between items or frozen.
 */
interface ItemBase extends Pick<PlanDialogItem, "index" | "type" | "title" | "summary"> {
  relPath: string;
  diff: DiffSummary;
  warnings: PlanWarning[];
}

/**
 * `before` and `after` are whole note bodies, which addMissingTargets compares. `baseVersion`
 * comes from the same read as `before`, so it identifies the text that `after` was worked out
 * from.
 */
export interface TextItem extends ItemBase {
  kind: "text";
  before: string;
  after: string;
  baseVersion: string;
  undo: TextUndo;
}

/** Links in a note follow the new titles of others. */
export interface LinkItem extends ItemBase {
  kind: "links";
  type: "edit";
  category: string;
  /**
   * Version of the linking note's own body when its changes were counted. The item carries no
   * rewritten text, just `titles`, from which newTitlesOf can build the replacements again.
   */
  baseVersion: string;
  /** Of the notes that it links to. */
  titles: TitleChange[];
}

export interface TitleChange {
  /** Of the rename. */
  index: number;
  oldTitle: string;
  newTitle: string;
}

export interface CommandItem extends ItemBase {
  kind: "command";
  command: true;
  action: CommandAction;
  category: string;
  preview: PlanPreview;
  /**
   * In `patch` and `restore`, null is the value for a mark that is to be off, while `expect`
   * spells that same state as false. A save-template item has none of the three.
   */
  patch?: Record<string, unknown>;
  restore?: Record<string, unknown>;
  expect?: Record<string, unknown>;
  templateName?: string;
  templateBody?: string;
}

export interface StructureItem extends ItemBase {
  kind: "structure";
  structure: true;
  action: StructureAction;
  entryKind: "note" | "category";
  category: string;
  preview: PlanPreview;
  defaultChecked: boolean;
  /**
   * When there is none, toDialogItem leaves the key out altogether.
   */
  newPath?: string;
  /**
   * planLinkUpdates gives missing old and new titles the same fallback, so an item without titles
   * counts as unchanged and its links are left alone.
   */
  oldTitle?: string;
  newTitle?: string;
  deletedTitles?: string[];
  deletedPaths?: string[];
}

export type PlanItem = TextItem | CommandItem | StructureItem | LinkItem;

/**
 * Exactly one of two shapes: a caller checks for `item` or `status` before using either.
 */
export type Planned<Item> = { item: Item } | { status: PlanStatus };

/** The wiki at one moment, as the plugin may see it. */
export interface WikiView {
  ops: StructureOps;
  visible: readonly SearchDocument[];
  /**
   * Title clashes are counted over this list, while notes to be updated are looked for in
   * `visible`. A note that the plugin can't see can therefore still keep links from being
   * rewritten.
   */
  all: readonly SearchDocument[];
  rules: PluginAccessRules;
  index: PathIndex<SearchDocument>;
}

/**
 * Body and version must belong to the same text, or the checks against `baseVersion` mean nothing.
 * It may throw: the planners here catch that.
 */
export type ReadNote = (relPath: string) => { body: string; version: string };

/**
 * Maps the refusal codes of applyAction to statuses. `as const` keeps the values literal, so that
 * they fit PlanStatus and a code without an entry is a type error.
 */
const REFUSALS = {
  TEXT_NOT_FOUND: "text-not-found",
  AMBIGUOUS: "ambiguous",
  TOO_LARGE: "too-large",
  BAD_BODY: "bad-body",
  NO_CHANGE: "no-change",
} as const;

export function planTextAction(
  action: TextAction,
  index: number,
  notes: PathIndex<SearchDocument>,
  readNote: ReadNote,
): Planned<TextItem> {
  // From here on the path of the found document is used, not the one that the action gave, so that
  // the item names the note as the wiki does.
  const document = notes.get(action.path);
  if (!document) return { status: "not-found" };
  let note: ReturnType<ReadNote>;
  // The note may be listed and yet be unreadable by now. An error of any kind ends as "not-found".
  try {
    note = readNote(document.relPath);
  } catch {
    return { status: "not-found" };
  }
  const applied = applyAction(action, note.body);
  if (!applied.ok) return { status: REFUSALS[applied.code] };
  // This can alter the text beyond what the action asked for. The diff, the undo and the versions
  // below must all use this `after`, since with `applied.after` the user would approve something
  // other than what is written.
  const after = withSumsOfTickedTask(note.body, applied.after);
  const diff = diffSummary(note.body, after);
  const summaries = {
    append: tMain("err.plan.summaryAppend"),
    edit: tMain("err.plan.summaryEdit"),
    replace: tMain("err.plan.summaryReplace"),
  };
  // A replace that removes 2 of 4 lines gives 0.5 and warns, one that removes 1 of 4 gives 0.25
  // and doesn't. Notes under 4 lines never warn, and checking that first also keeps the division
  // away from zero lines.
  const removesAlmostAll =
    action.type === "replace" &&
    diff.beforeLines >= 4 &&
    diff.removedCount / diff.beforeLines >= ALMOST_ALL_RATIO;
  // The undo holds the changed part and the versions on both sides of it. `after` is computed from
  // the planned text, so nothing has to be written to know it.
  return {
    item: {
      kind: "text",
      index,
      type: action.type,
      relPath: document.relPath,
      title: document.title,
      summary: summaries[action.type],
      diff,
      warnings: removesAlmostAll ? ["almost-all"] : [],
      before: note.body,
      after,
      baseVersion: note.version,
      undo: {
        kind: "text",
        parts: [changedPart(note.body, after)],
        before: note.version,
        after: noteBodyVersion(after),
      },
    },
  };
}

export function planCommandAction(
  action: CommandAction,
  index: number,
  notes: PathIndex<SearchDocument>,
  ops: StructureOps,
  now: () => number,
): Planned<CommandItem> {
  const document = notes.get(action.path);
  if (!document) return { status: "not-found" };
  let marks: ReturnType<StructureOps["noteMarks"]>;
  try {
    marks = ops.noteMarks(document.relPath);
  } catch {
    return { status: "not-found" };
  }
  const { relPath, title, category } = document;
  // Taken once, so that the archive mark and the fallback in "unarchive" use the same moment of
  // planning.
  const time = new Date(now()).toISOString();
  // Builds the shared shape of a command item. The preview has no lines before and one after,
  // label and title, so its diff counts 0 removed and 1 added. `fields` is spread last and would
  // override any default above it.
  const item = (label: string, fields: Partial<CommandItem>): Planned<CommandItem> => {
    const template =
      action.type === "save-template"
        ? ` → ${tMain("err.trash.quoted", { name: action.name })}`
        : "";
    const preview = previewOf([], [`${label}: ${title}${template}`]);
    return {
      item: {
        kind: "command",
        command: true,
        index,
        type: action.type,
        action,
        relPath,
        title,
        category: category || "",
        summary: label + template,
        diff: diffOf(preview),
        warnings: [],
        preview,
        ...fields,
      },
    };
  };
  const noChange = { status: "no-change" } as const;
  switch (action.type) {
    // Each mark is checked before it is planned: since a pinned note ends here as "no-change",
    // `restore` can state the opposite value without looking up the former one.
    case "pin":
      if (marks.pinned) return noChange;
      return item(tMain("err.plan.cmdPin"), {
        patch: { pinned: true },
        restore: { pinned: null },
        expect: { pinned: true },
      });
    case "unpin":
      if (!marks.pinned) return noChange;
      return item(tMain("err.plan.cmdUnpin"), {
        patch: { pinned: null },
        restore: { pinned: true },
        expect: { pinned: false },
      });
    // `expect` names the mark alone, so the exact time is not part of the state it describes.
    case "archive":
      if (marks.archived) return noChange;
      return item(tMain("err.plan.cmdArchive"), {
        patch: { archived: true, archivedAt: time },
        restore: { archived: null, archivedAt: null },
        expect: { archived: true },
      });
    // The undo brings back the original archive time. A note that was archived without one gets
    // the time of planning instead.
    case "unarchive":
      if (!marks.archived) return noChange;
      return item(tMain("err.plan.cmdUnarchive"), {
        patch: { archived: null, archivedAt: null },
        restore: { archived: true, archivedAt: marks.archivedAt ?? time },
        expect: { archived: false },
      });
    case "save-template":
      if (marks.body.trim() === "") return noChange;
      // The limit counts UTF-8 bytes, not characters: "é" takes two. A body of exactly
      // MAX_BODY_AFTER bytes still passes.
      if (Buffer.byteLength(marks.body) > MAX_BODY_AFTER) return { status: "too-large" };
      return item(tMain("err.plan.cmdSaveTemplate"), {
        templateName: action.name,
        templateBody: marks.body,
      });
  }
}

/** Warns of new links that lead nowhere. `knownTitles` are folded. */
export function addMissingTargets(item: TextItem, knownTitles: ReadonlySet<string>): void {
  // Changes the item in place and doesn't look for an earlier warning, so a second call for the
  // same item would add it twice.
  const targets = findNewBrokenTargets(item.before, item.after, knownTitles);
  if (targets.length === 0) return;
  const listed = targets.map((target) => `[[${target}]]`).join(", ");
  const message = tMain("err.plan.warnMissingTarget", { targets: listed });
  item.warnings.push({ code: "missing-link-target", message, targets });
}

/** Never the full texts: only what the dialog shows leaves the back end. */
export function toDialogItem(item: PlanItem): PlanDialogItem {
  const { index, type, relPath: path, title, summary, diff, warnings } = item;
  // Fields are picked by name instead of spreading the item, so that a field added to an item
  // later doesn't reach the dialog by itself.
  const shown = { index, type, path, title, summary, diff, warnings };
  if (item.kind === "command") {
    const { category, preview } = item;
    return { ...shown, command: true, entryKind: "note", category, defaultChecked: true, preview };
  }
  if (item.kind === "structure") {
    const { entryKind, newPath, category, defaultChecked, preview } = item;
    const place = newPath === undefined ? {} : { newPath };
    return { ...shown, entryKind, ...place, category, defaultChecked, preview };
  }
  if (item.kind === "text") return shown;
  const { category, titles } = item;
  // `linksOf` refers to the renames by their item index, which ties this update to them in the
  // dialog.
  return { ...shown, linksOf: titles.map((title) => title.index), category, defaultChecked: true };
}

export function previewOf(beforeLines: string[], afterLines: string[]): PlanPreview {
  return {
    beforeLines,
    afterLines,
    addedLines: afterLines.length,
    removedLines: beforeLines.length,
  };
}

/**
 * Treats the preview's lines as the whole change: with 2 lines before and 1 after it counts 2
 * removed and 1 added. The arrays are shared with the preview, not copied, so neither side may
 * change them.
 */
export function diffOf({ beforeLines, afterLines }: PlanPreview): DiffSummary {
  return {
    removed: beforeLines,
    added: afterLines,
    removedCount: beforeLines.length,
    addedCount: afterLines.length,
    truncated: false,
    beforeLines: beforeLines.length,
  };
}
