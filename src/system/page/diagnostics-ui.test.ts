// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import type { DiagnosticReport } from "../common/diagnostics";

/**
 * Runs the diagnostics dialog, the bug report dialog and the start-up notice together in jsdom,
 * against a stubbed bridge. The stubs have to stand before the dynamic imports, and
 * connectFeatures supplies the dialog that the notice opens through the feature registry. Before
 * each test the bridge gets its default answers, which single tests then override. Dialogs and
 * notices are looked up in the shared document, so each test has to leave it empty.
 */
const diagnostics = {
  listReports: vi.fn(),
  getReport: vi.fn(),
  getSummary: vi.fn(),
  markNotified: vi.fn(async () => true),
};
const writeText = vi.fn(async () => {});
vi.stubGlobal("vrelkaAPI", {
  diagnostics,
  clipboard: { writeText },
  getVersion: async () => "1.2.3",
  // A platform without a display name, so that the fallback to the raw identifier is exercised.
  getPlatformInfo: async () => ({ platform: "haiku", arch: "x64", shellVersion: "GTK 3.24.38" }),
});
vi.stubGlobal("APPLICATION_HOMEPAGE", "https://codeberg.org/vrelka/wiki");
const { closeManagedDialogs } = await import("../../frame/page/dialogs/dialog");
const { showBugReportModal } = await import("./bug-report");
const { showPendingDiagnosticNotice } = await import("./diagnostic-notice");
const { showDiagnosticsDialog } = await import("./diagnostics-ui");
const { connectFeatures } = await import("../../frame/page/test-features");
connectFeatures({ system: { showDiagnosticsDialog } });

/**
 * The cast hides a null result: a test for absence still has to expect null.
 */
const find = <Found extends HTMLElement = HTMLElement>(selector: string) =>
  document.querySelector(selector) as Found;
const click = (selector: string) => find(selector).click();
/**
 * A timer runs only after the waiting promise callbacks, so the stubbed answers have been worked
 * in by then.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve));
const rawText = () => find(".diagnostics-raw .diagnostics-text").textContent;

function report(id: string): DiagnosticReport {
  return {
    schemaVersion: 1,
    id,
    createdAt: "2026-03-01T10:00:00.000Z",
    origin: "automatic",
    source: "main",
    kind: "uncaught-exception",
    title: `Fehler ${id}`,
    notifiedAt: null,
    environment: {
      appVersion: "1.2.3",
      operatingSystem: "Linux",
      arch: "x64",
      installType: "AppImage",
      shellVersion: "GTK 3.24.38",
    },
    error: { message: "<img src=x onerror=alert(1)>", stack: null, details: { line: null } },
  };
}

beforeEach(() => {
  // "2" stands first and is therefore the report shown when no listed one is asked for.
  diagnostics.listReports.mockResolvedValue([report("2"), report("1")]);
  diagnostics.getReport.mockImplementation(async (id) => ({ report: report(id), text: `T${id}` }));
  diagnostics.getSummary.mockResolvedValue({ latest: report("2"), unnotifiedAutomatic: null });
});
afterEach(() => {
  // Dialogs are closed through their own manager before the document is emptied, so that it keeps
  // no dialog that is gone.
  closeManagedDialogs(".prompt-overlay");
  document.body.replaceChildren();
  vi.clearAllMocks();
});

it("shows one report after another as cards and as text to copy", async () => {
  // The id is not in the list, so the dialog falls back to the first report.
  await showDiagnosticsDialog({ initialReportId: "gone" });
  expect(rawText()).toBe("T2");
  expect(find(".diagnostics-message").textContent).toBe("<img src=x onerror=alert(1)>");
  const choice = find<HTMLSelectElement>("select");
  choice.value = "1";
  // Setting the value by script fires no event, so the change has to be dispatched by hand.
  choice.dispatchEvent(new Event("change"));
  await settled();
  click(".diagnostics-copy");
  await settled();
  expect(writeText).toHaveBeenCalledExactlyOnceWith("T1");
  expect(find(".diagnostics-status").textContent).toContain("Zwischenablage kopiert.");

  // The report has vanished between listing and loading. The old text and cards must go, and
  // copying must be blocked.
  diagnostics.getReport.mockResolvedValue(null);
  choice.dispatchEvent(new Event("change"));
  await settled();
  expect(find(".diagnostics-summary").textContent).toBe(
    "Der Diagnosebericht ist nicht mehr verfügbar.",
  );
  expect(find(".diagnostics-raw").hidden).toBe(true);
  expect(find<HTMLButtonElement>(".diagnostics-copy").disabled).toBe(true);
  expect(find(".diagnostics-card")).toBeNull();
});

it("says that there are no reports", async () => {
  // A list that can't be read is treated like an empty one.
  diagnostics.listReports.mockRejectedValue(new Error("weg"));
  await showDiagnosticsDialog();
  expect(rawText()).toBe("Noch keine Diagnoseberichte vorhanden.");
  expect(find<HTMLDetailsElement>(".diagnostics-raw").open).toBe(true);
  expect(find(".diagnostics-toolbar").hidden).toBe(true);
});

it("fills the form for a new issue with facts of the installation, and nothing of a report", async () => {
  const open = vi.spyOn(window, "open").mockReturnValue(null);
  await showBugReportModal();
  expect(find(".bug-report-facts").textContent).toBe(
    "App-Versionv1.2.3Plattformhaiku (x64)GTK3.24.38",
  );
  click('[data-action="view-diagnostics"]');
  await settled();
  // The report opens above the bug dialog, which stays open beneath it.
  expect(document.querySelectorAll(".prompt-overlay")).toHaveLength(2);
  click('.diagnostics-modal [data-action="close"]');
  click('[data-action="open-codeberg"]');
  const address = new URL(String(open.mock.calls[0]?.[0]));
  expect(address.pathname).toBe("/vrelka/wiki/issues/new");
  expect(address.searchParams.get("title")).toBe("");
  // The chip shows "v1.2.3", while the issue text has the bare version. Comparing the whole body
  // also proves that nothing of the report slipped in.
  expect(address.searchParams.get("body")).toBe(
    "**App-Version:** 1.2.3\n**Plattform:** haiku (x64)\n**GTK:** 3.24.38\n\n**Was ist passiert?**\n\n**Was hast du erwartet?**\n\n**Schritte zum Nachstellen:**\n1. ",
  );
  expect(find(".prompt-overlay")).toBeNull();

  // Without a summary the dialog still opens, only without the card.
  diagnostics.getSummary.mockRejectedValue(new Error("weg"));
  await showBugReportModal();
  expect(find(".bug-report-diagnostics")).toBeNull();
});

it("announces a report once, and opens it", async () => {
  await showPendingDiagnosticNotice();
  expect(find(".diagnostics-toast")).toBeNull();
  diagnostics.getSummary.mockResolvedValue({ unnotifiedAutomatic: report("1") });
  // Marking fails after the notice has been shown, so the notice has to remain usable.
  diagnostics.markNotified.mockRejectedValueOnce(new Error("voll"));
  await showPendingDiagnosticNotice();
  expect(diagnostics.markNotified).toHaveBeenCalledExactlyOnceWith("1");
  click('.diagnostics-toast [data-action="view"]');
  await settled();
  expect(find(".diagnostics-toast")).toBeNull();
  // The notice hands on its own report, "1", not the first in the list.
  expect(find<HTMLSelectElement>("select").value).toBe("1");
});
