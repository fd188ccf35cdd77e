/*
 * Drives backups and exports through their requests, with a mocked window, tray and save dialog
 * over real folders. One shell object connects both groups of requests, and a test may still
 * change it afterwards, for instance to lock the application. The tests compare the answers with
 * the events sent to the window, the state of the tray entry and the files left in the folder.
 */
import { mkdirSync, readdirSync, readFileSync, symlinkSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { serveRequests } from "../../bridge/main/test-requests";
import type { DesktopWindow } from "../../desktop/desktop";
import type { Shell } from "../../shell/main/shell";
import { setUserDataFolder } from "../../wiki/main/app-state";
import { createTestWiki } from "../../wiki/main/test-wiki";
import { connectBackups } from "./connect-backups";
import { exportRequests } from "./export-requests";
import { finishExportsBeforeQuit, isExportInProgress } from "./running-exports";

function connect() {
  const wiki = createTestWiki({ ".wiki-config.json": "{}" });
  const folder = createTestWiki().path;
  setUserDataFolder(join(folder, "profile"));
  mkdirSync(join(folder, "backups"));
  const post = vi.fn();
  const printToPdf = vi.fn();
  const mainWindow = { destroyed: false, post, printToPdf } as unknown as DesktopWindow;
  const chooseSaveFile = vi.fn();
  const tray = { setMenu: vi.fn() };
  const shell = {
    desktop: { chooseSaveFile, openPath: vi.fn() },
    mainWindow,
    tray,
    appLocked: false,
    currentProject: { path: wiki.path, config: { backupPath: join(folder, "backups") } },
  };
  const backups = connectBackups(() => shell as unknown as Shell);
  // connectBackups takes a function and asks it at the time of use, so the shell can receive the
  // services that are built from it.
  Object.assign(shell, { services: backups.services });
  const exports = exportRequests({
    desktop: shell.desktop,
    getCurrentProject: () => shell.currentProject,
    getMainWindow: () => mainWindow,
    fontsFolder: "",
  });
  const surroundings = { getMainWindow: () => mainWindow, isAppLocked: () => shell.appLocked };
  const invoke = serveRequests({ ...backups.requests, ...exports }, surroundings);
  const sent = () => post.mock.calls.map(([text]) => JSON.parse(text).payload);
  const trayEntries = () => tray.setMenu.mock.calls.map(([items]) => items[3].enabled);
  return { folder, shell, invoke, sent, trayEntries, chooseSaveFile, printToPdf };
}

test("page and tray see a backup begin and end", async () => {
  vi.spyOn(console, "log").mockReturnValue();
  const { invoke, sent, trayEntries } = connect();
  const run = invoke("app:runBackupNow");
  // The request is not awaited yet: the backup has to be marked as running before its first pause,
  // or the tray entry would still be enabled here.
  expect(trayEntries()).toEqual([false]);
  const { status } = (await run) as { status: unknown };
  expect(status).toMatchObject({ inProgress: false, lastSuccessAt: expect.any(String) });
  expect(sent().at(-1)).toEqual(status);
  expect(trayEntries().at(-1)).toBe(true);
});

test("the backup folder opens only when it is a real one and the wiki is not locked", async () => {
  const { folder, shell, invoke } = connect();
  expect(await invoke("app:openBackupFolder")).toEqual({ opened: true });
  symlinkSync("/etc", join(folder, "link"));
  // The link leads to a real folder, but it is examined itself and not followed, so it does not
  // count as a directory.
  shell.currentProject.config.backupPath = join(folder, "link");
  expect(await invoke("app:openBackupFolder")).toMatchObject({ opened: false });
  shell.currentProject.config.backupPath = join(folder, "backups");
  // The path is the real folder again, so this refusal comes from the lock alone.
  shell.appLocked = true;
  expect(await invoke("app:openBackupFolder")).toMatchObject({ opened: false });
  expect(shell.desktop.openPath).toHaveBeenCalledTimes(1);
});

test("an export keeps to the file that the user chooses", async () => {
  const { folder, invoke, chooseSaveFile } = connect();
  // The dialog mock answers undefined, which counts as no choice. The proposed name loses its
  // folders, and a blank one becomes notiz.md.
  expect(await invoke("export:saveMarkdown", "Text", "../Haus/Dach.md")).toEqual({ saved: false });
  expect(await invoke("export:saveMarkdown", "Text", " \n")).toEqual({ saved: false });
  const names = chooseSaveFile.mock.calls.map(([{ defaultPath }]) => defaultPath);
  expect(names).toEqual(["Dach.md", "notiz.md"]);

  const filePath = join(folder, "Dach.md");
  writeFileSync(filePath, "älter");
  chooseSaveFile.mockResolvedValue(filePath);
  const tooLong = "ä".repeat(25 * 1024 * 1024 + 1);
  await expect(invoke("export:saveMarkdown", tooLong, "")).rejects.toThrow("Ungültige Eingabe");
  expect(readFileSync(filePath, "utf8")).toBe("älter");
  expect(await invoke("export:saveMarkdown", "Ziegel", "")).toEqual({ saved: true, filePath });
  expect(readFileSync(filePath, "utf8")).toBe("Ziegel");
  // The exact list also shows that no temporary file stays behind.
  expect(readdirSync(folder).sort()).toEqual(["Dach.md", "backups"]);
});

test("only a whole PDF takes the place of an older one, and hidden remains go", async () => {
  vi.spyOn(console, "error").mockReturnValue();
  const { folder, invoke, sent, chooseSaveFile, printToPdf } = connect();
  const filePath = join(folder, "Dach.pdf");
  // The first name carries the number of this living process, the second a number one above the
  // highest that Linux hands out, so only the second counts as abandoned.
  const [running, ended] = [`.x.tmp-${process.pid}-1-a`, ".x.tmp-4194305-1-a"];
  for (const name of ["Dach.pdf", running, ended]) writeFileSync(join(folder, name), "älter");
  chooseSaveFile.mockResolvedValue(filePath);
  const print = (written: string | Error) => {
    printToPdf.mockImplementation(async (path) => {
      if (written instanceof Error) throw written;
      writeFileSync(path, written);
    });
    return invoke("export:notePdf", "Dach.pdf");
  };
  // An empty file, one without its end mark and a failed print are refused alike, and the old PDF
  // stays.
  for (const written of ["", "%PDF-1.4 halb", new Error("gone")]) {
    await expect(print(written)).rejects.toThrow("nicht fertig");
  }
  printToPdf.mockReturnValue(new Promise(() => {}));
  const endless = invoke("export:notePdf", "Dach.pdf");
  // Three prints failed before, so the fourth call is the endless one. Without this wait the stop
  // could come before printing has begun.
  await vi.waitUntil(() => printToPdf.mock.calls.length === 4);
  expect(isExportInProgress()).toBe(true);
  // The expectation comes first so that the rejection has a listener when the stop causes it; this
  // print never settles by itself.
  await Promise.all([
    expect(endless).rejects.toMatchObject({ code: "BACKUP_ABORTED" }),
    finishExportsBeforeQuit(1),
  ]);
  expect(readFileSync(filePath, "utf8")).toBe("älter");
  expect(readdirSync(folder).sort()).toEqual([running, "Dach.pdf", "backups"]);

  const whole = "%PDF-1.4 ganz %%EOF\n";
  expect(await print(whole)).toEqual({ saved: true, filePath });
  expect(readFileSync(filePath, "utf8")).toBe(whole);
  // The last event is an empty list: with the export over, nothing is left to show.
  expect(sent().slice(-2)).toEqual([[{ kind: "pdf", percent: null }], []]);
});
