// Turns every technical failure that the back end can see into an automatic report. Recording never
// raises a second failure, and changes nothing in how the first one goes on.
import { homedir, tmpdir } from "node:os";
import { messageOf } from "../../basics/common/errors";
import { isRecord } from "../../basics/common/objects";
import type { Desktop, DesktopWindow } from "../../desktop/desktop";
import { tMain } from "../../i18n/main/i18n-main";
import type { Shell } from "../../shell/main/shell";
import type { DiagnosticReportMeta } from "../common/diagnostics";
import {
  type AutomaticReport,
  createDiagnosticsService,
  type DiagnosticsService,
} from "./diagnostics";
import { getInstallType, readOperatingSystemLabel } from "./installation-facts";

export interface Diagnostics {
  readonly service: DiagnosticsService;
  /** Answers null when the report could not be saved. */
  recordAutomaticDiagnostic(report: AutomaticReport): DiagnosticReportMeta | null;
}

export interface Installation {
  version: string;
  packaged: boolean;
  /** Holds the application's own files. */
  applicationFolder: string;
  userData: string;
  /** Nothing while the application is starting. */
  getShell: () => Shell | undefined;
}

const TITLES = {
  main: { crashed: "diagnostics.windowCrashed", notLoaded: "diagnostics.windowNotLoaded" },
  wizard: { crashed: "diagnostics.wizardCrashed", notLoaded: "diagnostics.wizardNotLoaded" },
} as const;

export function createDiagnostics(installation: Installation): Diagnostics {
  const { version, packaged, applicationFolder, userData, getShell } = installation;
  const service = createDiagnosticsService({
    getUserDataPath: () => userData,
    getEnvironment: () => ({
      appVersion: version,
      operatingSystem: readOperatingSystemLabel(),
      arch: process.arch,
      installType: getInstallType(packaged),
      shellVersion: getShell()?.desktop.versions.shell ?? "",
      drawing: drawingOf(getShell()?.desktop),
    }),
    getSanitizationContext: () => ({
      appPath: applicationFolder,
      projectPath: getShell()?.currentProject.path ?? null,
      userDataPath: userData,
      tempPath: tmpdir(),
      homePath: homedir(),
    }),
  });
  return {
    service,
    recordAutomaticDiagnostic(report) {
      try {
        return service.recordAutomatic(report);
      } catch (error) {
        console.error(
          "[Vrelka Wiki] Diagnosebericht konnte nicht gespeichert werden:",
          messageOf(error),
        );
        return null;
      }
    },
  };
}

function drawingOf(desktop?: Desktop): string | undefined {
  if (!desktop) return undefined;
  const { usesGraphicsCard } = desktop;
  return tMain(`diagnostics.${usesGraphicsCard ? "withGraphicsCard" : "withoutGraphicsCard"}`);
}

/** Call once, before anything else can fail. */
export function observeProcessFailures(diagnostics: Diagnostics): void {
  process.on("uncaughtExceptionMonitor", (error, origin) => {
    recordProcessFailure(diagnostics, error, origin);
  });
  // With a listener the process goes on after such a failure.
  process.on("unhandledRejection", (reason) => {
    const { message } = recordProcessFailure(diagnostics, reason, "unhandledRejection");
    console.error("[Vrelka Wiki] Unbehandelte Promise-Ablehnung:", message);
  });
}

/**
 * From now on a failure that nothing caught, as in a timer, ends that one task and not the
 * application. Call once the application has started: a failed start must still end the process.
 */
export function surviveProcessFailures(): void {
  process.on("uncaughtException", (error) => {
    console.error("[Vrelka Wiki] Unbehandelter Fehler:", describeFailure(error).message);
  });
}

/** Call before the window loads its page. */
export function attachWindowDiagnostics(
  diagnostics: Diagnostics,
  window: DesktopWindow,
  windowKind: "main" | "wizard",
): void {
  window.on("page-crashed", (reason) => {
    if (reason === "clean-exit") return;
    diagnostics.recordAutomaticDiagnostic({
      source: "renderer-process",
      kind: "renderer-process-gone",
      title: tMain(TITLES[windowKind].crashed),
      message: tMain("diagnostics.pageEnded", {
        reason: reason || tMain("diagnostics.unknownReason"),
      }),
      details: { window: windowKind, reason: reason || null, exitCode: null },
    });
  });
  // The address stays out: it can name a note.
  window.on("load-failed", ({ mainFrame, aborted, code, description }) => {
    if (!mainFrame || aborted) return;
    diagnostics.recordAutomaticDiagnostic({
      source: "renderer-process",
      kind: "renderer-load-failed",
      title: tMain(TITLES[windowKind].notLoaded),
      message: description || tMain("diagnostics.notLoaded"),
      details: { window: windowKind, errorCode: code },
    });
  });
}

/** `payload` comes from a page; nothing but what is named here enters the report. */
export function recordRendererError(
  diagnostics: Diagnostics,
  payload: unknown,
): DiagnosticReportMeta | null {
  const { type, message, stack, filename, line, column } = isRecord(payload) ? payload : {};
  const unhandled = type === "unhandled-rejection";
  return diagnostics.recordAutomaticDiagnostic({
    source: "renderer",
    kind: unhandled ? "unhandled-rejection" : "uncaught-error",
    title: tMain(`diagnostics.${unhandled ? "unhandledInPage" : "errorInPage"}`),
    message: typeof message === "string" ? message : tMain("diagnostics.unknownInPage"),
    stack: typeof stack === "string" ? stack : null,
    details: {
      filename: typeof filename === "string" ? filename : null,
      line: Number.isFinite(line) ? line : null,
      column: Number.isFinite(column) ? column : null,
    },
  });
}

function recordProcessFailure(
  diagnostics: Diagnostics,
  reason: unknown,
  origin: "uncaughtException" | "unhandledRejection",
): { message: string } {
  const failure = describeFailure(reason);
  const unhandled = origin === "unhandledRejection";
  diagnostics.recordAutomaticDiagnostic({
    source: "main",
    kind: unhandled ? "unhandled-rejection" : "uncaught-exception",
    title: tMain(`diagnostics.${unhandled ? "unhandledInMain" : "errorInMain"}`),
    ...failure,
    details: { origin },
  });
  return failure;
}

/** Anything can be thrown, also what can't be turned into text. */
function describeFailure(reason: unknown): { message: string; stack: string | null } {
  const unknown = tMain("diagnostics.unknown");
  try {
    if (reason instanceof Error) {
      return { message: reason.message || String(reason), stack: reason.stack ?? null };
    }
    return { message: String(reason ?? unknown) || unknown, stack: null };
  } catch {
    return { message: unknown, stack: null };
  }
}
