// Helps to report a bug: shows what the report will say of the installation, and opens the form for a
// new issue in the browser. Nothing of a diagnostic report goes along.
import { Bug, Info } from "lucide-static";
import { vrelkaAPI } from "../../bridge/page/api";
import {
  closeManagedDialogs,
  dialogButton,
  dialogCloseX,
  openSmallDialog,
} from "../../frame/page/dialogs/dialog";
import { element } from "../../frame/page/element";
import { svgIcon } from "../../frame/page/icons";
import { t } from "../../i18n/page/i18n";
import { type DiagnosticReportMeta, splitProductVersion } from "../common/diagnostics";
import { formatReportLabel, showDiagnosticsDialog } from "./diagnostics-ui";

/** The repository that package.json names as home page. Set by the build. */
declare const APPLICATION_HOMEPAGE: string;

/**
 * Names to show for known platform identifiers. One that is missing here is shown as it came, so
 * "linux" on x64 reads "Linux (x64)" but "haiku" reads "haiku (x64)".
 */
const PLATFORMS: Readonly<Record<string, string>> = {
  linux: "Linux",
  win32: "Windows",
  darwin: "macOS",
};

/**
 * The dialog's chips and the issue text are both filled from this one object, so the user sees
 * beforehand what the form will contain. The architecture is already part of `platform`.
 */
interface InstallationFacts {
  version: string;
  platform: string;
  shell: { name: string; version: string };
}

/**
 * Completes once the dialog is open, not when it is answered. If the version or the platform can't
 * be read, the promise rejects before a dialog appears; a failing report summary only costs the
 * card.
 */
export async function showBugReportModal(): Promise<void> {
  closeManagedDialogs(".prompt-overlay", { restoreFocus: false });
  // The three requests run side by side. One rejection would fail them all, which is why
  // readLatestReport catches its own.
  const [version, info, latest] = await Promise.all([
    vrelkaAPI.getVersion(),
    vrelkaAPI.getPlatformInfo(),
    readLatestReport(),
  ]);
  // A second click may have been quicker.
  closeManagedDialogs(".prompt-overlay", { restoreFocus: false });
  const facts: InstallationFacts = {
    version,
    platform: `${PLATFORMS[info.platform] ?? info.platform} (${info.arch})`,
    shell: splitProductVersion(info.shellVersion),
  };

  const closeX = dialogCloseX();
  closeX.title = t("app.backupError.closeX");
  closeX.setAttribute("aria-label", t("app.backupError.closeX"));
  const cancel = dialogButton("cancel", t("app.cancel"));
  const open = dialogButton("open-codeberg", t("app.bug.openCodeberg"), "primary");
  const title = element("div", { class: "prompt-title bug-report-title" }, svgIcon(Bug));
  title.append(t("app.bug.title"));
  // The buttons can only be wired afterwards, because `answer` comes from opening the dialog. The
  // card for the latest report is left out when there is none.
  const { answer } = openSmallDialog({
    content: [
      closeX,
      title,
      element(
        "dl",
        { class: "bug-report-facts" },
        chip(t("app.bug.appVersion"), `v${version}`),
        chip(t("app.bug.platform"), facts.platform),
        chip(facts.shell.name, facts.shell.version),
      ),
      formNote(),
      ...(latest ? [reportCard(latest)] : []),
      element("div", { class: "prompt-actions" }, cancel, open),
    ],
    dismissed: undefined,
    surfaceClass: "bug-report-modal",
    titleElement: title,
    initialFocus: closeX,
    primaryAction: open,
  });
  for (const button of [closeX, cancel]) button.addEventListener("click", () => answer(undefined));
  open.addEventListener("click", () => {
    // The page opens no windows: the back end hands the address to the user's browser.
    window.open(newIssueAddress(facts), "_blank");
    // Nobody waits for a result, so this button answers with the same undefined as cancelling or
    // dismissing.
    answer(undefined);
  });
}

async function readLatestReport(): Promise<DiagnosticReportMeta | null> {
  try {
    return (await vrelkaAPI.diagnostics.getSummary()).latest;
  } catch {
    return null;
  }
}

function formNote(): HTMLElement {
  return element(
    "p",
    { class: "dialog-message bug-report-note" },
    svgIcon(Info),
    element("span", {}, t("app.bug.note")),
  );
}

function chip(label: string, value: string): HTMLElement {
  return element("div", {}, element("dt", {}, label), element("dd", {}, value));
}

/** The reports open above this dialog, which stays. */
function reportCard(report: DiagnosticReportMeta): HTMLElement {
  const view = dialogButton("view-diagnostics", `${t("app.bug.viewDiag")} →`);
  view.addEventListener("click", () => {
    // Starts this report as the selected one; the handler doesn't wait for it to load.
    void showDiagnosticsDialog({ initialReportId: report.id });
  });
  return element(
    "div",
    { class: "bug-report-diagnostics" },
    element("strong", {}, t("app.bug.diagAvailable")),
    element("span", {}, formatReportLabel(report)),
    view,
  );
}

function newIssueAddress({ version, platform, shell }: InstallationFacts): string {
  // The empty strings become blank lines between the headings, and the last line opens a numbered
  // list for the user to continue. Encoding the whole body keeps line breaks, "&" and "#" from
  // breaking up the query.
  const body = [
    t("app.bug.bodyVersion", { value: version }),
    t("app.bug.bodyPlatform", { value: platform }),
    `**${shell.name}:** ${shell.version}`,
    "",
    t("app.bug.bodyHappened"),
    "",
    t("app.bug.bodyExpected"),
    "",
    t("app.bug.bodySteps"),
    "1. ",
  ].join("\n");
  // Drops one trailing slash, so that "…/wiki/" and "…/wiki" both lead to "…/wiki/issues/new".
  const repository = APPLICATION_HOMEPAGE.replace(/\/$/, "");
  return `${repository}/issues/new?title=&body=${encodeURIComponent(body)}`;
}
