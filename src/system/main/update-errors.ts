// Tells the user what kind of failure stopped an update.
import { tMain } from "../../i18n/main/i18n-main";
import type { UpdateErrorCategory, UpdateStatus } from "../common/update-status";

/**
 * Where the failure happened, as opposed to the category, which says why.
 */
export type UpdateStage = NonNullable<UpdateStatus["errorType"]>;

/**
 * The satisfies clause demands a message for each category, while as const keeps the literal keys
 * that tMain takes.
 */
export const UPDATE_ERROR_MESSAGE_KEYS = {
  unavailable: "err.update.unavailable",
  full: "err.system.full",
  integrity: "err.update.integrity",
  permission: "err.update.permission",
  network: "err.update.network",
  server: "err.update.server",
  http: "err.update.http",
  download: "err.update.download",
  install: "err.update.install",
  check: "err.update.checkFailed",
} as const satisfies Record<UpdateErrorCategory, string>;

/** The first that fits counts. */
const CATEGORIES: [UpdateErrorCategory, RegExp][] = [
  ["full", /enospc|edquot/],
  ["integrity", /checksum|signature|sha-?512|digest|integrity|corrupt|beschädigt|too-large/],
  ["permission", /eacces|eperm|erofs|permission|access denied|not permitted|read-?only/],
  ["network", /^network|enotfound|eai_again|err_internet_disconnected|network is unreachable/],
  ["network", /offline|net::err_|socket hang up|timed?[- ]?out|connection reset|econnre/],
  ["server", /^http (?:429|50[234])/],
  [
    "server",
    /^(?=.*(?:github|codeberg)).*(?:unavailable|reachable|rate limit|api|50[234]|gateway)/,
  ],
  ["http", /http|status code|response status/],
];

/**
 * Spread into a status when a new attempt begins, so that no part of an earlier failure stays
 * behind.
 */
export const NO_UPDATE_ERROR = {
  errorType: null,
  errorMessage: null,
  errorDetails: null,
  errorCategory: null,
} satisfies Partial<UpdateStatus>;

/**
 * Reduces an error to lower-case text without addresses and quoted paths, then takes the first
 * matching category. For "EACCES: open '/home/offline/x'" the path is cut, so "offline" can't make
 * it a network failure and "eacces" gives permission.
 */
export function translateUpdateError(error: unknown, stage: UpdateStage = "check") {
  // Copes with whatever was thrown: a plain string has neither property and becomes the message
  // itself, and null becomes the text "null".
  const { code = "", message = String(error) } = (error ?? {}) as {
    code?: unknown;
    message?: string;
  };
  // A numeric code such as 23 is left out of the text, and so is one that the message already
  // contains. Code "ECONNRESET" with message "aborted" becomes "ECONNRESET aborted", which the
  // network pattern then finds.
  const isNamed = typeof code !== "string" || message.includes(code);
  const details = isNamed ? message : `${code} ${message}`;
  // Addresses and paths may hold any of the words.
  const text = details.replace(/\b\w+:\/\/\S+|'[^']*'/g, "").toLowerCase();
  const found = CATEGORIES.find(([, pattern]) => pattern.test(text));
  // Without a match the stage itself serves as category, so an unknown failure while loading is
  // told as "download". The stage "unavailable" wins over any match.
  const type = stage === "unavailable" ? stage : (found?.[0] ?? stage);
  return { type, message: tMain(UPDATE_ERROR_MESSAGE_KEYS[type]), details };
}

/** What the status says of a failure. */
export function updateError(error: unknown, stage: UpdateStage) {
  // The stage goes into errorType and the cause into errorCategory: a full disk while loading
  // gives "download" and "full".
  const { type, message, details } = translateUpdateError(error, stage);
  return {
    errorType: stage,
    errorMessage: message,
    errorDetails: details,
    errorCategory: type,
  } satisfies Partial<UpdateStatus>;
}
