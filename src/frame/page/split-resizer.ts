// The handle between editor and preview. The wiki remembers the editor's width; a narrower window
// gives it less without forgetting it.
import { watchSize } from "../../editor/page/component/resize";
import { keepPassage, remeasureEditor } from "../../editor/page/open-text";
import { t } from "../../i18n/page/i18n";
import { setProjectSetting } from "./filesystem";
import { wikiSetting } from "./live-config";
import { state } from "./state";

/**
 * In pixels, and kept for both panes: it bounds the editor directly and the preview through
 * greatestWidth.
 */
const LEAST_PANE_WIDTH = 120;
const STEP = 16;
const LARGE_STEP = 64;
const SAVE_DELAY_MS = 400;

interface SplitElements {
  split: HTMLElement;
  resizer: HTMLElement;
  editorPane: HTMLElement;
  previewPane: HTMLElement;
  /** Before, to ask for a size would lay out a page that is still being built. */
  isLaidOut: boolean;
}

/** Those of the page that was built last; the document's listeners serve every page. */
let shown: SplitElements | null = null;
let dragging = false;
let saveTimer: ReturnType<typeof setTimeout> | undefined;

// On the document, because the pointer leaves the narrow handle during a drag. Attached once as
// the module loads, so that building further pages adds no more of them.
document.addEventListener("mousemove", drag);
document.addEventListener("mouseup", endDrag);

/** For every page that has just built an editor beside a preview. */
export function wireSplitResizer(): void {
  // The ids stand in the order of the names on the left.
  const [split, resizer, editorPane, previewPane] = [
    "noteSplit",
    "splitResizer",
    "editorContainer",
    "previewContainer",
  ].map((id) => document.getElementById(id));
  if (!split || !resizer || !editorPane || !previewPane) return;
  const elements = { split, resizer, editorPane, previewPane, isLaidOut: false };
  shown = elements;
  // A drag begun on the page before ends here, without its width being saved.
  dragging = false;
  sharePanes();
  resizer.setAttribute("role", "separator");
  resizer.setAttribute("aria-orientation", "vertical");
  resizer.setAttribute("aria-label", t("editor.splitResizerAria"));
  resizer.dataset.i18nAria = "editor.splitResizerAria";
  resizer.tabIndex = 0;
  // The callback holds on to its own elements. If a newer page has replaced them in shown, a late
  // report must not touch that page.
  watchSize(split, () => {
    elements.isLaidOut = true;
    if (shown !== elements) return;
    clampSplitEditorWidth();
    describeWidth();
  });
  resizer.addEventListener("keydown", moveByKey);
  resizer.addEventListener("focus", describeWidth);
  resizer.addEventListener("mousedown", startDrag);
}

/** Gives the panes their shares for the view mode: the stored width counts only side by side. */
export function sharePanes(): void {
  const editorPane = document.getElementById("editorContainer");
  const previewPane = document.getElementById("previewContainer");
  if (!editorPane || !previewPane) return;
  // No stored width, or 0, means equal shares.
  const width = wikiSetting("splitEditorWidth") ?? 0;
  const isFixed = state.viewMode === "split" && width > 0;
  editorPane.style.flex = isFixed ? fixed(width) : "1 1 0";
  previewPane.style.flex = "1 1 0";
}

/** Leaves the preview its room after the window became narrower. */
export function clampSplitEditorWidth(): void {
  // Equal shares adapt by themselves, and a drag bounds its width in setEditorWidth.
  if (!shown?.isLaidOut || dragging || !hasFixedWidth(shown)) return;
  // A split that isn't displayed measures 0, which would squeeze the editor to the least width.
  if (shown.split.clientWidth === 0) return;
  const width = editorWidth(shown);
  const kept = withinSplit(width, shown);
  // With a split of 800 and a handle of 6, an editor of 700 shrinks to 674. Differences of up to
  // half a pixel are left alone. Only the style changes, not the stored width.
  if (Math.abs(kept - width) > 0.5) shown.editorPane.style.flex = fixed(kept);
}

function moveByKey(event: KeyboardEvent): void {
  if (!shown || event.altKey || event.ctrlKey || event.metaKey) return;
  const step = event.shiftKey ? LARGE_STEP : STEP;
  // Keys that aren't listed give undefined and stay with the page. The arrows may overshoot, as
  // setEditorWidth bounds the result.
  const width = {
    ArrowLeft: editorWidth(shown) - step,
    ArrowRight: editorWidth(shown) + step,
    Home: LEAST_PANE_WIDTH,
    End: greatestWidth(shown),
  }[event.key];
  if (width === undefined) return;
  event.preventDefault();
  setEditorWidth(shown, width);
  window.dispatchEvent(new Event("resize"));
  describeWidth();
  // Measured now, since another page may be shown when the timer fires. Each press restarts the
  // timer, so a held arrow key saves once, 400 ms after its last step.
  const shownWidth = editorWidth(shown);
  clearTimeout(saveTimer);
  saveTimer = setTimeout(() => saveWidth(shownWidth), SAVE_DELAY_MS);
}

function startDrag(event: MouseEvent): void {
  if (!shown || event.button !== 0) return;
  // Keeps the browser from selecting text while the pointer moves.
  event.preventDefault();
  dragging = true;
  shown.resizer.classList.add("dragging");
  shown.split.classList.add("is-resizing");
  document.body.style.cursor = "col-resize";
}

function drag({ clientX }: MouseEvent): void {
  if (!dragging || !shown) return;
  // The distance from the split's left edge is the editor's width: a pointer at 500 over a split
  // that begins at 200 gives 300.
  setEditorWidth(shown, clientX - shown.split.getBoundingClientRect().left);
}

function endDrag(): void {
  if (!dragging || !shown) return;
  // Cleared before the resize event, because clampSplitEditorWidth does nothing while it is set.
  dragging = false;
  shown.resizer.classList.remove("dragging");
  shown.split.classList.remove("is-resizing");
  document.body.style.cursor = "";
  window.dispatchEvent(new Event("resize"));
  describeWidth();
  // Saves the measured width, which is already bounded, and not the pointer's position.
  saveWidth(editorWidth(shown));
}

function setEditorWidth(elements: SplitElements, width: number): void {
  const { editorPane, previewPane } = elements;
  keepPassage(() => {
    editorPane.style.flex = fixed(withinSplit(width, elements));
    previewPane.style.flex = "1 1 0";
  });
  const scroller = editorPane.querySelector(".cm-scroller");
  if (scroller?.scrollLeft) scroller.scrollLeft = 0;
  remeasureEditor();
}

function saveWidth(width: number): void {
  setProjectSetting("splitEditorWidth", Math.round(width)).catch(() => {});
}

function describeWidth(): void {
  if (!shown || shown.split.clientWidth === 0) return;
  const { resizer } = shown;
  // In a very narrow split the greatest width falls below the least one; the announced range must
  // not turn around.
  const greatest = Math.max(LEAST_PANE_WIDTH, Math.round(greatestWidth(shown)));
  resizer.setAttribute("aria-valuemin", String(LEAST_PANE_WIDTH));
  resizer.setAttribute("aria-valuemax", String(greatest));
  resizer.setAttribute("aria-valuenow", String(Math.round(editorWidth(shown))));
}

/**
 * Doesn't grow but may shrink. The 0 for growing is also how hasFixedWidth recognizes a fixed
 * pane.
 */
const fixed = (width: number): string => `0 1 ${width}px`;

/** The engine writes the value back in its own form. */
const hasFixedWidth = ({ editorPane }: SplitElements): boolean => editorPane.style.flexGrow === "0";

const editorWidth = ({ editorPane }: SplitElements): number =>
  editorPane.getBoundingClientRect().width;

const greatestWidth = ({ split, resizer }: SplitElements): number =>
  split.clientWidth - resizer.offsetWidth - LEAST_PANE_WIDTH;

/**
 * The least width is applied last and wins where both bounds can't hold: a split of 200 with a
 * handle of 6 allows 74, yet the editor gets 120.
 */
const withinSplit = (width: number, elements: SplitElements): number =>
  Math.max(LEAST_PANE_WIDTH, Math.min(width, greatestWidth(elements)));
