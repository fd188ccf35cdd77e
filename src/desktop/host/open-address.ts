// Hands an address or a file to the user's default program.
import Gio from "gi://Gio";
import GLib from "gi://GLib";
import { waitFor } from "./wait-for";

export async function openAddress(address: string): Promise<void> {
  const url = address.startsWith("/") ? GLib.filename_to_uri(address, null) : address;
  await waitFor(
    (callback) => Gio.AppInfo.launch_default_for_uri_async(url, null, null, callback),
    (result) => Gio.AppInfo.launch_default_for_uri_finish(result),
  );
}
