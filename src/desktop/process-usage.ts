// Memory and processor use of a process, as the kernel counts them.
import { readFile } from "node:fs/promises";

const PAGE_SIZE = 4096;
/** The kernel reports processor time in hundredths of a second to every program. */
const TICKS = 100;

export interface ProcessUsage {
  memory: number;
  /** Without what the process shares with others. */
  privateMemory: number;
  cpu: number;
}

/** Each call answers the processor share since the one before, and 0 the first time. */
export function createUsageMeter(): (pid: number) => Promise<ProcessUsage | undefined> {
  let last: { pid: number; used: number; at: number } | undefined;
  return async (pid) => {
    let memory: string[];
    let times: string[];
    try {
      memory = (await readFile(`/proc/${pid}/statm`, "utf8")).split(" ");
      const stat = await readFile(`/proc/${pid}/stat`, "utf8");
      // The name before these figures may hold blanks itself.
      times = stat.slice(stat.lastIndexOf(")") + 2).split(" ");
    } catch {
      return undefined;
    }
    const now = { pid, used: (Number(times[11]) + Number(times[12])) / TICKS, at: Date.now() };
    const before = last?.pid === pid ? last : now;
    last = now;
    const seconds = (now.at - before.at) / 1000;
    return {
      memory: Number(memory[1]) * PAGE_SIZE,
      privateMemory: (Number(memory[1]) - Number(memory[2])) * PAGE_SIZE,
      cpu: seconds > 0 ? ((now.used - before.used) / seconds) * 100 : 0,
    };
  };
}

type Usages = Map<number, ProcessUsage | undefined>;

/** For processes that come and go; each is measured by itself. */
export function createUsageMeters(): (pids: readonly number[]) => Promise<Usages> {
  let meters = new Map<number, ReturnType<typeof createUsageMeter>>();
  return async (pids) => {
    meters = new Map(pids.map((pid) => [pid, meters.get(pid) ?? createUsageMeter()]));
    const usages: Usages = new Map();
    for (const [pid, measure] of meters) usages.set(pid, await measure(pid));
    return usages;
  };
}
