// Fields with choices open a list of the page: the engine's own ignores the theme. The field stays a
// `select`, with its value, its events and its name. Plugin pages get the same list from their SDK, so
// this needs nothing but the document.
import { element } from "../element";
import { isTab } from "../focus";
import { redrawLongList } from "../long-list";
import { positionHtmlContextMenu } from "./menu-position";

/** Of a longer list only the entries near the visible ones are in the page. */
const LONG = 100;

const OPENING_KEYS = ["ArrowDown", "ArrowUp", " "];

/** What fields offer beside the options that they hold. */
const choicesOf = new WeakMap<HTMLSelectElement, HTMLOptionElement[]>();

/**
 * For a field that may have a thousand choices: it holds the first and the chosen one, since the engine
 * styles every option of a field anew whenever something around it changes.
 */
export function offerChoices(field: HTMLSelectElement, choices: HTMLOptionElement[]): void {
  choicesOf.set(field, choices);
  field.replaceChildren(...choices.filter((choice, place) => place === 0 || choice.selected));
}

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
  const options = choicesOf.get(field) ?? [...field.options];
  const [chosen] = field.selectedOptions;
  const isLong = options.length > LONG;
  const entries = new Map<HTMLOptionElement, HTMLButtonElement>();
  const entryOf = (option: HTMLOptionElement) => {
    const entry = entries.get(option) ?? buildEntry(option);
    entries.set(option, entry);
    return entry;
  };
  const list = element("div", {
    class: `context-menu drop-down${isLong ? " is-long" : ""}`,
    role: "listbox",
    tabindex: -1,
    "aria-label": nameOf(field),
  });
  const focus = (option: HTMLOptionElement, how?: FocusOptions) => {
    const isShown = (one: HTMLOptionElement) => entries.get(one)?.isConnected === true;
    const isThere = (other: HTMLOptionElement) => other === option || isShown(other);
    if (isLong && !isShown(option)) redrawLongList(list, options, entryOf, isThere);
    entryOf(option).focus(how);
  };
  if (!isLong) list.append(...options.map(entryOf));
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
    const option = options.find((one) => entries.get(one) === entry && !one.disabled);
    if (!entry || !option) return;
    close();
    if (option === chosen) return;
    if (!field.contains(option)) field.append(option);
    option.selected = true;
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
    if (event.key === "Escape" || isTab(event)) close();
    else if (["Enter", " "].includes(event.key)) choose(document.activeElement);
    else {
      const at = options.find((option) => entries.get(option) === document.activeElement);
      const option = optionFor(event.key, options, at);
      if (option) focus(option, { focusVisible: true });
    }
  });
  if (chosen) focus(chosen);
  // There may be none, or one that can't be chosen.
  if (!list.contains(document.activeElement)) list.focus();
  return close;
}

function buildEntry(option: HTMLOptionElement): HTMLButtonElement {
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

/** Where a key leads from the focused one: a letter to the next option that begins with it. */
function optionFor(
  key: string,
  options: HTMLOptionElement[],
  focused: HTMLOptionElement | undefined,
): HTMLOptionElement | undefined {
  const usable = options.filter(({ disabled, hidden }) => !disabled && !hidden);
  const at = focused ? usable.indexOf(focused) : -1;
  const step = { ArrowDown: at + 1, ArrowUp: at - 1, Home: 0, End: -1 }[key];
  if (step !== undefined) return usable.at(step % usable.length);
  if (key.length > 1) return undefined;
  const isSought = ({ text }: HTMLOptionElement) =>
    text.toLowerCase().startsWith(key.toLowerCase());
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
