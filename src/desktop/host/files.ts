// Small reads of the file system.
import Gio from "gi://Gio";
import GLib from "gi://GLib";

export function readText(path: string): string {
  return new TextDecoder().decode(GLib.file_get_contents(path)[1]);
}

/** The names in a folder; one that can't be read has none. */
export function listNames(path: string): string[] {
  const names: string[] = [];
  try {
    const entries = Gio.File.new_for_path(path).enumerate_children("standard::name", 0, null);
    for (let entry = entries.next_file(null); entry; entry = entries.next_file(null)) {
      names.push(entry.get_name());
    }
  } catch {}
  return names;
}
