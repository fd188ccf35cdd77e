// Fields with choices open a list of the page: the engine's own ignores the theme. The field stays a
// `select`, with its value, its events and its name. Plugin pages get the same list from their SDK, so
// this needs nothing but the document.
import { element } from "../element";
import { redrawLongList } from "../long-list";
import { positionHtmlContextMenu } from "./menu-position";

/** Of a longer list only the entries near the visible ones are in the page. */
const LONG = 100;

const OPENING_KEYS = ["ArrowDown", "ArrowUp", " "];

/** Called once: serves every such field that the page ever gets. */
export function wireDropDowns(): void {
  let openField: HTMLSelectElement | null = null;
  let close = () => {};
  const open = (field: HTMLSelectElement) => {
    close();
    openField = field;
    close = openList(field, () => {
      openField = null;
    });
  };
  document.addEventListener("mousedown", (event) => {
    const field = fieldAt(event.target);
    // Only a real press opens the engine's list.
    if (!field || event.button !== 0 || !event.isTrusted || event.defaultPrevented) return;
    event.preventDefault();
    if (field === openField) return close();
    field.focus({ preventScroll: true });
    open(field);
  });
  document.addEventListener("keydown", (event) => {
    const field = fieldAt(event.target);
    if (!field || !OPENING_KEYS.includes(event.key) || event.defaultPrevented) return;
    if (event.ctrlKey || event.metaKey) return;
    event.preventDefault();
    open(field);
  });
}

/** Answers what closes the list. */
function openList(field: HTMLSelectElement, onClosed: () => void): () => void {
  const entries = [...field.options].map(entryOf);
  const isLong = entries.length > LONG;
  const list = element("div", {
    class: `context-menu drop-down${isLong ? " is-long" : ""}`,
    role: "listbox",
    tabindex: -1,
    "aria-label": nameOf(field),
  });
  const focus = (entry: HTMLElement, options?: FocusOptions) => {
    const isThere = (other: HTMLElement) => other === entry || other.isConnected;
    if (!entry.isConnected) redrawLongList(list, entries, (other) => other, isThere);
    entry.focus(options);
  };
  if (!isLong) list.append(...entries);
  document.body.append(list);
  list.style.minWidth = `${field.offsetWidth}px`;
  positionHtmlContextMenu(list, { anchorEl: field });
  field.setAttribute("aria-expanded", "true");

  const close = () => {
    if (!list.isConnected) return;
    const hadFocus = list.contains(document.activeElement);
    field.removeAttribute("aria-expanded");
    onClosed();
    list.remove();
    if (hadFocus) field.focus({ preventScroll: true });
  };
  const choose = (entry: Element | null) => {
    const index = entries.findIndex((one) => one === entry && !one.disabled);
    if (index < 0) return;
    close();
    if (index === field.selectedIndex) return;
    field.selectedIndex = index;
    for (const type of ["input", "change"]) field.dispatchEvent(new Event(type, { bubbles: true }));
  };
  list.addEventListener("click", ({ target }) => choose((target as Element).closest("button")));
  list.addEventListener("focusout", ({ relatedTarget }) => {
    if (!list.contains(relatedTarget as Node | null)) close();
  });
  list.addEventListener("keydown", (event) => {
    // The page has keys of its own, which are not meant here.
    event.stopPropagation();
    event.preventDefault();
    if (["Escape", "Tab"].includes(event.key)) close();
    else if (["Enter", " "].includes(event.key)) choose(document.activeElement);
    else {
      const entry = entryFor(event.key, entries);
      if (entry) focus(entry, { focusVisible: true });
    }
  });
  const chosen = entries[field.selectedIndex];
  if (chosen) focus(chosen);
  // There may be none, or one that can't be chosen.
  if (!list.contains(document.activeElement)) list.focus();
  return close;
}

function entryOf(option: HTMLOptionElement): HTMLButtonElement {
  const attributes = {
    type: "button",
    role: "option",
    tabindex: -1,
    class: option.selected && "is-chosen",
    "aria-selected": String(option.selected),
    disabled: option.disabled,
    hidden: option.hidden,
  };
  return element("button", attributes, option.text);
}

/** Where a key leads: a letter to the next entry that begins with it. */
function entryFor(key: string, entries: HTMLElement[]): HTMLElement | undefined {
  const usable = entries.filter((entry) => !entry.matches(":disabled, [hidden]"));
  const at = usable.indexOf(document.activeElement as HTMLElement);
  const step = { ArrowDown: at + 1, ArrowUp: at - 1, Home: 0, End: -1 }[key];
  if (step !== undefined) return usable.at(step % usable.length);
  if (key.length > 1) return undefined;
  const isSought = (entry: HTMLElement) =>
    entry.textContent.trim().toLowerCase().startsWith(key.toLowerCase());
  return [...usable.slice(at + 1), ...usable.slice(0, at + 1)].find(isSought);
}

function nameOf(field: HTMLSelectElement): string {
  const heading = document.getElementById(field.getAttribute("aria-labelledby") ?? "");
  return (
    field.getAttribute("aria-label") ??
    (heading ?? field.labels[0])?.textContent?.trim() ??
    field.title
  );
}

function fieldAt(target: EventTarget | null): HTMLSelectElement | null {
  const field = target instanceof Element ? target.closest("select") : null;
  return field && !field.disabled && !field.multiple && field.size < 2 ? field : null;
}
