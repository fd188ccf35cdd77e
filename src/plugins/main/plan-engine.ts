// Takes a plan from its proposal to its end: worked out against the notes as they are, shown to the
// user, and carried out as far as it was approved.
import { tMain } from "../../i18n/main/i18n-main";
import type { SearchDocument } from "../../wiki/common/records";
import { byItself } from "../../wiki/main/write-order";
import type {
  PlanAppliedInfo,
  PlanApprovalRequest,
  PlanDecision,
  PluginAccessRules,
} from "../common/records";
import { carryOutPlan, type ExecutionServices, type PlanItemResult } from "./plan-execution";
import { type PlanAction, validatePlan } from "./plan-format";
import { type PlanItem, type PlanStatus, toDialogItem, type WikiView } from "./plan-items";
import { type PluginCallContext, PluginGateError } from "./plugin-services";
import { createProposalLimits, DEFAULT_PROPOSAL_LIMITS } from "./proposal-limits";
import type { StructureOps } from "./structure-ops";
import { viewDocuments, type WorkedOutPlan, workOutPlan } from "./worked-out-plan";

/**
 * perHour stands after the spread and so wins over a value of the same name there. It is meant for
 * plans, while quickPerHour is held against single changes: a quick plan of 5 items hands 5 to
 * countQuick.
 */
export const DEFAULT_LIMITS = Object.freeze({
  ...DEFAULT_PROPOSAL_LIMITS,
  perHour: 10,
  quickPerHour: 300,
});

export interface PlanResult {
  results: PlanItemResult[];
}

/**
 * The clock is optional here although the execution needs one; the engine falls back to Date.now
 * and passes that on to carryOutPlan.
 */
export interface PlanServices extends Omit<ExecutionServices, "now"> {
  isQuickEdit?(pluginId: string): boolean;
  /**
   * Left out, it means that no note has unsaved text; when it raises an error, the notes count as
   * unsaved and the user is asked.
   */
  hasOpenDirty?(paths: string[]): Promise<boolean>;
  /** The open wiki's folder; raises an error when there is none. */
  getProjectPath(): string;
  getSearchDocuments(projectPath: string): SearchDocument[];
  getRules(projectPath: string): PluginAccessRules;
  structure: StructureOps;
  /** Where it holds up nobody; without it the plan is worked out here. */
  workOut?(actions: PlanAction[]): Promise<WorkedOutPlan>;
  /** False once the plugin is switched off. */
  isActive?(pluginId: string): boolean;
  /**
   * A rejection is taken as an answer that approves nothing, so it ends in "denied" and not in an
   * error for the plugin.
   */
  requestApproval(request: PlanApprovalRequest): Promise<PlanDecision>;
  onApplied?(info: PlanAppliedInfo): void;
  now?(): number;
  limits?: Partial<typeof DEFAULT_LIMITS>;
}

export type PlanEngine = ReturnType<typeof createPlanEngine>;

export function createPlanEngine(services: PlanServices) {
  const { structure: ops, now = Date.now } = services;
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

  // Reads rules and documents anew at each call, both for one and the same project path, so that
  // they cannot belong to two different wikis.
  function viewWiki(): WikiView {
    const projectPath = services.getProjectPath();
    const rules = services.getRules(projectPath);
    return viewDocuments(services.getSearchDocuments(projectPath), rules, ops);
  }

  const workOut =
    services.workOut ??
    (async (actions: PlanAction[]) => workOutPlan(actions, viewWiki(), services.readNote, now));

  // Raises errors for what is refused at the start; once the plan is worked out, most outcomes are
  // told as one status for each action instead. After every wait the state may have changed, which
  // is why the open wiki and the write switch are looked at repeatedly.
  async function propose(
    { pluginId, pluginName }: PluginCallContext,
    args: unknown,
  ): Promise<PlanResult> {
    if (!services.isWriteEnabled()) throw writeDisabled();
    const { actions } = validatePlan(args);
    // This is only the plugin's permission. Whether the plan itself is small enough to go without
    // a dialog is known after workOut, so admit is put off until then for such a plugin.
    const mayBeQuick = isQuickEditAllowed(pluginId);
    limits.refuseWhilePending(pluginId);
    if (!mayBeQuick) limits.admit(pluginId);
    const wiki = services.getProjectPath();
    const { items, refusals, isQuickEdit, canUndo } = await limits.whilePending(pluginId, () =>
      workOut(actions),
    );
    // Keeps the order of the actions, and a refusal goes before any other status. With three
    // actions, a refusal for 1 and statusOf giving "denied", the results are denied, the refusal,
    // denied.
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

    // The counter keeps two plans of the same millisecond apart: at 5000 they are p5000-1 and
    // p5000-2.
    planCounter += 1;
    const planId = `p${now()}-${planCounter}`;
    const isQuick =
      mayBeQuick && isQuickEdit && !(await limits.whilePending(pluginId, () => isOpenDirty(items)));
    let approved: ReadonlySet<number>;
    if (isQuick) {
      limits.countQuick(pluginId, items.length, settings.quickPerHour);
      approved = new Set(items.map(({ index }) => index));
    } else {
      // A plugin without the quick permission was admitted above already; here the others follow,
      // so no plan is admitted twice.
      if (mayBeQuick) limits.admit(pluginId);
      const shown = items.map(toDialogItem);
      const request = { planId, pluginId, pluginName, items: shown, canUndo };
      const decision = await limits
        .whilePending(pluginId, () => services.requestApproval(request))
        .catch((): PlanDecision => ({ approved: [] }));
      // Goes out from the items shown, so an index in the decision that belongs to none of them,
      // such as a refused action, approves nothing.
      approved = new Set(
        items.map(({ index }) => index).filter((i) => decision.approved.includes(i)),
      );
    }
    // Another wiki is open now, or this one lies elsewhere: the user has answered nothing.
    if (!isStillOpen(wiki)) return answer(() => "denied");
    if (approved.size === 0) {
      // Looked at before countDenial: when writing was switched off during the question, the
      // plugin is not charged with a denial.
      if (!services.isWriteEnabled()) return answer(() => "write-disabled");
      limits.countDenial(pluginId);
      return answer(() => "denied");
    }
    if (!isQuick) limits.forgetDenials(pluginId);
    // Whatever else changes the wiki at the moment comes to its end first.
    return byItself(async () => {
      // The wait for other writers may have been long enough for another wiki to be opened.
      if (!isStillOpen(wiki)) return answer(() => "denied");
      const chosen = items.filter(({ index }) => approved.has(index));
      const plan = { planId, pluginId, pluginName, quick: isQuick };
      // Takes a fresh view, because other changes may have been written since the plan was worked
      // out.
      const { results, info } = carryOutPlan({ ...services, now }, viewWiki(), plan, chosen);
      try {
        services.onApplied?.(info);
      } catch {
        // What was carried out stands, whoever hears of it.
      }
      await ops.settle();
      // Items that were worked out but not approved have no result and are told as "denied".
      return answer((index) => results.get(index) ?? "denied");
    });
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
      // Not knowing leads to the dialog, never to a change made without asking.
      return true;
    }
  }

  return { propose, hasPending: limits.isPending };
}

export function writeDisabled(): PluginGateError {
  return new PluginGateError("WRITE_DISABLED", tMain("err.plan.writeDisabled"));
}
