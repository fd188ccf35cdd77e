// Offers to take back a change of many notes, once, as long as the toast is shown.

import { t } from "../../i18n/page/i18n";
import { showMessageDialog } from "./dialog";
import { showFailure } from "./failure-dialog";
import { refreshAll } from "./refresh";
import { showUndoToast } from "./toast";

export function showBatchUndoToast<Result>({
  message,
  undo,
  summarize,
  failedText,
}: {
  message: string;
  /** Answers nothing when nothing could be done and the user knows why. */
  undo: () => Promise<Result | null>;
  summarize: (result: Result) => string;
  /** For a failure that gives no reason. */
  failedText: string;
}): void {
  showUndoToast({
    message,
    onUndo: async () => {
      try {
        const result = await undo();
        if (result === null) return;
        await refreshAll();
        await showMessageDialog({
          title: t("app.undoBatch.doneTitle"),
          message: summarize(result),
        });
      } catch (error) {
        await showFailure(t("app.undoBatch.failedTitle"), error, failedText);
      }
    },
  });
}
