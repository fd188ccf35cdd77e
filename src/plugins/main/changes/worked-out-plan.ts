// A whole plan, worked out against the wiki as it is now. Texts and titles decide how long that takes.
import { foldTitle } from "../../../editor/common/wikilink-refs";
import type { SearchDocument } from "../../../wiki/common/records";
import type { PluginAccessRules } from "../../common/records";
import { createPathIndex, filterVisible, normalizePath } from "../calls/access-rules";
import { fold, isCommandAction, isStructureAction, type PlanAction } from "./plan-format";
import {
  addMissingTargets,
  type PlanItem,
  type PlanStatus,
  planCommandAction,
  planTextAction,
  type ReadNote,
  type WikiView,
} from "./plan-items";
import { planLinkUpdates } from "./plan-links";
import { isQuickEditPlan } from "./quick-edit";
import { addDeleteWarnings, planStructureAction } from "./structure-items";
import type { StructureOps } from "./structure-ops";
import { fitsUndo } from "./text-undo";

export interface WorkedOutPlan {
  /** One for each action that can be carried out, then the links that follow a new title. */
  items: PlanItem[];
  /** By the index of their action. */
  refusals: ReadonlyMap<number, PlanStatus>;
  /** It only ticks tasks or changes their dates. */
  isQuickEdit: boolean;
  /** False: the old texts are too large to be kept. */
  canUndo: boolean;
}

export function viewDocuments(
  all: readonly SearchDocument[],
  rules: PluginAccessRules,
  ops: StructureOps,
): WikiView {
  const visible = filterVisible(all, rules);
  return { ops, visible, all, rules, index: createPathIndex(visible) };
}

export function workOutPlan(
  actions: readonly PlanAction[],
  view: WikiView,
  readNote: ReadNote,
  now = Date.now,
): WorkedOutPlan {
  const items: PlanItem[] = [];
  const refusals = new Map<number, PlanStatus>();
  for (const [index, action] of actions.entries()) {
    const planned = isStructureAction(action)
      ? planStructureAction(action, index, view)
      : isCommandAction(action)
        ? planCommandAction(action, index, view.index, view.ops, now)
        : planTextAction(action, index, view.index, readNote);
    if ("item" in planned) items.push(planned.item);
    else refusals.set(index, planned.status);
  }
  const structural = items.filter((item) => item.kind === "structure");
  const texts = items.filter((item) => item.kind === "text");
  addDeleteWarnings(structural, view);
  const renames = structural.filter((item) => item.type === "rename" && item.entryKind === "note");
  const known = new Set(view.visible.map(({ title }) => foldTitle(title)));
  for (const { newTitle } of renames) known.add(foldTitle(newTitle));
  for (const item of texts) addMissingTargets(item, known);
  const edited = new Set(texts.map(({ relPath }) => fold(normalizePath(relPath) ?? relPath)));
  const links = planLinkUpdates(renames, view, edited, actions.length, readNote);
  return {
    items: [...items, ...links],
    refusals,
    isQuickEdit: isQuickEditPlan(items),
    canUndo: fitsUndo(texts.map(({ undo }) => undo)),
  };
}
