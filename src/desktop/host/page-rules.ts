// What no page may do by itself: leave its document, open windows, use devices or download.
import WebKit from "gi://WebKit2?version=4.1";
import type { WindowEvents } from "../desktop";

export interface PageRules {
  documentUrl: string;
  /** What frames may show; the page's content policy decides further. */
  isFrameAddress(url: string): boolean;
  onNavigate: WindowEvents["navigate"];
  /** The page wants to stay; true makes it leave all the same. */
  onUnloadRefused(): boolean;
}

export function restrictPage(view: WebKit.WebView, rules: PageRules): void {
  const { documentUrl, onNavigate } = rules;
  view.connect("decide-policy", (_view, decision, type) => {
    if (decision instanceof WebKit.ResponsePolicyDecision) {
      const url = decision.get_request().get_uri();
      const foreign =
        decision.is_main_frame_main_resource() && withoutFragment(url) !== documentUrl;
      if (foreign) onNavigate({ url, newWindow: false });
      if (foreign || !decision.is_mime_type_supported()) decision.ignore();
      else decision.use();
      return true;
    }
    const url = (decision as WebKit.NavigationPolicyDecision)
      .get_navigation_action()
      .get_request()
      .get_uri();
    const newWindow = type === WebKit.PolicyDecisionType.NEW_WINDOW_ACTION;
    // Which frame asks is not known here; that of a frame's document is tested with its response.
    const allowed =
      withoutFragment(url) === documentUrl || url === "about:srcdoc" || rules.isFrameAddress(url);
    if (allowed && !newWindow) {
      decision.use();
    } else {
      decision.ignore();
      onNavigate({ url, newWindow });
    }
    return true;
  });
  view.connect("create", () => null);
  view.connect("permission-request", (_view, request) => {
    request.deny();
    return true;
  });
  view.connect("query-permission-state", (_view, query) => {
    query.finish(WebKit.PermissionState.DENIED);
    return true;
  });
  // Pages draw their own menus and tooltips.
  view.connect("context-menu", () => true);
  view.connect("notify::has-tooltip", () => {
    view.has_tooltip = false;
  });
  view.connect("script-dialog", (_view, dialog) => {
    if (dialog.get_dialog_type() !== WebKit.ScriptDialogType.BEFORE_UNLOAD_CONFIRM) return false;
    dialog.confirm_set_confirmed(rules.onUnloadRefused());
    // Closing it within its own signal crashes the engine.
    setTimeout(() => dialog.close());
    return true;
  });
}

function withoutFragment(url: string): string {
  return url.split("#", 1)[0] ?? "";
}
