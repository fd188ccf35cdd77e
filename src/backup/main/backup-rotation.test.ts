/*
 * Tests how backups are named, sorted, thinned out and deleted. Pruning and the search for the
 * newest backup look into the files, so one real archive is zipped before the tests and copied
 * under the names a test needs. The retention rules work on names, dates and sizes alone; their
 * tests pass lists made by the helpers at the end.
 */
import { copyFileSync, mkdirSync, readdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { createTestWiki } from "../../wiki/main/test-wiki";
import {
  backupFileNameFor,
  compareBackups,
  localCalendarDay,
  manualBackupPath,
  parseBackupDate,
  parseBackupScope,
} from "./backup-names";
import { findLatestValidBackup, pruneOldBackups, tieredKeepSet } from "./backup-rotation";
import { zipProjectTo } from "./wiki-archive";

const SCOPE = "1a2b3c4d";
const NOW = new Date(2024, 4, 15, 14, 30, 5);
let archive: string;
let removeArchive: () => void;

beforeAll(async () => {
  const wiki = createTestWiki({ ".wiki-config.json": "{}" }, (remove) => {
    removeArchive = remove;
  });
  archive = join(wiki.path, "archive.zip");
  await zipProjectTo(wiki.path, archive);
});
afterAll(() => removeArchive());

// The number is the day of the month read from the name, null for a refused name: an upper-case
// scope, a suffix without a time, 30 February, the year 0099, or text after the extension.
test.each([
  ["backup-2024-05-01.zip", null, 1],
  ["backup-1a2b3c4d-2024-05-01-143005-12.zip", SCOPE, 1],
  ["backup-1A2B3C4D-2024-05-01.zip", null, null],
  ["backup-2024-05-01-1.zip", null, null],
  ["backup-2024-02-30.zip", null, null],
  ["backup-0099-01-01.zip", null, null],
  ["backup-2024-05-01.zip.tmp-12", null, null],
])("%s is a backup of the wiki %s", (fileName, scope, day) => {
  expect(parseBackupDate(fileName)?.getDate() ?? null).toBe(day);
  expect(parseBackupScope(fileName)).toBe(scope);
});

test("a manual backup never takes a name that exists, and comes after the automatic one", () => {
  const { path } = createTestWiki();
  const names = [backupFileNameFor(NOW, SCOPE)];
  for (let count = 0; count < 3; count += 1) {
    const made = manualBackupPath(path, NOW, SCOPE);
    // The empty file occupies the name and pushes the next call on: the times end in 143005,
    // 143005-1, 143005-2.
    writeFileSync(made, "");
    names.push(made.slice(path.length + 1));
  }
  expect(names.at(-1)).toBe("backup-1a2b3c4d-2024-05-15-143005-2.zip");
  const named = names.map((fileName) => ({ fileName, backupDate: NOW }));
  expect(named.toReversed().sort(compareBackups)).toEqual(named);
});

test("old backups thin out by days, weeks and months", () => {
  // At 100 KiB each, none passes the limit for large backups, so that rule adds nothing here.
  const backups = series(new Date(2023, 0, 1), NOW, () => 100 * 1024);
  const kept = [...tieredKeepSet(backups, localCalendarDay(NOW))].sort();
  const months = kept.filter((name) => name < "backup-2024-04-14");
  // 400 days reach back to 11 April 2023, which gives twelve month ends up to March 2024. The
  // other twelve are the newest seven, 9 to 15 May, the Sundays 14, 21 and 28 April and 5 May, and
  // 30 April as a month's end.
  expect(kept).toHaveLength(24);
  expect(months[0]).toBe("backup-2023-04-30.zip");
  expect(months.at(-1)).toBe("backup-2024-03-31.zip");
  expect(kept.slice(months.length).map((name) => name.slice(12, 17))).toEqual(
    "04-14 04-21 04-28 04-30 05-05 05-09 05-10 05-11 05-12 05-13 05-14 05-15".split(" "),
  );
});

test("the last large backups stay for a month after a wiki was emptied", () => {
  const emptied = new Date(2024, 4, 10);
  const size = (day: Date) => (day <= emptied ? 5_000_000 : 10_000);
  const largeAfter = (today: Date) => {
    const kept = tieredKeepSet(series(new Date(2024, 0, 1), today, size), localCalendarDay(today));
    return [...kept].filter((name) => /2024-05-(08|09|10)/.test(name)).length;
  };
  // Thirty daily backups back from 25 May reach 26 April, so the large ones still set the measure
  // and the newest three stay. Back from 9 June they end at 11 May, the first small day, and the
  // rule keeps nothing.
  expect(largeAfter(new Date(2024, 4, 25))).toBe(3);
  expect(largeAfter(new Date(2024, 5, 9))).toBe(0);
});

test("many manual backups of one day leave the days before it alone", () => {
  const today = Array.from({ length: 20 }, (_, suffix) =>
    backup(backupFileNameFor(NOW, null, { withTime: true, suffix })),
  );
  const before = series(new Date(2024, 4, 9), new Date(2024, 4, 15), () => 1);
  const kept = tieredKeepSet([...before, ...today], localCalendarDay(NOW));
  expect(before.every(({ fileName }) => kept.has(fileName))).toBe(true);
  // The seven newest are all manual, suffixes 13 to 19. The automatic one of 15 May stays for its
  // day, as do the six before it: 7 + 7 = 14.
  expect(kept.size).toBe(before.length + 7);
});

test("the newest valid backup of the wiki counts, and only valid ones are ever deleted", async () => {
  vi.spyOn(console, "warn").mockReturnValue();
  const { path } = createTestWiki();
  const old = `backup-${SCOPE}-2020-01-01.zip`;
  const valid = [old, ...[12, 13, 14].map((day) => `backup-${SCOPE}-2024-05-${day}.zip`)];
  const future = `backup-${SCOPE}-2024-05-16.zip`;
  const ofOthers = ["backup-2020-01-01.zip", "backup-99999999-2020-01-01.zip", "Urlaub.zip"];
  for (const name of [...valid, future, ...ofOthers]) copyFileSync(archive, join(path, name));
  const damaged = [`backup-${SCOPE}-2020-01-02.zip`, `backup-${SCOPE}-2024-05-15.zip`];
  for (const name of damaged) writeFileSync(join(path, name), "halb");
  mkdirSync(join(path, `backup-${SCOPE}-2020-01-03.zip`));
  const present = readdirSync(path);

  const scope = { now: NOW, scopeId: SCOPE };
  // Passes over the damaged file of 15 May and takes the 14th; 16 May lies in the future and is no
  // candidate.
  expect(await findLatestValidBackup(path, scope)).toMatchObject({ fileName: valid.at(-1) });
  expect(await findLatestValidBackup(join(path, "fehlt"), scope)).toBeNull();

  expect(await pruneOldBackups(path, 14, { ...scope, tiered: true }), "few ones").toEqual([]);
  expect(readdirSync(path)).toEqual(present);
  expect(await pruneOldBackups(path, 3, scope)).toEqual([]);
  expect(readdirSync(path)).toEqual(present.filter((name) => name !== old));
  // Zero is no usable count and falls back to 14, so the three valid ones left stay.
  await pruneOldBackups(path, 0, scope);
  expect(readdirSync(path)).toEqual(present.filter((name) => name !== old));
});

test("a backup that changes after its check stays, and so do all later ones", async () => {
  vi.spyOn(console, "error").mockReturnValue();
  const { path } = createTestWiki();
  const names = [1, 2, 3].map((day) => `backup-2024-05-0${day}.zip`);
  for (const name of names) copyFileSync(archive, join(path, name));
  const signal = {
    // Asked before each check, so the first backup is replaced after its own.
    get aborted() {
      copyFileSync(archive, join(path, names[0] as string));
      return false;
    },
    // Never reports an abort, which leaves each race to the check of the archive.
    addEventListener() {},
  } as unknown as AbortSignal;
  const outcome = await pruneOldBackups(path, 1, { now: NOW, signal });
  expect(outcome).toMatchObject([
    { fileName: names[0], error: { code: "BACKUP_ROTATION_CHANGED" } },
  ]);
  // The second backup was due for deletion too, but the first failure ends the run.
  expect(readdirSync(path)).toEqual(names);
});

function series(from: Date, to: Date, sizeOf: (day: Date) => number) {
  const days = localCalendarDay(to) - localCalendarDay(from);
  // Both ends count: 9 to 15 May gives 6 + 1 = 7. Days past a month's end roll over into the next
  // month.
  return Array.from({ length: days + 1 }, (_, index) => {
    const day = new Date(from.getFullYear(), from.getMonth(), from.getDate() + index);
    return backup(backupFileNameFor(day), sizeOf(day));
  });
}

function backup(fileName: string, size = 1) {
  return { fileName, backupDate: parseBackupDate(fileName) ?? NOW, stat: { size } };
}
