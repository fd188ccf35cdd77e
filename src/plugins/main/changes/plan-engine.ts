// Takes a plan from its proposal to its end: worked out against the notes as they are, shown to the
// user, and carried out as far as it was approved.
import { rewriteWikiLinksOutsideCode } from "../../../editor/common/wikilink-edits";
import { tMain } from "../../../i18n/main/i18n-main";
import type { SearchDocument } from "../../../wiki/common/records";
import { byItself } from "../../../wiki/main/write-order";
import type {
  PlanAppliedInfo,
  PlanApprovalRequest,
  PlanDecision,
  PluginAccessRules,
  ShownChanges,
} from "../../common/records";
import { type PluginCallContext, PluginGateError } from "../calls/plugin-services";
import { carryOutPlan, type ExecutionServices, type PlanItemResult } from "./plan-execution";
import { type PlanAction, validatePlan } from "./plan-format";
import { type PlanItem, type PlanStatus, toDialogItem, type WikiView } from "./plan-items";
import { newTitlesOf } from "./plan-links";
import { createProposalLimits, DEFAULT_PROPOSAL_LIMITS } from "./proposal-limits";
import type { StructureOps } from "./structure-ops";
import { restOfChanges } from "./text-comparison";
import { viewDocuments, type WorkedOutPlan, workOutPlan } from "./worked-out-plan";

/**
 * Plans that are shown count as one each, however many items they have; those that pass without a
 * question count by their items, against quickPerHour.
 */
export const DEFAULT_LIMITS = Object.freeze({
  ...DEFAULT_PROPOSAL_LIMITS,
  perHour: 10,
  quickPerHour: 300,
});

/**
 * One entry for each proposed action, in the order of the proposal. Updates of links that the
 * engine adds have none of their own.
 */
export interface PlanResult {
  results: PlanItemResult[];
}

/**
 * Replaces now of the execution services with an optional one; the engine hands its own clock on
 * to them.
 */
export interface PlanServices extends Omit<ExecutionServices, "now"> {
  isQuickEdit?(pluginId: string): boolean;
  hasOpenDirty?(paths: string[], planId: string): Promise<boolean>;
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
   * If this fails, it is taken as an answer that approves nothing.
   */
  requestApproval(request: PlanApprovalRequest): Promise<PlanDecision>;
  onApplied?(info: PlanAppliedInfo): void;
  now?(): number;
  limits?: Partial<typeof DEFAULT_LIMITS>;
}

export type PlanEngine = ReturnType<typeof createPlanEngine>;

/**
 * All state lives in this closure: the limits per plugin, the plans in a dialog and those that are
 * not settled. A second engine shares none of it.
 */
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
  // Keeps ids apart when two plans get the same time.
  let planCounter = 0;
  /** The user is being asked about them. */
  const shownPlans = new Map<string, PlanItem[]>();
  const waiting = new Map<string, () => void>();
  // Holds a plan from the moment it has an id until it was carried out or given up; whenSettled
  // waits only for plans in here.
  const unsettled = new Set<string>();

  // Built anew at each call with the rules of that moment. It serves for working a plan out and
  // once more, right before writing, for carrying it out.
  function viewWiki(): WikiView {
    const projectPath = services.getProjectPath();
    const rules = services.getRules(projectPath);
    return viewDocuments(services.getSearchDocuments(projectPath), rules, ops);
  }

  const workOut =
    services.workOut ??
    (async (actions: PlanAction[]) => workOutPlan(actions, viewWiki(), services.readNote, now));

  async function propose(plugin: PluginCallContext, args: unknown): Promise<PlanResult> {
    if (!services.isWriteEnabled()) throw writeDisabled();
    const { actions } = validatePlan(args);
    // A plugin that may edit without asking isn't counted yet, because only the worked-out plan
    // shows whether a dialog is needed. If one is, settle makes up for it.
    const isAdmitted = !isQuickEditAllowed(plugin.pluginId);
    limits.refuseWhilePending(plugin.pluginId);
    if (isAdmitted) limits.admit(plugin.pluginId);
    return settle(plugin, actions, isAdmitted);
  }

  // Works the plan out, asks if it must, and writes what was approved. If the notes changed during
  // the dialog it starts over with the same actions, so isAdmitted tells whether this plan was
  // already counted.
  async function settle(
    plugin: PluginCallContext,
    actions: PlanAction[],
    isAdmitted: boolean,
  ): Promise<PlanResult> {
    const { pluginId, pluginName } = plugin;
    // Remembered before the first wait; each later step compares the open wiki with it.
    const wiki = services.getProjectPath();
    // Working out counts as pending as well, so a second proposal of the plugin is refused even
    // before a dialog is open.
    const { items, refusals, isQuickEdit, canUndo } = await limits.whilePending(pluginId, () =>
      workOut(actions),
    );
    const answer = (statusOf: (index: number) => PlanStatus | PlanItemResult): PlanResult => ({
      results: actions.map((_action, index) => {
        // An action that was refused while working out keeps that status, whatever happens to the
        // rest of the plan.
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
    // Must come before the window is asked about unsaved notes, as it gets this id there and may
    // wait for it.
    unsettled.add(planId);
    try {
      // The setting is read again, since it may have changed while the plan was worked out. The
      // window is asked last, and only if the plan could otherwise pass.
      const isQuick =
        isQuickEdit &&
        isQuickEditAllowed(pluginId) &&
        !(await limits.whilePending(pluginId, () => isOpenDirty(items, planId)));
      // Stands for a plan that passes without a question: all its items count as approved.
      let decision: PlanDecision = { approved: items.map(({ index }) => index) };
      if (isQuick) {
        limits.countQuick(pluginId, items.length, settings.quickPerHour);
      } else {
        // The plan was let in as a quick one and now needs a dialog, so it has to pass the limits
        // after all.
        if (!isAdmitted) limits.admit(pluginId);
        const shown = items.map(toDialogItem);
        const request = { planId, pluginId, pluginName, items: shown, canUndo };
        shownPlans.set(planId, items);
        decision = await limits
          .whilePending(pluginId, () => services.requestApproval(request))
          .catch((): PlanDecision => ({ approved: [] }))
          .finally(() => shownPlans.delete(planId));
      }
      // Another wiki is open now, or this one lies elsewhere: the user has answered nothing.
      if (!isStillOpen(wiki)) return answer(() => "denied");
      // Passes true, so however often the notes change, the plan counts once. The new round gets
      // an id of its own, and this one is given up.
      if (decision.isOutdated) return settle(plugin, actions, true);
      const { approved, unsaved = [] } = decision;
      const chosen = items.filter(({ index }) => approved.includes(index));
      // An item that the window couldn't save is a conflict and not the user's refusal.
      const notChosen = (index: number) => (unsaved.includes(index) ? "conflict" : "denied");
      if (chosen.length === 0) {
        if (!services.isWriteEnabled()) return answer(() => "write-disabled");
        // Only if at least one item could really be decided on does an empty choice count as a
        // denial.
        const isOffered = items.some(({ index }) => !unsaved.includes(index));
        if (isOffered) limits.countDenial(pluginId);
        return answer(notChosen);
      }
      // A quick edit was approved by nobody, so it must not wipe out earlier refusals.
      if (!isQuick) limits.forgetDenials(pluginId);
      // Whatever else changes the wiki at the moment comes to its end first.
      return await byItself(async () => {
        // Checked once more, as the wiki may have been switched while this waited for its turn.
        if (!isStillOpen(wiki)) return answer(() => "denied");
        const plan = { planId, pluginId, pluginName, quick: isQuick };
        // Takes a new view of the wiki, because notes may have changed since the plan was worked
        // out; items that no longer fit are answered as conflicts.
        const { results, info } = carryOutPlan({ ...services, now }, viewWiki(), plan, chosen);
        try {
          services.onApplied?.(info);
        } catch {
          // What was carried out stands, whoever hears of it.
        }
        // The plugin gets its answer only after the structure has settled too.
        await ops.settle();
        return answer((index) => results.get(index) ?? notChosen(index));
      });
    } finally {
      // Removed first and then reported, on every way out, errors included, so nobody waits for a
      // plan that has ended.
      unsettled.delete(planId);
      waiting.get(planId)?.();
      waiting.delete(planId);
    }
  }

  /** For whoever brings an answer of the window: completes once the wiki is as that has made it. */
  const whenSettled = (planId: string): Promise<void> =>
    new Promise((resolve) => {
      // An id that is unknown or already settled completes at once.
      if (unsettled.has(planId)) waiting.set(planId, resolve);
      else resolve();
    });

  function isQuickEditAllowed(pluginId: string): boolean {
    try {
      // Needs a real true; without the service, or when it fails, the plugin has to ask.
      return services.isQuickEdit?.(pluginId) === true;
    } catch {
      return false;
    }
  }

  // When no wiki is open getProjectPath raises an error, which here simply means no.
  function isStillOpen(wiki: string): boolean {
    try {
      return services.getProjectPath() === wiki;
    } catch {
      return false;
    }
  }

  async function isOpenDirty(items: PlanItem[], planId: string): Promise<boolean> {
    const paths = items.map(({ relPath }) => relPath);
    try {
      // Without such a service there is no window that could hold unsaved text, so nothing counts
      // as dirty. If the question fails, the notes count as dirty and the dialog opens.
      return (await services.hasOpenDirty?.(paths, planId)) ?? false;
    } catch {
      return true;
    }
  }

  /** What the dialog leaves out of an item, behind the lines that it shows. */
  function moreChanges(planId: unknown, index: unknown, start: number): ShownChanges {
    // Finds items only while their dialog is open. The index is compared strictly, so "2" doesn't
    // find item 2.
    const item = shownPlans.get(String(planId))?.find((one) => one.index === index);
    if (item?.kind === "text") return restOfChanges(item.before, item.after, start);
    if (item?.kind !== "links") return { lines: [], places: 0, placesLeft: 0 };
    // Updates of links are worked out again from the note as it reads now, because the item keeps
    // only the titles and not both texts.
    const { body } = services.readNote(item.relPath);
    const { text } = rewriteWikiLinksOutsideCode(body, newTitlesOf(item.titles));
    return restOfChanges(body, text, start);
  }

  return { propose, moreChanges, whenSettled, hasPending: limits.isPending };
}

/**
 * Also used for proposed notes, so that plugins meet the same code in both cases.
 */
export function writeDisabled(): PluginGateError {
  return new PluginGateError("WRITE_DISABLED", tMain("err.plan.writeDisabled"));
}
