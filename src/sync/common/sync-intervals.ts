// The times between two automatic syncs that a user can choose.

/** The labels are keys of page texts, so that a list follows the language when it is built anew. */
export const SYNC_INTERVAL_OPTIONS = [
  { minutes: 5, label: "app.syncInterval.min5" },
  { minutes: 15, label: "app.syncInterval.min15" },
  { minutes: 30, label: "app.syncInterval.min30" },
  { minutes: 60, label: "app.syncInterval.hour1" },
  { minutes: 180, label: "app.syncInterval.hour3" },
  { minutes: 360, label: "app.syncInterval.hour6" },
  { minutes: 720, label: "app.syncInterval.hour12" },
  { minutes: 1440, label: "app.syncInterval.day1" },
  { minutes: 10080, label: "app.syncInterval.week1" },
] as const;

export const DEFAULT_SYNC_INTERVAL = 15;
