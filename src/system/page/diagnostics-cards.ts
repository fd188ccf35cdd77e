// One diagnostic report as cards, in the language of the interface.
import { isRecord } from "../../basics/common/objects";
import { element } from "../../frame/page/element";
import { getDateLocale, t } from "../../i18n/page/i18n";
import type { DiagnosticReport, DiagnosticRuntime } from "../common/diagnostics";

/**
 * Turns one diagnostic report into a list of elements: always the tiles, then a card for the error
 * and one for the runtime state if the report has them. Each card collects label and value pairs,
 * which end up as definition lists, and missing values are replaced by a dash, a default or a
 * translated phrase on the way. Labels are translated while the cards are built, so a change of
 * language needs a new call. Nothing is kept between calls.
 */
type Row = [label: string, value: unknown];

export function summaryCards(report: DiagnosticReport): HTMLElement[] {
  // The order here is the order on the page. A manual report without an error simply gets no error
  // card.
  const cards = [tiles(report)];
  if (report.error) cards.push(errorCard(report, report.error));
  if (report.runtime) cards.push(runtimeCard(report.runtime));
  return cards;
}

/**
 * An unreadable date would otherwise appear as "Invalid Date", so it is caught by its NaN time
 * value. The style applies to date and time alike: the tiles use "medium", the labels of the
 * report list "short".
 */
export function formatReportTime(createdAt: string, style: "short" | "medium"): string {
  const date = new Date(createdAt);
  if (Number.isNaN(date.getTime())) return t("app.diag.timeUnknown");
  return date.toLocaleString(getDateLocale(), { dateStyle: style, timeStyle: style });
}

function tiles({ origin, createdAt, environment }: DiagnosticReport): HTMLElement {
  // The environment may be missing altogether; the empty object then lets each field fall back by
  // itself.
  const { appVersion, installType, operatingSystem, arch, shellVersion } = environment ?? {};
  // Any origin other than "manual" counts as automatic, in the text as well as in the class.
  const isManual = origin === "manual";
  const badge = element(
    "span",
    { class: `diagnostics-kind ${isManual ? "manual" : "error"}` },
    isManual ? t("app.diag.manualReport") : t("app.diag.autoReport"),
  );
  // With no environment this reads "Linux · x64 · —". The defaults use `||`, so an empty string is
  // replaced too.
  const platform = [operatingSystem || "Linux", arch || "x64", shellVersion || "—"].join(" · ");
  return element(
    "dl",
    { class: "diagnostics-tiles" },
    tile(t("app.diag.kindTrigger"), badge),
    tile(t("app.diag.time"), formatReportTime(createdAt, "medium")),
    tile(
      t("app.diag.application"),
      `Vrelka-Wiki ${appVersion || "—"} (${installType || t("app.diag.local")})`,
    ),
    tile(t("app.diag.platform"), platform),
  );
}

function tile(label: string, content: Node | string): HTMLElement {
  return element("div", {}, element("dt", {}, label), element("dd", {}, content));
}

function errorCard(
  { source, kind }: DiagnosticReport,
  { message, stack, details }: NonNullable<DiagnosticReport["error"]>,
): HTMLElement {
  // Details that are not a record give no entries, and the list is then left out instead of
  // standing empty. Keys serve as labels untranslated: { line: null } becomes the row "line" with
  // "—".
  const entries = Object.entries(isRecord(details) ? details : {});
  return card(
    t("app.diag.errorDetails"),
    `${source || "app"} · ${kind || "error"}`,
    element("p", { class: "diagnostics-message" }, message || t("app.diag.noMessage")),
    ...(entries.length > 0 ? [rows(entries)] : []),
    ...(stack
      ? [
          element("div", { class: "diagnostics-label" }, "Stacktrace"),
          element("pre", { class: "diagnostics-text", tabindex: 0 }, stack),
        ]
      : [element("p", { class: "diagnostics-label" }, t("app.diag.noStack"))]),
  );
}

function runtimeCard(runtime: Partial<DiagnosticRuntime>): HTMLElement {
  const { projectOpen, update, backup, sync, webClipper } = runtime;
  // Each part of the runtime state adds its block only if the report carries it, so the order of
  // the checks below is the order of display. With none of them, the card still tells whether a
  // project was open.
  const items: [title: string, rows: Row[]][] = [];
  if (update) {
    items.push([
      t("app.diag.updates"),
      [
        [t("app.diag.status"), update.phase || t("app.diag.ready")],
        ...whenSet(t("app.diag.error"), update.errorMessage),
      ],
    ]);
  }
  if (backup) {
    items.push([
      t("app.diag.backup"),
      [
        [t("app.diag.active"), yesOrNo(backup.inProgress)],
        [t("app.diag.failuresInRow"), backup.consecutiveFailures ?? 0],
        ...whenSet(t("app.diag.lastError"), backup.lastErrorMessage),
      ],
    ]);
  }
  if (sync) {
    items.push([
      t("app.diag.sync"),
      [
        [t("app.diag.status"), sync.state || t("app.diag.inactive")],
        [t("app.diag.conflicts"), sync.conflictCount ?? 0],
        ...whenSet(t("app.diag.lastError"), sync.lastError),
      ],
    ]);
  }
  if (webClipper) {
    items.push([
      "Web Clipper",
      [
        [t("app.diag.receiverReady"), yesOrNo(webClipper.receiverReady)],
        [t("app.diag.browserConnected"), yesOrNo(webClipper.browserConnected)],
        ...whenSet(t("app.diag.lastError"), webClipper.lastError),
      ],
    ]);
  }
  return card(
    t("app.diag.runtimeStatus"),
    t("app.diag.projectOpen", { value: yesOrNo(projectOpen) }),
    element(
      "div",
      { class: "diagnostics-runtime" },
      ...items.map(([title, values]) => element("div", {}, element("h4", {}, title), rows(values))),
    ),
  );
}

/**
 * The title is both the visible heading and the accessible name of the section.
 */
function card(title: string, pill: string, ...content: HTMLElement[]): HTMLElement {
  return element(
    "section",
    { class: "diagnostics-card", "aria-label": title },
    element(
      "div",
      { class: "diagnostics-card-head" },
      element("h3", {}, title),
      element("span", { class: "diagnostics-pill" }, pill),
    ),
    ...content,
  );
}

function rows(values: Row[]): HTMLElement {
  return element(
    "dl",
    { class: "diagnostics-rows" },
    ...values.flatMap(([label, value]) => [
      element("dt", {}, label),
      element("dd", {}, valueText(value)),
    ]),
  );
}

function valueText(value: unknown): string {
  // Must come before the type check: typeof null is "object", and JSON.stringify would show the
  // word "null". Values such as 0 and false are kept as text.
  if (value === null || value === undefined) return "—";
  return typeof value === "object" ? JSON.stringify(value) : String(value);
}

/**
 * Gives no row or one row, to be spread into a list. Null and the empty string both mean that
 * there was no error.
 */
function whenSet(label: string, value: string | null): Row[] {
  return value ? [[label, value]] : [];
}

/**
 * A missing value counts as no.
 */
function yesOrNo(value: unknown): string {
  return value ? t("app.diag.yes") : t("app.diag.no");
}
