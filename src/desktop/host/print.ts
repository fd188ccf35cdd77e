// Writes what a page shows to a PDF, without a dialog.
import GLib from "gi://GLib";
import Gtk from "gi://Gtk?version=3.0";
import WebKit from "gi://WebKit2?version=4.1";

export function printToPdf(view: WebKit.WebView, path: string): Promise<void> {
  const settings = Gtk.PrintSettings.new();
  settings.set_printer("Print to File");
  settings.set("output-file-format", "pdf");
  settings.set("output-uri", GLib.filename_to_uri(path, null));
  const operation = WebKit.PrintOperation.new(view);
  operation.set_print_settings(settings);
  return new Promise((resolve, reject) => {
    operation.connect("failed", (_operation, error: Error) => reject(error));
    // After a failure too, when the promise is settled already.
    operation.connect("finished", () => resolve());
    operation.print();
  });
}
