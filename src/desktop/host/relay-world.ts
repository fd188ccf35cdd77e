// The script world that holds our own scripts beside a page's: it alone sees the native message
// handlers, and the page's code sees neither.
import GLib from "gi://GLib";
import WebKit from "gi://WebKit2?version=4.1";
import { readText } from "./files";
import { leaveGarbage } from "./garbage";

export const RELAY_WORLD = "relay";

/** Runs the built script in the main frame before the page's own ones. */
export function addRelayScript(
  scripts: WebKit.UserContentManager,
  file: string,
  allowed: string[] | null,
): void {
  const { TOP_FRAME } = WebKit.UserContentInjectedFrames;
  const { START } = WebKit.UserScriptInjectionTime;
  const source = readText(file);
  scripts.add_script(
    WebKit.UserScript.new_for_world(source, TOP_FRAME, START, RELAY_WORLD, allowed, null),
  );
}

/** Dispatches an event with this detail on the document; nobody waits for it. */
export function tellPage(view: WebKit.WebView, event: string, detail: unknown): void {
  runInRelayWorld(view, TELL, { event, detail: JSON.stringify(detail) });
}

const TELL = "document.dispatchEvent(new CustomEvent(event, { detail: JSON.parse(detail) }))";

/** Runs the body of a function with these arguments; nobody waits for it. */
export function runInRelayWorld(
  view: WebKit.WebView,
  body: string,
  texts: Record<string, string>,
): void {
  const entries = Object.entries(texts).map(
    ([name, text]) => `"${name}": <${JSON.stringify(text)}>`,
  );
  const written = `{${entries.join()}}`;
  // GJS never frees a variant that was made by a constructor.
  const values = GLib.Variant.parse(null, written, null, null);
  view.call_async_javascript_function(body, -1, values, RELAY_WORLD, null, null, null);
  // The texts have come here in as many copies.
  leaveGarbage(4 * written.length);
}
