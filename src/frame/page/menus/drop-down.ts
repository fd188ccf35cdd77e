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

/** Letters that follow each other faster are one word. */
const TYPING_PAUSE_MS = 1000;

/** Shows the choices of a field and answers what closes them. */
export type OpenChoices = (
  field: HTMLSelectElement,
  options: HTMLOptionElement[],
  onClosed: () => void,
) => () => void;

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

/**
 * Called once: serves every such field that the page ever gets. `openSearched` is for those with more
 * than `most` choices; a letter opens it too.
 */
export function wireDropDowns(searched?: { most: number; openSearched: OpenChoices }): void {
  let openField: HTMLSelectElement | null = null;
  let close = () => {};
  const isSearched = (field: HTMLSelectElement) =>
    searched !== undefined && choicesFor(field).length > searched.most;
  const open = (field: HTMLSelectElement) => {
    close();
    openField = field;
    const show = (isSearched(field) && searched?.openSearched) || openList;
    close = show(field, choicesFor(field), () => {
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
    if (!field || event.defaultPrevented || event.ctrlKey || event.metaKey) return;
    const isOpening = OPENING_KEYS.includes(event.key);
    // The letter itself then goes into the search.
    if (isOpening) event.preventDefault();
    if (isOpening || (event.key.length === 1 && !event.altKey && isSearched(field))) open(field);
  });
}

const choicesFor = (field: HTMLSelectElement) => choicesOf.get(field) ?? [...field.options];

/** Chooses as a user does: the field tells of it. */
export function chooseOption(field: HTMLSelectElement, option: HTMLOptionElement): void {
  if (option === field.selectedOptions[0]) return;
  if (!field.contains(option)) field.append(option);
  option.selected = true;
  for (const type of ["input", "change"]) field.dispatchEvent(new Event(type, { bubbles: true }));
}

/** Answers what takes the list away again, and gives the focus back to its field. */
export function showList(
  field: HTMLSelectElement,
  list: HTMLElement,
  onClosed: () => void,
): () => void {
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
  list.addEventListener("focusout", ({ relatedTarget }) => {
    if (!list.contains(relatedTarget as Node | null)) close();
  });
  return close;
}

function openList(
  field: HTMLSelectElement,
  options: HTMLOptionElement[],
  onClosed: () => void,
): () => void {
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
  const close = showList(field, list, onClosed);
  const choose = (entry: Element | null) => {
    const option = options.find((one) => entries.get(one) === entry && !one.disabled);
    if (!entry || !option) return;
    close();
    chooseOption(field, option);
  };
  let typed = "";
  let typedAt = Number.NEGATIVE_INFINITY;
  list.addEventListener("click", ({ target }) => choose((target as Element).closest("button")));
  list.addEventListener("keydown", (event) => {
    // The page has keys of its own, which are not meant here.
    event.stopPropagation();
    event.preventDefault();
    const { key, timeStamp } = event;
    const isTyping = timeStamp - typedAt < TYPING_PAUSE_MS;
    if (key === "Escape" || isTab(event)) close();
    else if (key === "Enter" || (key === " " && !isTyping)) choose(document.activeElement);
    else {
      if (key.length === 1) {
        typed = isTyping ? typed + key.toLowerCase() : key.toLowerCase();
        typedAt = timeStamp;
      }
      const usable = options.filter(({ disabled, hidden }) => !disabled && !hidden);
      const at = usable.findIndex((option) => entries.get(option) === document.activeElement);
      const option = key.length === 1 ? optionNamed(typed, usable, at) : optionAt(key, usable, at);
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

function optionAt(
  key: string,
  options: HTMLOptionElement[],
  at: number,
): HTMLOptionElement | undefined {
  const step = { ArrowDown: at + 1, ArrowUp: Math.max(at, 0) - 1, Home: 0, End: -1 }[key];
  return step === undefined ? undefined : options.at(step % options.length);
}

/** The same letter again and again leads from one option to the next that begins with it. */
function optionNamed(
  typed: string,
  options: HTMLOptionElement[],
  at: number,
): HTMLOptionElement | undefined {
  const find = (beginning: string, from: number) =>
    [...options.slice(from), ...options.slice(0, from)].find(({ text }) =>
      text.toLowerCase().startsWith(beginning),
    );
  const [letter = ""] = typed;
  if (typed === letter) return find(letter, at + 1);
  const isRepeated = typed === letter.repeat(typed.length);
  return find(typed, Math.max(at, 0)) ?? (isRepeated ? find(letter, at + 1) : undefined);
}

export function nameOf(field: HTMLSelectElement): string {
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
