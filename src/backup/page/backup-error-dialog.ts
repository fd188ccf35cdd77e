// Explains why the backups of the wiki keep failing.
import { friendlyBackupErrorText } from "../../frame/page/backup-status";
import { closeManagedDialogs, openSmallDialog } from "../../frame/page/dialogs/dialog";
import { element } from "../../frame/page/element";
import type { BackupStatus } from "../../frame/page/features";
import { compactRelativeTime } from "../../frame/page/format";
import { createDialogInlineIcon } from "../../frame/page/icons";
import { t } from "../../i18n/page/i18n";

/** Takes the place of an open one. */
export function showBackupErrorModal(status: BackupStatus): void {
  // Focus is not handed back at this point, because the new dialog takes it through initialFocus.
  closeManagedDialogs(".backup-error-overlay", { restoreFocus: false });
  const { consecutiveFailures = 0, lastErrorAt, lastErrorCode, lastErrorMessage } = status;
  const closeLabel = {
    title: t("app.backupError.closeX"),
    "aria-label": t("app.backupError.closeAria"),
  };
  const close = element("button", { type: "button", class: "modal-close-x", ...closeLabel }, "✕");
  const title = element(
    "div",
    { class: "prompt-title backup-error-title", id: "backupErrorDialogTitle" },
    createDialogInlineIcon("security/alert-triangle"),
    t("app.backupError.title"),
  );
  // Without a usable time the text says that it is unknown, and a missing number of failures
  // counts as 0.
  const description = element(
    "p",
    { class: "backup-error-description", id: "backupErrorDialogDescription" },
    t("app.backupError.failures", {
      count: consecutiveFailures,
      when: compactRelativeTime(lastErrorAt) || t("app.backupError.timeUnknown"),
    }),
  );
  // A text for users that came with the status wins. If it is missing or empty, one is derived
  // from the code and the raw message.
  const message =
    status.lastErrorUserMessage || friendlyBackupErrorText(lastErrorCode, lastErrorMessage);
  // The filter drops a missing code or message before joining, so no stray line break remains. If
  // both are missing, the text is empty and details() puts its own substitute in.
  const { answer } = openSmallDialog({
    content: [
      close,
      title,
      description,
      element("p", { class: "dialog-message" }, message),
      ...details([lastErrorCode, lastErrorMessage].filter(Boolean).join("\n")),
    ],
    dismissed: undefined,
    className: "backup-error-overlay",
    titleElement: title,
    descriptionElement: description,
    initialFocus: close,
  });
  // Gives the same answer as dismissing the dialog, so both ways of closing it end alike.
  close.addEventListener("click", () => answer(undefined));
}

/** For whoever is asked for help; hidden at first. */
function details(text: string): HTMLElement[] {
  // The substitute also applies to an empty text, so the toggle always has something to reveal.
  // The button refers to this block by its id, which is why the block is made first.
  const block = element(
    "pre",
    { class: "backup-error-details", id: "backupErrorDetails", hidden: true },
    text || t("app.backupError.noInfo"),
  );
  const toggle = element(
    "button",
    {
      type: "button",
      class: "btn backup-error-toggle",
      id: "backupErrorDetailsToggle",
      "aria-controls": block.id,
      "aria-expanded": "false",
    },
    t("app.backupError.showDetails"),
  );
  // The block's hidden state is the only state kept. It is flipped first, and the aria attribute
  // and the label are then derived from it, so the three can't drift apart.
  toggle.addEventListener("click", () => {
    block.hidden = !block.hidden;
    toggle.setAttribute("aria-expanded", String(!block.hidden));
    toggle.textContent = t(
      block.hidden ? "app.backupError.showDetails" : "app.backupError.hideDetails",
    );
  });
  return [toggle, block];
}
