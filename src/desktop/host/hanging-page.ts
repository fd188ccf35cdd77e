// Keys that work when the page hangs: whoever presses them needs them most then.
import type Gdk from "gi://Gdk?version=3.0";
import type Gtk from "gi://Gtk?version=3.0";
import { isPressed, parseAccelerator } from "./accelerators";
import type { HostPage } from "./page";

/** A page that is only busy hears of the keys by then, and they are left to it. */
const LONGEST_WAIT = 3000;

export function watchKeysForHangingPage(
  window: Gtk.Window,
  page: HostPage,
  keys: string,
  onHang: () => void,
): void {
  const accelerator = parseAccelerator(keys);
  let isAsking = false;

  async function ask(): Promise<void> {
    if (isAsking) return;
    isAsking = true;
    const heard = page.runScript("0").then(
      () => true,
      () => true,
    );
    const tooLate = new Promise<false>((resolve) => setTimeout(resolve, LONGEST_WAIT, false));
    if (!(await Promise.race([heard, tooLate]))) onHang();
    isAsking = false;
  }

  // The window is told before whatever has the focus in it.
  window.connect("key-press-event", (_window, event: Gdk.Event) => {
    if (accelerator && isPressed(accelerator, event)) void ask();
    return false;
  });
}
