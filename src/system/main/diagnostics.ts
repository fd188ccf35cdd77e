// Keeps the newest local reports of technical failures and of the application's state. The folder is
// the whole memory: every operation reads it anew, and writes so that a report is on the disk before
// the process may end.
import { randomUUID } from "node:crypto";
import { chmodSync, readdirSync, readFileSync, rmSync } from "node:fs";
import { join } from "node:path";
import { isRecord } from "../../basics/common/objects";
import { atomicWriteFileSync } from "../../basics/main/atomic-write";
import { makeFolder } from "../../basics/main/make-folder";
import { tMain } from "../../i18n/main/i18n-main";
import type {
  DiagnosticEnvironment,
  DiagnosticReport,
  DiagnosticReportMeta,
  DiagnosticRuntime,
  DiagnosticSummary,
} from "../common/diagnostics";
import { type SanitizationContext, sanitizeText, sanitizeValue } from "./diagnostics-sanitizer";
import { formatReport } from "./diagnostics-text";

/**
 * Stored in every report and compared on reading. After a change of this number, older files are
 * no longer listed, and pruning no longer deletes them.
 */
export const REPORT_SCHEMA_VERSION = 1;
/**
 * Applied after a save, so for a moment the folder can hold one more.
 */
export const MAX_REPORTS = 5;

const MAX_MESSAGE_LENGTH = 2000;
const MAX_STACK_LENGTH = 12_000;
/** One failure can show through several signals. */
const SAME_FAILURE_MS = 5000;
/**
 * Digits, a hyphen, then hexadecimal digits and hyphens, as in a time followed by a UUID. Neither
 * dots nor slashes fit, so an id that passes cannot lead out of the reports folder when it is
 * joined into a path.
 */
const REPORT_ID = /^\d+-[0-9a-f-]+$/i;

interface DiagnosticsOptions {
  getUserDataPath: () => string;
  getEnvironment: () => DiagnosticEnvironment;
  getSanitizationContext?: () => SanitizationContext | null | undefined;
}

export interface AutomaticReport {
  source?: string;
  kind?: string;
  title?: string;
  message?: string;
  stack?: string | null;
  details?: unknown;
}

export type DiagnosticsService = ReturnType<typeof createDiagnosticsService>;

export function createDiagnosticsService(options: DiagnosticsOptions) {
  const { getUserDataPath, getEnvironment, getSanitizationContext } = options;
  if (typeof getUserDataPath !== "function" || typeof getEnvironment !== "function") {
    throw new TypeError("Diagnose-Service benötigt getUserDataPath und getEnvironment.");
  }

  // The path is asked for on every use, so a changed user data folder takes effect at once.
  const reportsDirectory = () => join(getUserDataPath(), "diagnostics");

  // A context that is missing or throws becomes an empty one, so that trouble in finding it does
  // not cost the report.
  function sanitizationContext(): SanitizationContext {
    try {
      return getSanitizationContext?.() ?? {};
    } catch {
      return {};
    }
  }

  function newReport<Part extends Partial<DiagnosticReport>>(
    context: SanitizationContext,
    part: Part,
  ) {
    // One reading of the clock serves both the id and `createdAt`, so the number in the file name
    // and the stored time agree.
    const now = new Date();
    // `notifiedAt` follows the spread and is derived from the origin: a manual report counts as
    // notified from the start, while an automatic one waits with null.
    return {
      schemaVersion: REPORT_SCHEMA_VERSION,
      id: `${now.getTime()}-${randomUUID()}`,
      createdAt: now.toISOString(),
      ...part,
      notifiedAt: part.origin === "manual" ? now.toISOString() : null,
      environment: sanitizeValue(getEnvironment(), context) as DiagnosticEnvironment,
    };
  }

  // Also used to rewrite a stored report: the same id gives the same path, so the file is
  // replaced. Errors of making the folder or writing reach the caller.
  function save(report: DiagnosticReport): DiagnosticReportMeta {
    const folder = reportsDirectory();
    makeFolder(folder, { mode: 0o700 });
    // Narrows a folder that already exists with wider rights.
    try {
      chmodSync(folder, 0o700);
    } catch {
      // Not every file system knows modes.
    }
    const path = join(folder, `${report.id}.json`);
    atomicWriteFileSync(path, JSON.stringify(report, null, 2), { mode: 0o600 });
    // Pruning comes after the write, so a failed write costs no older report. The list is newest
    // first, so everything from index 5 on is surplus.
    for (const old of readReports(folder).slice(MAX_REPORTS)) removeQuietly(old.path);
    return metaOf(report);
  }

  // Cut here as well, because a surplus file whose removal failed may still lie in the folder.
  function listReports(): DiagnosticReportMeta[] {
    return readReports(reportsDirectory())
      .slice(0, MAX_REPORTS)
      .map(({ report }) => metaOf(report));
  }

  // The type is checked first, since `test` turns its argument into a string and would let an
  // array holding a valid id pass.
  function readReport(id: unknown): DiagnosticReport | null {
    if (typeof id !== "string" || !REPORT_ID.test(id)) return null;
    return readReportFile(join(reportsDirectory(), `${id}.json`));
  }

  return {
    reportsDirectory,
    sanitizeText,
    formatReport,
    listReports,

    /** The same failure again within five seconds answers the report that is there. */
    recordAutomatic({
      source = "main",
      kind = "technical-error",
      title = tMain("diagnostics.technical"),
      message = "",
      stack = "",
      details = null,
    }: AutomaticReport): DiagnosticReportMeta {
      const context = sanitizationContext();
      // `||` also replaces an empty message, which the parameter's default would leave as it is.
      const text = message || tMain("diagnostics.noMessage");
      // Text is sanitized before the comparison below. The stored message is sanitized as well, so
      // raw text would not match it.
      const report: DiagnosticReport = {
        ...newReport(context, { origin: "automatic", source, kind, title }),
        error: {
          message: sanitizeText(text, context, MAX_MESSAGE_LENGTH),
          stack: stack ? sanitizeText(stack, context, MAX_STACK_LENGTH) : null,
          details: sanitizeValue(details, context) ?? null,
        },
      };
      // Just the newest report is compared, so a different report in between lets a repeat be
      // saved. The window runs from the saved report and is not extended by repeats: after one at
      // second 0, a repeat at second 4 is dropped and one at second 6 is saved.
      const [newest] = readReports(reportsDirectory());
      return newest && isSameFailure(newest.report, report) ? metaOf(newest.report) : save(report);
    },

    createManual({ runtime = null }: { runtime?: DiagnosticRuntime | null } = {}) {
      const context = sanitizationContext();
      // No `error` is set, which is how the text knows to leave out its error block.
      return save({
        ...newReport(context, {
          origin: "manual",
          source: "manual",
          kind: "manual-diagnostics",
          title: tMain("diagnostics.manual"),
        }),
        runtime: sanitizeValue(runtime, context) as DiagnosticRuntime | null,
      });
    },

    getReport(id: unknown): { report: DiagnosticReport; text: string } | null {
      const report = readReport(id);
      return report && { report, text: formatReport(report) };
    },

    /** False when there is no such report. */
    markNotified(id: unknown): boolean {
      const report = readReport(id);
      if (!report) return false;
      // `createdAt` and the id stay the same, so the report keeps its place in the order and no
      // second file appears. A time already set is kept.
      if (!report.notifiedAt) save({ ...report, notifiedAt: new Date().toISOString() });
      return true;
    },

    getSummary(): DiagnosticSummary {
      const reports = listReports();
      // The list is newest first, so `find` yields the newest automatic report not yet told of;
      // once it is marked, the next older one follows.
      const isNews = ({ origin, notifiedAt }: DiagnosticReportMeta) =>
        origin === "automatic" && !notifiedAt;
      return {
        count: reports.length,
        latest: reports[0] ?? null,
        unnotifiedAutomatic: reports.find(isNews) ?? null,
      };
    },
  };
}

/** Newest first. Whatever else lies in the folder is neither counted nor touched. */
function readReports(folder: string): { path: string; report: DiagnosticReport }[] {
  let names: string[];
  // Before the first save there is no folder, which counts as no reports.
  try {
    names = readdirSync(folder);
  } catch {
    return [];
  }
  // `createdAt` is written by `toISOString`, so comparing the strings puts the reports in order of
  // time.
  return names
    .filter((name) => name.endsWith(".json"))
    .flatMap((name) => {
      const path = join(folder, name);
      const report = readReportFile(path);
      return report ? [{ path, report }] : [];
    })
    .sort(({ report: { createdAt: one } }, { report: { createdAt: other } }) =>
      one === other ? 0 : one < other ? 1 : -1,
    );
}

/**
 * Unreadable files, broken JSON, another schema version and an unfit id all give null, so one bad
 * file does not stop the rest from being listed.
 */
function readReportFile(path: string): DiagnosticReport | null {
  try {
    const value: unknown = JSON.parse(readFileSync(path, "utf8"));
    if (!isRecord(value) || value.schemaVersion !== REPORT_SCHEMA_VERSION) return null;
    // The id of a stored report names its file when the report is saved again.
    return REPORT_ID.test(String(value.id)) ? (value as unknown as DiagnosticReport) : null;
  } catch {
    return null;
  }
}

/**
 * Title, stack and details play no part. The absolute distance also covers a clock that was set
 * back; without it, any newer stored time would count as within the window. An unreadable date
 * gives NaN, which fails the comparison, so the new report is saved.
 */
function isSameFailure(newest: DiagnosticReport, report: DiagnosticReport): boolean {
  const apart = Math.abs(Date.parse(newest.createdAt) - Date.parse(report.createdAt));
  return (
    newest.origin === "automatic" &&
    newest.source === report.source &&
    newest.kind === report.kind &&
    newest.error?.message === report.error?.message &&
    apart <= SAME_FAILURE_MS
  );
}

/**
 * Leaves out the error, the runtime state and the environment. A file without `notifiedAt` is
 * given null, so it counts as not yet told of.
 */
function metaOf(report: DiagnosticReport): DiagnosticReportMeta {
  const { id, createdAt, origin, source, kind, title, notifiedAt } = report;
  return { id, createdAt, origin, source, kind, title, notifiedAt: notifiedAt ?? null };
}

/**
 * By now the new report is written, so an old file that can't be deleted must not make the save
 * fail.
 */
function removeQuietly(path: string): void {
  try {
    rmSync(path);
  } catch {
    // The list leaves it out all the same.
  }
}
