// Watches the settings window while a pack's design is on. A design may change its look, but the way to
// another design stays open: when it is hidden, the sheet ends at this window.
import { activePackKey, restPackSheet } from "../../../looks/page/pack-overlay";
import { find } from "../settings-wiring";

/** Until the window has faded in. */
const FIRST_CHECK_DELAY_MS = 700;
const CHECK_DELAY_MS = 120;
const SMALLEST = 6;

/** Answers how to end it. */
export function watchPackSettings(scrim: HTMLElement): () => void {
  if (activePackKey() === null) return () => {};
  let timer: ReturnType<typeof setTimeout> | undefined;
  const check = () => {
    timer = undefined;
    // Another dialog may cover it.
    if (scrim.inert || !packSettingsLooksBroken(scrim)) return;
    scrim.dataset.packSafe = "1";
    // Something of the page itself may lie above the window.
    if (packSettingsLooksBroken(scrim)) restPackSheet("unusable-settings", true);
    end();
  };
  const checkSoon = () => {
    timer ??= setTimeout(check, CHECK_DELAY_MS);
  };
  const changes = new MutationObserver(checkSoon);
  const end = () => {
    clearTimeout(timer);
    changes.disconnect();
    window.removeEventListener("resize", checkSoon);
  };
  timer = setTimeout(check, FIRST_CHECK_DELAY_MS);
  changes.observe(scrim, {
    subtree: true,
    childList: true,
    attributeFilter: ["class", "hidden", "style"],
  });
  window.addEventListener("resize", checkSoon);
  return () => {
    end();
    restPackSheet("unusable-settings", false);
  };
}

function packSettingsLooksBroken(scrim: HTMLElement): boolean {
  const close = find(scrim, "vksClose");
  const tabs = [...scrim.querySelectorAll(".vks-tab")];
  const designs = find(scrim, "stDesignGrid");
  const isUsable =
    close !== null &&
    isShown(close, scrim) &&
    isReachable(close) &&
    tabs.length > 0 &&
    tabs.every((tab) => isShown(tab, scrim)) &&
    (designs === null || isShown(designs, scrim));
  return !isUsable;
}

function isShown(element: Element, scrim: HTMLElement): boolean {
  const { width, height } = element.getBoundingClientRect();
  if (width < SMALLEST || height < SMALLEST) return false;
  for (let each: Element | null = element; each && each !== scrim; each = each.parentElement) {
    const { display, visibility, opacity } = getComputedStyle(each);
    if (display === "none" || visibility !== "visible" || Number(opacity) < 0.5) return false;
  }
  return true;
}

function isReachable(element: Element): boolean {
  const { left, top, width, height } = element.getBoundingClientRect();
  const within = (value: number, size: number) => Math.min(Math.max(value, 0), size - 1);
  const x = within(left + width / 2, innerWidth);
  const y = within(top + height / 2, innerHeight);
  return element.contains(document.elementFromPoint(x, y));
}
