// Every change of many notes makes a backup first, and goes no further without one.
import { vrelkaAPI } from "../../bridge/page/api";
import { readableIpcErrorMessage } from "../../frame/page/entry-mutation";
import { t } from "../../i18n/page/i18n";

/** Never fails: the message says why there is no backup. */
export async function runBackupBeforeTagBatch(): Promise<
  { ok: true } | { ok: false; message: string }
> {
  try {
    const result = await vrelkaAPI.runBackupNow();
    if (result.started && result.success) return { ok: true };
    if (!result.started) return { ok: false, message: reasonText(result.reason) };
    return { ok: false, message: result.error.userMessage };
  } catch (error) {
    return { ok: false, message: readableIpcErrorMessage(error) || t("app.tag.backupFailed") };
  }
}

function reasonText(reason: string): string {
  if (reason === "busy") return t("app.tag.backupBusy");
  if (reason === "not-configured") return t("app.tag.backupNoTarget");
  return t("app.tag.backupFailed");
}
