// The state of the backups and of the open tasks, beside the figures of whichever start page is shown.
// The tiles come when their data does and hold nothing up.
import { vrelkaAPI } from "../../bridge/page/api";
import { getBackupStatus, onBackupStatusUpdated } from "../../frame/page/backup";
import { runCommand } from "../../frame/page/commands";
import type { BackupStatus } from "../../frame/page/features";
import { compactRelativeTime } from "../../frame/page/format";
import { openSettingsWindow } from "../../frame/page/settings-opener";
import { t } from "../../i18n/page/i18n";
import {
  type DashboardStatusTile,
  placeStatusTile,
  statusTileElement,
} from "./status-tile-element";

const FAILURES_BEFORE_WARNING = 3;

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

const SOURCES: Record<TileKey, TileSource> = {
  backup: { request: getBackupStatus, describe: backupTile },
  tasks: { request: () => vrelkaAPI.pluginsApi.taskSummary(), describe: tasksTile },
};

/** They stand in a new page at once, so that drawing it again moves nothing. */
const lastAnswers = new Map<TileKey, unknown>();
const newestRequests = new Map<TileKey, Promise<unknown>>();
let followsBackups = false;

/** A start page calls this once its figures are in place. */
export function mountDashboardStatusTiles(): void {
  for (const key of ["backup", "tasks"] as const) {
    showTile(key);
    void refreshTile(key);
  }
  if (followsBackups) return;
  followsBackups = true;
  onBackupStatusUpdated(() => void refreshTile("backup"));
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

function backupTile({ consecutiveFailures = 0, lastSuccessAt }: BackupStatus): DashboardStatusTile {
  const tile = {
    key: "backup",
    title: t("home.backupTileTitle"),
    run: () => void openSettingsWindow("backup"),
  } as const;
  if (consecutiveFailures >= FAILURES_BEFORE_WARNING) {
    return { ...tile, value: "!", sub: t("home.backupTileFailed"), tone: "warn" };
  }
  if (!lastSuccessAt) return { ...tile, value: "–", sub: t("home.backupTileNone"), tone: "muted" };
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
