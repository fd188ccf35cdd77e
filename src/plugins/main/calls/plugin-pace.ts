// Makes a plugin wait that asks for too much: its requests are begun one after another, and what they take
// from others is followed by a rest.
import { setTimeout as delay, setImmediate } from "node:timers/promises";
import { isRecord } from "../../../basics/common/objects";
import { tMain } from "../../../i18n/main/i18n-main";
import { PluginGateError } from "./plugin-services";

/** So many times as long as others had to wait. */
const REST = 3;
/** What the window needs at most for a message and for one code unit of it, in milliseconds. */
const MESSAGE_COST = 0.5;
const LENGTH_COST = 1 / 4096;
/** The same for one byte of a file. */
const BYTE_COST = 1 / 40_960;
/** So much rest may be put off, in milliseconds: who asks for much once in a while never waits. */
const MOST_PUT_OFF = 1000;

interface Line {
  /** Fulfilled when the request before has let the next one go. */
  isFree: Promise<void>;
  restsUntil: number;
}

export type PluginPace = ReturnType<typeof createPluginPace>;

export function createPluginPace() {
  const lines = new Map<string, Line>();

  function lineOf(pluginId: string): Line {
    const line = lines.get(pluginId) ?? { isFree: Promise.resolve(), restsUntil: 0 };
    lines.set(pluginId, line);
    return line;
  }

  function count(pluginId: string, time: number): void {
    const line = lineOf(pluginId);
    line.restsUntil = Math.max(line.restsUntil, performance.now()) + time * REST;
  }

  async function rest(line: Line): Promise<void> {
    const left = () => line.restsUntil - MOST_PUT_OFF - performance.now();
    // Others get their turn in any case.
    await setImmediate();
    while (left() > 0) await delay(left());
  }

  return {
    /** Fulfilled when the request may begin. It has to call the answered function for the next one. */
    async enter(pluginId: string): Promise<() => void> {
      const line = lineOf(pluginId);
      const before = line.isFree;
      let leave = () => {};
      line.isFree = new Promise((resolve) => {
        leave = resolve;
      });
      await before;
      if (lines.get(pluginId) === line) await rest(line);
      if (lines.get(pluginId) === line) return leave;
      leave();
      throw new PluginGateError("CANCELLED", tMain("err.pl.netCancelled"));
    },

    /** What still waits is refused. */
    forget: (pluginId: string): void => void lines.delete(pluginId),

    /** For what holds up the back end. */
    measure<Result>(pluginId: string, work: () => Result): Result {
      const began = performance.now();
      try {
        return work();
      } finally {
        count(pluginId, performance.now() - began);
      }
    },

    /** For what comes from the plugin's pages or goes there. */
    countMessage: (pluginId: string, message: unknown): void =>
      count(pluginId, MESSAGE_COST + lengthOf(message) * LENGTH_COST),

    countBytes: (pluginId: string, size: number): void =>
      count(pluginId, MESSAGE_COST + size * BYTE_COST),

    /** After something that took so many milliseconds. */
    rest(pluginId: string, time = 0): Promise<void> {
      count(pluginId, time);
      return rest(lineOf(pluginId));
    },
  };
}

/** About that of the JSON text, which is only written where no long text stands alone. */
export function lengthOf(message: unknown): number {
  const parts = isRecord(message) ? Object.values(message) : [message];
  return parts.reduce<number>(
    (sum, part) => sum + (typeof part === "string" ? part : (JSON.stringify(part) ?? "")).length,
    0,
  );
}
