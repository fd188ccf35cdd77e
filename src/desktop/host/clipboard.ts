// The system's clipboard: plain text, and files that other programs have copied.
import Gdk from "gi://Gdk?version=3.0";
import Gtk from "gi://Gtk?version=3.0";
import { leaveGarbage } from "./garbage";

const CLIPBOARD = Gdk.Atom.intern("CLIPBOARD", false);
const FILES = Gdk.Atom.intern("text/uri-list", false);

export const getClipboard = () => Gtk.Clipboard.get_default(Gdk.Display.get_default());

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

/** Answers their addresses. */
export function readCopiedFiles(): Promise<string[]> {
  return new Promise((resolve) => {
    getClipboard().request_contents(FILES, (_clipboard, data) => resolve(data.get_uris() ?? []));
  });
}

/**
 * Pages can copy the address of any file, also of one that they may not read, and it would count as a file
 * that the user has copied. So it is gone before anybody reads it: clipboard managers give back what they
 * have once read as if it was theirs.
 */
export function keepPagesFromCopyingFiles(): void {
  const clipboard = getClipboard();
  clipboard.connect("owner-change", () => {
    const owner = Gdk.selection_owner_get(CLIPBOARD);
    if (!owner || owner.get_window_type() === Gdk.WindowType.FOREIGN) return;
    clipboard.request_contents(FILES, (_clipboard, data) => {
      const hasFiles = (data.get_uris() ?? []).some((address) => !/^https?:/i.test(address));
      if (hasFiles) clipboard.request_text((_clipboard, text) => writeClipboard(text ?? ""));
    });
  });
}
