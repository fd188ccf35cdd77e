// Keeps plugins from pressing the user: one question at a time, so many an hour, and a pause after
// several refusals. In memory only.
import { PluginGateError } from "../calls/plugin-services";

const HOUR = 60 * 60_000;

export const DEFAULT_PROPOSAL_LIMITS = Object.freeze({
  denialsBeforePause: 3,
  pauseMs: 10 * 60_000,
});

export interface LimitMessages {
  pending: string;
  denied: string;
  tooMany: string;
}

export function createProposalLimits({
  perHour,
  denialsBeforePause,
  pauseMs,
  now,
  messages,
}: {
  perHour: number;
  denialsBeforePause: number;
  pauseMs: number;
  now(): number;
  messages(): LimitMessages;
}) {
  const pending = new Set<string>();
  const history = new Map<string, number[]>();
  const quickHistory = new Map<string, number[]>();
  const denials = new Map<string, { count: number; pausedUntil: number }>();

  // A time exactly one hour old no longer counts, and a plugin without entries gives an empty
  // list.
  const lastHour = (times: Map<string, number[]>, pluginId: string) =>
    (times.get(pluginId) ?? []).filter((time) => time > now() - HOUR);

  function refuseWhilePending(pluginId: string): void {
    if (pending.has(pluginId)) throw new PluginGateError("TOO_MANY_REQUESTS", messages().pending);
  }

  return {
    refuseWhilePending,
    isPending: (pluginId: string) => pending.has(pluginId),

    /** Counts the proposal, whatever becomes of it, unless a limit refuses it. */
    admit(pluginId: string): void {
      refuseWhilePending(pluginId);
      // The pause is looked at before the hourly count, and a refused proposal is never written to
      // the history.
      if ((denials.get(pluginId)?.pausedUntil ?? 0) > now()) {
        throw new PluginGateError("DENIED_RECENTLY", messages().denied);
      }
      const recent = lastHour(history, pluginId);
      if (recent.length >= perHour) throw new PluginGateError("RATE_LIMITED", messages().tooMany);
      // Storing the filtered list drops expired times, so it never grows beyond `perHour` entries.
      history.set(pluginId, [...recent, now()]);
    },

    /** Small changes that pass without a question have a limit of their own. */
    countQuick(pluginId: string, count: number, most: number): void {
      const recent = lastHour(quickHistory, pluginId);
      // All or nothing: with `most` at 5 and 4 already counted, a batch of 2 makes 6 and is
      // refused without being recorded, while a single change makes 5 and passes.
      if (recent.length + count > most) {
        throw new PluginGateError("RATE_LIMITED", messages().tooMany);
      }
      quickHistory.set(pluginId, [...recent, ...new Array<number>(count).fill(now())]);
    },

    async whilePending<Result>(pluginId: string, wait: () => Promise<Result>): Promise<Result> {
      // Marked before `wait` starts and cleared even when it rejects, or the plugin would stay
      // refused. Nothing is refused here; that is up to `admit` or `refuseWhilePending`.
      pending.add(pluginId);
      try {
        return await wait();
      } finally {
        pending.delete(pluginId);
      }
    },

    countDenial(pluginId: string): void {
      const { count, pausedUntil } = denials.get(pluginId) ?? { count: 0, pausedUntil: 0 };
      // With `denialsBeforePause` at 3, two denials only count; the third finds 2 + 1 >= 3, starts
      // the pause and sets the count back to 0. The count doesn't fade with time.
      const isOver = count + 1 >= denialsBeforePause;
      const next = isOver
        ? { count: 0, pausedUntil: now() + pauseMs }
        : { count: count + 1, pausedUntil };
      denials.set(pluginId, next);
    },

    // Ends a running pause too, as both are kept in one entry.
    forgetDenials: (pluginId: string) => void denials.delete(pluginId),
  };
}
