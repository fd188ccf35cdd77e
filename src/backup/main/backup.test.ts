import { randomBytes } from "node:crypto";
import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, test, vi } from "vitest";
import { tMain } from "../../i18n/main/i18n-main";
import type { ProjectConfig } from "../../wiki/common/records";
import { setUserDataFolder } from "../../wiki/main/app-state";
import { requireProjectConfig } from "../../wiki/main/project";
import { createTestWiki, type TestWiki } from "../../wiki/main/test-wiki";
import { finishBackupBeforeQuit, isBackupInProgress, maybeRunAutoBackup } from "./backup";
import { computeBackupStatus } from "./backup-status";

const validation = vi.hoisted(() => ({ neverEnds: false }));
vi.mock("./backup-validation", async (importOriginal) => {
  const original = await importOriginal<typeof import("./backup-validation")>();
  const validateExistingBackup: typeof original.validateExistingBackup = (...file) =>
    validation.neverEnds ? new Promise(() => {}) : original.validateExistingBackup(...file);
  return { ...original, validateExistingBackup };
});

const MONDAY = new Date(2024, 4, 13, 9);
const TUESDAY = new Date(2024, 4, 14, 0, 5);

let wiki: TestWiki;
let backups: string;
let config: ProjectConfig;

beforeEach(() => {
  validation.neverEnds = false;
  for (const method of ["log", "warn", "error"] as const)
    vi.spyOn(console, method).mockReturnValue();
  wiki = createTestWiki({ "Haus/Dach.md": "Ziegel" });
  const { path } = createTestWiki();
  setUserDataFolder(join(path, "profile"));
  backups = join(path, "backups");
  mkdirSync(backups);
  config = { backupPath: backups };
  wiki.write(".wiki-config.json", JSON.stringify(config));
});

test("a backup is made once a day, and by hand whenever it is wanted", async () => {
  expect(await backUp(MONDAY)).toMatchObject({ success: true, cleanupWarnings: 0 });
  const monday = `backup-${requireProjectConfig(wiki.path).wikiId}-2024-05-13.zip`;
  expect(zips()).toEqual([monday]);
  const later = new Date(2024, 4, 13, 23, 59);
  expect(await backUp(later)).toEqual({
    started: false,
    reason: "not-due",
    latestValidBackup: monday,
  });
  expect(await backUp(later, true)).toMatchObject({ success: true });
  expect(await backUp(later, true)).toMatchObject({ success: true });
  expect(await backUp(TUESDAY)).toMatchObject({ success: true });
  expect(zips().map((name) => name.slice(16))).toEqual([
    "2024-05-13-235900-1.zip",
    "2024-05-13-235900.zip",
    "2024-05-13.zip",
    "2024-05-14.zip",
  ]);
  expect(await status()).toMatchObject({
    lastSuccessAt: TUESDAY.toISOString(),
    nextScheduledAt: new Date(2024, 4, 15).toISOString(),
    consecutiveFailures: 0,
  });

  const newest = join(backups, zips().at(-1) as string);
  writeFileSync(newest, readFileSync(newest).subarray(100));
  expect(await status(), "after damage").toMatchObject({
    lastSuccessAt: new Date(2024, 4, 13).toISOString(),
  });
  expect(await backUp(TUESDAY), "in its place").toMatchObject({ filePath: newest, success: true });
});

test.each([
  ["not-configured", { backupPath: "" }],
  ["disabled", { backupIntervalDays: 0 }],
])("without need there is no backup: %s", async (reason, change) => {
  Object.assign(config, change);
  expect(await backUp(MONDAY)).toEqual({ started: false, reason });
  expect(await status()).toMatchObject({ lastErrorAt: null, nextScheduledAt: null });
});

test("a missing drive is counted and explained, and leaves no trace", async () => {
  await backUp(MONDAY);
  rmSync(backups, { recursive: true });
  for (const consecutiveFailures of [1, 2]) {
    const userMessage = tMain("err.backup.PATH_UNAVAILABLE");
    expect(await backUp(TUESDAY)).toMatchObject({ success: false, error: { userMessage } });
    expect(await status()).toMatchObject({
      consecutiveFailures,
      lastErrorUserMessage: userMessage,
    });
  }
  const lastKnown = { isFolderMissing: true, lastSuccessAt: MONDAY.toISOString() };
  expect(await status()).toMatchObject(lastKnown);
  mkdirSync(backups);
  expect(await status(), "empty mount point").toMatchObject(lastKnown);
  const userMessage = tMain("err.backup.targetMissing");
  expect(await backUp(TUESDAY), "empty mount point").toMatchObject({ error: { userMessage } });
  expect(readdirSync(backups)).toEqual([]);
});

test("there is one backup at a time, and the end of the application takes it back", async () => {
  await backUp(MONDAY);
  writeFileSync(join(wiki.path, "film.mp4"), randomBytes(8_000_000));
  const before = readdirSync(backups);
  const running = backUp(TUESDAY, true);
  expect(isBackupInProgress()).toBe(true);
  expect(await backUp(TUESDAY, true)).toEqual({ started: false, reason: "busy" });
  expect(await finishBackupBeforeQuit(0)).toEqual({ hadBackup: true, aborted: true });
  expect(await running).toMatchObject({ success: false, error: { code: "BACKUP_ABORTED" } });
  expect(readdirSync(backups)).toEqual(before);

  const next = backUp(TUESDAY);
  expect(await finishBackupBeforeQuit()).toEqual({ hadBackup: true, aborted: false });
  expect(await next).toMatchObject({ success: true });
  expect(await finishBackupBeforeQuit()).toEqual({ hadBackup: false, aborted: false });
});

test("the end of the application does not wait until old archives are read", async () => {
  await backUp(MONDAY);
  validation.neverEnds = true;
  const running = backUp(TUESDAY, true);
  expect(await finishBackupBeforeQuit()).toEqual({ hadBackup: true, aborted: false });
  expect(await running).toMatchObject({ success: true, cleanupWarnings: 0 });
  expect(zips()).toHaveLength(2);
});

function backUp(now: Date, force = false) {
  return maybeRunAutoBackup({ getCurrentProject: () => ({ path: wiki.path, config }) }, force, {
    now,
  });
}

const status = () => computeBackupStatus({ path: wiki.path, config });

const zips = () => readdirSync(backups).filter((name) => name.endsWith(".zip"));
