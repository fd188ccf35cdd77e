// Why a plugin was suspended, in words.
import { t } from "../../i18n/page/i18n";

/**
 * Pairs each reason for a suspension with the key of its text, which is translated only when asked
 * for.
 */
const REASONS = {
  memory: "app.plug.reasonMemory",
  cpu: "app.plug.reasonCpu",
  total: "app.plug.reasonTotal",
  messages: "app.plug.reasonMessages",
  size: "app.plug.reasonSize",
  requests: "app.plug.reasonRequests",
  slow: "app.plug.reasonSlow",
  flood: "app.plug.reasonFlood",
  limit: "app.plug.reasonLimit",
} as const;

export type SuspensionReason = keyof typeof REASONS;

/**
 * A reason unknown here, such as `disk`, gets the text of `limit`.
 */
export const suspensionText = (reason: SuspensionReason): string =>
  t(REASONS[reason] ?? REASONS.limit);
