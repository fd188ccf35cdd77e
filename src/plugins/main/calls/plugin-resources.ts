// Watches what plugins use of the machine, and decides which one must be stopped.
import { isRecord } from "../../../basics/common/objects";
import type {
  PluginLimits,
  PluginLimitViolation,
  PluginResourceSample,
  PluginResources,
} from "../../common/records";

/**
 * The group captures the plugin's id: a small letter, then 1 to 47 more signs, so 2 to 48 in all.
 * The slash after it is required, so an id that runs on too long matches nothing instead of being
 * cut.
 */
export const PLUGIN_URL = /^vrelka-plugin:\/\/([a-z][a-z0-9-]{1,47})\//;
export const MEMORY_CHOICES: readonly number[] = Object.freeze([150, 300, 600, 1000]);
export const DEFAULT_MEMORY_MB = 300;
export const FIXED_LIMITS = Object.freeze({
  cpuPercent: 80,
  cpuSeconds: 20,
  graceSeconds: 10,
  totalMB: 1024,
});
export const EMPTY_SAMPLE: PluginResourceSample = Object.freeze({
  plugins: Object.freeze({}),
  totalMB: 0,
});

/** A page of a plugin and the process that draws it, where that is known. */
export interface PluginFrame {
  url: string;
  osPid?: number | undefined;
}

export interface ProcessMetric {
  pid: number;
  /** What the process has to itself: shared libraries would count for every plugin anew. */
  privateKB: number;
  /** In percent of the whole machine. */
  cpu: number;
}

/** A plugin is measurable when its processes draw nothing else. */
export function aggregate(
  frames: readonly PluginFrame[],
  metrics: readonly ProcessMetric[],
  mainPid: number | undefined,
  processors: number,
): PluginResourceSample {
  // Zero or a negative count falls back to 1. A share of 12.5 on 8 processors comes out as 100,
  // while a count of 1 leaves the figure as it was measured.
  const scale = processors > 0 ? processors : 1;
  // Two passes are needed: whether a process belongs to one plugin alone is known when every frame
  // has been entered here. The second map keeps one entry per frame, with undefined for a process
  // that isn't known.
  const owners = new Map<number, Set<string>>();
  const pidsOf = new Map<string, (number | undefined)[]>();
  for (const { url, osPid } of frames) {
    const id = PLUGIN_URL.exec(url)?.[1];
    if (!id) continue;
    // A pid that is zero, negative or no whole number becomes undefined. The frame still counts,
    // and it makes its plugin unmeasurable below.
    const pid = Number.isInteger(osPid) && Number(osPid) > 0 ? osPid : undefined;
    pidsOf.set(id, [...(pidsOf.get(id) ?? []), pid]);
    if (pid !== undefined) owners.set(pid, (owners.get(pid) ?? new Set()).add(id));
  }
  const known = new Map(metrics.map((metric) => [metric.pid, metric]));
  const plugins: Record<string, PluginResources> = {};
  let totalMB = 0;
  for (const [id, pids] of pidsOf) {
    // The Set counts a process once, however many frames of the plugin it draws. Frames in
    // processes 7, 7 and undefined leave two entries, of which one can be measured at best: frames
    // is 3 and measurable is false.
    const own = [...new Set(pids)].map((pid) => {
      const isOwn = pid !== undefined && pid !== mainPid && owners.get(pid)?.size === 1;
      return isOwn ? known.get(pid) : undefined;
    });
    const measured = own.filter((metric) => metric !== undefined);
    const measurable = measured.length === own.length;
    // NaN counts as 0 here, so one bad reading doesn't spoil the sum.
    const sum = (read: (metric: ProcessMetric) => number) =>
      measured.reduce((total, metric) => total + (read(metric) || 0), 0);
    const memoryMB = Math.round(sum(({ privateKB }) => privateKB) / 1024);
    const cpu = Math.round(sum((metric) => metric.cpu) * scale * 10) / 10;
    plugins[id] = { frames: pids.length, memoryMB, cpu, measurable };
    // A process shared by two plugins would otherwise enter the total twice.
    if (measurable) totalMB += memoryMB;
  }
  return { plugins, totalMB };
}

/** Only the memory of one plugin is the user's choice. */
export function normalizeLimits(raw: unknown): PluginLimits {
  // The cast checks nothing, and needn't: the result is taken from the list of choices, never from
  // the input. The text "600" equals no choice and gives the default of 300.
  const chosen = isRecord(raw) ? (raw.memoryMB as number) : undefined;
  const memoryMB = MEMORY_CHOICES.find((choice) => choice === chosen) ?? DEFAULT_MEMORY_MB;
  return { memoryMB, ...FIXED_LIMITS };
}

interface Watched {
  since: number;
  /** Without a break. */
  busySince?: number;
}

export interface Watchdog {
  /** Those that must be stopped now. */
  evaluate(sample: PluginResourceSample): PluginLimitViolation[];
}

export function createWatchdog({
  getLimits,
  now = Date.now,
}: {
  getLimits?(): unknown;
  now?(): number;
} = {}): Watchdog {
  // Lives from one evaluation to the next, since grace and busy time span many samples.
  const watched = new Map<string, Watched>();

  function judge(
    pluginId: string,
    { memoryMB, cpu, measurable }: PluginResources,
    limits: PluginLimits,
  ): PluginLimitViolation | undefined {
    const time = now();
    const state = watched.get(pluginId) ?? { since: time };
    watched.set(pluginId, state);
    // Load during the first ten seconds doesn't count as busy; memory is judged from the first
    // sample on.
    const isBusy =
      measurable && cpu > limits.cpuPercent && time - state.since >= limits.graceSeconds * 1000;
    // The first busy moment stays until a sample breaks the run. Sampled every 3 s at 95 percent
    // from time 0, a plugin is busy from 12 s and reported at 33 s, the first sample at least 20 s
    // later.
    if (isBusy) state.busySince ??= time;
    else delete state.busySince;
    // Exactly the limit is still allowed. Memory is named first when both limits are broken.
    if (measurable && memoryMB > limits.memoryMB) {
      return { pluginId, reason: "memory", value: memoryMB, limit: limits.memoryMB };
    }
    return state.busySince !== undefined && time - state.busySince >= limits.cpuSeconds * 1000
      ? { pluginId, reason: "cpu", value: cpu, limit: limits.cpuPercent }
      : undefined;
  }

  return {
    evaluate({ plugins }) {
      const limits = normalizeLimits(getLimits?.());
      // A plugin without a frame in this sample is forgotten, so it gets a new time of grace when
      // it comes back. A Map allows deleting while its keys are walked.
      for (const pluginId of watched.keys()) {
        if (!Object.hasOwn(plugins, pluginId)) watched.delete(pluginId);
      }
      const violations: PluginLimitViolation[] = [];
      const others: { pluginId: string; memoryMB: number }[] = [];
      for (const [pluginId, use] of Object.entries(plugins)) {
        const violation = judge(pluginId, use, limits);
        if (violation) violations.push(violation);
        else if (use.measurable) others.push({ pluginId, memoryMB: use.memoryMB });
      }
      // Plugins already reported are left out, as their memory is about to be freed. Four at 290
      // MB make 1160, over 1024, though none breaks a limit of 300 by itself.
      const value = others.reduce((total, { memoryMB }) => total + memoryMB, 0);
      if (value > limits.totalMB) {
        // Without a start value reduce throws on an empty list, but a sum above the limit proves
        // there is an entry. Of equals the earlier one stays, and one plugin at most is named per
        // round.
        const largest = others.reduce((most, use) => (use.memoryMB > most.memoryMB ? use : most));
        const { pluginId } = largest;
        violations.push({ pluginId, reason: "total", value, limit: limits.totalMB });
      }
      // One that runs again begins with a new time of grace.
      for (const { pluginId } of violations) watched.delete(pluginId);
      return violations;
    },
  };
}
