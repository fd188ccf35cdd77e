// The settings window's own drop-down lists, for mouse and keyboard.
import { find, mark } from "./settings-wiring";

/**
 * Opens and closes the lists, moves the focus through their options and reports what was chosen.
 * `wireSelects` listens on a lasting container, while `onSelectChange` is attached to a single
 * list after it has been drawn. The state lives in the page itself: `hidden` on the list and
 * `aria-expanded` on its field, which `toggleList` and `closeLists` change together. Opening a
 * list first closes the others in the same scope.
 */
const LIST = ".vks-select-menu";
const OPTION = ".vks-select-option";

/** Called once for an element: it serves every list that is drawn into it later. */
export function wireSelects(scope: HTMLElement): void {
  scope.addEventListener("click", (event) => {
    const field = fieldAt(event.target);
    // A click inside a list is left alone here; the handler from `onSelectChange` closes the list
    // after a choice.
    if (field) toggleList(scope, field);
    else if (!listAt(event.target)) closeLists(scope);
  });
  scope.addEventListener("keydown", (event) => handleKey(scope, event));
  scope.addEventListener("focusout", ({ target, relatedTarget }) => {
    const list = listAt(target);
    // Moving between options stays within the list and keeps it open. When the focus goes to no
    // element, as when the window loses it, the list stays open too.
    if (list && relatedTarget instanceof Element && !list.contains(relatedTarget))
      closeLists(scope);
  });
}

/** `save` also gets an option that was chosen already. */
export function onSelectChange<Value extends string>(
  el: ParentNode,
  id: string,
  save: (value: Value) => unknown,
): void {
  const select = find(el, id);
  select?.addEventListener("click", (event) => {
    const chosen = (event.target as Element).closest<HTMLElement>(OPTION);
    const field = select.querySelector<HTMLElement>(".vks-select-value");
    if (!chosen || !field) return;
    for (const option of select.querySelectorAll(OPTION)) {
      mark(option, "aria-selected", option === chosen);
    }
    const text = field.querySelector("span");
    if (text) text.textContent = chosen.textContent;
    // The focus moves to the field before the list is hidden, because a focused option that
    // disappears would lose it.
    field.focus();
    closeLists(select);
    void save((chosen.dataset.value ?? "") as Value);
  });
}

/**
 * The section view asks this before it draws anew, so that an open list isn't torn away.
 */
export function hasOpenList(scope: ParentNode): boolean {
  return scope.querySelector(`${LIST}:not([hidden])`) !== null;
}

function toggleList(scope: HTMLElement, field: HTMLElement): void {
  const list = field.parentElement?.querySelector<HTMLElement>(LIST);
  // Read before everything is closed. Afterwards the list would look shut in any case, and a click
  // on the field of an open list would open it again.
  const opens = list?.hidden === true;
  closeLists(scope);
  if (!list || !opens) return;
  // Has to be visible before it is measured, and hidden options can't take the focus.
  list.hidden = false;
  field.setAttribute("aria-expanded", "true");
  list.classList.toggle("is-up", fitsBetterAbove(scope, field, list));
  (list.querySelector<HTMLElement>(`${OPTION}.is-active`) ?? optionsOf(list)[0])?.focus();
}

function closeLists(scope: ParentNode): void {
  for (const list of scope.querySelectorAll<HTMLElement>(`${LIST}:not([hidden])`)) {
    list.hidden = true;
    list.classList.remove("is-up");
    list.parentElement?.querySelector(".vks-select-value")?.setAttribute("aria-expanded", "false");
  }
}

function handleKey(scope: HTMLElement, event: KeyboardEvent): void {
  const field = fieldAt(event.target);
  const list = listAt(event.target);
  if (event.key === "Escape" && hasOpenList(scope)) {
    event.preventDefault();
    // Keeps this Escape from handlers further out, so it closes just the list. With no list open
    // the key passes through untouched.
    event.stopPropagation();
    const open = scope.querySelector<HTMLElement>('.vks-select-value[aria-expanded="true"]');
    open?.focus();
    closeLists(scope);
  } else if (field && ["ArrowDown", "ArrowUp"].includes(event.key)) {
    event.preventDefault();
    toggleList(scope, field);
  } else if (list) {
    const options = optionsOf(list);
    const at = options.indexOf(event.target as HTMLElement);
    // Results are held within the list: with five options, ArrowDown on the last gives 5 and is
    // cut to 4, ArrowUp on the first gives -1 and becomes 0. Other keys yield undefined and keep
    // their usual effect.
    const next = { ArrowDown: at + 1, ArrowUp: at - 1, Home: 0, End: options.length - 1 }[
      event.key
    ];
    if (next === undefined) return;
    event.preventDefault();
    options[Math.min(options.length - 1, Math.max(0, next))]?.focus();
  }
}

/** Measured once the list shows: a hidden one has no height. */
function fitsBetterAbove(scope: HTMLElement, field: HTMLElement, list: HTMLElement): boolean {
  const room = scope.getBoundingClientRect();
  const { top, bottom } = field.getBoundingClientRect();
  const below = room.bottom - bottom;
  // Opens upwards if the list doesn't fit below and there is more room above. With 170 px below,
  // 400 above and a list of 200 it goes up; with 120 below and 100 above it stays down, though it
  // fits neither way.
  return list.offsetHeight > below && top - room.top > below;
}

const optionsOf = (list: Element) => [...list.querySelectorAll<HTMLElement>(OPTION)];
/**
 * Uses `closest`, so a click on the text inside the field counts as one on the field.
 */
const fieldAt = (target: EventTarget | null) =>
  (target as Element).closest<HTMLElement>(".vks-select-value");
const listAt = (target: EventTarget | null) => (target as Element).closest<HTMLElement>(LIST);
