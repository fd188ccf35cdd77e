// Carries out what the user has approved of a plan. Each change is checked again, since the wiki may have
// changed meanwhile, and recorded so that it can be taken back.
import { rewriteWikiLinksOutsideCode } from "../../../editor/common/wikilink-edits";
import { foldTitle } from "../../../editor/common/wikilink-refs";
import { noteBodyVersion } from "../../../wiki/main/note-files";
import type { ChangedEntry, PlanAppliedInfo } from "../../common/records";
import type { ActivityStore } from "./activity-store";
import {
  type CommandItem,
  type LinkItem,
  type PlanItem,
  type PlanStatus,
  planCommandAction,
  type StructureItem,
  type TextItem,
  type TitleChange,
  type WikiView,
} from "./plan-items";
import { countTitles, newTitlesOf } from "./plan-links";
import { findChangedTask } from "./quick-edit";
import {
  inTrash,
  LINKS_FOLLOWED,
  placeAfter,
  type RecordedChange,
  shownPlaceAfter,
} from "./recorded-plan";
import { planStructureAction } from "./structure-items";
import type { StructureOps } from "./structure-ops";

/** So much of a task's text tells which one it is. */
const MAX_TASK = 100;

export interface ExecutionServices {
  isWriteEnabled(): boolean;
  readNote(relPath: string): { body: string; version: string };
  /** Raises an error with the code "NOTE_CONFLICT" when the note has another version. */
  writeNote(relPath: string, body: string, expectedVersion: string): { version: string };
  activity: ActivityStore;
  now(): number;
}

export type PlanOrigin = Pick<PlanAppliedInfo, "planId" | "pluginId" | "pluginName">;

export interface PlanItemResult {
  index: number;
  status: PlanStatus;
  newPath?: string;
}

export interface CarriedOutPlan {
  /** By the index of each approved item. */
  results: ReadonlyMap<number, PlanItemResult>;
  info: PlanAppliedInfo;
}

/** Without a pause: nothing else of the back end runs between the first change and the last. */
export function carryOutPlan(
  services: ExecutionServices,
  view: WikiView,
  plan: PlanOrigin & { quick: boolean },
  approved: readonly PlanItem[],
): CarriedOutPlan {
  const { activity, readNote, writeNote, now } = services;
  const { ops, index: notes } = view;
  const { planId, pluginId, pluginName, quick } = plan;
  // Texts first, at the paths that the user saw; links follow their renamed notes.
  const order = [
    ...approved.filter(({ kind }) => kind === "text" || kind === "command"),
    ...approved.filter(({ kind }) => kind === "structure"),
    ...approved.filter(({ kind }) => kind === "links"),
  ];
  const results = new Map<number, PlanItemResult>();
  const changes: RecordedChange[] = [];
  const failed: string[] = [];
  /** How many notes have each, once all have their new ones. */
  let countNotes: ReturnType<typeof countTitles> | undefined;

  const isRecorded = activity.recordPlan(
    { id: planId, pluginId, pluginName, ...(quick && { quick }) },
    order.flatMap((item) => expectedChange(item) ?? []),
    () => {
      for (const item of order) carryOut(item);
      return changes;
    },
  );
  if (!isRecorded) {
    for (const { index } of order) results.set(index, { index, status: "error" });
    failed.push(...order.map(({ title }) => title));
  }
  const info: PlanAppliedInfo = {
    ...{ planId, pluginId, pluginName, applied: changes.length, total: approved.length, failed },
    ...(!isRecorded && { isUnrecorded: true }),
    canUndo: activity.canUndo(planId),
    changed: changes.map(describeChange),
  };
  return { results, info };

  function carryOut(item: PlanItem): void {
    const { index, kind, type, title } = item;
    const done = attempt(item);
    if (typeof done === "string") {
      results.set(index, { index, status: done });
      if (!isNeedless(item, done)) failed.push(title);
      return;
    }
    changes.push(done);
    const hasPlace = kind === "structure" && type !== "delete";
    const place = hasPlace ? { newPath: done.newPath ?? done.relPath } : {};
    results.set(index, { index, status: "applied", ...place });
  }

  function attempt(item: PlanItem): PlanStatus | RecordedChange {
    if (!services.isWriteEnabled()) return "write-disabled";
    try {
      if (item.kind === "text") return writeText(item);
      if (item.kind === "command") return runCommand(item);
      return item.kind === "structure" ? changeStructure(item, view) : followTitles(item);
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code === "NOTE_CONFLICT") return "conflict";
      console.error("[Vrelka Wiki] Plugin-Änderung fehlgeschlagen:", error);
      return "error";
    }
  }

  /** The note went with its category, or keeps its links because their notes keep their titles. */
  function isNeedless({ kind, relPath }: PlanItem, status: PlanStatus): boolean {
    return isGone(relPath) || (kind === "links" && status === "denied");
  }

  function isGone(relPath: string): boolean {
    const deleted = changes.filter(({ action }) => action.endsWith(".delete"));
    return deleted.some((change) => `${relPath}/`.startsWith(`${change.relPath}/`));
  }

  function writeText(item: TextItem): PlanStatus | RecordedChange {
    if (!notes.get(item.relPath)) return "not-found";
    const { version } = writeNote(item.relPath, item.after, item.baseVersion);
    return { ...textChange(item), undo: { ...item.undo, after: version } };
  }

  function runCommand(item: CommandItem): PlanStatus | RecordedChange {
    // The user may have pinned, moved or hidden the note in the meantime.
    const fresh = planCommandAction(item.action, item.index, notes, ops, now);
    if ("status" in fresh) return fresh.status;
    const { relPath, patch, templateName, templateBody = "" } = fresh.item;
    if (templateName === undefined) {
      ops.setMarks(relPath, patch ?? {});
      return commandChange(fresh.item);
    }
    const template = ops.addTemplate(templateName, templateBody);
    return { ...commandChange(fresh.item), undo: { kind: "template", ...template } };
  }

  function followTitles(item: LinkItem): PlanStatus | RecordedChange {
    const renamed = item.titles.filter(({ index }) => results.get(index)?.status === "applied");
    if (renamed.length === 0 || isGone(item.relPath)) return "denied";
    // The user may have left the title to another note, which would then be opened.
    countNotes ??= countTitles(
      view.all.filter(({ relPath }) => !isGone(relPath)),
      changes,
    );
    const isFree = ({ newTitle }: TitleChange) => countNotes?.(newTitle) === 1;
    const free = renamed.filter(isFree);
    if (free.length === 0) return "already-exists";
    if (free.length < renamed.length) failed.push(item.title);
    const place = placeAfter([{ changes }], item.relPath);
    const { text, change } = linkChange(item, free, readNote(place).body);
    const { version } = writeNote(place, text, item.baseVersion);
    return { ...change, undo: { ...change.undo, after: version } };
  }

  /** What is recorded before anything happens, so that a sudden end loses no text. */
  function expectedChange(item: PlanItem): RecordedChange | undefined {
    const isApproved = ({ index }: TitleChange) => order.some((other) => other.index === index);
    try {
      if (item.kind === "text") return textChange(item);
      if (item.kind === "command") return commandChange(item);
      if (item.kind === "structure") return structureChange(item, ops);
      const { body } = readNote(item.relPath);
      return linkChange(item, item.titles.filter(isApproved), body).change;
    } catch {
      // It can't be changed either.
      return undefined;
    }
  }

  function describeChange({
    title,
    newTitle,
    relPath,
    newPath,
    undo,
  }: RecordedChange): ChangedEntry {
    return {
      title: newTitle ?? title,
      relPath: shownPlaceAfter([{ changes }], relPath),
      ...(newPath !== undefined && undo?.kind !== "trash" && { oldRelPath: relPath }),
    };
  }
}

function textChange({ index, type, title, relPath, before, after, undo }: TextItem) {
  const task = findChangedTask(before, after)?.text.slice(0, MAX_TASK);
  return { index, action: `note.${type}`, title, ...(task && { task }), relPath, undo };
}

function commandChange({ index, type, title, relPath, restore, expect }: CommandItem) {
  const change: RecordedChange = { index, action: `note.${type}`, title, relPath };
  return restore && expect
    ? { ...change, undo: { kind: "marks", restore, expect } as const }
    : change;
}

function linkChange(
  { index, title, relPath, baseVersion }: LinkItem,
  titles: readonly TitleChange[],
  body: string,
) {
  const { text, rewritten } = rewriteWikiLinksOutsideCode(body, newTitlesOf(titles));
  const renames = new Map(titles.map((change) => [foldTitle(change.oldTitle), change.index]));
  const parts = rewritten.map(({ oldTitle, ...part }) => {
    const rename = renames.get(oldTitle);
    return { ...part, ...(rename !== undefined && { rename }) };
  });
  const versions = { before: baseVersion, after: noteBodyVersion(text) };
  const undo = { kind: "text" as const, parts, ...versions };
  return { text, change: { index, action: LINKS_FOLLOWED, title, relPath, undo } };
}

function structureChange(item: StructureItem, ops: StructureOps): RecordedChange {
  const { index, action, entryKind, title, relPath, newPath, newTitle } = item;
  const change = { index, action: `${entryKind}.${action.type}`, title, relPath };
  if (action.type === "delete") {
    return { ...change, undo: { kind: "trash", settings: ops.settingsOf(relPath) } };
  }
  if (action.type === "create-category") {
    return { ...change, action: "category.create", undo: { kind: "category" } };
  }
  const place = action.type === "move" ? ops.placeOf(relPath) : undefined;
  const isRetitled = newTitle !== undefined && entryKind === "note";
  return {
    ...change,
    ...(newPath !== undefined && { newPath }),
    ...(newTitle !== undefined && { newTitle }),
    undo: {
      kind: "place",
      ...(place !== undefined && { place }),
      ...(isRetitled && { retitled: { from: ops.titleOf(relPath), to: newTitle } }),
    },
  };
}

function changeStructure(approved: StructureItem, view: WikiView): PlanStatus | RecordedChange {
  const { action, index } = approved;
  const planned = planStructureAction(action, index, view);
  if ("status" in planned) return planned.status;
  const { relPath, newPath: shownPath } = planned.item;
  if (relPath !== approved.relPath || shownPath !== approved.newPath) return "conflict";
  const { ops } = view;
  const change = structureChange(planned.item, ops);
  const { undo } = change;
  if (action.type === "create-category") {
    const created = action.parent
      ? ops.createSubCategory(action.parent, action.name)
      : ops.createMainCategory(action.name);
    return { ...change, relPath: created.relPath };
  }
  if (action.type === "delete") {
    const { trashRelPath: name } = ops.deleteEntry(relPath);
    return { ...change, newPath: inTrash(name), undo: { ...undo, kind: "trash", name } };
  }
  const { relPath: newPath, retitled } =
    action.type === "move"
      ? ops.moveEntry(relPath, action.target)
      : ops.renameEntry(relPath, action.newName);
  return { ...change, newPath, undo: { ...undo, kind: "place", ...(retitled && { retitled }) } };
}
