// The dialog with the saved diagnostic reports: one at a time, as cards and as the text to copy.
import { Clipboard, Terminal } from "lucide-static";
import { vrelkaAPI } from "../../bridge/page/api";
import { dialogButton, dialogCloseX, openSmallDialog } from "../../frame/page/dialogs/dialog";
import { element } from "../../frame/page/element";
import { svgIcon } from "../../frame/page/icons";
import { t } from "../../i18n/page/i18n";
import type { DiagnosticReportMeta } from "../common/diagnostics";
import { formatReportTime, summaryCards } from "./diagnostics-cards";

/**
 * Shows the saved diagnostic reports in a dialog and lets the user pick one and copy its text. The
 * list is fetched first; the view is then built from it and placed in the dialog, and only after
 * that is the first report loaded. Every later choice goes through the same load function, which
 * refills the cards, the raw text and the status. The text ready for copying is held in one
 * variable that is empty while nothing valid is shown.
 */
const COPIED_MS = 2000;

/** Completes when the first report is loaded. */
export async function showDiagnosticsDialog({
  initialReportId = null,
}: {
  initialReportId?: string | null;
} = {}): Promise<void> {
  // Without diagnostics in the bridge the call ends quietly and opens nothing.
  if (!vrelkaAPI.diagnostics) return;
  // A failed listing counts as no reports, so the dialog opens with the empty message.
  const reports = await vrelkaAPI.diagnostics.listReports().catch(() => []);
  const hasReports = reports.length > 0;
  const closeX = dialogCloseX();
  closeX.title = t("app.diag.close");
  closeX.setAttribute("aria-label", t("app.diag.closeAria"));
  const close = dialogButton("close", t("app.diag.close"));
  const title = element("span", { class: "prompt-title" }, t("app.diag.title"));
  const subtitle = element("p", { class: "dialog-message" }, t("app.diag.subtitle"));
  const view = buildReportView(reports);

  const { answer } = openSmallDialog({
    content: [
      closeX,
      element(
        "div",
        { class: "diagnostics-header" },
        svgIcon(Terminal),
        title,
        element(
          "span",
          { class: "diagnostics-badge" },
          t("app.diag.saved", { count: reports.length }),
        ),
      ),
      element(
        "div",
        { class: "dialog-body diagnostics-body" },
        subtitle,
        view.toolbar,
        view.summary,
        view.raw,
      ),
      element("div", { class: "prompt-actions diagnostics-actions" }, view.status, close),
    ],
    dismissed: undefined,
    surfaceClass: "diagnostics-modal",
    titleElement: title,
    descriptionElement: subtitle,
    initialFocus: hasReports ? view.choice : close,
  });
  for (const button of [closeX, close]) button.addEventListener("click", () => answer(undefined));

  // The empty message is already in place, and there is no id to load.
  if (!hasReports) return;
  const isListed = reports.some(({ id }) => id === initialReportId);
  // An id that is no longer listed gives way to the first report: asked for "gone" with "2" and
  // "1" in the list, this loads "2".
  await view.load((isListed && initialReportId) || (reports[0]?.id ?? ""));
}

/** When the report was made, how, and what it is about. */
export function formatReportLabel(report: DiagnosticReportMeta): string {
  return [
    formatReportTime(report.createdAt, "short"),
    report.origin === "manual" ? t("app.diag.manual") : t("app.diag.automatic"),
    report.title || t("app.diag.reportDefault"),
  ].join("  ·  ");
}

/**
 * Builds the parts without placing them; the caller sets them into the dialog and starts the first
 * load. With no reports the toolbar is hidden and the raw section stands open, because it holds
 * the message saying so.
 */
function buildReportView(reports: DiagnosticReportMeta[]) {
  const hasReports = reports.length > 0;
  const choice = element(
    "select",
    { class: "prompt-input", "aria-label": t("app.diag.savedReport") },
    ...reports.map((report) => element("option", { value: report.id }, formatReportLabel(report))),
  );
  const copyLabel = element("span", {}, t("app.diag.copyReport"));
  const copy = element(
    "button",
    {
      type: "button",
      class: "btn diagnostics-copy",
      title: t("app.diag.copyTitle"),
      "aria-label": t("app.diag.copyTitle"),
      disabled: true,
    },
    svgIcon(Clipboard),
    copyLabel,
  );
  const toolbar = element(
    "div",
    { class: "diagnostics-toolbar", hidden: !hasReports },
    element("label", { class: "diagnostics-choice" }, t("app.diag.savedReport"), choice),
    copy,
  );
  const summary = element("div", { class: "diagnostics-summary", hidden: true });
  const text = element(
    "pre",
    { class: "diagnostics-text", tabindex: 0 },
    hasReports ? t("app.diag.loading") : t("app.diag.none"),
  );
  const raw = element(
    "details",
    { class: "diagnostics-raw", open: !hasReports },
    element("summary", {}, t("app.diag.rawSummary")),
    text,
  );
  const status = element("div", {
    class: "diagnostics-status",
    role: "status",
    "aria-live": "polite",
  });
  // Shared by load and the copy button. Empty means that there is nothing to copy.
  let currentText = "";

  // The id must be one of the options: a select can't take on another value, and the check after
  // the request would then discard the answer.
  async function load(id: string): Promise<void> {
    choice.value = id;
    // The old report is cleared before the request, so that its text can't be copied under the new
    // choice.
    currentText = "";
    text.textContent = t("app.diag.loading");
    summary.replaceChildren();
    status.textContent = "";
    copy.disabled = true;
    // A failed request becomes "failed", which keeps it apart from the empty answer for a report
    // that is gone. Each has its own message below.
    const answer = await vrelkaAPI.diagnostics.getReport(id).catch(() => "failed" as const);
    // Another report may have been chosen meanwhile.
    if (choice.value !== id) return;
    const isLoaded = answer !== "failed" && Boolean(answer?.text);
    // Without a text the raw section disappears, and the message takes the place of the cards.
    raw.hidden = !isLoaded;
    summary.hidden = false;
    if (answer === "failed" || !answer?.text) {
      const key = answer === "failed" ? "app.diag.loadFailed" : "app.diag.unavailable";
      summary.replaceChildren(element("p", { class: "diagnostics-message" }, t(key)));
    } else {
      currentText = answer.text;
      // Set as text content, so markup inside a report is displayed and not interpreted.
      text.textContent = currentText;
      summary.replaceChildren(...summaryCards(answer.report));
      // Copying is released last, when text and cards belong to the same report.
      copy.disabled = false;
    }
  }

  choice.addEventListener("change", () => void load(choice.value));
  copy.addEventListener("click", async () => {
    if (!currentText) return;
    try {
      await vrelkaAPI.clipboard.writeText(currentText);
    } catch {
      status.textContent = t("app.diag.copyFailed");
      return;
    }
    // The status line stays until the next load, while the button's label returns after COPIED_MS.
    status.textContent = t("app.diag.copied");
    copyLabel.textContent = t("app.diag.copiedShort");
    setTimeout(() => {
      copyLabel.textContent = t("app.diag.copyReport");
    }, COPIED_MS);
  });
  return { choice, toolbar, summary, raw, status, load };
}
