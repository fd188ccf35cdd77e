// Tells the user once of each automatic report that there is one.
import { vrelkaAPI } from "../../bridge/page/api";
import { element } from "../../frame/page/element";
import { features } from "../../frame/page/features";
import { type MessageKey, t } from "../../i18n/page/i18n";

/** Never fails: the start goes on without the notice. */
export async function showPendingDiagnosticNotice(): Promise<void> {
  try {
    const { unnotifiedAutomatic } = await vrelkaAPI.diagnostics.getSummary();
    if (!unnotifiedAutomatic) return;
    showNotice(unnotifiedAutomatic.id);
    await vrelkaAPI.diagnostics.markNotified(unnotifiedAutomatic.id);
  } catch {
    // The report can still be found in the dialog.
  }
}

function showNotice(reportId: string): void {
  for (const notice of document.querySelectorAll(".diagnostics-toast")) notice.remove();
  const dismiss = noticeButton("dismiss", "app.update.close");
  const view = noticeButton("view", "app.diagToast.show");
  const message = "app.diagToast.message";
  const region = "app.diagToast.region";
  // It stays until it is answered, and follows the page into another language.
  const notice = element(
    "div",
    {
      class: "diagnostics-toast",
      role: "region",
      "aria-label": t(region),
      "data-i18n-aria": region,
    },
    element(
      "div",
      {
        class: "update-toast-message",
        role: "status",
        "aria-live": "polite",
        "data-i18n": message,
      },
      t(message),
    ),
    element("div", { class: "update-toast-actions" }, dismiss, view),
  );
  document.body.append(notice);
  dismiss.addEventListener("click", () => notice.remove());
  view.addEventListener("click", () => {
    notice.remove();
    void features.system.showDiagnosticsDialog({ initialReportId: reportId });
  });
}

function noticeButton(action: string, label: MessageKey): HTMLButtonElement {
  const attributes = { type: "button", class: "btn small", "data-action": action };
  return element("button", { ...attributes, "data-i18n": label }, t(label));
}
