import { spawnSync } from "node:child_process";
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { build } from "esbuild";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import type { DesktopWindow, WindowEvents } from "../../desktop/desktop";
import {
  attachWindowDiagnostics,
  createDiagnostics,
  type Diagnostics,
  observeProcessFailures,
  recordRendererError,
} from "./diagnostic-hooks";
import { buildManualDiagnosticsRuntime, type RuntimeSources } from "./diagnostics-runtime";
import { prettyNameOf } from "./installation-facts";

let userData: string;
let diagnostics: Diagnostics;
const reports = () =>
  diagnostics.service
    .listReports()
    .map(({ id }) => diagnostics.service.getReport(id)?.report)
    .reverse();

beforeEach(() => {
  userData = mkdtempSync(join(tmpdir(), "hooks-"));
  diagnostics = createDiagnostics({
    version: "1.0.0",
    packaged: false,
    applicationFolder: "/opt/vrelka",
    userData,
    getShell: () => undefined,
  });
});

afterEach(() => {
  vi.restoreAllMocks();
  rmSync(userData, { recursive: true, force: true });
});

it("records what nothing in the process has caught, once", () => {
  const log = vi.spyOn(console, "error").mockImplementation(() => {});
  const listeners = new Map<unknown, (...args: unknown[]) => void>();
  vi.spyOn(process, "on").mockImplementation((event: unknown, listener: unknown) => {
    listeners.set(event, listener as () => void);
    return process;
  });
  observeProcessFailures(diagnostics);
  const rejected = listeners.get("unhandledRejection");
  const failure = new Error("kaputt");
  rejected?.(failure);
  listeners.get("uncaughtExceptionMonitor")?.(failure, "unhandledRejection");
  expect(reports()).toMatchObject([
    {
      kind: "unhandled-rejection",
      title: "Unbehandelter Main-Prozess-Fehler",
      error: { message: "kaputt", details: { origin: "unhandledRejection" } },
    },
  ]);
  for (const reason of [undefined, Object.create(null)]) rejected?.(reason);
  expect(reports()).toHaveLength(2);
  expect(log).toHaveBeenLastCalledWith(
    "[Vrelka Wiki] Unbehandelte Promise-Ablehnung:",
    "Unbekannter Fehler",
  );
});

it("survives a failure in a timer once the application has started", async () => {
  const run = async (started: boolean) => {
    const { outputFiles } = await build({
      stdin: {
        contents: `import { observeProcessFailures, surviveProcessFailures } from "./diagnostic-hooks";
          observeProcessFailures({ recordAutomaticDiagnostic: () => console.log("recorded") });
          if (${started}) surviveProcessFailures();
          setTimeout(() => { throw new Error("kaputt"); });
          setTimeout(() => console.log("goes on"), 20);`,
        resolveDir: import.meta.dirname,
      },
      bundle: true,
      platform: "node",
      write: false,
      logLevel: "silent",
    });
    const { stdout, status } = spawnSync(process.execPath, ["-"], {
      input: outputFiles[0]?.text,
      encoding: "utf8",
    });
    return [stdout, status];
  };
  expect(await run(true)).toEqual(["recorded\ngoes on\n", 0]);
  expect(await run(false)).toEqual(["recorded\n", 1]);
});

it("records a crashed page and a document that did not load, and nothing that was meant", () => {
  const listeners = new Map<string, (...args: never[]) => void>();
  const on = (event: string, listener: () => void) => void listeners.set(event, listener);
  attachWindowDiagnostics(diagnostics, { on } as unknown as DesktopWindow, "wizard");
  const emit = <Event extends keyof WindowEvents>(
    event: Event,
    ...args: Parameters<WindowEvents[Event]>
  ) => (listeners.get(event) as (...args: unknown[]) => void)(...args);
  const failure = {
    url: "vrelka://app/",
    code: 5,
    description: "",
    mainFrame: true,
    aborted: false,
  };
  emit("page-crashed", "clean-exit");
  emit("load-failed", { ...failure, aborted: true });
  emit("load-failed", { ...failure, mainFrame: false });
  expect(reports()).toEqual([]);
  emit("page-crashed", "crashed");
  emit("load-failed", failure);
  expect(reports()).toMatchObject([
    {
      title: "Einrichtungsfenster abgestürzt",
      error: { details: { window: "wizard", reason: "crashed", exitCode: null } },
    },
    {
      title: "Einrichtungsoberfläche konnte nicht geladen werden",
      error: {
        message: "Die Oberfläche konnte nicht geladen werden.",
        details: { window: "wizard", errorCode: 5 },
      },
    },
  ]);
});

it("takes from a page only what belongs into a report", () => {
  recordRendererError(diagnostics, { type: "x", message: 5, line: "3", column: 4, note: "geheim" });
  expect(reports()[0]).toMatchObject({ kind: "uncaught-error", title: "Renderer-Fehler" });
  expect(reports()[0]?.error).toEqual({
    message: "Unbekannter Renderer-Fehler",
    stack: null,
    details: { filename: null, line: null, column: 4 },
  });
  expect(recordRendererError(diagnostics, undefined)?.kind).toBe("uncaught-error");
});

it("answers nothing when the report can't be saved", () => {
  const log = vi.spyOn(console, "error").mockImplementation(() => {});
  writeFileSync(join(userData, "diagnostics"), "");
  expect(diagnostics.recordAutomaticDiagnostic({ message: "x" })).toBeNull();
  expect(log.mock.calls[0]?.[0]).toBe(
    "[Vrelka Wiki] Diagnosebericht konnte nicht gespeichert werden:",
  );
});

it("makes a manual report also when the backup status can't be read", async () => {
  const runtime = await buildManualDiagnosticsRuntime({
    isProjectOpen: () => true,
    getUpdateStatusSnapshot: () => ({ phase: "idle" }),
    getCurrentBackupStatus: () => Promise.reject(new Error("EACCES")),
    isBackupInProgress: () => true,
    getSyncStatusSnapshot: () => ({ state: "idle", lastSyncAt: "2026" }),
    getClipReceiverStatus: () => ({ receiverReady: true, lastError: "" }),
  } as unknown as RuntimeSources);
  expect(runtime).toMatchObject({
    backup: { inProgress: true, consecutiveFailures: null, lastErrorMessage: "EACCES" },
    webClipper: { receiverReady: true, browserConnected: false, lastError: null },
  });
  expect(runtime.sync).not.toHaveProperty("lastSyncAt");
});

it.each([
  ['NAME="X"\nPRETTY_NAME="Debian GNU/Linux 12 (bookworm)"\n', "Debian GNU/Linux 12 (bookworm)"],
  ["PRETTY_NAME='Arch Linux'", "'Arch Linux'"],
  ["NAME=X", undefined],
])("reads the name of the system from %j", (text, name) => {
  expect(prettyNameOf(text)).toBe(name);
});
