// The one short fade of surfaces that come and go, and the circular reveal of a changed page. Both
// honour the system's wish for reduced motion.

const EASE_OUT_DURATION = 140;
const EASE_IN_DURATION = 100;
const ABOVE_PLACE = "translateY(-4px)";

/** The latest fade of an element counts; an older one neither goes on nor completes. */
const animationVersions = new WeakMap<HTMLElement, number>();
const pendingOutTimers = new WeakMap<HTMLElement, ReturnType<typeof setTimeout>>();
let viewTransitionRun = 0;

/** Fades in an element that is already in the page and displayed. */
export function animateIn(el: HTMLElement): void {
  const version = beginAnimation(el);
  if (prefersReducedMotion()) {
    el.style.opacity = "1";
    el.style.transform = "none";
    return;
  }
  el.style.opacity = "0";
  el.style.transform = ABOVE_PLACE;
  el.style.transition = transition(EASE_OUT_DURATION, "cubic-bezier(0.16, 1, 0.3, 1)");
  // After one frame the engine may not have painted the start yet, and would skip the transition.
  requestAnimationFrame(() =>
    requestAnimationFrame(() => {
      if (animationVersions.get(el) !== version) return;
      el.style.opacity = "1";
      el.style.transform = "translateY(0)";
    }),
  );
}

/** Fades an element out, then calls `onComplete`, which removes or hides it. */
export function animateOut(el: HTMLElement, onComplete: () => void): void {
  const version = beginAnimation(el);
  if (prefersReducedMotion()) {
    onComplete();
    return;
  }
  el.style.transition = transition(EASE_IN_DURATION, "ease-in");
  el.style.opacity = "0";
  el.style.transform = ABOVE_PLACE;
  const timer = setTimeout(() => {
    pendingOutTimers.delete(el);
    if (animationVersions.get(el) === version) onComplete();
  }, EASE_IN_DURATION);
  pendingOutTimers.set(el, timer);
}

/**
 * Changes the page with `updateFn` and reveals the result in a growing circle around the origin, by
 * default the middle of the window. Completes once `updateFn` has run.
 */
export async function runWithViewTransition(
  updateFn: () => void,
  originCoords: { x?: number; y?: number } | null = null,
): Promise<void> {
  if (typeof document.startViewTransition !== "function" || prefersReducedMotion()) {
    updateFn();
    return;
  }
  const { innerWidth: width, innerHeight: height } = window;
  const x = Math.round(originCoords?.x ?? width / 2);
  const y = Math.round(originCoords?.y ?? height / 2);
  const radius = Math.ceil(Math.hypot(Math.max(x, width - x), Math.max(y, height - y)));

  const root = document.documentElement;
  root.dataset.uiTransition = "circular";
  const circle = { "--vt-x": x, "--vt-y": y, "--vt-r": radius };
  for (const [name, value] of Object.entries(circle)) root.style.setProperty(name, `${value}px`);

  viewTransitionRun += 1;
  const run = viewTransitionRun;
  const cleanUp = () => {
    if (run !== viewTransitionRun) return;
    delete root.dataset.uiTransition;
    for (const name of Object.keys(circle)) root.style.removeProperty(name);
  };

  let started: ViewTransition;
  try {
    started = document.startViewTransition(updateFn);
  } catch {
    cleanUp();
    updateFn();
    return;
  }
  // A skipped transition rejects `ready`; the update has run all the same.
  started.ready?.catch(() => {});
  const finished = started.finished.then(cleanUp, cleanUp);
  await Promise.resolve(started.updateCallbackDone ?? finished).catch(() => {});
}

function beginAnimation(el: HTMLElement): number {
  const version = (animationVersions.get(el) ?? 0) + 1;
  animationVersions.set(el, version);
  clearTimeout(pendingOutTimers.get(el));
  pendingOutTimers.delete(el);
  return version;
}

function transition(duration: number, timing: string): string {
  return `opacity ${duration}ms ${timing}, transform ${duration}ms ${timing}`;
}

function prefersReducedMotion(): boolean {
  return window.matchMedia?.("(prefers-reduced-motion: reduce)")?.matches ?? false;
}
