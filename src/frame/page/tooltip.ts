// Shows the whole text of what the page had to cut off, for the pointer and for the keyboard.
import { element } from "./element";

const SHOW_DELAY_MS = 450;
const GAP = 8;

let tooltipEl: HTMLElement | null = null;
let showTimer: ReturnType<typeof setTimeout> | undefined;
/** The cut element that the tooltip waits or shows for. */
let currentTarget: Element | null = null;
/** Of an element that a new view has removed, neither the pointer nor the focus says that it left. */
let removals: MutationObserver | undefined;

/** Called once. Covers every element of the page, also those that are drawn later. */
export function initEllipsisTooltips(): void {
  document.addEventListener("pointerover", ({ target }) => showLater(findTruncated(target)));
  document.addEventListener("pointerout", ({ target, relatedTarget }) => {
    if (isInCurrent(target) && !isInCurrent(relatedTarget)) hideTooltip();
  });
  document.addEventListener("focusin", ({ target }) => {
    if (!(target instanceof Element) || !target.matches(":focus-visible")) return;
    // Measured at once, the page would be laid out in the middle of a change.
    showLater(
      target,
      // A link takes the focus as a whole, while the title inside it is cut.
      () => findTruncated(target) ?? [...target.children].find(isActuallyTruncated),
    );
  });
  document.addEventListener("focusout", ({ target }) => {
    if (isInCurrent(target) || (target as Node).contains(currentTarget)) hideTooltip();
  });
  // The key and the press go on: dialogs and controls need them.
  document.addEventListener("keydown", ({ key }) => key === "Escape" && hideTooltip(), true);
  document.addEventListener("pointerdown", hideTooltip, true);
  window.addEventListener("scroll", hideTooltip, true);
  window.addEventListener("resize", hideTooltip);
}

function isInCurrent(target: EventTarget | null): boolean {
  return target instanceof Node && (currentTarget?.contains(target) ?? false);
}

function showLater(
  place: Element | null,
  findCut: () => Element | null | undefined = () => place,
): void {
  if (!place || place === currentTarget) return;
  hideTooltip();
  currentTarget = place;
  showTimer = setTimeout(() => {
    currentTarget = (place.isConnected && findCut()) || null;
    if (currentTarget) showTooltip(currentTarget);
  }, SHOW_DELAY_MS);
}

function hideTooltip(): void {
  clearTimeout(showTimer);
  removals?.disconnect();
  currentTarget = null;
  if (tooltipEl) tooltipEl.hidden = true;
}

/** The element itself or one close around it. */
function findTruncated(start: EventTarget | null): Element | null {
  let candidate = start instanceof Element ? start : null;
  for (let level = 0; candidate && candidate !== document.body && level < 4; level += 1) {
    if (isActuallyTruncated(candidate)) return candidate;
    candidate = candidate.parentElement;
  }
  return null;
}

function isActuallyTruncated(candidate: Element): boolean {
  if (candidate.scrollWidth <= candidate.clientWidth + 1) return false;
  const { textOverflow, overflowX } = getComputedStyle(candidate);
  return textOverflow === "ellipsis" && overflowX !== "visible";
}

function showTooltip(target: Element): void {
  const text = target.getAttribute("data-tooltip-text") ?? target.textContent?.trim();
  if (!text) return;
  tooltipEl ??= element("div", { class: "ellipsis-tooltip", role: "tooltip" });
  if (!tooltipEl.isConnected) document.body.append(tooltipEl);
  tooltipEl.textContent = text;
  tooltipEl.hidden = false;
  removals ??= new MutationObserver(() => {
    if (!currentTarget?.isConnected) hideTooltip();
  });
  removals.observe(document.body, { childList: true, subtree: true });
  // Near the right edge the text would otherwise be measured in the little room that is left.
  tooltipEl.style.left = "0";

  const around = target.getBoundingClientRect();
  const { offsetWidth: width, offsetHeight: height } = tooltipEl;
  const below = around.bottom + GAP;
  const fitsBelow = below + height <= window.innerHeight - GAP;
  const top = fitsBelow ? below : around.top - height - GAP;
  const left = Math.min(around.left, window.innerWidth - width - GAP);
  tooltipEl.style.top = `${Math.max(top, 4)}px`;
  tooltipEl.style.left = `${Math.max(left, 4)}px`;
}
