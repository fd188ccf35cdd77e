// What plugins have changed, plan by plan, and what takes each change back, also days later. It lies
// with the installation, for all wikis together.
import { randomBytes } from "node:crypto";
import { isDeepStrictEqual } from "node:util";
import { isRecord } from "../../../basics/common/objects";
import type { ActivityEntry } from "../../common/records";
import { plansOfOldRecord } from "./old-activity";
import {
  LINKS_FOLLOWED,
  type RecordedChange,
  type RecordedPlan,
  shownPlaceAfter,
} from "./recorded-plan";
import { MAX_UNDO_BYTES, undoSize } from "./text-undo";

/** Plans, as all of these but the last. */
export const MAX_LOG = 200;
export const MAX_UNDO = 30;
/** Counted apart, so that ticked tasks never push out a plan that the user approved. */
export const MAX_UNDO_QUICK = 30;
const LISTED = 20;

type PlanOrigin = Partial<RecordedPlan> & Pick<RecordedPlan, "pluginId" | "pluginName">;

export type ActivityStore = ReturnType<typeof createActivityStore>;

export function createActivityStore({
  read,
  write,
  getProjectPath = () => null,
  now = Date.now,
}: {
  read(): unknown;
  write(activity: { plans: RecordedPlan[] }): void;
  getProjectPath?(): string | null;
  now?(): number;
}) {
  /** Ahead of what is stored: the disk was full, or the stored record is an old one. */
  let unsaved: RecordedPlan[] | undefined;

  function load(): RecordedPlan[] {
    if (unsaved) return unsaved;
    const stored = read();
    if (isRecord(stored) && Array.isArray(stored.plans)) return stored.plans.filter(isPlan);
    unsaved = withinLimits(plansOfOldRecord(stored));
    return unsaved;
  }

  function save(plans: RecordedPlan[]): void {
    write({ plans });
    unsaved = undefined;
  }

  /** For what has happened already: the next one that can be stored brings it along. */
  function saveSometime(plans: RecordedPlan[]): void {
    unsaved = plans;
    try {
      save(plans);
    } catch (error) {
      console.error("[Vrelka Wiki] Protokoll der Plugins nicht gespeichert:", error);
    }
  }

  function currentWiki(): string | undefined {
    try {
      return getProjectPath() || undefined;
    } catch {
      return undefined;
    }
  }
  const isHere = ({ projectPath }: RecordedPlan, wiki = currentWiki()) =>
    !wiki || !projectPath || projectPath === wiki;

  function newPlan(
    { id = randomBytes(8).toString("hex"), pluginId, pluginName, quick }: PlanOrigin,
    changes: RecordedChange[],
  ): RecordedPlan {
    const projectPath = currentWiki();
    const origin = { id, at: new Date(now()).toISOString(), pluginId, pluginName };
    return { ...origin, ...(projectPath && { projectPath }), ...(quick && { quick }), changes };
  }

  return {
    /**
     * Stores what is expected and then what `carryOut` has made of it. False when nothing could be
     * stored: what can't be taken back is not carried out.
     */
    recordPlan(
      origin: PlanOrigin,
      expected: RecordedChange[],
      carryOut: () => RecordedChange[],
    ): boolean {
      const earlier = load();
      const plan = newPlan(origin, expected);
      // Texts tell by themselves whether they were changed.
      const areTexts = expected.every(({ undo }) => undo?.kind === "text");
      try {
        save(withinLimits([...earlier, areTexts ? plan : { ...plan, isUnfinished: true }]));
      } catch (error) {
        console.error("[Vrelka Wiki] Änderungen eines Plugins nicht aufgezeichnet:", error);
        return false;
      }
      const changes = carryOut();
      if (areTexts && isDeepStrictEqual(changes, expected)) return true;
      saveSometime(changes.length > 0 ? withinLimits([...earlier, { ...plan, changes }]) : earlier);
      return true;
    },

    /** A change that nothing takes back. */
    log(origin: PlanOrigin, change: Pick<RecordedChange, "action" | "title" | "relPath">): void {
      saveSometime(withinLimits([...load(), newPlan(origin, [{ index: 0, ...change }])]));
    },

    /** A plan of the open wiki, and after it all that followed there. */
    findWithLater(planId: unknown): RecordedPlan[] {
      const plans = load().filter((plan) => isHere(plan));
      const place = plans.findIndex(({ id }) => id === planId);
      return place < 0 ? [] : plans.slice(place);
    },

    /** What is left of a plan, and what took the rest of it back. */
    update(changed: RecordedPlan, undone: RecordedChange[] = []): void {
      const plans = load().map((plan) => (plan.id === changed.id ? changed : plan));
      const { pluginId, pluginName } = changed;
      const undo = newPlan({ pluginId, pluginName }, undone);
      saveSometime(undone.length > 0 ? withinLimits([...plans, undo]) : plans);
    },

    /** The wiki has got another folder. */
    followWiki(oldPath: string, newPath: string): void {
      const plans = load().map((plan) =>
        plan.projectPath === oldPath ? { ...plan, projectPath: newPath } : plan,
      );
      saveSometime(plans);
    },

    canUndo: (planId: string): boolean =>
      load().some((plan) => plan.id === planId && canUndo(plan)),

    /** The newest first: the last ones, and before them those that can be taken back. */
    list(): ActivityEntry[] {
      const wiki = currentWiki();
      const plans = load().filter((plan) => isHere(plan, wiki));
      return plans
        .flatMap((plan, place) =>
          place >= plans.length - LISTED || canUndo(plan)
            ? describePlan(plan, plans.slice(place))
            : [],
        )
        .reverse();
    },
  };
}

/** `plans` are this one and those after it. */
function describePlan(plan: RecordedPlan, plans: readonly RecordedPlan[]): ActivityEntry {
  const { id, at, pluginId, pluginName, changes } = plan;
  const lines = changes.filter(({ action }) => action !== LINKS_FOLLOWED);
  return {
    ...{ id, at, pluginId, pluginName, canUndo: canUndo(plan) },
    lines: lines.map(({ index, action, title, newTitle, task, relPath, undo }) => ({
      index,
      action,
      title,
      ...(newTitle !== undefined && { newTitle }),
      ...(task !== undefined && { task }),
      relPath: shownPlaceAfter(plans, relPath),
      canUndo: undo !== undefined,
    })),
  };
}

const canUndo = ({ changes }: RecordedPlan) => changes.some(({ undo }) => undo !== undefined);

/** Plans lose their undo as a whole: the oldest first, and for lack of space the quick ones. */
function withinLimits(plans: RecordedPlan[]): RecordedPlan[] {
  const undoable = plans.filter(canUndo);
  const kept = new Set([
    ...undoable.filter(({ quick }) => !quick).slice(-MAX_UNDO),
    ...undoable.filter(({ quick }) => quick).slice(-MAX_UNDO_QUICK),
  ]);
  const sizes = new Map(Array.from(kept, (plan) => [plan, sizeOf(plan)]));
  // Such a plan is none that others have to make room for.
  for (const [plan, size] of sizes) if (size > MAX_UNDO_BYTES) kept.delete(plan);
  let total = [...kept].reduce((sum, plan) => sum + (sizes.get(plan) ?? 0), 0);
  const byWorth = undoable.filter((plan) => kept.has(plan)).sort(quickFirst);
  for (const plan of byWorth) {
    if (total <= MAX_UNDO_BYTES) break;
    kept.delete(plan);
    total -= sizes.get(plan) ?? 0;
  }
  return plans
    .filter((plan, place) => kept.has(plan) || place >= plans.length - MAX_LOG)
    .map((plan) => (kept.has(plan) || !canUndo(plan) ? plan : withoutUndo(plan)));
}

const quickFirst = (one: RecordedPlan, other: RecordedPlan) =>
  Number(other.quick ?? false) - Number(one.quick ?? false);

function withoutUndo(plan: RecordedPlan): RecordedPlan {
  const changes = plan.changes
    .filter(({ action }) => action !== LINKS_FOLLOWED)
    .map(({ undo, ...change }) => change);
  return { ...plan, changes };
}

const sizeOf = ({ changes }: RecordedPlan) => undoSize(changes.flatMap(({ undo }) => undo ?? []));

function isPlan(value: unknown): value is RecordedPlan {
  return isRecord(value) && Array.isArray(value.changes) && value.changes.every(isRecord);
}
