// Writes what a page shows to a PDF, without a dialog.
import GLib from "gi://GLib";
import Gtk from "gi://Gtk?version=3.0";
import WebKit from "gi://WebKit2?version=4.1";

const MARGIN_MM = 10;

export function printToPdf(view: WebKit.WebView, path: string): Promise<void> {
  const settings = Gtk.PrintSettings.new();
  // The toolkit knows this printer by its name, and that in the user's language.
  settings.set_printer(GLib.dgettext("gtk30", "Print to File"));
  settings.set("output-file-format", "pdf");
  settings.set("output-uri", GLib.filename_to_uri(path, null));
  const operation = WebKit.PrintOperation.new(view);
  operation.set_print_settings(settings);
  operation.set_page_setup(pageSetup());
  return new Promise((resolve, reject) => {
    let isSamePage = true;
    const watch = view.connect("load-changed", () => {
      isSamePage = false;
      view.disconnect(watch);
    });
    operation.connect("failed", (_operation, error: Error) => reject(error));
    // After a failure too, when the promise is settled already. The view may be gone by then.
    operation.connect("finished", () => {
      if (isSamePage) resolve();
      else reject(new Error("The page was loaded anew while it was printed."));
    });
    operation.print();
  });
}

function pageSetup(): Gtk.PageSetup {
  const setup = Gtk.PageSetup.new();
  setup.set_top_margin(MARGIN_MM, Gtk.Unit.MM);
  setup.set_bottom_margin(MARGIN_MM, Gtk.Unit.MM);
  setup.set_left_margin(MARGIN_MM, Gtk.Unit.MM);
  setup.set_right_margin(MARGIN_MM, Gtk.Unit.MM);
  return setup;
}
