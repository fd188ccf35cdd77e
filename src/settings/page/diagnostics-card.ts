// Shows the local diagnostic reports and makes a new one.
import { vrelkaAPI } from "../../bridge/page/api";
import { features } from "../../frame/page/features";
import { t } from "../../i18n/page/i18n";
import { button2, feedbackLine, group, inlineGroup, row } from "./settings-controls";
import type { SectionLifecycle } from "./settings-section";
import { onClick, setFeedback, whileBusy } from "./settings-wiring";

/**
 * Draws the buttons for the diagnostic reports and wires them: one opens the dialog, the other has
 * a report made and opens the dialog on it. Both share one feedback line, which each click empties
 * first. `wireDiagnostics` looks for the ids set here, so this markup has to be in `el` before.
 */
export function diagnosticsGroup(): string {
  const actions = [
    button2("stViewDiagnostics", t("settingsWin.backup.diagView")),
    button2("stCreateDiagnostics", t("settingsWin.backup.diagCreate")),
  ];
  return group(
    t("settingsWin.backup.groupDiagnostics"),
    row(
      t("settingsWin.backup.diagLabel"),
      t("settingsWin.backup.diagNote"),
      inlineGroup(actions.join("")) + feedbackLine("stDiagnosticsFeedback"),
    ),
  );
}

export function wireDiagnostics(el: HTMLElement, { isCurrent }: SectionLifecycle): void {
  onClick(el, "stViewDiagnostics", () => {
    setFeedback(el, "stDiagnosticsFeedback");
    void features.system.showDiagnosticsDialog();
  });
  onClick(el, "stCreateDiagnostics", async (button) => {
    setFeedback(el, "stDiagnosticsFeedback");
    // A rejected call becomes null and ends, like a report without an id, in the message below.
    const create = () => vrelkaAPI.diagnostics.createManual().catch(() => null);
    const report = await whileBusy(button, null, create);
    // The section may have gone while the report was made; then neither dialog nor message
    // follows.
    if (!isCurrent()) return;
    if (report?.id) await features.system.showDiagnosticsDialog({ initialReportId: report.id });
    else setFeedback(el, "stDiagnosticsFeedback", t("settingsWin.saveFailed"), true);
  });
}
