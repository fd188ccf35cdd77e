// Moves elements of the page to their places in the window's layout. They are never copied, so their
// handlers and their state go with them; each function may run again at any time.
import { focusElement, focusedElement } from "./focus";
import { els } from "./state";

export function applySearchZonePlacement(): void {
  const zone = document.querySelector(".search-zone");
  if (!zone || zone.parentElement === els.d2TitlebarSearchSlot) return;
  // Who is quick types before the page is ready, and an element that moves loses the focus.
  const focused = focusedElement();
  els.d2TitlebarSearchSlot.append(zone);
  if (focused && zone.contains(focused)) focusElement(focused);
}

export function applyTopbarActionsPlacement(): void {
  place(els.titlebarActionsSlot, ["btnBackupWarning", "btnTrash", "btnSelectionMode"]);
  place(document.getElementById("titlebarHelpSlot"), ["btnBugReport", "btnAbout"]);
}

/** Into the shown page's row of dates, else back to the top bar, where no view can destroy them. */
export function applyNoteDatesPlacement({ forceFallback = false } = {}): void {
  const dates = els.topbarNoteDates;
  const row = forceFallback ? null : els.contentScroll.querySelector(".note-document-meta");
  if (row) {
    if (dates.parentElement !== row) row.append(dates);
    return;
  }
  const spacer = document.querySelector(".topbar .spacer");
  if (spacer && spacer.nextElementSibling !== dates) spacer.after(dates);
}

export function applyEditorToolbarPlacement(design: string): void {
  const groups = document.querySelectorAll("#formatToolbar .toolbar-group-controls");
  const button = document.getElementById("btnEmoji");
  const [first, , insert] = groups;
  if (!first || !button) return;
  if (design === "design2" && insert) insert.append(button);
  else first.prepend(button);
}

function place(slot: HTMLElement | null, ids: string[]): void {
  if (!slot) return;
  const elements = ids.map((id) => document.getElementById(id)).filter((found) => found !== null);
  if (elements.some((found, index) => slot.children[index] !== found)) slot.append(...elements);
}
