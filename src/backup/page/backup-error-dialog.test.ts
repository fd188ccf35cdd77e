// @vitest-environment jsdom
import { afterEach, expect, test } from "vitest";
import { closeManagedDialogs } from "../../frame/page/dialogs/dialog";
import { showBackupErrorModal } from "./backup-error-dialog";

/**
 * The cast hides that the result may be null, which the last expectation of the test relies on.
 */
const find = (selector: string) => document.querySelector(selector) as HTMLElement;

afterEach(() => closeManagedDialogs(".prompt-overlay"));

test("the newest failure is explained, with its details on request", () => {
  // Without time, code and message, each part has to show its substitute text.
  showBackupErrorModal({ consecutiveFailures: 3 });
  expect(find("#backupErrorDialogDescription").textContent).toBe(
    "3x in Folge fehlgeschlagen · zuletzt Zeitpunkt nicht verfügbar",
  );
  expect(find("#backupErrorDetails").textContent).toBe("Information nicht verfügbar.");
  // Opened while the first dialog is still there; the single overlay shows that it was replaced,
  // not stacked.
  showBackupErrorModal({ lastErrorCode: "EROFS", lastErrorMessage: "<b>read-only</b>" });
  expect(document.querySelectorAll(".backup-error-overlay")).toHaveLength(1);
  expect(find(".dialog-message").textContent).toContain("schreibgeschützt");

  const [toggle, details] = [find("#backupErrorDetailsToggle"), find("#backupErrorDetails")];
  expect(details.hidden).toBe(true);
  toggle.click();
  expect([details.hidden, toggle.getAttribute("aria-expanded")]).toEqual([false, "true"]);
  // The tags come back as plain characters, so the message was inserted as text and not parsed as
  // HTML.
  expect(details.textContent).toBe("EROFS\n<b>read-only</b>");
  document.activeElement?.dispatchEvent(
    new KeyboardEvent("keydown", { key: "Escape", bubbles: true }),
  );
  expect(find(".backup-error-overlay")).toBeNull();
});
