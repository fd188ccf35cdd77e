// The usage tips of the start page, and the order in which a wiki shows them.
import type { ProjectConfig } from "../../wiki/common/records";

export interface DashboardTipContext {
  noteCount: number;
  tagCount: number;
  customTemplateCount: number;
  backupConfigured: boolean;
}

export interface DashboardTip {
  /** Also the last part of the key of its text. */
  id: string;
  /**
   * Decides which step of nextDashboardTip can offer the tip: first steps come in the order of the
   * list, general ones shuffled.
   */
  category: "firstSteps" | "general";
  /** Orders the first round of general tips. */
  priority: "high" | "medium" | "low";
  /**
   * A tip without this check suits every wiki.
   */
  isRelevant?: (context: DashboardTipContext) => boolean;
}

/** Shown once, in the application's version that it tells about. */
export interface DashboardFeatureTip extends DashboardTip {
  version: string;
}

/**
 * The order counts for the first steps, where the first unseen one is taken. An id is also what
 * the configuration remembers, so a renamed tip counts as new.
 */
export const DASHBOARD_TIPS: readonly DashboardTip[] = [
  { id: "context-menu", category: "firstSteps", priority: "high" },
  { id: "search", category: "firstSteps", priority: "high" },
  { id: "shortcuts", category: "firstSteps", priority: "high" },
  { id: "wikilinks", category: "general", priority: "high" },
  { id: "images", category: "general", priority: "medium" },
  { id: "incoming", category: "general", priority: "medium" },
  { id: "multi-select", category: "general", priority: "medium" },
  { id: "wiki-switcher", category: "general", priority: "medium" },
  { id: "pinned", category: "general", priority: "medium" },
  {
    id: "backup",
    category: "general",
    priority: "medium",
    isRelevant: ({ backupConfigured }) => !backupConfigured,
  },
  { id: "trash", category: "general", priority: "medium" },
  { id: "focus-mode", category: "general", priority: "medium" },
  {
    id: "templates",
    category: "general",
    priority: "medium",
    isRelevant: ({ customTemplateCount }) => customTemplateCount === 0,
  },
  {
    id: "tags",
    category: "general",
    priority: "low",
    isRelevant: ({ tagCount }) => tagCount === 0,
  },
  { id: "accent-color", category: "general", priority: "low" },
];

/**
 * While this is empty, nextFeatureTip gives null and the general tips follow the first steps
 * directly.
 */
export const DASHBOARD_FEATURE_TIPS: readonly DashboardFeatureTip[] = [];

const DASHBOARD_TIP_PRIORITY = ["high", "medium", "low"] as const;

/** What the wiki's configuration remembers. Its keys are written in the order they have here. */
export interface DashboardTipState {
  dashboardTipFirstStepsSeen: string[];
  /**
   * Holds versions, not ids: of several tips for one version, only the first in the list is shown.
   */
  dashboardFeatureTipVersionsSeen: string[];
  /** Of the round that is running, the next tip first. */
  dashboardTipCycleRemaining: string[];
  /** Rounds begun so far. */
  dashboardTipCompletedCycles: number;
}

/**
 * Nothing is stored here. The caller has to merge the changes into the configuration, or the same
 * first step comes up again. Each key in them carries its whole new value, not an addition.
 */
export interface ChosenTip {
  tip: DashboardTip;
  changes: Partial<DashboardTipState>;
}

/** First steps, each once; then what is new in this version; then the general tips in rounds. */
export function nextDashboardTip(
  config: ProjectConfig,
  context: DashboardTipContext,
  appVersion?: string,
): ChosenTip | null {
  return (
    nextFirstStep(config, context) ??
    nextFeatureTip(config, appVersion) ??
    nextGeneralTip(config, context)
  );
}

export function tipIsRelevant(tip: DashboardTip, context: DashboardTipContext): boolean {
  return tip.isRelevant?.(context) ?? true;
}

/**
 * In the first round the weights follow one another and chance decides only within each; later
 * rounds mix all tips. In a new wiki "wikilinks", the only general tip of high weight, therefore
 * opens the first round.
 */
export function buildGeneralTipCycle(tips: readonly DashboardTip[], firstCycle: boolean): string[] {
  const ordered = firstCycle
    ? DASHBOARD_TIP_PRIORITY.flatMap((priority) =>
        shuffleDashboardTips(tips.filter((tip) => tip.priority === priority)),
      )
    : shuffleDashboardTips(tips);
  return ordered.map(({ id }) => id);
}

/** Every order is equally likely. */
export function shuffleDashboardTips<Item>(items: readonly Item[]): Item[] {
  // A copy, since splice takes the items out of the list it works on.
  const rest = [...items];
  const shuffled: Item[] = [];
  while (rest.length > 0) {
    // Math.random stays below 1, so with 3 items left the index is 0, 1 or 2.
    shuffled.push(...rest.splice(Math.floor(Math.random() * rest.length), 1));
  }
  return shuffled;
}

function nextFirstStep(config: ProjectConfig, context: DashboardTipContext): ChosenTip | null {
  const seen = savedList(config.dashboardTipFirstStepsSeen);
  // With ["search"] seen, "context-menu" is next and the list becomes ["search", "context-menu"].
  // A step that isn't relevant is passed over without being marked as seen.
  const tip = relevantTips("firstSteps", context).find(({ id }) => !seen.includes(id));
  if (!tip) return null;
  return { tip, changes: { dashboardTipFirstStepsSeen: [...new Set(seen), tip.id] } };
}

function nextFeatureTip(config: ProjectConfig, appVersion: string | undefined): ChosenTip | null {
  const seen = savedList(config.dashboardFeatureTipVersionsSeen);
  // Without an appVersion no tip matches.
  const tip = DASHBOARD_FEATURE_TIPS.find(
    ({ version }) => version === appVersion && !seen.includes(version),
  );
  if (!tip) return null;
  return { tip, changes: { dashboardFeatureTipVersionsSeen: [...seen, tip.version] } };
}

function nextGeneralTip(config: ProjectConfig, context: DashboardTipContext): ChosenTip | null {
  const eligible = relevantTips("general", context);
  const saved = config.dashboardTipCompletedCycles;
  // Anything but a whole number counts as 0, and the next round is then ordered by weight again.
  let cycles = Number.isInteger(saved) ? (saved as number) : 0;
  // Ids that no longer exist, or whose tip has lost its point since the round began, drop out
  // here. A saved ["backup", "trash"] with a configured backup leaves ["trash"].
  let remaining = savedList(config.dashboardTipCycleRemaining).filter((id) =>
    eligible.some((tip) => tip.id === id),
  );
  // A round is drawn up when the next tip is asked for, not when the last one is shown. The count
  // is read before it is raised, so only the change from 0 to 1 brings the order by weight.
  if (remaining.length === 0) {
    remaining = buildGeneralTipCycle(eligible, cycles === 0);
    cycles += 1;
  }
  const [next, ...rest] = remaining;
  const tip = eligible.find(({ id }) => id === next);
  // Happens only when no general tip is relevant: the new round is then empty as well.
  if (!tip) return null;
  return {
    tip,
    changes: { dashboardTipCycleRemaining: rest, dashboardTipCompletedCycles: cycles },
  };
}

function relevantTips(
  category: DashboardTip["category"],
  context: DashboardTipContext,
): DashboardTip[] {
  return DASHBOARD_TIPS.filter((tip) => tip.category === category && tipIsRelevant(tip, context));
}

/**
 * Checks the list, not what is in it. The list may be the one in the configuration itself, so
 * callers build new lists and leave it unchanged.
 */
const savedList = (value: unknown): string[] => (Array.isArray(value) ? value : []);
