// Memory and processor use of a process, as the kernel counts them.
import { readFile } from "node:fs/promises";

const PAGE_SIZE = 4096;
/** The kernel reports processor time in hundredths of a second to every program. */
const TICKS = 100;

export interface ProcessUsage {
  memory: number;
  /** Without what the process shares with others. */
  privateMemory: number;
  /** In percent of one processor, as if the machine had nothing else to do. */
  cpu: number;
}

interface ProcessorTimes {
  /** Of all threads, in seconds. */
  used: number;
  /** The main thread alone: a page's scripts run there. */
  main: number;
  /** How long it could have run, but had to leave the processors to others. */
  held: number;
}

/** Each call answers the processor share since the one before, and 0 the first time. */
export function createUsageMeter(): (pid: number) => Promise<ProcessUsage | undefined> {
  let last: { pid: number; times: ProcessorTimes; at: number } | undefined;
  return async (pid) => {
    let memory: string[];
    let times: ProcessorTimes;
    try {
      memory = (await readFile(`/proc/${pid}/statm`, "utf8")).split(" ");
      times = await readTimes(pid);
    } catch {
      return undefined;
    }
    const now = { pid, times, at: Date.now() };
    const before = last?.pid === pid ? last : now;
    last = now;
    return {
      memory: Number(memory[1]) * PAGE_SIZE,
      privateMemory: (Number(memory[1]) - Number(memory[2])) * PAGE_SIZE,
      cpu: shareOf(before.times, times, (now.at - before.at) / 1000),
    };
  };
}

async function readTimes(pid: number): Promise<ProcessorTimes> {
  const stat = await readFile(`/proc/${pid}/stat`, "utf8");
  // The name before these figures may hold blanks itself.
  const figures = stat.slice(stat.lastIndexOf(")") + 2).split(" ");
  // Not every kernel keeps them.
  const schedule = await readFile(`/proc/${pid}/schedstat`, "utf8").catch(() => "");
  const [main = 0, held = 0] = schedule.split(" ").map((nanoseconds) => Number(nanoseconds) / 1e9);
  return { used: (Number(figures[11]) + Number(figures[12])) / TICKS, main, held };
}

/** A page that never rests has its 100 %, however little the machine leaves it. */
export function shareOf(before: ProcessorTimes, now: ProcessorTimes, seconds: number): number {
  if (seconds <= 0) return 0;
  const main = now.main - before.main;
  const others = Math.max(0, now.used - before.used - main);
  const free = Math.max(main, seconds - (now.held - before.held));
  return ((free > 0 ? main / free : 0) + others / seconds) * 100;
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
