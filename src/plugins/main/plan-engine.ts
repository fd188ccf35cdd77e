// Takes a plan from its proposal to its end: worked out against the notes as they are, shown to the
// user, carried out as far as it was approved, and recorded so that it can be taken back.
import { tMain } from "../../i18n/main/i18n-main";
import type { SearchDocument } from "../../wiki/common/records";
import type {
  PlanAppliedInfo,
  PlanApprovalRequest,
  PlanDecision,
  PluginAccessRules,
} from "../common/records";
import type { ActivityStore } from "./activity-store";
import { type PlanAction, validatePlan } from "./plan-format";
import {
  type CommandItem,
  isLinkUpdate,
  type PlanItem,
  type PlanStatus,
  planCommandAction,
  planStructureAction,
  type StructureItem,
  type TextItem,
  toDialogItem,
  type WikiView,
} from "./plan-items";
import { type PluginCallContext, PluginGateError } from "./plugin-services";
import { createProposalLimits, DEFAULT_PROPOSAL_LIMITS } from "./proposal-limits";
import { parentOf, type StructureOps } from "./structure-ops";
import { viewDocuments, type WorkedOutPlan, workOutPlan } from "./worked-out-plan";

export const DEFAULT_LIMITS = Object.freeze({
  ...DEFAULT_PROPOSAL_LIMITS,
  perHour: 10,
  quickPerHour: 300,
});

export interface PlanItemResult {
  index: number;
  status: PlanStatus;
  newPath?: string;
}

export interface PlanResult {
  results: PlanItemResult[];
}

export interface PlanServices {
  isQuickEdit?(pluginId: string): boolean;
  hasOpenDirty?(paths: string[]): Promise<boolean>;
  isWriteEnabled(): boolean;
  /** The open wiki's folder; raises an error when there is none. */
  getProjectPath(): string;
  getSearchDocuments(projectPath: string): SearchDocument[];
  getRules(projectPath: string): PluginAccessRules;
  structure: StructureOps;
  readNote(relPath: string): { body: string; version: string };
  /** Raises an error with the code "NOTE_CONFLICT" when the note has another version. */
  writeNote(relPath: string, body: string, expectedVersion: string): { version: string };
  /** Where it holds up nobody; without it the plan is worked out here. */
  workOut?(actions: PlanAction[]): Promise<WorkedOutPlan>;
  /** False once the plugin is switched off. */
  isActive?(pluginId: string): boolean;
  requestApproval(request: PlanApprovalRequest): Promise<PlanDecision>;
  activity: ActivityStore;
  onApplied?(info: PlanAppliedInfo): void;
  now?(): number;
  limits?: Partial<typeof DEFAULT_LIMITS>;
}

export type PlanEngine = ReturnType<typeof createPlanEngine>;

export function createPlanEngine(services: PlanServices) {
  const { structure: ops, activity, now = Date.now } = services;
  const settings = { ...DEFAULT_LIMITS, ...services.limits };
  const limits = createProposalLimits({
    ...settings,
    now,
    messages: () => ({
      pending: tMain("err.pl.planPending"),
      denied: tMain("err.plan.deniedRecentlyPlans"),
      tooMany: tMain("err.plan.rateLimitedPlans"),
    }),
  });
  let planCounter = 0;

  function viewWiki(): WikiView {
    const projectPath = services.getProjectPath();
    const rules = services.getRules(projectPath);
    return viewDocuments(services.getSearchDocuments(projectPath), rules, ops);
  }

  const workOut =
    services.workOut ??
    (async (actions: PlanAction[]) => workOutPlan(actions, viewWiki(), services.readNote, now));

  async function propose(
    { pluginId, pluginName }: PluginCallContext,
    args: unknown,
  ): Promise<PlanResult> {
    if (!services.isWriteEnabled()) throw writeDisabled();
    const { actions } = validatePlan(args);
    const mayBeQuick = isQuickEditAllowed(pluginId);
    limits.refuseWhilePending(pluginId);
    if (!mayBeQuick) limits.admit(pluginId);
    const wiki = services.getProjectPath();
    const { items, refusals, isQuickEdit } = await limits.whilePending(pluginId, () =>
      workOut(actions),
    );
    const answer = (statusOf: (index: number) => PlanStatus | PlanItemResult): PlanResult => ({
      results: actions.map((_action, index) => {
        const result = refusals.get(index) ?? statusOf(index);
        return typeof result === "string" ? { index, status: result } : result;
      }),
    });
    if (items.length === 0) return answer(() => "error");
    // Whoever was switched off in the meantime asks nothing any more.
    if (!services.isWriteEnabled()) return answer(() => "write-disabled");
    if (!isStillOpen(wiki) || services.isActive?.(pluginId) === false) {
      return answer(() => "denied");
    }

    planCounter += 1;
    const planId = `p${now()}-${planCounter}`;
    const isQuick =
      mayBeQuick && isQuickEdit && !(await limits.whilePending(pluginId, () => isOpenDirty(items)));
    let approved: ReadonlySet<number>;
    if (isQuick) {
      limits.countQuick(pluginId, items.length, settings.quickPerHour);
      approved = new Set(items.map(({ index }) => index));
    } else {
      if (mayBeQuick) limits.admit(pluginId);
      const request = { planId, pluginId, pluginName, items: items.map(toDialogItem) };
      const decision = await limits
        .whilePending(pluginId, () => services.requestApproval(request))
        .catch((): PlanDecision => ({ approved: [] }));
      approved = new Set(
        items.map(({ index }) => index).filter((i) => decision.approved.includes(i)),
      );
    }
    // Another wiki is open now, or this one lies elsewhere: the user has answered nothing.
    if (!isStillOpen(wiki)) return answer(() => "denied");
    if (approved.size === 0) {
      if (!services.isWriteEnabled()) return answer(() => "write-disabled");
      limits.countDenial(pluginId);
      return answer(() => "denied");
    }
    if (!isQuick) limits.forgetDenials(pluginId);
    const results = carryOut({ planId, pluginId, pluginName }, items, approved, isQuick);
    return answer((index) => results.get(index) ?? "denied");
  }

  function isQuickEditAllowed(pluginId: string): boolean {
    try {
      return services.isQuickEdit?.(pluginId) === true;
    } catch {
      return false;
    }
  }

  function isStillOpen(wiki: string): boolean {
    try {
      return services.getProjectPath() === wiki;
    } catch {
      return false;
    }
  }

  async function isOpenDirty(items: PlanItem[]): Promise<boolean> {
    try {
      return (await services.hasOpenDirty?.(items.map(({ relPath }) => relPath))) ?? false;
    } catch {
      return true;
    }
  }

  /** Without a pause: nothing else of the back end runs between the first change and the last. */
  function carryOut(
    plan: Pick<PlanAppliedInfo, "planId" | "pluginId" | "pluginName">,
    items: PlanItem[],
    approved: ReadonlySet<number>,
    quick: boolean,
  ): Map<number, PlanItemResult> {
    // The changes of a plan never hang on each other, so one look serves for all.
    const view = viewWiki();
    const notes = view.index;
    const results = new Map<number, PlanItemResult>();
    const changed: PlanAppliedInfo["changed"] = [];
    /** A note whose links follow a new title may have got another place itself, or its category. */
    const placeNow = (path: string): string => {
      for (const { oldRelPath, relPath } of changed) {
        if (path === oldRelPath) return relPath;
        if (path.startsWith(`${oldRelPath}/`)) return relPath + path.slice(oldRelPath?.length);
      }
      return path;
    };
    // Texts first, at the paths that the user saw; links follow their renamed notes.
    const order = [
      ...items.filter((item) => item.kind !== "structure" && !isLinkUpdate(item)),
      ...items.filter((item) => item.kind === "structure"),
      ...items.filter(isLinkUpdate),
    ];
    activity.together(() => {
      for (const item of order) {
        const { index } = item;
        const done = approved.has(index) ? carryOutItem(item) : "denied";
        if (typeof done === "string") {
          results.set(index, { index, status: done });
          continue;
        }
        changed.push(done.changed);
        const place = done.newPath === undefined ? {} : { newPath: done.newPath };
        results.set(index, { index, status: "applied", ...place });
      }
    });
    const total = items.length;
    const applied = changed.length;
    // Links of a rename that failed were never to be changed.
    const expected = order.filter(
      (item) =>
        approved.has(item.index) &&
        (!isLinkUpdate(item) || results.get(item.linkedFromIndex ?? -1)?.status === "applied"),
    );
    const failed = expected.length - applied;
    const canUndo = activity.canUndoPlan(plan.planId);
    try {
      services.onApplied?.({ ...plan, applied, total, failed, canUndo, changed });
    } catch {
      // What was carried out stands, whoever hears of it.
    }
    return results;

    function carryOutItem(item: PlanItem): PlanStatus | Done {
      if (!services.isWriteEnabled()) return "write-disabled";
      try {
        if (item.kind === "structure") return changeStructure(item, plan, view);
        if (item.kind === "command") return runCommand(item, plan);
        const { linkedFromIndex } = item;
        if (isLinkUpdate(item) && results.get(linkedFromIndex ?? -1)?.status !== "applied") {
          return "denied";
        }
        return writeText(item);
      } catch (error) {
        console.error("[Vrelka Wiki] Plugin-Änderung fehlgeschlagen:", error);
        return "error";
      }
    }

    function writeText(item: TextItem): PlanStatus | Done {
      const { type, before, after, baseVersion } = item;
      const document = notes.get(item.relPath);
      if (!document) return "not-found";
      const relPath = placeNow(item.relPath);
      if (services.readNote(relPath).version !== baseVersion) return "conflict";
      let version: string;
      try {
        ({ version } = services.writeNote(relPath, after, baseVersion));
      } catch (error) {
        if ((error as NodeJS.ErrnoException).code === "NOTE_CONFLICT") return "conflict";
        throw error;
      }
      const { title } = document;
      activity.recordChange({
        ...plan,
        relPath,
        title,
        type,
        before,
        afterVersion: version,
        quick,
      });
      return { changed: { title, relPath } };
    }

    function runCommand(item: CommandItem, origin: typeof plan): PlanStatus | Done {
      // The user may have pinned, moved or hidden the note in the meantime.
      const fresh = planCommandAction(item.action, item.index, notes, ops, now);
      if ("status" in fresh) return fresh.status;
      const { relPath, title, type, patch, restore, expect, templateName, templateBody } =
        fresh.item;
      const record = { ...origin, relPath, title, action: `note.${type}` };
      if (templateName !== undefined) {
        const { key } = ops.addTemplate(templateName, templateBody ?? "");
        activity.recordCommand({ ...record, templateKey: key });
      } else {
        ops.setMarks(relPath, patch ?? {});
        activity.recordCommand({
          ...record,
          ...(restore && { restore }),
          ...(expect && { expect }),
        });
      }
      return { changed: { title, relPath } };
    }
  }

  function changeStructure(
    approvedItem: StructureItem,
    plan: Pick<PlanAppliedInfo, "planId" | "pluginId" | "pluginName">,
    view: WikiView,
  ): PlanStatus | Done {
    const { action, index } = approvedItem;
    const planned = planStructureAction(action, index, view);
    if ("status" in planned) return planned.status;
    const { relPath, newPath: shownPath, title, entryKind } = planned.item;
    if (relPath !== approvedItem.relPath || shownPath !== approvedItem.newPath) return "conflict";
    const name = `${entryKind}.${action.type}`;
    const record = { ...plan, relPath, title, action: name, entryKind };

    if (action.type === "create-category") {
      const created = action.parent
        ? ops.createSubCategory(action.parent, action.name)
        : ops.createMainCategory(action.name);
      activity.log({ ...record, action: "category.create", relPath: created.relPath });
      return { newPath: created.relPath, changed: { title, relPath: created.relPath } };
    }
    if (action.type === "delete") {
      const { trashRelPath } = ops.deleteEntry(relPath);
      if (trashRelPath) activity.recordStructure({ ...record, trashPath: trashRelPath });
      else activity.log(record);
      return { changed: { title, relPath } };
    }
    if (action.type === "move") {
      const { relPath: newPath, place, retitled } = ops.moveEntry(relPath, action.target);
      activity.recordStructure({
        ...record,
        newPath,
        oldParent: parentOf(relPath),
        ...(retitled && { retitled }),
        ...(place !== undefined && { place }),
      });
      return { newPath, changed: { title, relPath: newPath, oldRelPath: relPath } };
    }
    const oldName = (relPath.split("/").at(-1) ?? "").replace(
      entryKind === "note" ? /\.md$/i : "",
      "",
    );
    const { newName } = action;
    const { relPath: newPath } = ops.renameEntry(relPath, newName);
    const oldTitle = entryKind === "note" ? { oldTitle: title } : {};
    activity.recordStructure({ ...record, newPath, oldName, newName, ...oldTitle });
    return { newPath, changed: { title: newName, relPath: newPath, oldRelPath: relPath } };
  }

  return { propose, hasPending: limits.isPending };
}

interface Done {
  newPath?: string;
  changed: PlanAppliedInfo["changed"][number];
}

export function writeDisabled(): PluginGateError {
  return new PluginGateError("WRITE_DISABLED", tMain("err.plan.writeDisabled"));
}
