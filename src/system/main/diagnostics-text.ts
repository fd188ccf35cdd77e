// Writes a report as the plain text that a user copies for support. Its labels are German in every
// language.
import { isRecord } from "../../basics/common/objects";
import {
  type DiagnosticReport,
  type DiagnosticRuntime,
  splitProductVersion,
} from "../common/diagnostics";

/**
 * The second entry is a key of the runtime snapshot; `projectOpen` is excluded because it is a
 * plain value without fields. The field names are bare strings that the compiler does not check
 * against the part, so a misspelt one would print "nicht verfügbar" instead of failing the build.
 */
type RuntimePart = [
  title: string,
  name: Exclude<keyof DiagnosticRuntime, "projectOpen">,
  fields: [label: string, field: string][],
];

const RUNTIME_PARTS: RuntimePart[] = [
  [
    "Updates",
    "update",
    [
      ["Status", "phase"],
      ["Fehlertyp", "errorType"],
      ["Fehlermeldung", "errorMessage"],
      ["Technische Details", "errorDetails"],
    ],
  ],
  [
    "Backup",
    "backup",
    [
      ["Läuft", "inProgress"],
      ["Fehler in Folge", "consecutiveFailures"],
      ["Letzter Fehlercode", "lastErrorCode"],
      ["Letzte Fehlermeldung", "lastErrorMessage"],
    ],
  ],
  [
    "Synchronisierung",
    "sync",
    [
      ["Status", "state"],
      ["Läuft", "inProgress"],
      ["Konflikte", "conflictCount"],
      ["Letzter Fehler", "lastError"],
    ],
  ],
  [
    "Web Clipper",
    "webClipper",
    [
      ["Empfänger bereit", "receiverReady"],
      ["Browser verbunden", "browserConnected"],
      ["Letzter Fehler", "lastError"],
    ],
  ],
];

export function formatReport(report: DiagnosticReport): string {
  const { environment, error, runtime } = report;
  // The product's name becomes the label and its version the value: "GTK 3.24.38" is printed as
  // "GTK: 3.24.38".
  const shell = splitProductVersion(environment?.shellVersion);
  // An empty title falls back to the kind through `||`, so a report with title "" shows
  // "Fehlerart: uncaught-exception".
  const lines = [
    "Vrelka-Wiki Diagnosebericht",
    "=".repeat(27),
    valueLine("Zeitpunkt", report.createdAt),
    valueLine("Erstellung", report.origin === "manual" ? "manuell" : "automatisch"),
    valueLine("Fehlerart", report.title || report.kind),
    ...heading("SYSTEM"),
    valueLine("Vrelka-Wiki-Version", environment?.appVersion),
    valueLine("Betriebssystem", environment?.operatingSystem),
    valueLine("Architektur", environment?.arch),
    valueLine("Installationsart", environment?.installType),
    valueLine(shell.name, shell.version),
    valueLine("Darstellung", environment?.drawing),
  ];
  // Manual reports are saved without an error, so this whole block is missing from them.
  if (error) {
    lines.push(
      ...heading("FEHLER"),
      valueLine("Quelle", report.source),
      valueLine("Typ", report.kind),
      valueLine("Meldung", error.message),
    );
    // Details of null or an empty record leave out the heading too, so it never stands above
    // nothing.
    if (isRecord(error.details) && Object.keys(error.details).length > 0) {
      lines.push("", "Technische Angaben:", JSON.stringify(error.details, null, 2));
    }
    lines.push("", "Stacktrace:", error.stack || "Kein Stacktrace verfügbar.");
  }
  if (runtime) lines.push(...heading("LAUFZEITSTATUS"), ...runtimeLines(runtime));
  lines.push(
    ...heading("DATENSCHUTZ"),
    "Der Bericht wurde lokal erstellt. Er wird nicht automatisch übertragen.",
    "Persönliche Pfade, URLs und typische Zugangsdaten werden vor dem Speichern anonymisiert.",
    "Notizinhalte werden nicht gezielt erfasst.",
  );
  return lines.join("\n");
}

/** A part that the snapshot lacks is left out. */
function runtimeLines(runtime: DiagnosticRuntime): string[] {
  // The leading empty string separates the parts by a blank line. Returning an empty array lets
  // `flatMap` drop a part without leaving a gap.
  const parts = RUNTIME_PARTS.flatMap(([title, name, fields]) => {
    const values: Record<string, unknown> | undefined = runtime[name];
    if (!values) return [];
    const lines = fields.map(([label, field]) => valueLine(label, values[field]));
    return ["", `[${title}]`, ...lines];
  });
  return [valueLine("Projekt geöffnet", runtime.projectOpen), ...parts];
}

/**
 * The rule is as long as the title: "SYSTEM" gets six dashes.
 */
function heading(title: string): string[] {
  return ["", title, "-".repeat(title.length)];
}

/**
 * Zero and false are values, not gaps: a conflict count of 0 prints "Konflikte: 0" and false
 * prints "nein". Undefined, null and the empty string print "nicht verfügbar".
 */
function valueLine(label: string, value: unknown): string {
  const missing = value === undefined || value === null || value === "";
  const text = typeof value === "boolean" ? (value ? "ja" : "nein") : String(value);
  return `${label}: ${missing ? "nicht verfügbar" : text}`;
}
