// The web view of a window: what its page may do, and how texts reach it and come back.
import JavaScriptCore from "gi://JavaScriptCore?version=4.1";
import WebKit from "gi://WebKit2?version=4.1";
import { messageOf } from "../../basics/common/errors";
import { POSTED } from "../page/relay-names";
import { PAGES_ORIGIN } from "./addresses";
import { readText } from "./files";
import { leaveGarbage } from "./garbage";
import { followLoading, type LoadingListener } from "./page-loading";
import { addRelayScript, RELAY_WORLD, runInRelayWorld } from "./relay-world";
import { waitFor } from "./wait-for";
import { loadPage } from "./web-process";
import { createSettings, switchOff } from "./web-settings";

/**
 * How long a page may take to say whether it holds unsaved work. One that is only busy would lose what was
 * just typed.
 */
const UNLOAD_TIME = 10_000;

const ASK_UNLOAD = `(() => {
  const event = document.createEvent("BeforeUnloadEvent");
  event.initEvent("beforeunload", false, true);
  window.dispatchEvent(event);
  return event.defaultPrevented || event.returnValue !== "";
})()`;

const HAND_OVER = `
  const detail = [];
  document.dispatchEvent(new CustomEvent("session-ends", { detail }));
  await Promise.all(detail);`;

export interface PageOptions extends LoadingListener {
  context: WebKit.WebContext;
  page: string;
  relayScript: string;
  preload?: string;
  developerTools: boolean;
  automation: boolean;
  usesGraphicsCard: boolean;
  /** Answers the page's bridge. */
  answerMessage(text: Uint8Array): Promise<Uint8Array>;
  /** Answers a request that concerns the window itself. */
  answerWindow(text: string): unknown;
}

export interface HostPage {
  readonly view: WebKit.WebView;
  load(): void;
  reload(): void;
  post(text: Uint8Array): void;
  runScript(source: string): Promise<string | null>;
  /** Completes when the user sees what the wheel has done. `hasWaited` says that it came late to the page. */
  whenScrolled(hasWaited: boolean): Promise<unknown>;
  /** Completes when the page has handed over what would be lost with it. */
  handOver(): Promise<unknown>;
  /** Whether the page lets itself be unloaded; one that hangs is not waited for. */
  askUnload(): Promise<"allowed" | "refused" | "hangs">;
}

export function createPage(options: PageOptions): HostPage {
  const { context, page, developerTools, automation } = options;
  const scripts = new WebKit.UserContentManager();
  const allowed = [`${PAGES_ORIGIN}/*`];
  addRelayScript(scripts, options.relayScript, allowed);
  if (options.preload) {
    const { TOP_FRAME } = WebKit.UserContentInjectedFrames;
    const { START } = WebKit.UserScriptInjectionTime;
    const preload = readText(options.preload);
    scripts.add_script(WebKit.UserScript.new(preload, TOP_FRAME, START, allowed, null));
  }

  answer(scripts, "message", async (value) => {
    const text = value.to_string_as_bytes().toArray();
    leaveGarbage(text.length);
    const reply = await options.answerMessage(text);
    return JavaScriptCore.Value.new_string_from_bytes(value.get_context(), reply);
  });
  answer(scripts, "window", async (value) => {
    const text = value.to_string();
    const reply = options.answerWindow(text);
    leaveGarbage(2 * text.length);
    return JavaScriptCore.Value.new_string(
      value.get_context(),
      JSON.stringify((await reply) ?? null),
    );
  });

  const settings = createSettings(options.usesGraphicsCard, {
    enable_developer_extras: developerTools,
    enable_write_console_messages_to_stdout: developerTools,
  });
  // Such a transition needs layers: without them the window stays empty after it.
  if (!options.usesGraphicsCard) switchOff(settings, ["ViewTransitions"]);
  const view = new WebKit.WebView({
    web_context: context,
    user_content_manager: scripts,
    is_controlled_by_automation: automation,
    settings,
  });
  followLoading(view, options);

  let gone = false;
  view.connect("destroy", () => {
    gone = true;
  });

  async function evaluate(source: string, world: string | null): Promise<JavaScriptCore.Value> {
    return waitFor(
      (callback) => view.evaluate_javascript(source, -1, world, null, null, callback),
      (result) => {
        if (gone) throw new Error("The window is closed.");
        return view.evaluate_javascript_finish(result);
      },
    );
  }

  const complete = (body: string, world: string | null): Promise<unknown> =>
    waitFor(
      (callback) =>
        view.call_async_javascript_function(body, -1, null, world, null, null, callback),
      (result) => view.call_async_javascript_function_finish(result),
    );

  return {
    view,
    load: () => loadPage(view, () => view.load_uri(`${PAGES_ORIGIN}/${page}`)),
    reload: () => loadPage(view, () => view.reload_bypass_cache()),
    post(text) {
      const source = `document.dispatchEvent(new CustomEvent("${POSTED}", { detail: text }))`;
      runInRelayWorld(view, source, { text: new TextDecoder().decode(text) });
    },
    runScript: async (source) => (await evaluate(source, null)).to_json(0),
    whenScrolled: (hasWaited) =>
      complete(`await whenScrolled(${Date.now()}, ${hasWaited})`, RELAY_WORLD),
    handOver: () => complete(HAND_OVER, null),
    askUnload() {
      const answered = evaluate(ASK_UNLOAD, RELAY_WORLD).then(
        (refused) => (refused.to_boolean() ? "refused" : "allowed"),
        () => "allowed" as const,
      );
      const tooLate = new Promise<"hangs">((resolve) => {
        setTimeout(() => resolve("hangs"), UNLOAD_TIME);
      });
      return Promise.race([answered, tooLate]);
    },
  };
}

function answer(
  scripts: WebKit.UserContentManager,
  name: string,
  getReply: (value: JavaScriptCore.Value) => Promise<JavaScriptCore.Value>,
): void {
  scripts.register_script_message_handler_with_reply(name, RELAY_WORLD);
  scripts.connect(`script-message-with-reply-received::${name}`, (_scripts, value, reply) => {
    getReply(value).then(
      (result) => reply.return_value(result),
      (error) => reply.return_error_message(messageOf(error)),
    );
    return true;
  });
}
