// What is done with a held button of the mouse, and begins when a busy page or host comes to it: by then the
// button may be up, and the desktop would wait for the next press with whatever sticks to the pointer.
import Gdk from "gi://Gdk?version=3.0";
import Gtk from "gi://Gtk?version=3.0";
import { isWayland } from "./screens";

/** The page has to say whether it takes what is dropped there. */
const LONGEST_WAIT = 1000;
const PAUSE = 20;
const pause = () => new Promise((resolve) => setTimeout(resolve, PAUSE));

export function isButtonHeld(widget: Gtk.Widget): boolean {
  const pointer = Gdk.Display.get_default().get_default_seat().get_pointer();
  const [, , , held = 0] = widget.get_window()?.get_device_position(pointer) ?? [];
  return (held & Gdk.ModifierType.BUTTON1_MASK) !== 0;
}

/** Drops what was dragged out of the view where the button was let go. `onLate` hears when that is needed. */
export function completeLateDrags(view: Gtk.Widget, onLate: () => void): void {
  let moved: Gdk.Event | undefined;
  let end: { moved: Gdk.Event | undefined; released: Gdk.Event } | undefined;
  view.connect("motion-notify-event", (_view, event: Gdk.Event) => {
    moved = event.copy();
    return false;
  });
  view.connect("button-press-event", () => {
    end = undefined;
    return false;
  });
  view.connect("button-release-event", (_view, event: Gdk.Event) => {
    end = { moved, released: event.copy() };
    return false;
  });
  // Otherwise it slides back, and what it was shown in stays there and swallows clicks, for as long as the
  // script engine remembers the drag that it was told of.
  view.connect("drag-failed", () => true);
  view.connect("drag-begin", (_view, drag: Gdk.DragContext) => {
    if (isButtonHeld(view)) return;
    onLate();
    void finish(drag);
  });

  async function finish(drag: Gdk.DragContext): Promise<void> {
    await pause();
    // There the compositor alone moves what is dragged, and only while the button is held.
    for (let left = isWayland() ? 0 : LONGEST_WAIT / PAUSE; left > 0; left -= 1) {
      await pause();
      if (end && drag.get_selected_action() !== 0) return end.released.put();
      end?.moved?.put();
    }
    // Nothing takes it. The toolkit's own way to cancel leaves a drag behind that swallows the next click.
    if (end && !isWayland()) end.released.put();
    else Gtk.drag_cancel(drag);
  }
}
