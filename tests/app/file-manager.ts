// Another program that offers files, as file managers do: to drag, and on the clipboard.
import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";

/** On the display. */
export const OFFERED_FILES = ["1800", "1000"];

/** Ends when it is killed. */
export async function startFileManager(
  environment: Record<string, string>,
  files: string[],
): Promise<ChildProcess> {
  // Entries of the given environment win over those of this process, so the caller can choose
  // another display or bus.
  const env = { ...process.env, ...environment };
  const manager = spawn("gjs", ["-c", PROGRAM, ...files], {
    env,
    stdio: ["ignore", "pipe", "inherit"],
  });
  // The program's first output is the "ready" that it prints once its window is mapped, so the
  // caller can start dragging right away.
  await once(manager.stdout, "data");
  return manager;
}

/**
 * The file paths arrive as ARGV and are offered as URIs, on the clipboard also as plain text. The
 * window covers 1750 to 1850 across and 950 to 1050 down, so the point in OFFERED_FILES is its
 * middle. The handlers for "realize" and "selection-get" are connected before show_all, which
 * realizes the icon and thereby claims the clipboard.
 */
const PROGRAM = `
imports.gi.versions.Gtk = "3.0";
const { Gdk, GLib, Gtk } = imports.gi;
Gtk.init(null);
const addresses = ARGV.map((path) => GLib.filename_to_uri(path, null));
const window = new Gtk.Window({ type: Gtk.WindowType.POPUP });
const icon = new Gtk.EventBox();
window.add(icon);
window.move(1750, 950);
window.resize(100, 100);

const list = Gtk.TargetEntry.new("text/uri-list", 0, 0);
icon.drag_source_set(Gdk.ModifierType.BUTTON1_MASK, [list], Gdk.DragAction.COPY);
icon.connect("drag-data-get", (_icon, _drag, data) => data.set_uris(addresses));

const clipboard = Gdk.Atom.intern("CLIPBOARD", false);
const offers = [
  ["text/uri-list", (data) => data.set_uris(addresses)],
  ["UTF8_STRING", (data) => data.set_text(ARGV.join("\\n"), -1)],
];
for (const [index, [name]] of offers.entries()) {
  Gtk.selection_add_target(icon, clipboard, Gdk.Atom.intern(name, false), index);
}
icon.connect("selection-get", (_icon, data, index) => offers[index][1](data));
icon.connect("realize", () => Gtk.selection_owner_set(icon, clipboard, Gdk.CURRENT_TIME));
window.show_all();
window.connect("map-event", () => print("ready"));
Gtk.main();`;
