// Ends a notice after its time, but never while the user points at it, has the focus in it or waits
// for its action.

/** How long a notice stays at least once the user has stopped using it. */
export const TRANSIENT_TOAST_RESUME_MS = 4000;

export interface HideTimer {
  pause(): void;
  /** Does nothing while the notice is in use. */
  resume(): void;
}

export function startHideTimer(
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
