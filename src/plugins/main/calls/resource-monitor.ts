// Measures the pages of plugins every few seconds and tells the main window which plugin must end.
import { sendEvent } from "../../../bridge/main/window-bridge";
import type { Shell } from "../../../shell/main/shell";
import { readAppState, writeAppState } from "../../../wiki/main/app-state";
import type { PluginLimits, PluginResourceReport } from "../../common/records";
import {
  aggregate,
  createWatchdog,
  EMPTY_SAMPLE,
  MEMORY_CHOICES,
  normalizeLimits,
} from "./plugin-resources";

const INTERVAL = 3000;
/**
 * Two intervals: a report takes its own sample when a round has been missed.
 */
const STALE_AFTER = 6000;

export interface ResourceMonitor {
  report(): Promise<PluginResourceReport>;
  /** Nothing for a value that is no choice. */
  setMemoryLimit(memoryMB: unknown): PluginLimits | undefined;
}

export function startResourceMonitor(shell: Shell): ResourceMonitor {
  let limits: PluginLimits | undefined;
  // Time 0 makes a first report measure if no round has run yet.
  let last = { time: 0, sample: EMPTY_SAMPLE };
  // The stored choice is read once and then kept. The watchdog asks here at every evaluation, so a
  // new limit holds from the next round on.
  const getLimits = () => {
    limits ??= normalizeLimits(readAppState().pluginLimits);
    return limits;
  };
  const watchdog = createWatchdog({ getLimits });

  async function takeSample() {
    // Without a window, or when asking it fails, the sample is empty and the watchdog forgets
    // every plugin.
    const pages = (await shell.mainWindow?.childPages().catch(() => undefined)) ?? [];
    // An unknown process gets pid 0 in the metrics, which aggregate never looks up. Memory is
    // divided by 1024 here and again there: 314,572,800 becomes 307,200 KB, then 300 MB.
    const sample = aggregate(
      pages.map(({ address, process }) => ({ url: address, osPid: process })),
      pages.map(({ process, memory, cpu }) => ({
        pid: process ?? 0,
        privateKB: memory / 1024,
        cpu,
      })),
      undefined,
      1,
    );
    last = { time: Date.now(), sample };
    return sample;
  }

  async function watch() {
    for (const violation of watchdog.evaluate(await takeSample())) {
      sendEvent(shell.mainWindow, "plugins:limitExceeded", violation);
    }
  }
  // A failed round is logged and the next one still comes. The timer doesn't keep the process
  // alive.
  setInterval(() => {
    watch().catch((error) => console.error("[Vrelka Wiki] Ressourcen-Wächter:", error));
  }, INTERVAL).unref();

  return {
    async report() {
      if (Date.now() - last.time > STALE_AFTER) await takeSample();
      return { ...last.sample, limits: getLimits(), memoryChoices: [...MEMORY_CHOICES] };
    },
    setMemoryLimit(memoryMB) {
      // The comparison is strict, so the text "600" is refused and nothing is written.
      if (!MEMORY_CHOICES.includes(memoryMB as number)) return undefined;
      // Saved first: if writing throws, the old limits stay in force.
      writeAppState({ pluginLimits: { memoryMB } });
      limits = normalizeLimits({ memoryMB });
      return limits;
    },
  };
}
