// Says what the application is still writing, and that it ends as soon as that is done.
import { vrelkaAPI } from "../../bridge/page/api";
import { showToastProgress, showUpdateToast } from "../../frame/page/dialogs/toast";
import { restoreUpdateToastAfterTransientToast } from "../../frame/page/dialogs/update-toast";
import { t } from "../../i18n/page/i18n";
import type { RunningExport } from "../common/channels";

const MESSAGES = { pdf: "export.pdfRunning", zip: "export.zipRunning" } as const;

/**
 * Each report replaces the whole list, and the toast tells of its first export alone.
 */
let running: RunningExport[] = [];
let isQuitting = false;
let shown: { toast: HTMLElement; message: string } | undefined;

export function followRunningWork(): void {
  vrelkaAPI.exportApi.onRunning((exports) => {
    running = exports;
    show();
  });
  vrelkaAPI.windowControls.onQuitWaits((waits) => {
    isQuitting = waits;
    show();
  });
}

function show(): void {
  const [first] = running;
  const message = isQuitting ? t("app.close.waiting") : first && t(MESSAGES[first.kind]);
  const percent = first?.percent ?? undefined;
  const standing = document.querySelector<HTMLElement>(".update-toast");
  // While the same text is up, at most the progress changes. If no toast stands any more, it is
  // shown anew; if there was nothing to tell before either, the update toast is not restored a
  // second time.
  if (message === shown?.message && (standing || !shown)) {
    if (shown && percent !== undefined) showToastProgress(shown.toast, percent);
    return;
  }
  // This comes before the check below: `standing` may be this very toast, and once disconnected it
  // no longer counts as holding the place.
  shown?.toast.remove();
  shown = undefined;
  if (!message) {
    restoreUpdateToastAfterTransientToast();
    return;
  }
  // An offer to undo keeps its place. The next share of the work is told soon after.
  const isTaken = !isQuitting && standing?.isConnected && standing.dataset.transientToast;
  // Where the place is taken, `shown` stays undefined, so the next report finds its message new
  // and tries again. While quitting, the message goes up regardless.
  if (!isTaken) shown = { message, toast: showToast(message, percent) };
}

function showToast(message: string, percent: number | undefined): HTMLElement {
  return showUpdateToast({
    message,
    showProgress: percent !== undefined,
    progress: percent ?? 0,
    dismissible: false,
    ariaMode: "status",
    ariaLabel: t("common.feedbackAria"),
  });
}
