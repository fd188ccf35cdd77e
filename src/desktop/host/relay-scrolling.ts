// Knows when a page that was busy has done what the wheel asked for. Who turns it and clicks means what lies under
// the pointer afterwards.

declare global {
  interface Window {
    /**
     * Resolves at once where the page follows the wheel at once: the user sees where it is. The host calls it, with
     * the time of the call, and with whether the wheel itself had to wait there.
     */
    whenScrolled(asked: number, hasWaited: boolean): Promise<void>;
  }
}

/** Nobody notices less. */
const UNNOTICED = 50;
/** What has not scrolled for so long begins to scroll anew. */
const PAUSE = 500;
const STILL_FRAMES = 3;
const MOST_FRAMES = 40;

export function followScrolling(): void {
  let scrolledAt = 0;
  let isLate = false;
  const listen = (type: "wheel" | "scroll", hear: (event: Event, now: number) => void) => {
    const listener = (event: Event) => {
      const now = performance.now();
      hear(event, now);
      scrolledAt = now;
    };
    window.addEventListener(type, listener, { capture: true, passive: true });
  };
  listen("wheel", ({ timeStamp }, now) => {
    if (now - scrolledAt > PAUSE) isLate = false;
    isLate ||= now - timeStamp > UNNOTICED;
  });
  listen("scroll", (_event, now) => {
    isLate ||= now - scrolledAt > UNNOTICED;
  });

  window.whenScrolled = async (asked, hasWaited) => {
    isLate ||= hasWaited || Date.now() - asked > UNNOTICED;
    let still = 0;
    for (let left = MOST_FRAMES; isLate && still < STILL_FRAMES && left > 0; left -= 1) {
      const before = scrolledAt;
      await new Promise(requestAnimationFrame);
      still = scrolledAt === before ? still + 1 : 0;
    }
    isLate = false;
  };
}
