// The state of the backups and of the open tasks, beside the figures of whichever start page is shown.
// The tiles come when their data does and hold nothing up.

import type { BackupStatus } from "../../backup/common/channels";
import { escapeHtml } from "../../basics/common/escape-html";
import { vrelkaAPI } from "../../bridge/page/api";
import { element, makeKeyboardActivatable } from "../../frame/page/element";
import { compactRelativeTime } from "../../frame/page/format";
import { runCommand } from "../../frame/page/menus/commands";
import { openSettingsWindow } from "../../frame/page/settings-opener";
import { t } from "../../i18n/page/i18n";
import { D4_ICONS, renderDashboardIcon } from "../common/dashboard-icons";

interface DashboardStatusTile {
  key: "backup" | "tasks";
  title: string;
  value: string;
  sub: string;
  tone: "ok" | "warn" | "muted";
  run: () => void;
}

interface DashboardTaskSummary {
  available: boolean;
  open: number;
  overdue: number;
  /** The counts are then the least there can be. */
  truncated: boolean;
}

interface TileSource {
  request: () => Promise<unknown>;
  /** Null when there is nothing to tell. */
  describe: (answer: never) => DashboardStatusTile | null;
}

type TileKey = DashboardStatusTile["key"];

const FAILURES_BEFORE_WARNING = 3;

const SOURCES: Record<TileKey, TileSource> = {
  backup: { request: () => vrelkaAPI.getBackupStatus(), describe: backupTile },
  tasks: { request: () => vrelkaAPI.pluginsApi.taskSummary(), describe: tasksTile },
};

/** They stand in a new page at once, so that drawing it again moves nothing. */
const lastAnswers = new Map<TileKey, unknown>();
const newestRequests = new Map<TileKey, Promise<unknown>>();
let followsBackups = false;

/** Where a design has its figures, and how a tile looks there. */
const HOSTS: [selector: string, build: (tile: DashboardStatusTile) => HTMLElement][] = [
  [".dashboard-wrap .stats-widget", classicTile],
  [".d4-dash-kpi-grid", design4Tile],
  [".d2-dash-stats", design2Tile],
];

/** A start page calls this once its figures are in place. */
export function mountDashboardStatusTiles(): void {
  for (const key of ["backup", "tasks"] as const) {
    showTile(key);
    void refreshTile(key);
  }
  if (followsBackups) return;
  followsBackups = true;
  vrelkaAPI.onBackupStatusUpdated(() => void refreshTile("backup"));
}

/** Of several requests the newest counts, in whatever order they are answered. */
async function refreshTile(key: TileKey): Promise<void> {
  const request = SOURCES[key].request();
  newestRequests.set(key, request);
  const answer = await request.catch(() => null);
  if (newestRequests.get(key) !== request) return;
  lastAnswers.set(key, answer);
  showTile(key);
}

function showTile(key: TileKey): void {
  const answer = lastAnswers.get(key);
  const tile = answer ? SOURCES[key].describe(answer as never) : null;
  if (tile) placeStatusTile(tile);
  else statusTileElement(key)?.remove();
}

function backupTile(status: BackupStatus): DashboardStatusTile {
  const { consecutiveFailures, lastSuccessAt, isFolderMissing } = status;
  const tile = {
    key: "backup",
    title: t("home.backupTileTitle"),
    run: () => void openSettingsWindow("backup"),
  } as const;
  if (consecutiveFailures >= FAILURES_BEFORE_WARNING) {
    return { ...tile, value: "!", sub: t("home.backupTileFailed"), tone: "warn" };
  }
  if (!lastSuccessAt) {
    // Nobody knows what lies in a folder that is away.
    const sub = t(isFolderMissing ? "home.backupTileFolderMissing" : "home.backupTileNone");
    return { ...tile, value: "–", sub, tone: "muted" };
  }
  const sub = t("home.backupTileOk", { when: compactRelativeTime(lastSuccessAt) });
  return { ...tile, value: "✓", sub, tone: "ok" };
}

function tasksTile(summary: DashboardTaskSummary): DashboardStatusTile | null {
  const { available, open, overdue, truncated } = summary;
  if (!available) return null;
  const isLate = overdue > 0;
  return {
    key: "tasks",
    title: t("home.tasksTileTitle"),
    value: truncated ? `${open}+` : String(open),
    sub: isLate ? t("home.tasksTileOverdue", { count: overdue }) : t("home.tasksTileNoneOverdue"),
    tone: isLate ? "warn" : "ok",
    run: () => void runCommand("plugin:aufgaben-kalender:open"),
  };
}

const statusTileElement = (key: DashboardStatusTile["key"]): HTMLElement | null =>
  document.getElementById(`dashStatus-${key}`);

/** Does nothing where no figures are shown. The backups stand before the tasks. */
function placeStatusTile(tile: DashboardStatusTile): void {
  for (const [selector, build] of HOSTS) {
    const host = document.querySelector(selector);
    if (!host) continue;
    const made = build(tile);
    made.id = `dashStatus-${tile.key}`;
    made.classList.add(`is-${tile.tone}`);
    made.addEventListener("click", tile.run);
    const shown = statusTileElement(tile.key);
    // An unchanged tile may be under the pointer.
    if (shown?.isEqualNode(made)) return;
    if (shown) shown.replaceWith(made);
    else host.insertBefore(made, tile.key === "backup" ? statusTileElement("tasks") : null);
    return;
  }
}

function classicTile({ key, title, value, sub }: DashboardStatusTile): HTMLElement {
  const tile = element("button", { type: "button", class: "stat-chip stat-chip-status" });
  tile.innerHTML = [
    `<span class="stat-num">${escapeHtml(value)}</span>`,
    `<span class="stat-label">${renderDashboardIcon(key)}${escapeHtml(title)}</span>`,
    `<span class="stat-chip-sub">${escapeHtml(sub)}</span>`,
  ].join("");
  return tile;
}

function design4Tile({ key, title, value, sub, tone }: DashboardStatusTile): HTMLElement {
  const tile = element("div", { class: "d4-kpi-card interactive d4-kpi-status" });
  const careTone = tone === "warn" ? "care warning" : "care";
  const valueTone = { ok: " green", warn: " warning", muted: "" }[tone];
  const icon = key === "backup" ? D4_ICONS.shieldCheck : D4_ICONS.document;
  tile.innerHTML = [
    `<div class="d4-kpi-top"><span>${escapeHtml(title)}</span>`,
    `<span class="d4-kpi-icon-box ${key === "backup" ? careTone : "notes"}">${icon}</span></div>`,
    `<div class="d4-kpi-value${valueTone}">${escapeHtml(value)}</div>`,
    `<div class="d4-kpi-sub">${escapeHtml(sub)}</div>`,
  ].join("");
  makeKeyboardActivatable(tile, { role: "button" });
  return tile;
}

function design2Tile({ key, title, value, sub }: DashboardStatusTile): HTMLElement {
  const tile = element("button", { type: "button", class: "d2-dash-stat-link" });
  const bold = (text: string) => element("b", {}, text);
  if (key === "backup") tile.append(`${title} `, bold(sub));
  else tile.append(bold(value), ` ${title} `, element("span", { class: "d2-dash-stat-sub" }, sub));
  return tile;
}
