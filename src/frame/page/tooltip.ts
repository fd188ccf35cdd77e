// The page's own tooltips, for the pointer and for the keyboard: what the `title` of an element says, and
// the whole text of what had to be cut off. The system's are switched off for the window.
import { element } from "./element";
import { isTab } from "./focus";

const SHOW_DELAY_MS = 450;
/** From one to the next, as along a toolbar. */
const NEXT_DELAY_MS = 60;
const GAP = 8;
/** Below something higher, such as a table, the text would be far from the pointer. */
const HIGHEST_TARGET = 60;

interface Tip {
  target: Element;
  text: string;
  /** Below the middle of its target; a cut text stands below its beginning. */
  isCentred: boolean;
}

let tooltipEl: HTMLElement | null = null;
/** Of pages without the application's sheets. */
let look: Partial<CSSStyleDeclaration> = {};
let showTimer: ReturnType<typeof setTimeout> | undefined;
let hiddenAt = Number.NEGATIVE_INFINITY;
/** The element that the tooltip waits or shows for. */
let currentTarget: Element | null = null;
/** Where the pointer is; null when a key has brought the focus to the target. */
let pointer: { x: number; y: number } | null = null;
/** A dialog that opens or closes gives the focus to a button that nobody wonders about. */
let hasFocusMovedByKey = false;
/** Of an element that a new view has removed, neither the pointer nor the focus says that it left. */
let removals: MutationObserver | undefined;

/** Called once. Covers every element of the page, also those that are drawn later. */
export function initEllipsisTooltips(style: Partial<CSSStyleDeclaration> = {}): void {
  look = style;
  document.addEventListener("pointermove", ({ clientX: x, clientY: y }) => {
    pointer = { x, y };
  });
  document.addEventListener("pointerover", ({ target }) => {
    const tip = findTip(target);
    if (tip) showLater(tip.target, () => findTip(tip.target));
  });
  document.addEventListener("pointerout", ({ target, relatedTarget }) => {
    if (isInCurrent(target) && !isInCurrent(relatedTarget)) hideTooltip();
  });
  document.addEventListener("focusin", ({ target }) => {
    if (!(target instanceof Element) || !target.matches(":focus-visible")) return;
    pointer = null;
    // Measured at once, the page would be laid out in the middle of a change. A link takes the focus as a
    // whole, while the title inside it is cut.
    const isGiven = !hasFocusMovedByKey;
    showLater(target, () => {
      const tip = findTip(target) ?? firstTip([...target.children]);
      return isGiven && tip?.isCentred ? undefined : tip;
    });
  });
  document.addEventListener("focusout", ({ target }) => {
    if (isInCurrent(target) || (target as Node).contains(currentTarget)) hideTooltip();
  });
  // The key and the press go on: dialogs and controls need them.
  const onKey = (event: KeyboardEvent) => {
    hasFocusMovedByKey = isTab(event) || /^Arrow/.test(event.key);
    hideTooltip();
  };
  document.addEventListener("keydown", onKey, true);
  document.addEventListener("pointerdown", hideTooltip, true);
  window.addEventListener("scroll", hideTooltip, true);
  window.addEventListener("resize", hideTooltip);
}

function isInCurrent(target: EventTarget | null): boolean {
  return target instanceof Node && (currentTarget?.contains(target) ?? false);
}

function showLater(place: Element, find: () => Tip | undefined): void {
  if (place === currentTarget) return;
  hideTooltip();
  currentTarget = place;
  const isNext = performance.now() - hiddenAt < SHOW_DELAY_MS;
  showTimer = setTimeout(
    () => {
      const tip = place.isConnected ? find() : undefined;
      currentTarget = tip?.target ?? null;
      if (tip) showTooltip(tip);
    },
    isNext ? NEXT_DELAY_MS : SHOW_DELAY_MS,
  );
}

/** Also when the page is locked: the text may be the title of a note. */
export function hideTooltip(): void {
  clearTimeout(showTimer);
  removals?.disconnect();
  currentTarget = null;
  if (!tooltipEl || tooltipEl.hidden) return;
  tooltipEl.hidden = true;
  hiddenAt = performance.now();
}

/** Of the element itself, else of the nearest around it. */
function findTip(start: EventTarget | null): Tip | undefined {
  const around: Element[] = [];
  for (let at = start instanceof Element ? start : null; at; at = at.parentElement) around.push(at);
  return firstTip(around);
}

/** Only close to the pointer is a cut text the one that is pointed at. */
function firstTip(elements: readonly Element[]): Tip | undefined {
  for (const [level, target] of elements.entries()) {
    const title = target.getAttribute("title")?.trim();
    if (title) return { target, text: title, isCentred: true };
    const text = level < 4 && isActuallyTruncated(target) && wholeText(target);
    if (text) return { target, text, isCentred: false };
  }
  return undefined;
}

const wholeText = (target: Element): string =>
  target.getAttribute("data-tooltip-text") ?? target.textContent.trim();

function isActuallyTruncated(candidate: Element): boolean {
  if (candidate.scrollWidth <= candidate.clientWidth + 1) return false;
  const { textOverflow, overflowX } = getComputedStyle(candidate);
  return textOverflow === "ellipsis" && overflowX !== "visible";
}

function showTooltip({ target, text, isCentred }: Tip): void {
  // biome-ignore lint/performance/useDomNodeTextContent: a hidden label can't be read there.
  if (isCentred && (target as HTMLElement).innerText?.trim() === text) return;
  tooltipEl ??= element("div", { class: "ellipsis-tooltip", role: "tooltip" });
  Object.assign(tooltipEl.style, look);
  if (!tooltipEl.isConnected) document.body.append(tooltipEl);
  tooltipEl.textContent = text;
  tooltipEl.hidden = false;
  removals ??= new MutationObserver(() => {
    if (!currentTarget?.isConnected) hideTooltip();
  });
  removals.observe(document.body, { childList: true, subtree: true });
  // Near the right edge the text would otherwise be measured in the little room that is left.
  tooltipEl.style.left = "0";

  const box = target.getBoundingClientRect();
  const around =
    pointer && box.height > HIGHEST_TARGET ? new DOMRect(pointer.x, pointer.y, 0, GAP) : box;
  const { offsetWidth: width, offsetHeight: height } = tooltipEl;
  const below = around.bottom + GAP;
  const fitsBelow = below + height <= window.innerHeight - GAP;
  const top = fitsBelow ? below : around.top - height - GAP;
  const start = isCentred ? around.left + (around.width - width) / 2 : around.left;
  const left = Math.min(start, window.innerWidth - width - GAP);
  tooltipEl.style.top = `${Math.max(top, 4)}px`;
  tooltipEl.style.left = `${Math.max(left, 4)}px`;
}
