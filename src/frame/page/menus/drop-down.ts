// Fields with a list of choices open a menu of the page: the engine's own list ignores the theme.
// The field stays a `select`, with its value, its events and its name.
import { escapeHtml } from "../../../basics/common/escape-html";
import { focusContextMenuItem, getContextMenuItems } from "./context-menu";
import { chooseFromMenu } from "./menu-button";

const OPENING_KEYS = ["ArrowDown", "ArrowUp", " "];

/** Called once: serves every such field that the page ever gets. */
export function wireDropDowns(): void {
  document.addEventListener("mousedown", (event) => {
    const field = fieldAt(event.target);
    // Only a real press opens the engine's list.
    if (!field || event.button !== 0 || !event.isTrusted) return;
    event.preventDefault();
    field.focus({ preventScroll: true });
    void openList(field);
  });
  document.addEventListener("keydown", (event) => {
    const field = fieldAt(event.target);
    if (!field || !OPENING_KEYS.includes(event.key) || event.ctrlKey || event.metaKey) return;
    event.preventDefault();
    void openList(field);
  });
}

async function openList(field: HTMLSelectElement): Promise<void> {
  const choice = chooseFromMenu(field, {
    label: nameOf(field),
    className: "context-menu drop-down",
    html: [...field.options].map(entryMarkup).join(""),
  });
  const menu = document.querySelector<HTMLElement>(".drop-down");
  const chosen = menu && getContextMenuItems(menu)[field.selectedIndex];
  if (menu) menu.style.minWidth = `${field.offsetWidth}px`;
  if (chosen) focusContextMenuItem(chosen, { byKey: false });
  menu?.addEventListener("keydown", ({ key }) => goToLetter(menu, key));

  const index = Number((await choice)?.index ?? field.selectedIndex);
  if (index === field.selectedIndex) return;
  field.selectedIndex = index;
  for (const type of ["input", "change"]) field.dispatchEvent(new Event(type, { bubbles: true }));
}

function entryMarkup(option: HTMLOptionElement): string {
  const look = option.selected ? ' class="is-chosen" aria-current="true"' : "";
  const state = option.disabled ? " disabled" : "";
  return `<button type="button" data-index="${option.index}"${look}${state}>${escapeHtml(option.text)}</button>`;
}

/** The next entry that begins with the letter. */
function goToLetter(menu: HTMLElement, key: string): void {
  if (key.length !== 1 || key === " ") return;
  const items = getContextMenuItems(menu);
  const after = items.indexOf(document.activeElement as HTMLElement) + 1;
  const next = [...items.slice(after), ...items.slice(0, after)].find((item) =>
    item.textContent?.trim().toLowerCase().startsWith(key.toLowerCase()),
  );
  if (next) focusContextMenuItem(next);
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
