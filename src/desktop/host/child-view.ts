// One page of a plugin: a web view with a process of its own. In it stands a page of ours, and in
// that the plugin in a sandboxed frame, which has a real parent to talk to and nothing else.
import type Gdk from "gi://Gdk?version=3.0";
import WebKit from "gi://WebKit2?version=4.1";
import {
  BEGINNING,
  CHILD_PAGE,
  type ChildPageOrder,
  type ChildPageReport,
} from "../page/relay-names";
import type { HostOptions } from "../protocol";
import { leaveGarbage } from "./garbage";
import { restrictPage } from "./page-rules";
import { addRelayScript, RELAY_WORLD, tellPage } from "./relay-world";
import { loadPage } from "./web-process";
import { createSettings, switchOff } from "./web-settings";

export interface ChildViewOptions {
  context: WebKit.WebContext;
  host: HostOptions;
  address: string;
  /** Shown until the plugin has drawn itself. */
  ground: Gdk.RGBA;
  /** Timers of a hidden page run once a second; this keeps them at their pace. */
  awake: boolean;
  /** `beginnings` are the bytes that stand before the `params` of a long message. */
  onReport(report: ChildPageReport, beginnings: Uint8Array[]): void;
  onEnded(): void;
}

export interface ChildView {
  readonly view: WebKit.WebView;
  readonly address: string;
  tell(order: ChildPageOrder): void;
  close(): void;
}

/** The page around the frame has no origin, and so no rights of its own. */
const NOWHERE = "about:blank";

export function createChildView(options: ChildViewOptions): ChildView {
  const { context, host, address, awake } = options;
  const [, origin = "", scheme = ""] = ADDRESS.exec(address) ?? [];
  if (!host.schemes.includes(scheme)) throw new Error(`No view can show ${address}.`);

  let closed = false;
  let stand = () => {};
  const standing = new Promise<void>((resolve) => {
    stand = resolve;
  });

  const beginnings: Uint8Array[] = [];
  const scripts = new WebKit.UserContentManager();
  addRelayScript(scripts, host.childRelayScript, null);
  scripts.register_script_message_handler_in_world("report", RELAY_WORLD);
  scripts.connect("script-message-received::report", (_scripts, result) => {
    const bytes = result.get_js_value().to_string_as_bytes().toArray();
    leaveGarbage(bytes.length);
    if (bytes[0] === BEGINNING.charCodeAt(0)) {
      beginnings.push(bytes.subarray(1));
      return;
    }
    const report = JSON.parse(new TextDecoder().decode(bytes)) as ChildPageReport;
    if (report.kind === "standing") stand();
    // Others come in between: Tab can lead out of the view at any time.
    if (!closed) options.onReport(report, report.kind === "message" ? beginnings.splice(0) : []);
  });

  const settings = createSettings(host.usesGraphicsCard);
  // A connection made ahead of time looks a name up, and names can carry texts out.
  switchOff(settings, ["LinkPreconnect", ...(awake ? ["HiddenPageDOMTimerThrottling"] : [])]);

  const view = new WebKit.WebView({
    web_context: context,
    user_content_manager: scripts,
    is_controlled_by_automation: host.automation,
    settings,
  });
  restrictPage(view, {
    documentUrl: NOWHERE,
    isFrameAddress: (url) => url.startsWith(`${origin}/`),
    onNavigate() {},
    onUnloadRefused: () => true,
  });
  view.set_background_color(options.ground);
  view.connect("web-process-terminated", () => {
    if (!closed) options.onEnded();
  });
  loadPage(view, () => view.load_html(pageAround(address, origin), null));

  return {
    view,
    address,
    tell(order) {
      void standing.then(() => closed || tellPage(view, CHILD_PAGE, order));
    },
    close() {
      closed = true;
      // A page that hangs would run on for ten seconds. A driver ends its session at the sight of this.
      if (!host.automation) view.terminate_web_process();
      view.destroy();
    },
  };
}

/** Nothing in it has a meaning in HTML. */
const ADDRESS = /^(([a-z][a-z-]*):\/\/[a-z0-9-]+)\/[\w./-]*$/;

/** Tab that leaves the frame reaches one of the stops beside it. */
const pageAround = (address: string, origin: string) => `<!doctype html><meta charset="utf-8">
<meta http-equiv="Content-Security-Policy" content="default-src 'none'; style-src 'unsafe-inline'; frame-src ${origin}">
<style>
  html, body, iframe { display: block; box-sizing: border-box; width: 100%; height: 100%; margin: 0; border: 0; overflow: hidden }
  div { position: fixed }
</style>
<div id="before" tabindex="0"></div>
<iframe sandbox="allow-scripts" referrerpolicy="no-referrer" src="${address}"></iframe>
<div id="after" tabindex="0"></div>`;
