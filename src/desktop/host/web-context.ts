// The one web engine that all windows share.
import GLib from "gi://GLib";
import WebKit from "gi://WebKit2?version=4.1";
import type { HostOptions } from "../protocol";

const SECONDS_BETWEEN_MEMORY_CHECKS = 3600;

const NOWHERE = "http://127.0.0.1:1";

export function createWebContext(
  { dataFolder, automation }: HostOptions,
  getFirstView: () => WebKit.WebView | undefined,
): WebKit.WebContext {
  const manager = new WebKit.WebsiteDataManager({
    base_data_directory: `${dataFolder}/data`,
    base_cache_directory: `${dataFolder}/cache`,
  });
  // No page needs the network. What gets past a content policy all the same ends at a closed port.
  const { CUSTOM } = WebKit.NetworkProxyMode;
  manager.set_network_proxy_settings(CUSTOM, WebKit.NetworkProxySettings.new(NOWHERE, null));
  // Each look at the memory holds the page up for about 100 ms, by default twice a minute.
  const memory = new WebKit.MemoryPressureSettings();
  memory.set_poll_interval(SECONDS_BETWEEN_MEMORY_CHECKS);
  const context = new WebKit.WebContext({
    memory_pressure_settings: memory,
    website_data_manager: manager,
    // A page never leaves its document, so it never needs another process.
    process_swap_on_cross_site_navigation_enabled: false,
  });
  context.connect("download-started", (_context, download) => download.cancel());
  if (automation) {
    context.connect("automation-started", (_context, session) => {
      session.connect("create-web-view", () => waitForView(getFirstView));
    });
    context.set_automation_allowed(true);
  }
  return context;
}

/** The driver asks as soon as the engine runs, often before the first window exists. */
function waitForView(getFirstView: () => WebKit.WebView | undefined): WebKit.WebView {
  for (;;) {
    const view = getFirstView();
    if (view) return view;
    GLib.MainContext.default().iteration(true);
  }
}
