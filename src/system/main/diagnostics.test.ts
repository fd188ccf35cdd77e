/*
 * Runs the diagnostics service against a real folder in the system's temporary directory, so that
 * file names, modes and deletions are checked on the disk itself. A new profile and service are
 * made before each test, and the clock is set back to the same start. The tests move that clock by
 * hand, because ids, the order of reports and the five-second window all derive from it. Failures
 * go in through one helper, and results are read back both through the service and from the
 * folder.
 */
import { mkdirSync, mkdtempSync, readdirSync, rmSync, statSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { createDiagnosticsService, type DiagnosticsService } from "./diagnostics";

const START = Date.parse("2026-03-01T10:00:00.000Z");

let profile: string;
let service: DiagnosticsService;
/**
 * Report names begin with their time in milliseconds, so sorting by name also sorts these reports
 * by age. The call throws while the folder does not exist, so something must have been saved or
 * the folder made before.
 */
const files = () => readdirSync(service.reportsDirectory()).sort();
/**
 * Seconds count from the start of the test, not from the previous call: `after(4)` followed by
 * `after(10)` moves the clock by six.
 */
const after = (seconds: number) => vi.setSystemTime(START + seconds * 1000);
const fail = (message: string, more = {}) =>
  service.recordAutomatic({ source: "main", kind: "uncaught-exception", message, ...more });

beforeEach(() => {
  // Faking `Date` alone leaves real timers running.
  vi.useFakeTimers({ toFake: ["Date"], now: START });
  profile = mkdtempSync(join(tmpdir(), "diagnostics-"));
  service = createDiagnosticsService({
    getUserDataPath: () => profile,
    getEnvironment: () => ({
      appVersion: "1.2.3",
      operatingSystem: "Linux",
      arch: "x64",
      installType: "AppImage",
      shellVersion: "GTK 3.24.38",
      drawing: "ohne Grafikkarte",
    }),
    getSanitizationContext: () => ({ homePath: "/home/eva" }),
  });
});

afterEach(() => {
  vi.useRealTimers();
  rmSync(profile, { recursive: true, force: true });
});

it("saves a failure once that shows twice within five seconds", () => {
  // The two paths differ, yet both messages read the same once sanitized, and the service compares
  // the sanitized text. The second title and stack are dropped, since the answer is the first
  // report.
  const first = fail("open '/home/eva/a b'", { title: "Eins" });
  after(4);
  expect(fail("open '/home/eva/c d'", { title: "Zwei", stack: "at x" })).toEqual(first);
  expect(files()).toHaveLength(1);
  // A manual report is now the newest, so the same failure at second 4 is saved again although it
  // is inside the window. At second 10 the newest is six seconds old, which gives the fourth file.
  service.createManual();
  expect(fail("open '/home/eva/a b'").id).not.toBe(first.id);
  after(10);
  fail("open '/home/eva/a b'");
  expect(files()).toHaveLength(4);
});

it("keeps the newest five reports, and every file that is no report", () => {
  const folder = service.reportsDirectory();
  mkdirSync(folder);
  writeFileSync(join(folder, "0-a.json"), "{");
  // The schema version fits but the id does not, so the file is no report. If it counted, its
  // early date would make it the first to be deleted.
  const foreign = { schemaVersion: 1, id: "../../app-state", createdAt: "2000" };
  writeFileSync(join(folder, "0-b.json"), JSON.stringify(foreign));
  writeFileSync(join(profile, "app-state.json"), "{}");
  // Seven failures leave the last five: the ids at index 0 and 1 are gone, which is why the
  // expectations use `slice(2)`.
  const ids = Array.from({ length: 7 }, (_, index) => {
    after(index * 10);
    return fail(`Fehler ${index}`).id;
  });
  expect(files()).toEqual(["0-a.json", "0-b.json", ...ids.slice(2).map((id) => `${id}.json`)]);
  expect(service.listReports().map(({ id }) => id)).toEqual(ids.slice(2).reverse());
  expect(readdirSync(profile)).toContain("app-state.json");
  expect(statSync(folder).mode & 0o777).toBe(0o700);
  expect(statSync(join(folder, `${ids[6]}.json`)).mode & 0o777).toBe(0o600);
});

it("tells of each automatic report once, the newest first", () => {
  const older = fail("Eins");
  after(10);
  const newer = fail("Zwei");
  after(20);
  service.createManual();
  // The latest report and the one to tell of are found separately: the manual report is the
  // latest, while the newest automatic one still waits.
  expect(service.getSummary()).toMatchObject({ count: 3, latest: { origin: "manual" } });
  expect(service.getSummary().unnotifiedAutomatic).toEqual(newer);
  expect(service.markNotified(newer.id)).toBe(true);
  expect(service.getSummary().unnotifiedAutomatic).toEqual(older);
  // Marking again at second 30 succeeds but keeps the time of the first marking, second 20.
  after(30);
  expect(service.markNotified(newer.id)).toBe(true);
  const marked = service.getReport(newer.id)?.report;
  expect(marked?.notifiedAt).toBe("2026-03-01T10:00:20.000Z");
  // This id has a valid form but no file.
  expect(service.markNotified("1-a")).toBe(false);
});

it("opens no other file than a report", () => {
  // The content would pass as a report, but it lies one folder above. An unchecked "../1-a" would
  // reach it. The array is refused by its type, as a pattern test alone would turn it into the
  // matching text "1-a".
  writeFileSync(join(profile, "1-a.json"), JSON.stringify({ schemaVersion: 1, id: "1-a" }));
  for (const id of ["../1-a", "1-a.json", "", null, 5, ["1-a"]]) {
    expect(service.getReport(id)).toBeNull();
  }
});

it("raises the error of a failed write and leaves no part of it", () => {
  fail("Eins");
  const before = files();
  // Serializing fails before anything is written, so the folder must hold the same names as
  // before.
  vi.spyOn(JSON, "stringify").mockImplementationOnce(() => {
    throw new Error("voll");
  });
  expect(() => service.createManual()).toThrow("voll");
  expect(files()).toEqual(before);
  expect(() => createDiagnosticsService({} as never)).toThrow(
    "Diagnose-Service benötigt getUserDataPath und getEnvironment.",
  );
});

it("writes a report as text for support", () => {
  // An empty title is not replaced by the default, which applies to undefined alone, so the text
  // shows the kind. An empty message does get its placeholder.
  const failed = fail("", { title: "", details: { line: 3 } });
  expect(service.getReport(failed.id)?.text).toBe(`Vrelka-Wiki Diagnosebericht
===========================
Zeitpunkt: 2026-03-01T10:00:00.000Z
Erstellung: automatisch
Fehlerart: uncaught-exception

SYSTEM
------
Vrelka-Wiki-Version: 1.2.3
Betriebssystem: Linux
Architektur: x64
Installationsart: AppImage
GTK: 3.24.38
Darstellung: ohne Grafikkarte

FEHLER
------
Quelle: main
Typ: uncaught-exception
Meldung: Keine Fehlermeldung verfügbar.

Technische Angaben:
{
  "line": 3
}

Stacktrace:
Kein Stacktrace verfügbar.

DATENSCHUTZ
-----------
Der Bericht wurde lokal erstellt. Er wird nicht automatisch übertragen.
Persönliche Pfade, URLs und typische Zugangsdaten werden vor dem Speichern anonymisiert.
Notizinhalte werden nicht gezielt erfasst.`);

  // The nulls, the zero and the booleans cover each way in which a value is printed. The home path
  // in the backup message shows that the snapshot is sanitized too.
  const manual = service.createManual({
    runtime: {
      projectOpen: true,
      update: { phase: "idle", errorType: null, errorMessage: null, errorDetails: null },
      backup: {
        inProgress: false,
        consecutiveFailures: null,
        lastErrorCode: null,
        lastErrorMessage: "open '/home/eva/Mein Backup'",
      },
      sync: { state: "idle", inProgress: false, conflictCount: 0, lastError: null },
      webClipper: { receiverReady: true, browserConnected: false, lastError: null },
    },
  });
  expect(service.getReport(manual.id)?.text).toContain(`LAUFZEITSTATUS
--------------
Projekt geöffnet: ja

[Updates]
Status: idle
Fehlertyp: nicht verfügbar
Fehlermeldung: nicht verfügbar
Technische Details: nicht verfügbar

[Backup]
Läuft: nein
Fehler in Folge: nicht verfügbar
Letzter Fehlercode: nicht verfügbar
Letzte Fehlermeldung: open '<HOME>/<redacted>'

[Synchronisierung]
Status: idle
Läuft: nein
Konflikte: 0
Letzter Fehler: nicht verfügbar

[Web Clipper]
Empfänger bereit: ja
Browser verbunden: nein
Letzter Fehler: nicht verfügbar

DATENSCHUTZ`);
});
