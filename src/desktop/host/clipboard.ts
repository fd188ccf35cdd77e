// Plain text on the system's clipboard.
import Gdk from "gi://Gdk?version=3.0";
import Gtk from "gi://Gtk?version=3.0";
import { leaveGarbage } from "./garbage";

const getClipboard = () => Gtk.Clipboard.get_default(Gdk.Display.get_default());

export function readClipboard(): Promise<string> {
  return new Promise((resolve) => {
    getClipboard().request_text((_clipboard, text) => {
      resolve(text ?? "");
      leaveGarbage(2 * (text ?? "").length);
    });
  });
}

export function writeClipboard(text: string): void {
  getClipboard().set_text(text, -1);
}

/** Leaves what was copied to the desktop's clipboard manager, where there is one. */
export function keepClipboard(): void {
  getClipboard().store();
}
