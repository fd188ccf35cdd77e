// The application's menu has no bar: its key combinations work in every window, and parts of it open
// as pop-up menus.
import Gdk from "gi://Gdk?version=3.0";
import Gtk from "gi://Gtk?version=3.0";
import type { MenuRole } from "../desktop";
import type { HostMenuItem } from "../protocol";
import { type Accelerator, isPressed, parseAccelerator } from "./accelerators";

export type ChooseItem = (item: HostMenuItem) => void;

/** What these commands answer to everywhere. The engine knows the keys of the other edit commands. */
const ROLE_ACCELERATORS: Partial<Record<MenuRole, string[]>> = {
  undo: ["CmdOrCtrl+Z"],
  redo: ["CmdOrCtrl+Shift+Z", "CmdOrCtrl+Y"],
  reload: ["CmdOrCtrl+R"],
  toggleDevTools: ["CmdOrCtrl+Shift+I"],
  toggleFullScreen: ["F11"],
};

/**
 * Searches depth first, an item before its submenu, and the first match wins.
 */
export function findPressedItem(items: HostMenuItem[], event: Gdk.Event): HostMenuItem | undefined {
  for (const item of items) {
    // This skips the submenu as well, so nothing below a disabled item answers to its keys. An
    // item without `enabled` counts as enabled.
    if (item.enabled === false) continue;
    if (acceleratorsOf(item).some((accelerator) => isPressed(accelerator, event))) return item;
    const found = findPressedItem(item.submenu ?? [], event);
    if (found) return found;
  }
  return undefined;
}

export function popUpMenu(
  widget: Gtk.Widget,
  items: HostMenuItem[],
  place: { x: number; y: number },
  choose: ChooseItem,
): void {
  const surface = widget.get_window();
  // A widget that is not realized has no window to place the menu on.
  if (!surface) return;
  const menu = createMenu(items, choose);
  menu.attach_to_widget(widget, null);
  // GTK emits this after the `activate` of the chosen entry, and also when the menu is cancelled.
  // So `choose` has been called by then, and no used menu stays attached to the widget.
  menu.connect("selection-done", () => menu.destroy());
  const point = new Gdk.Rectangle({ ...place, width: 1, height: 1 });
  const { NORTH_WEST } = Gdk.Gravity;
  // The press that asked for the menu happened in the page.
  const trigger = Gdk.Event.new(Gdk.EventType.BUTTON_PRESS);
  trigger.set_device(surface.get_display().get_default_seat().get_pointer());
  menu.popup_at_rect(surface, point, NORTH_WEST, NORTH_WEST, trigger);
}

function createMenu(items: HostMenuItem[], choose: ChooseItem): Gtk.Menu {
  const menu = new Gtk.Menu();
  // Radio entries in a row form one group, and any other entry ends it: radio, radio, separator,
  // radio makes two groups.
  let group: Gtk.RadioMenuItem | null = null;
  for (const item of items) {
    let entry: Gtk.MenuItem;
    if (item.type === "separator") {
      entry = new Gtk.SeparatorMenuItem();
    } else if (item.type === "radio") {
      const radio = Gtk.RadioMenuItem.new_with_label_from_widget(group, item.label ?? "");
      // This comes before the handler below is connected, because `set_active` emits `activate`
      // too and would choose the item while the menu is being built.
      radio.set_active(item.checked === true);
      group = radio;
      entry = radio;
    } else {
      entry = Gtk.MenuItem.new_with_label(item.label ?? "");
    }
    if (item.type !== "radio") group = null;
    // The label only shows the combination and doesn't make the key work. Where there are two, as
    // for `redo`, the first is shown.
    const [accelerator] = acceleratorsOf(item);
    if (accelerator) {
      (entry.get_child() as Gtk.AccelLabel).set_accel(accelerator.key, accelerator.modifiers);
    }
    if (item.submenu) entry.set_submenu(createMenu(item.submenu, choose));
    else if (item.type !== "separator") {
      entry.connect("activate", () => {
        // A radio entry is also told when another one takes its place.
        if (!(entry instanceof Gtk.RadioMenuItem) || entry.get_active()) choose(item);
      });
    }
    entry.set_sensitive(item.enabled !== false);
    menu.append(entry);
  }
  menu.show_all();
  return menu;
}

/**
 * An accelerator of the item's own replaces those of its role. Texts that parse to nothing are
 * dropped, so the list may be empty.
 */
function acceleratorsOf({ accelerator, role }: HostMenuItem): Accelerator[] {
  const texts = accelerator ? [accelerator] : ((role && ROLE_ACCELERATORS[role]) ?? []);
  return texts.map(parseAccelerator).filter((parsed) => parsed !== undefined);
}
