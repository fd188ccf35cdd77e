/*
 * Runs the checks of the backup folder against real folders, links and files in a temporary place.
 * Each test gets a new wiki and a profile path of its own, so that a success recorded by one test
 * does not reach the next. Choosing a folder may create it, while the check before a backup leaves
 * a missing one missing, and the tests hold these two apart.
 */
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  realpathSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { tMain } from "../../i18n/main/i18n-main";
import { setUserDataFolder, writeAppState } from "../../wiki/main/app-state";
import {
  BACKUP_TARGET_MARKER,
  cleanupStaleBackupTemps,
  requireExistingBackupDestination,
  validateBackupDestinationAccess,
} from "./backup-folder";

let folder: string;
let wiki: string;

beforeEach(() => {
  // The checks answer paths with their links resolved. Where the system's temporary folder is
  // itself a link, comparing paths would fail without this.
  folder = realpathSync(mkdtempSync(join(tmpdir(), "vrelka-backup-")));
  wiki = join(folder, "wiki");
  mkdirSync(wiki);
  setUserDataFolder(join(folder, "profile"));
});
afterEach(() => rmSync(folder, { recursive: true }));

test("a chosen folder is made where its links lead, marked and left clean", () => {
  mkdirSync(join(folder, "drive"));
  symlinkSync(join(folder, "drive"), join(folder, "link"));
  // Here link exists and new does not, so link is resolved to drive and the missing rest is
  // appended.
  const check = validateBackupDestinationAccess(wiki, join(folder, "link/new/backups"));
  const path = join(folder, "drive/new/backups");
  expect(check).toEqual({ valid: true, path, message: tMain("err.backup.folderAvailable") });
  expect(readdirSync(path)).toEqual([BACKUP_TARGET_MARKER]);
  expect(statSync(path).mode & 0o777).toBe(0o700);
  expect(validateBackupDestinationAccess(wiki, folder).valid, "around the wiki").toBe(true);
});

test("a folder in the wiki is refused by every road, and nothing is made", () => {
  symlinkSync(wiki, join(folder, "link"));
  // The second name merely begins with two dots and still lies in the wiki; the third gets there
  // through a link.
  for (const path of [wiki, join(wiki, "..old"), join(folder, "link/backups")]) {
    const code = "BACKUP_PATH_INSIDE_PROJECT";
    const message = tMain("err.backup.INSIDE_PROJECT");
    expect(validateBackupDestinationAccess(wiki, path)).toMatchObject({ code, message });
    expect(() => requireExistingBackupDestination(wiki, path)).toThrow("Wiki-Ordner");
  }
  expect(readdirSync(wiki)).toEqual([]);
});

// The row with /proc needs Linux, where making a folder there fails with ENOENT.
test.each([
  ["", "noFolder"],
  ["/proc/backups", "ENOENT"],
  ["file", "notDirectory"],
] as const)("says why %o can't be used", (name, message) => {
  writeFileSync(join(folder, "file"), "");
  const path = name === "file" ? join(folder, name) : name;
  const check = validateBackupDestinationAccess(wiki, path);
  expect(check).toMatchObject({ valid: false, message: tMain(`err.backup.${message}`) });
});

test("a backup never makes its folder, and notices that the drive is missing", () => {
  const target = join(folder, "drive");
  const backUp = () => requireExistingBackupDestination(wiki, target);
  expect(backUp).toThrow("existiert nicht mehr");
  expect(existsSync(target)).toBe(false);

  mkdirSync(target);
  // A recorded success, with neither marker nor archive in the folder, is what counts as a missing
  // drive.
  writeAppState({ backupStatusByProject: { [wiki]: { lastSuccessAt: "2024-05-01T10:00:00Z" } } });
  expect(backUp).toThrow(tMain("err.backup.targetMissing"));
  writeFileSync(join(target, "backup-2024-05-01.zip"), "");
  expect(backUp()).toBe(target);
  rmSync(join(target, "backup-2024-05-01.zip"));
  expect(backUp(), "marked by the last backup").toBe(target);
});

test("only the unfinished archives of backups are cleared away", () => {
  // A full archive name followed by digits alone is cleared; 7x breaks that rule, and note is no
  // archive name.
  const leftover = "backup-1a2b3c4d-2024-05-01-143005-1.zip.tmp-77";
  const kept = ["backup-2024-05-01.zip", "backup-2024-05-01.zip.tmp-7x", "note.tmp-1"];
  for (const name of [leftover, ...kept]) writeFileSync(join(folder, name), "");
  expect(cleanupStaleBackupTemps(folder)).toEqual([]);
  expect(readdirSync(folder).sort()).toEqual([...kept, "wiki"].sort());
});
