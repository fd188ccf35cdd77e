// Shows in the title bar, on the sync button and in the status bar what the sync is doing.

import { vrelkaAPI } from "../../bridge/page/api";
import { followStoredText, saveUntilClean } from "../../editor/page/open-text";
import { compactRelativeTime, formatRelativeTime } from "../../frame/page/format";
import { adoptStoredConfig, wikiSetting } from "../../frame/page/live-config";
import { followMovedEntries } from "../../frame/page/moved-entries";
import { refreshAll } from "../../frame/page/refresh";
import { els } from "../../frame/page/state";
import { countLabel, getDateLocale, t } from "../../i18n/page/i18n";
import type { SyncProgress, SyncStatus } from "../common/records";

const ONE_MINUTE = 60_000;
/**
 * This list and the two below must hold each class name that the matching appearance function can
 * return. replaceClass goes through the list alone, so a name that is not in it would be neither
 * set nor removed.
 */
const DOT_CLASSES = ["is-ok", "is-syncing", "is-undecided", "is-error", "is-offline"];
const BUTTON_CLASSES = ["syncing", "error", "conflicts", "ok"].map((name) => `sync-status-${name}`);
const BAR_CLASSES = ["is-active", "is-ok", "is-undecided", "has-error"];

interface Appearance {
  text: string;
  className: string;
}

/**
 * Null until the first status arrives. The title bar can be drawn without one, while the button
 * and the status bar wait for it.
 */
let lastSyncRuntimeStatus: SyncStatus | null = null;
const listeners = new Set<(status: SyncStatus) => void>();

/**
 * Subscribes before it asks for the present status, so that no update between the two is lost.
 * Each call adds another set of subscriptions and another timer, and nothing here ends them.
 */
export function followSyncStatus(): void {
  // Set by the first pushed status. The answer to getStatus may arrive after it and be older, and
  // is then dropped.
  let isNewerKnown = false;
  vrelkaAPI.syncApi.onStatusUpdate((status) => {
    isNewerKnown = true;
    applySyncStatus(status);
  });
  // The answer openNoteSaved goes out even when saving throws; the error travels on afterwards.
  vrelkaAPI.syncApi.onSaveOpenNote(async () => {
    try {
      await saveUntilClean();
    } finally {
      await vrelkaAPI.syncApi.openNoteSaved();
    }
  });
  vrelkaAPI.syncApi.getStatus().then(
    (status) => {
      if (!isNewerKnown) applySyncStatus(status);
    },
    () => {},
  );
  // "Just now" does not stay true.
  setInterval(relabelSync, ONE_MINUTE);
}

/** Answers what ends it. */
export function onSyncStatus(listener: (status: SyncStatus) => void): () => void {
  // A listener first hears of the next status, not of the present one. As this is a set, the same
  // function added twice is called once, and one removal ends both.
  listeners.add(listener);
  return () => listeners.delete(listener);
}

/**
 * The status is stored first because the drawing functions take no argument and read it from the
 * module. A status without changed files ends after the labels; otherwise the open text and the
 * views follow.
 */
export function applySyncStatus(status: SyncStatus): void {
  lastSyncRuntimeStatus = status;
  for (const listener of listeners) listener(status);
  updateTitlebarSync();
  relabelSync();
  if (!status.filesChanged) return;
  const { moved = [] } = status;
  followMovedEntries(moved);
  // The views are drawn again only after followStoredText has finished. If it fails, refreshAll is
  // skipped and the error is logged below.
  const drawn = followStoredText().then(refreshAll);
  // The stored configuration is adopted only when entries have moved, alongside the redraw and not
  // after it. With nothing moved, the first element is the plain value false, which Promise.all
  // accepts. The caller does not wait for any of this.
  Promise.all([moved.length > 0 && adoptStoredConfig(), drawn]).catch((error) => {
    console.error("[Vrelka Wiki] Ansicht nach dem Abgleich nicht aktualisiert:", error);
  });
}

/**
 * Works without a status as well: the dot then shows offline, with a text that depends on whether
 * an address is set.
 */
export function updateTitlebarSync(): void {
  const { className, text } = titlebarAppearance(lastSyncRuntimeStatus);
  const hint = t("app.sync.openSettings");
  replaceClass(els.titlebarSyncDot, DOT_CLASSES, className);
  els.titlebarSyncStatus.title = `${text} — ${hint}`;
  const label = t("app.sync.statusAria", { title: text, hint });
  els.titlebarSyncStatus.setAttribute("aria-label", label);
}

/** The button and the status bar, in the current language. */
export function relabelSync(): void {
  const status = lastSyncRuntimeStatus;
  if (!status) return;
  const button = buttonAppearance(status);
  replaceClass(els.btnSync, BUTTON_CLASSES, button.className);
  els.btnSync.title = button.text;
  els.btnSync.setAttribute("aria-label", button.text);
  const bar = barAppearance(status);
  replaceClass(els.globalStatusSync, BAR_CLASSES, bar.className);
  // Screen readers would read an unchanged text again.
  if (els.globalStatusSync.textContent !== bar.text) els.globalStatusSync.textContent = bar.text;
}

/**
 * The order of the checks is the order of precedence. Missing files need a decision and come
 * before any state. A running sync, an error or conflicts come before the settings, and a blank
 * address comes before an earlier success.
 */
function titlebarAppearance(status: SyncStatus | null): Appearance {
  if (status?.missingFiles) {
    return { className: "is-undecided", text: t("app.ui.syncPillDecision") };
  }
  if (status?.state === "syncing") return { className: "is-syncing", text: t("app.sync.syncing") };
  if (status?.state === "error") return { className: "is-error", text: t("app.sync.error") };
  if (status?.state === "conflicts") {
    return { className: "is-undecided", text: t("app.sync.conflicts") };
  }
  // An address of nothing but spaces counts as not configured.
  if (!wikiSetting("sync").url.trim()) {
    return { className: "is-offline", text: t("app.sync.notConfigured") };
  }
  if (!status?.lastSyncAt) {
    return { className: "is-offline", text: t("app.sync.neverThisSession") };
  }
  const when = formatRelativeTime(status.lastSyncAt);
  return { className: "is-ok", text: t("app.sync.lastOk", { when }) };
}

/**
 * With missing files the button borrows the look of conflicts and shows lastError as its text,
 * whatever the state is.
 */
function buttonAppearance(status: SyncStatus): Appearance {
  const { state, lastError, conflictCount, lastSyncAt, missingFiles } = status;
  if (missingFiles) return { className: "sync-status-conflicts", text: lastError ?? "" };
  // Used as it is only for the three states tested below. Any other state gets the success class
  // or, without a sync time, no class at all.
  const className = `sync-status-${state}`;
  if (state === "syncing") return { className, text: t("app.syncBtn.syncing") };
  if (state === "error") {
    return { className, text: t("app.syncBtn.failed", { error: lastError ?? "" }) };
  }
  if (state === "conflicts") {
    return { className, text: t("app.syncBtn.conflicts", { count: conflictCount }) };
  }
  if (!lastSyncAt) return { className: "", text: t("app.syncBtn.settings") };
  const when = formatRelativeTime(lastSyncAt);
  return { className: "sync-status-ok", text: t("app.syncBtn.lastOk", { when }) };
}

/** Says no more than that the last sync went well: both sides may differ again. */
function barAppearance(status: SyncStatus): Appearance {
  // The same precedence as on the button, but an address is not asked for. Before the first sync
  // the bar has neither class nor text.
  const { state, conflictCount, lastSyncAt, progress, missingFiles } = status;
  if (missingFiles) {
    const count = t("app.ui.syncPillDecision");
    return { className: "is-undecided", text: t("app.syncBar.conflicts", { count }) };
  }
  if (state === "syncing") {
    const text = progress ? syncProgressText(progress) : t("app.syncBar.syncing");
    return { className: "is-active", text };
  }
  if (state === "error") return { className: "has-error", text: t("app.syncBar.failed") };
  if (state === "conflicts") {
    const [one, many] = [t("app.syncBar.conflictOne"), t("app.syncBar.conflictMany")];
    // The whole counted phrase fills the count placeholder, just as the decision text does for
    // missing files.
    const count = countLabel(conflictCount, one, many);
    return { className: "is-undecided", text: t("app.syncBar.conflicts", { count }) };
  }
  if (!lastSyncAt) return { className: "", text: "" };
  const when = compactRelativeTime(lastSyncAt);
  return { className: "is-ok", text: t("app.syncBar.lastSynced", { when }) };
}

/**
 * Both numbers are grouped as the date locale has it: with "de-DE", 1200 of 5000 gives "1.200" and
 * "5.000".
 */
export function syncProgressText({ done, total }: SyncProgress): string {
  const [doneText, totalText] = [done, total].map((count) => count.toLocaleString(getDateLocale()));
  return t("app.syncBar.progress", { done: doneText, total: totalText });
}

/**
 * Removes the other names of the list and leaves classes outside it alone. An empty choice equals
 * no name and so clears them all.
 */
function replaceClass(element: Element, all: readonly string[], chosen: string): void {
  for (const name of all) element.classList.toggle(name, name === chosen);
}
