// Pictures with very many points. A page holds each of them unpacked, and a small file can grow to a
// gigabyte there, so it gets a smaller picture, made by a process of its own that takes the memory along.
import GdkPixbuf from "gi://GdkPixbuf?version=2.0";
import Gio from "gi://Gio";
import { waitFor } from "./wait-for";

/** More than cameras commonly deliver. */
const MOST_POINTS = 50_000_000;
const LONGEST_SIDE = 4096;

export function isHugePicture(path: string): boolean {
  const [format, width, height] = GdkPixbuf.Pixbuf.get_file_info(path);
  return format !== null && width * height > MOST_POINTS;
}

export async function readSmaller(path: string): Promise<{ type: string; bytes: Uint8Array }> {
  const child = Gio.Subprocess.new(
    ["gjs", "-c", SHRINK, path, String(LONGEST_SIDE)],
    Gio.SubprocessFlags.STDOUT_PIPE,
  );
  const bytes = await waitFor(
    (callback) => child.communicate_async(null, null, callback),
    (result) => child.communicate_finish(result)[1]?.toArray() ?? new Uint8Array(),
  );
  if (!child.get_successful()) throw new Error("The picture cannot be made smaller.");
  return { type: bytes[0] === 0x89 ? "image/png" : "image/jpeg", bytes };
}

const SHRINK = `
imports.gi.versions.GdkPixbuf = "2.0";
const { GdkPixbuf, Gio } = imports.gi;
const [path, side] = ARGV;
const picture = GdkPixbuf.Pixbuf.new_from_file_at_scale(path, Number(side), Number(side), true);
const [, bytes] = picture.apply_embedded_orientation()
  .save_to_bufferv(picture.get_has_alpha() ? "png" : "jpeg", [], []);
new Gio.UnixOutputStream({ fd: 1 }).write_all(bytes, null);`;
