// The backup that every change of many notes makes first.
import { t } from "../../i18n/page/i18n";
import { showMessageDialog } from "./dialog";
import { features } from "./features";

/**
 * Answers whether there is a backup now; when there is none, the user has been told why. The button
 * shows that it is being made.
 */
export async function backUpFirst(
  button: HTMLButtonElement | null | undefined,
  failureText: (reason: { message: string }) => string,
): Promise<boolean> {
  const content = [...(button?.childNodes ?? [])];
  if (button) {
    button.disabled = true;
    button.textContent = t("app.batch.creatingBackup");
  }
  const outcome = await features.overview.runBackupBeforeTagBatch();
  if (button) {
    button.disabled = false;
    button.replaceChildren(...content);
  }
  if (outcome.ok) return true;
  await showMessageDialog({
    title: t("app.batch.backupFailedTitle"),
    message: failureText(outcome),
  });
  return false;
}
