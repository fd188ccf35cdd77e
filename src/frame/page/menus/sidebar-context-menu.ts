// Opens the menu of an entry in the sidebar's tree, by right click and by the keyboard.
import { type EntryType, features } from "../features";
import { els } from "../state";
import { isContextMenuKeyboardEvent } from "./context-menu";
import { contextMenuPointForElement, type MenuPoint } from "./menu-position";

const ENTRY = ".nav-item-row[data-relpath], .nav-group[data-relpath]";

/** Called once. The tree may be drawn again at any time. */
export function wireSidebarContextMenuTriggers(): void {
  els.navTree.addEventListener("contextmenu", (event) => {
    const trigger = (event.target as Element).closest<HTMLElement>("button, [tabindex]");
    openEntryMenu(event, trigger, event);
  });
  els.navTree.addEventListener(
    "keydown",
    (event) => {
      if (!isContextMenuKeyboardEvent(event)) return;
      const focused = event.target as HTMLElement;
      // The list below a category belongs to its row too.
      const shown = focused.querySelector<HTMLElement>(".group-header, .nav-link");
      if (focused.matches(ENTRY) && shown) {
        openEntryMenu(event, focused, contextMenuPointForElement(shown));
      }
    },
    true,
  );
}

function openEntryMenu(event: Event, trigger: HTMLElement | null, point: MenuPoint): void {
  const entry = (event.target as Element).closest<HTMLElement>(ENTRY);
  if (!entry || !els.navTree.contains(entry)) return;
  event.preventDefault();
  event.stopPropagation();
  const { relpath = "", type = "note" } = entry.dataset;
  const { clientX, clientY } = point;
  const owner = trigger && entry.contains(trigger) ? trigger : entry;
  features.navigation.showContextMenu(relpath, owner, type as EntryType, { clientX, clientY });
}
