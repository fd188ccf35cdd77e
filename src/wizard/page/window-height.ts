// Keeps the window as high as its page. Only on a display that is too low does the content scroll.
import { byId, wizardApi } from "./page-state";

/** Until the window has taken its new height, a scroll bar would only flash up. */
const SETTLING_TIME = 250;

let asked = 0;
let settling: ReturnType<typeof setTimeout> | undefined;

/** Called once. Every change of the layout then reaches the window by itself. */
export function followContentHeight(): void {
  const observer = new ResizeObserver(requestResize);
  observer.observe(byId("wzPage"));
  observer.observe(byId("wzContent"));
  // A window that is not shown yet observes nothing.
  requestResize();
}

function requestResize(): void {
  const height = Math.ceil(naturalHeight());
  if (height !== asked) {
    asked = height;
    wizardApi.wizardResizeToContent(height).catch(() => {});
  }
  clearTimeout(settling);
  settling = setTimeout(() => {
    const content = byId("wzContent");
    const isCut = byId("wzPage").offsetHeight > content.clientHeight;
    content.classList.toggle("is-cut", isCut);
    // A message may have appeared below the control in use.
    if (isCut) document.activeElement?.closest(".wz-row")?.scrollIntoView({ block: "nearest" });
  }, SETTLING_TIME);
}

function naturalHeight(): number {
  const around = byId("wzShell").offsetHeight - byId("wzContent").offsetHeight;
  return around + byId("wzPage").getBoundingClientRect().height;
}
