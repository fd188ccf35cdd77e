// Keeps the keyboard's focus where it is while the page is drawn anew under it. Views draw as they like:
// what stands for the focused element in the new drawing gets the focus, else what is nearest to it.
import { FOCUSABLE_SELECTOR, focusedElement, isTab, returnFocus, TEXT_FIELD } from "./focus";
import { renderedHash } from "./routes/route";

/**
 * What names an entry of a list, or a part of a note, in every drawing; the first that applies counts.
 * A card comes first: it takes its controls along wherever it is moved.
 */
const ENTRY_NAMES = [
  "data-card-name",
  "data-relpath",
  "data-restore",
  "data-select",
  "data-tag",
  "data-incoming-id",
  "data-task-index",
  "data-table-index",
  "data-img-index",
];
/** What tells a control from those beside it. */
const CONTROL_NAMES = /^(data-.*|aria-label|href|name|value)$/;

/** Everything as selectors: the elements themselves may be gone when they are asked for. */
interface Place {
  itself: string[];
  nearest: string[];
  /** The content of the page, or the dialog, that holds it all. */
  area: HTMLElement | null;
  /** Another page may have the same controls, for another note. */
  page: Element | null;
  hash: string;
  byKey: boolean;
}

const places = new WeakMap<HTMLElement, Place>();
/** Had the focus last. If nothing has it now, that was nobody's will. */
let holder: HTMLElement | null = null;

/** Called once by every page. */
export function keepFocus(): void {
  document.addEventListener("focusin", ({ target }) => {
    if (!(target instanceof HTMLElement)) return;
    places.set(target, placeOf(target));
    // The editor has its own way to go on in a text that was read anew.
    holder = target.closest(".cm-editor") ? null : target;
  });
  document.addEventListener("focusout", ({ target }) => {
    const left = target as HTMLElement;
    // It is still the focused one when only the window was left, and a busy button will be usable again.
    if (document.activeElement === left || left.matches(":disabled")) return;
    holder = null;
    if (left.closest("[hidden]")) setTimeout(() => focusedElement() ?? focusNearest(left));
  });
  document.addEventListener("pointerdown", () => {
    if (!focusedElement()) holder = null;
  });
  // From a button that can't be used any more, or not yet, Tab goes on to what is beside it.
  const goOn = (event: KeyboardEvent) => {
    const isWaiting = holder !== null && !focusedElement();
    if (isWaiting && isTab(event) && focusNearest(holder)) event.preventDefault();
  };
  document.addEventListener("keydown", goOn, true);
  const changes = new MutationObserver(() => {
    if (holder && !focusedElement()) focusAgain(holder);
  });
  changes.observe(document, { subtree: true, childList: true, attributeFilter: ["disabled"] });
}

/**
 * Also for whoever gives the focus back, after a dialog or a menu: the element may have been drawn anew
 * meanwhile. Answers whether something has the focus now.
 */
export function focusAgain(element: HTMLElement | null): boolean {
  const place = element && places.get(element);
  if (element?.isConnected) {
    // A busy button gets it as soon as it can be used again.
    if (element.matches(":disabled")) holder = element;
    const isFocused = tryFocus(element, place?.byKey);
    // Those beside it may still be busy, and are not to be found then.
    if (place) places.set(element, place);
    return isFocused;
  }
  if (!element || !place || !isSamePage(place)) return false;
  const successor = first(place.itself);
  if (!successor) return focusNearest(element);
  const isFocused = tryFocus(successor, place.byKey);
  if (isFocused) keepCursor(element, successor);
  return isFocused;
}

const isSamePage = ({ area, page, hash }: Place): boolean =>
  area === null || (area.isConnected && (page?.isConnected || hash === renderedHash));

/** What is typed into a text must not press a button instead. */
function focusNearest(element: HTMLElement | null): boolean {
  const place = element && places.get(element);
  if (!place?.area?.isConnected) return false;
  const nearest = element?.matches(TEXT_FIELD) ? [] : place.nearest;
  return (
    nearest.some((selector) => tryFocus(first([selector]), place.byKey)) || tryFocus(place.area)
  );
}

function tryFocus(element: HTMLElement | null, byKey = false): boolean {
  if (element) returnFocus(element, { byKey });
  return element !== null && document.activeElement === element;
}

function first(selectors: readonly string[]): HTMLElement | null {
  for (const selector of selectors) {
    const found = document.querySelector<HTMLElement>(selector);
    if (found) return found;
  }
  return null;
}

function keepCursor(from: HTMLElement, to: HTMLElement): void {
  if (!(from instanceof HTMLInputElement && to instanceof HTMLInputElement)) return;
  // Only texts have one.
  if (from.selectionStart !== null) to.setSelectionRange(from.selectionStart, from.selectionEnd);
}

function placeOf(element: HTMLElement): Place {
  const area = element.closest<HTMLElement>("#contentScroll, [aria-modal='true']");
  return {
    itself: selectorsOf(element),
    nearest: area ? neighbours(element, area).flatMap((one) => selectorsOf(one).slice(0, 1)) : [],
    area,
    page: area?.id === "contentScroll" ? area.firstElementChild : null,
    hash: renderedHash,
    byKey: element.matches(":focus-visible"),
  };
}

/** First those of the same list, such as the same button of the next entry. */
function neighbours(element: HTMLElement, area: HTMLElement): HTMLElement[] {
  const stops = [...area.querySelectorAll<HTMLElement>(FOCUSABLE_SELECTOR)];
  const at = stops.indexOf(element);
  const before = stops.slice(0, Math.max(at, 0)).reverse();
  const after = stops.slice(at + 1);
  const list = listOf(element);
  const kindOf = ({ localName, classList }: HTMLElement) => `${localName}.${classList[0]}`;
  const isAlike = (other: HTMLElement) =>
    kindOf(other) === kindOf(element) && listOf(other) === list;
  return [after.find(isAlike), before.find(isAlike), after[0], before[0]].filter(
    (one) => one !== undefined,
  );
}

const listOf = (element: Element): Element | null => element.parentElement?.closest("[id]") ?? null;

function selectorsOf(element: HTMLElement): string[] {
  if (element.id) return [attribute("id", element.id)];
  const name = ENTRY_NAMES.find((one) => element.closest(`[${one}]`));
  const entry = name ? element.closest(`[${name}]`) : null;
  const list = listOf(entry ?? element);
  if (!list) return [];
  const inList = attribute("id", list.id);
  const inEntry =
    name && entry
      ? `${inList} ${entry.localName}${attribute(name, entry.getAttribute(name) ?? "")}`
      : inList;
  if (name && entry === element) {
    if (!name.endsWith("-index")) return [inEntry];
    // What was written above it may have given its number to another one.
    const label = attribute("aria-label", element.ariaLabel ?? "");
    return [inEntry + label, `${inList} ${element.localName}[${name}]${label}`, inEntry];
  }
  const names = [...element.attributes].filter((one) => CONTROL_NAMES.test(one.name));
  const control = element.localName + names.map((one) => attribute(one.name, one.value)).join("");
  const named = names.length > 0 ? [`${inEntry} ${control}`] : [];
  return entry ? [...named, `${inEntry} ${element.localName}`] : named;
}

const attribute = (name: string, value: string): string =>
  `[${name}="${value.replace(/["\\\n]/g, (sign) => `\\${sign.charCodeAt(0).toString(16)} `)}"]`;
