// @vitest-environment jsdom
import { expect, test, vi } from "vitest";
import { applyBackupStatus } from "./backup-status";
import { loadMainWindowPage } from "./test-page";

// Both tests share this page; without the warning button in it, applyBackupStatus would return
// before showing anything.
loadMainWindowPage();

test("the backup warning shows from the third failure on", () => {
  const warning = document.getElementById("btnBackupWarning");
  const lastErrorAt = new Date(Date.now() - 2 * 3_600_000).toISOString();
  applyBackupStatus({ consecutiveFailures: 3, lastErrorAt });
  expect([warning?.hidden, warning?.title]).toEqual([
    false,
    "3× Backup in Folge fehlgeschlagen (zuletzt: Vor 2 Std.)",
  ]);
  // Two failures are below the limit of three, so the same button has to lose its old title too.
  applyBackupStatus({ consecutiveFailures: 2, lastErrorAt });
  expect([warning?.hidden, warning?.title]).toEqual([true, ""]);
});

test("the status bar's backup grows older while nothing happens", () => {
  vi.useFakeTimers();
  const text = () => document.getElementById("globalStatusBackup")?.textContent;
  applyBackupStatus({ lastSuccessAt: new Date(Date.now() - 5 * 60_000).toISOString() });
  expect(text()).toBe("Backup vor 5 Min.");
  // The timer fires once a minute and reckons from the same moment of success: 5 + 2 = 7.
  vi.advanceTimersByTime(2 * 60_000);
  expect(text()).toBe("Backup vor 7 Min.");
  // Without a success the word "Backup" goes as well, not just the age.
  applyBackupStatus({});
  expect(text()).toBe("");
  vi.useRealTimers();
});
