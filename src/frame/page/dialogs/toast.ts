// The one toast at the bottom of the window, where a new one replaces the one that is shown, and
// the small note beside it that goes by itself.
import { t } from "../../../i18n/page/i18n";
import { announceStatus } from "../announce";
import { element } from "../element";
import { focusedElement } from "../focus";
import { focusAgain } from "../focus-keeper";
import { restoreUpdateToastAfterTransientToast } from "./update-toast";

/** How long a notice stays that the user leaves alone. */
export const TRANSIENT_TOAST_VISIBLE_MS = 12_000;
const QUICK_FEEDBACK_MS = 1800;

/** How long a notice stays at least once the user has stopped using it. */
const TRANSIENT_TOAST_RESUME_MS = 4000;

type ToastEnd = "dismiss" | "primary" | "timeout";

export interface ToastOptions {
  message: string;
  /** Without a label there is no action button. */
  primaryLabel?: string | null;
  /** May complete later. With `{ started: false }` a toast that stays offers its action again. */
  onPrimary?: () => unknown;
  primaryBusyLabel?: string | null;
  /** `false` keeps the toast after its action. */
  removeOnPrimary?: boolean;
  showProgress?: boolean;
  /** Percent. */
  progress?: number;
  dismissible?: boolean;
  dismissLabel?: string;
  /** Runs before the toast closes because the user dismissed it. */
  onDismiss?: (() => void) | null;
  /** Makes the toast a named region that speaks its message. */
  ariaMode?: "status" | "error" | null;
  ariaLabel?: string | null;
  /** Technical details, shown on demand. */
  details?: string | null;
  /** Above 0 the toast closes by itself after this time. */
  autoHideMs?: number;
  /** Not called when a newer toast replaces this one. */
  onClosed?: ((reason: ToastEnd) => void) | null;
}

interface HideTimer {
  pause(): void;
  /** Does nothing while the notice is in use. */
  resume(): void;
}

export function showUpdateToast(options: ToastOptions): HTMLElement {
  for (const shown of document.querySelectorAll(".update-toast")) shown.remove();
  const { dismissible = true, dismissLabel = t("app.update.laterLabel"), autoHideMs = 0 } = options;
  const dismiss = dismissible ? toastButton("dismiss", "btn", dismissLabel) : null;
  const primary = options.primaryLabel
    ? toastButton("primary", "btn primary", options.primaryLabel)
    : null;
  const toast = buildToast(
    options,
    [dismiss, primary].filter((button) => button !== null),
  );
  document.body.append(toast);

  let focusBefore: EventTarget | null = null;
  toast.addEventListener("focusin", ({ relatedTarget }) => {
    if (!toast.contains(relatedTarget as Node | null)) focusBefore = relatedTarget;
  });
  const close = (reason: ToastEnd) => {
    if (!toast.isConnected) return;
    toast.remove();
    if (!focusedElement() && focusBefore instanceof HTMLElement) focusAgain(focusBefore);
    options.onClosed?.(reason);
  };
  let timer: HideTimer | null = null;
  if (autoHideMs > 0) {
    toast.dataset.transientToast = "true";
    const isBusy = () => primary?.disabled ?? false;
    timer = startHideTimer(toast, autoHideMs, isBusy, () => close("timeout"));
  }
  dismiss?.addEventListener("click", () => {
    options.onDismiss?.();
    close("dismiss");
  });
  primary?.addEventListener("click", async () => {
    const label = primary.textContent;
    primary.disabled = true;
    timer?.pause();
    if (options.primaryBusyLabel) primary.textContent = options.primaryBusyLabel;
    if (await runAction(options)) {
      if (options.removeOnPrimary ?? true) close("primary");
      return;
    }
    primary.disabled = false;
    primary.textContent = label;
    timer?.resume();
  });
  return toast;
}

/** Drawn into the same toast, so that it keeps the focus and is not announced anew. */
export function showToastProgress(toast: HTMLElement, percent: number): void {
  const bar = toast.querySelector<HTMLElement>("#updateToastProgressBar");
  if (bar) bar.style.width = `${percent}%`;
  toast.querySelector(".update-toast-progress")?.setAttribute("aria-valuenow", String(percent));
  const value = toast.querySelector("#updateToastProgressValue");
  if (value) value.textContent = `${percent} %`;
}

/** Tells what the user may want to know, and goes by itself. */
export function showNotice(
  message: string,
  more: Pick<ToastOptions, "ariaLabel" | "primaryLabel" | "onPrimary"> = {},
): HTMLElement {
  return showUpdateToast({
    message,
    dismissLabel: t("dialog.close"),
    ariaMode: "status",
    ariaLabel: t("common.feedbackAria"),
    autoHideMs: TRANSIENT_TOAST_VISIBLE_MS,
    onClosed: restoreUpdateToastAfterTransientToast,
    ...more,
  });
}

/** Offers to take back what was just done. The shortcut Ctrl+Alt+Z presses its action too. */
export function showUndoToast({
  message,
  onUndo,
}: {
  message: string;
  onUndo: () => unknown;
}): HTMLElement {
  const toast = showNotice(message, { primaryLabel: t("common.undo"), onPrimary: onUndo });
  toast.dataset.undoToast = "1";
  announceStatus(`${message} ${t("common.undoHintKeys")}`);
  return toast;
}

export function showQuickFeedback(message: string): void {
  announceStatus(message);
  for (const shown of document.querySelectorAll(".quick-feedback-toast")) shown.remove();
  const note = element("div", { class: "quick-feedback-toast" }, message);
  // Both have the same corner: the note stands above the buttons of a toast.
  const toast = document.querySelector<HTMLElement>(".update-toast");
  if (toast) note.style.setProperty("--toast-height", `${toast.offsetHeight}px`);
  document.body.append(note);
  setTimeout(() => note.remove(), QUICK_FEEDBACK_MS);
}

/** Whether the action went through; a refused or failed one can be tried again. */
async function runAction({ onPrimary, removeOnPrimary = true }: ToastOptions): Promise<boolean> {
  try {
    const result = (await onPrimary?.()) as { started?: unknown } | null | undefined;
    return removeOnPrimary || result?.started !== false;
  } catch (error) {
    console.error("[Vrelka Wiki] Update-Aktion fehlgeschlagen:", error);
    return false;
  }
}

function buildToast(options: ToastOptions, buttons: HTMLElement[]): HTMLElement {
  const { ariaMode, message } = options;
  const isError = ariaMode === "error";
  const name =
    options.ariaLabel ?? (isError ? t("app.update.errorRegion") : t("app.update.statusRegion"));
  const spoken = {
    role: isError ? "alert" : "status",
    "aria-live": isError ? "assertive" : "polite",
    "aria-atomic": "true",
  };
  const toast = element(
    "div",
    { class: "update-toast", ...(ariaMode && { role: "region", "aria-label": name }) },
    element("div", { class: "update-toast-message", ...(ariaMode && spoken) }, message),
  );
  if (options.showProgress) toast.append(progressRow(options.progress));
  if (options.details) {
    toast.append(
      element(
        "details",
        { class: "update-toast-details" },
        element("summary", {}, t("app.update.techDetails")),
        element("div", { class: "update-toast-details-text" }, options.details),
      ),
    );
  }
  if (buttons.length > 0) {
    toast.append(element("div", { class: "update-toast-actions" }, ...buttons));
  }
  return toast;
}

function progressRow(progress: unknown): HTMLElement {
  const percent = Math.min(100, Math.max(0, Number(progress) || 0));
  const fill = element("div", { id: "updateToastProgressBar" });
  fill.style.width = `${percent}%`;
  const bar = element(
    "div",
    {
      class: "update-toast-progress",
      role: "progressbar",
      "aria-label": t("app.update.progressAria"),
      "aria-valuemin": 0,
      "aria-valuemax": 100,
      "aria-valuenow": percent,
    },
    fill,
  );
  const value = element("span", { id: "updateToastProgressValue", "aria-hidden": "true" });
  value.textContent = `${percent} %`;
  return element("div", { class: "update-toast-progress-row" }, bar, value);
}

function toastButton(action: string, look: string, label: string): HTMLButtonElement {
  return element("button", { type: "button", class: look, "data-action": action }, label);
}

/**
 * Ends a notice after its time, but never while the user points at it, has the focus in it or waits for
 * its action.
 */
function startHideTimer(
  toast: HTMLElement,
  visibleMs: number,
  isBusy: () => boolean,
  onTimeout: () => void,
): HideTimer {
  let remaining = visibleMs;
  let startedAt = 0;
  let timer: ReturnType<typeof setTimeout> | null = null;
  let isPointedAt = false;
  const isInUse = () => isPointedAt || isBusy() || toast.contains(document.activeElement);

  const start = () => {
    startedAt = performance.now();
    timer = setTimeout(() => {
      timer = null;
      if (!toast.isConnected) return;
      if (!isInUse()) return onTimeout();
      remaining = TRANSIENT_TOAST_RESUME_MS;
      start();
    }, remaining);
  };
  const pause = () => {
    if (timer === null) return;
    clearTimeout(timer);
    timer = null;
    remaining = Math.max(0, remaining - (performance.now() - startedAt));
  };
  const resume = () => {
    if (timer !== null || !toast.isConnected || isInUse()) return;
    remaining = Math.max(remaining, TRANSIENT_TOAST_RESUME_MS);
    start();
  };

  toast.addEventListener("pointerenter", () => {
    isPointedAt = true;
    pause();
  });
  toast.addEventListener("pointerleave", () => {
    isPointedAt = false;
    resume();
  });
  toast.addEventListener("focusin", pause);
  // The focus may only be on its way to another button of the toast.
  toast.addEventListener("focusout", () => setTimeout(resume));
  start();
  return { pause, resume };
}
