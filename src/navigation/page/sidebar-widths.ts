// The widths of the sidebar and of the notes column beside it, and the handles that change them. What
// a drag shows is stored when it ends.
import { escapeHtml } from "../../basics/common/escape-html";
import { watchSize } from "../../editor/page/component/resize";
import {
  closeHtmlContextMenu,
  createHtmlContextMenu,
  isContextMenuKeyboardEvent,
} from "../../frame/page/menus/context-menu";
import { renderSimpleContextMenuItems } from "../../frame/page/menus/menu-items";
import { contextMenuPointForElement, type MenuPoint } from "../../frame/page/menus/menu-position";
import { activeUiDesign } from "../../frame/page/routes/render";
import { setD4NotesColumnWidth, setSidebarWidth } from "../../frame/page/sidebar";
import { els } from "../../frame/page/state";
import { type MessageKey, t } from "../../i18n/page/i18n";

/**
 * Keeps the sidebar and the notes column within their limits and lets the user change them by
 * mouse, keyboard or, for the sidebar, a reset menu. Both handles share wireHandle, which gets its
 * differences through a WidthHandle. Showing and storing are separate: show clamps the width, sets
 * the style variables and updates the handle's ARIA values, while store passes the final width on.
 * A drag stores on release, the keys after a short pause.
 */
export const DEFAULT_SIDEBAR_WIDTH = 292;
export const MIN_SIDEBAR_WIDTH = 220;
export const MAX_SIDEBAR_WIDTH = 480;
/** The fourth design has a column more. */
const D4_DEFAULT_SIDEBAR_WIDTH = 210;
const D4_MIN_SIDEBAR_WIDTH = 160;

export const DEFAULT_D4_COL2_WIDTH = 260;
export const MIN_D4_COL2_WIDTH = 180;
export const MAX_D4_COL2_WIDTH = 520;

const KEY_STEP = 16;
const LARGE_KEY_STEP = 64;
/** Each stored width comes back with the configuration; one on every key would undo the next key. */
const KEYS_STORE_DELAY = 200;

/**
 * What wireHandle and startDrag need to know about one handle. The functions are called anew at
 * each use, so a change of design or layout counts from the next key or drag.
 */
interface WidthHandle {
  handle: HTMLElement;
  label: MessageKey;
  /** Body class during a drag. */
  draggingClass: string;
  /** The width on the screen, which a style sheet may have set. */
  measure(): number;
  /** Answers the width within its limits. */
  show(px: number): number;
  store(px: number): Promise<void>;
  defaultWidth(): number;
  /** 1 when a movement to the right widens, else -1. */
  direction(): 1 | -1;
}

const isDesign4 = (): boolean => activeUiDesign() === "design4";
/**
 * Asked at each call, because the design can change while the page is open.
 */
const leastSidebarWidth = () => (isDesign4() ? D4_MIN_SIDEBAR_WIDTH : MIN_SIDEBAR_WIDTH);
const sidebarHandle = () => document.getElementById("sidebarResizeHandle");
const columnHandle = () => document.getElementById("d4NotesResizeHandle");

/**
 * Outside the limits the nearest one is taken: 900 becomes 480, and 100 becomes 220, or 160 in the
 * fourth design. Callers that store a width should use the answer, not what they passed in.
 */
export function applySidebarWidth(px: number): number {
  const width = clamp(px, leastSidebarWidth(), MAX_SIDEBAR_WIDTH);
  setWidthVariable("--sidebar-w", width);
  if (isDesign4()) setWidthVariable("--d4-col1-w", width);
  describeSidebarWidth(width);
  return width;
}

export function applyD4NotesColumnWidth(px: number): number {
  const width = clamp(px, MIN_D4_COL2_WIDTH, MAX_D4_COL2_WIDTH);
  setWidthVariable("--d4-col2-w", width);
  describeWidth(columnHandle(), width, MIN_D4_COL2_WIDTH, MAX_D4_COL2_WIDTH);
  return width;
}

/** Called once, when the page loads. */
export function initSidebarResize(): void {
  const handle = sidebarHandle();
  if (!handle) return;
  const measure = () => els.sidebar.getBoundingClientRect().width;
  const defaultWidth = () => (isDesign4() ? D4_DEFAULT_SIDEBAR_WIDTH : DEFAULT_SIDEBAR_WIDTH);
  // Measured here, the whole page would be laid out before anything stands on it.
  watchSize(els.sidebar, () => describeSidebarWidth(measure()));
  wireHandle({
    handle,
    label: "app.sidebar.widthAria",
    draggingClass: "sidebar-resizing",
    measure,
    show: applySidebarWidth,
    store: setSidebarWidth,
    defaultWidth,
    // A downloaded design may put the sidebar on the other side.
    direction: () => (document.body.dataset.packLayout === "sidebar-right" ? -1 : 1),
  });
  const openMenu = (event: Event, { clientX, clientY }: MenuPoint) => {
    event.preventDefault();
    event.stopPropagation();
    // The menu opens 4 pixels below the point. The default is looked up when the reset is chosen,
    // and it is stored without being shown here first.
    showResetMenu(handle, { clientX, clientY: clientY + 4 }, () => setSidebarWidth(defaultWidth()));
  };
  handle.addEventListener("contextmenu", (event) => openMenu(event, event));
  handle.addEventListener("keydown", (event) => {
    if (isContextMenuKeyboardEvent(event)) openMenu(event, contextMenuPointForElement(handle));
  });
}

/** Called once, when the page loads. */
export function initD4NotesResize(): void {
  const handle = columnHandle();
  if (!handle) return;
  // Gives the handle values for screen readers before any width has been applied.
  describeWidth(handle, DEFAULT_D4_COL2_WIDTH, MIN_D4_COL2_WIDTH, MAX_D4_COL2_WIDTH);
  wireHandle({
    handle,
    label: "app.notesCol.widthAria",
    draggingClass: "d4-notes-resizing",
    measure: () => els.d4NotesColumn.getBoundingClientRect().width,
    show: applyD4NotesColumnWidth,
    store: setD4NotesColumnWidth,
    defaultWidth: () => DEFAULT_D4_COL2_WIDTH,
    direction: () => 1,
  });
}

/**
 * Turns a plain element into a focusable separator and attaches mouse and keys. It adds listeners
 * on each call, so a second call for the same handle would double every key step.
 */
function wireHandle(options: WidthHandle): void {
  const { handle, label, measure, show, store, direction } = options;
  handle.tabIndex = 0;
  handle.removeAttribute("aria-hidden");
  handle.setAttribute("role", "separator");
  handle.setAttribute("aria-orientation", "vertical");
  handle.setAttribute("aria-label", t(label));
  // The translation engine writes the name again in every other language.
  handle.dataset.i18nAria = label;

  handle.addEventListener("mousedown", (event) => {
    if (event.button === 0) startDrag(event, options);
  });
  handle.addEventListener("dblclick", () => void store(options.defaultWidth()));
  let storeTimer: ReturnType<typeof setTimeout> | undefined;
  handle.addEventListener("keydown", (event) => {
    // Shift is missing here on purpose: it selects the large step below.
    if (event.altKey || event.ctrlKey || event.metaKey) return;
    const step = (event.shiftKey ? LARGE_KEY_STEP : KEY_STEP) * direction();
    // Measured afresh for each key. As the previous key has already been shown, steps add up
    // before anything is stored: 300, 316, 332.
    const width = Math.round(measure());
    // Home and End ask for values far outside the limits, and show brings them back to the least
    // and the greatest width. Other keys find nothing and keep their usual effect.
    const wanted = new Map([
      ["ArrowRight", width + step],
      ["ArrowLeft", width - step],
      ["Home", 0],
      ["End", Number.MAX_SAFE_INTEGER],
    ]).get(event.key);
    if (wanted === undefined) return;
    event.preventDefault();
    const shown = show(wanted);
    clearTimeout(storeTimer);
    // Stores the clamped width, not the wanted one. Each further key restarts the delay, so a held
    // key leads to one store at the end.
    storeTimer = setTimeout(() => void store(shown), KEYS_STORE_DELAY);
  });
}

function startDrag(press: MouseEvent, options: WidthHandle): void {
  const { handle, draggingClass, measure, show, store, direction } = options;
  // Keeps the drag from selecting text, but also stops the browser from focusing the handle, so
  // the next line does that by hand.
  press.preventDefault();
  handle.focus({ preventScroll: true });
  // Every move is counted from this width and the point of the press, not from the last move. A
  // pointer that overshoots a limit therefore has to come back before the width changes again.
  const startWidth = measure();
  const listening = new AbortController();
  const { signal } = listening;
  document.body.classList.add(draggingClass);
  handle.classList.add("resizing");
  // Listens on the window, since the pointer soon leaves the narrow handle.
  window.addEventListener(
    "mousemove",
    ({ clientX }) => show(startWidth + direction() * (clientX - press.clientX)),
    { signal },
  );
  window.addEventListener(
    "mouseup",
    () => {
      // Removes both listeners at once through their shared signal.
      listening.abort();
      document.body.classList.remove(draggingClass);
      handle.classList.remove("resizing");
      const width = Math.round(measure());
      // A plain click changes nothing and stores nothing; so do the two presses of a double click,
      // which leaves the reset to its own listener.
      if (width !== Math.round(startWidth)) void store(width);
    },
    { signal },
  );
}

function showResetMenu(trigger: HTMLElement, position: MenuPoint, reset: () => unknown): void {
  const icon = '<span class="context-menu-icon" aria-hidden="true">↺</span>';
  // The label is inserted as HTML because of the icon, so the translated text has to be escaped.
  const label = icon + escapeHtml(t("contextMenu.resetSidebarWidth"));
  const menu = createHtmlContextMenu({
    className: "context-menu sidebar-width-menu",
    html: renderSimpleContextMenuItems([{ label, data: { action: "reset-width" } }]),
    trigger,
    label: t("app.sidebar.widthLabel"),
    position,
  });
  menu.addEventListener("click", ({ target }) => {
    // The click may land on the icon inside the item, hence closest. Clicks elsewhere in the menu
    // leave it open.
    if (!(target as Element).closest('[data-action="reset-width"]')) return;
    closeHtmlContextMenu(menu, { reason: "action" });
    reset();
  });
}

/** On the body too, where the sheets of the designs set their own widths. */
function setWidthVariable(name: string, px: number): void {
  document.documentElement.style.setProperty(name, `${px}px`);
  document.body.style.setProperty(name, `${px}px`);
}

const describeSidebarWidth = (px: number): void =>
  describeWidth(sidebarHandle(), px, leastSidebarWidth(), MAX_SIDEBAR_WIDTH);

/**
 * Does nothing without a handle, so widths can be applied on a page that lacks it. The limits are
 * written each time because the least sidebar width depends on the design.
 */
function describeWidth(handle: HTMLElement | null, px: number, least: number, most: number): void {
  handle?.setAttribute("aria-valuemin", String(least));
  handle?.setAttribute("aria-valuemax", String(most));
  handle?.setAttribute("aria-valuenow", String(Math.round(px)));
}

const clamp = (px: number, least: number, most: number) => Math.min(most, Math.max(least, px));
