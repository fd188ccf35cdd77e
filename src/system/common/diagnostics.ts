// The local reports of technical failures, as both processes see them.

export interface DiagnosticReport {
  schemaVersion: number;
  id: string;
  createdAt: string;
  origin: "automatic" | "manual";
  source: string;
  kind: string;
  /** German, whatever the language of the interface is. */
  title: string;
  /** When the user was told; a manual report is known from the start. */
  notifiedAt: string | null;
  environment: DiagnosticEnvironment;
  /** Only of an automatic report. */
  error?: { message: string; stack: string | null; details: unknown };
  /** Only of a manual report. */
  runtime?: DiagnosticRuntime | null;
}

export interface DiagnosticEnvironment {
  appVersion: string;
  operatingSystem: string;
  arch: string;
  installType: string;
  /** Name and version, for example "GTK 3.24.38". */
  shellVersion: string;
  /** Earlier reports don't tell it. */
  drawing?: string;
}

/** What a manual report tells of the running application. */
export interface DiagnosticRuntime {
  projectOpen: boolean;
  update: {
    phase: string;
    errorType: string | null;
    errorMessage: string | null;
    errorDetails: string | null;
  };
  backup: {
    inProgress: boolean;
    /** Null when the status could not be read. */
    consecutiveFailures: number | null;
    lastErrorCode: string | null;
    lastErrorMessage: string | null;
  };
  sync: {
    state: string;
    inProgress: boolean;
    conflictCount: number;
    lastError: string | null;
  };
  webClipper: {
    receiverReady: boolean;
    browserConnected: boolean;
    lastError: string | null;
  };
}

export type DiagnosticReportMeta = Pick<
  DiagnosticReport,
  "id" | "createdAt" | "origin" | "source" | "kind" | "title" | "notifiedAt"
>;

export interface DiagnosticSummary {
  count: number;
  latest: DiagnosticReportMeta | null;
  /** The newest automatic report that the user does not know of. */
  unnotifiedAutomatic: DiagnosticReportMeta | null;
}

/** An error in a page, as the page reports it. */
export interface RendererErrorPayload {
  type: "uncaught-error" | "unhandled-rejection";
  message: string;
  stack: string | null;
  filename: string | null;
  line: number | null;
  column: number | null;
}

/** "GTK 3.24.38" as its name and its number; what has no number is all number. */
export function splitProductVersion(text: string | null | undefined): {
  name: string;
  version: string;
} {
  const [, name, version] = /^(.*\S)\s+(\S+)$/.exec(text ?? "") ?? [];
  return { name: name ?? "Shell", version: version ?? text ?? "" };
}
