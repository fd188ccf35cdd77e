// Some desktops let a window come to the front only with a token that they hand out for a click or a key.
import type Gtk from "gi://Gtk?version=3.0";

let unusedToken = "";

export function keepActivationToken(token: string): void {
  unusedToken = token;
}

/** Call before the window is presented. A token works once. */
export function useActivationToken(window: Gtk.Window): void {
  if (unusedToken) window.set_startup_id(unusedToken);
  unusedToken = "";
}
