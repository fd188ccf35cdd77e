// Tells when a page has loaded, and which of its documents could not be.
import type GLib from "gi://GLib";
import WebKit from "gi://WebKit2?version=4.1";
import type { LoadFailure } from "../desktop";

export interface LoadingListener {
  onLoaded(): void;
  onLoadFailed(failure: LoadFailure): void;
}

/**
 * A failure of the page itself holds back onLoaded until another load starts; that of a frame does
 * not.
 */
export function followLoading(view: WebKit.WebView, listener: LoadingListener): void {
  let failed = false;
  /** Addresses that documents, of the page or its frames, were asked for. */
  const documents = new Set<string>();

  view.connect("load-changed", (_view, event) => {
    if (event === WebKit.LoadEvent.STARTED) failed = false;
    // This comes after a failure too.
    if (event === WebKit.LoadEvent.FINISHED && !failed) listener.onLoaded();
  });
  view.connect("load-failed", (_view, _event, url, error) => {
    failed = true;
    listener.onLoadFailed({ ...describe(error), url, mainFrame: true });
    // True ends the signal here, so the engine doesn't show its own error page.
    return true;
  });
  view.connect("decide-policy", (_view, decision) => {
    if (decision instanceof WebKit.NavigationPolicyDecision) {
      documents.add(decision.get_navigation_action().get_request().get_uri());
    }
    // Leaves the decision to other handlers of this signal, such as the one in restrictPage.
    return false;
  });
  view.connect("resource-load-started", (_view, resource: WebKit.WebResource) => {
    const url = resource.get_uri();
    // Deleting tests the address and uses it up: for an image that no navigation asked for it
    // gives false, and a failure goes unreported. The main resource is left to load-failed, or it
    // would be reported twice.
    if (resource === view.get_main_resource() || !documents.delete(url)) return;
    resource.connect("failed", (_resource, error) => {
      listener.onLoadFailed({ ...describe(error), url, mainFrame: false });
    });
  });
}

function describe(error: GLib.Error): Omit<LoadFailure, "url" | "mainFrame"> {
  // Matching compares the error's domain too, as a code is unique only within its domain.
  const aborted =
    error.matches(WebKit.NetworkError, WebKit.NetworkError.CANCELLED) ||
    error.matches(WebKit.PolicyError, WebKit.PolicyError.FRAME_LOAD_INTERRUPTED_BY_POLICY_CHANGE);
  return { code: error.code, description: error.message, aborted };
}
