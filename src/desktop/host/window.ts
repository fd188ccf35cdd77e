// One frameless window with its page.
import Gdk from "gi://Gdk?version=3.0";
import GdkPixbuf from "gi://GdkPixbuf?version=2.0";
import GdkX11 from "gi://GdkX11?version=3.0";
import Gtk from "gi://Gtk?version=3.0";
import type WebKit from "gi://WebKit2?version=4.1";
import type { EditCommand, Rectangle, WindowState } from "../desktop";
import { DRAGGED, POINTER_LEFT, type WindowRequest } from "../page/relay-names";
import type {
  HostMenuItem,
  HostOptions,
  HostWindowFunctions,
  HostWindowOptions,
} from "../protocol";
import { useActivationToken } from "./activation";
import { PAGES_ORIGIN } from "./addresses";
import { createChildViews } from "./child-views";
import { readClipboard } from "./clipboard";
import { watchCloseButton } from "./close-button";
import { watchKeysForHangingPage } from "./hanging-page";
import { isButtonHeld } from "./held-button";
import { followIncomingFiles } from "./incoming-files";
import { keepInputOrder } from "./input-order";
import { type ChooseItem, findPressedItem, popUpMenu } from "./menu";
import { createPage, type HostPage } from "./page";
import { restrictPage } from "./page-rules";
import { printToPdf } from "./print";
import { tellPage } from "./relay-world";
import { isWayland } from "./screens";
import { isSessionOver } from "./session-bus";
import { setSpellCheckLanguages } from "./spelling";
import { toWindowPixels } from "./text-scale";
import { webProcessOf } from "./web-process";
import { watchEdges } from "./window-edges";
import {
  center,
  fitInto,
  fixSize,
  keepAboveEdge,
  moveWhenNormal,
  resizeHidden,
  type Size,
  workAreaOf,
} from "./window-place";
import { type EmitWindowEvent, followWindowState } from "./window-state";

export interface HostWindow {
  readonly window: Gtk.Window;
  readonly page: HostPage;
  readonly state: WindowState;
  readonly functions: HostWindowFunctions;
  /** Of everything that was typed so far. */
  handOver(): Promise<unknown>;
}

/**
 * What a window is given from outside. The context is shared with other windows, so what is set on
 * it here holds for them too.
 */
export interface HostWindowParts {
  options: HostWindowOptions;
  host: HostOptions;
  context: WebKit.WebContext;
  parent: Gtk.Window | undefined;
  answerMessage(text: Uint8Array): Promise<Uint8Array>;
  /**
   * Asked anew at each key press, so a changed menu counts at once.
   */
  getMenu(): HostMenuItem[];
  choose: ChooseItem;
  emit: EmitWindowEvent;
}

/**
 * Builds the window hidden and in a fixed order: the page, what listens to its input, the size,
 * the signals, and the loading last. The callbacks handed over on the way use variables that are
 * declared further down, so nothing may call them before those lines have run.
 */
export function createHostWindow(parts: HostWindowParts): HostWindow {
  const { options, host, context, parent, emit } = parts;
  const resizable = options.resizable ?? true;
  const window = new Gtk.Window({ title: options.title ?? "", decorated: false });
  // Without a title bar of its own, Wayland's desktops are asked for one of theirs.
  if (isWayland()) window.set_titlebar(new Gtk.Box());
  window.set_icon_list((options.icons ?? []).map((file) => GdkPixbuf.Pixbuf.new_from_file(file)));
  if (options.skipTaskbar) window.set_skip_taskbar_hint(true);
  if (parent) {
    window.set_transient_for(parent);
    window.set_modal(true);
    window.set_destroy_with_parent(true);
  }

  const page = createPage({
    context,
    page: options.page,
    relayScript: host.relayScript,
    preload: options.preload,
    developerTools: options.developerTools ?? false,
    automation: host.automation,
    usesGraphicsCard: host.usesGraphicsCard,
    answerMessage: parts.answerMessage,
    answerWindow: (text) => answerPage(JSON.parse(text) as WindowRequest),
    onLoaded() {
      // The reload is over, so a later refusal is reported again.
      reloading = false;
      becomeReady();
      emit("loaded");
    },
    onLoadFailed(failure) {
      // A window that stays hidden for good could not even be closed.
      if (failure.mainFrame) becomeReady();
      emit("load-failed", failure);
    },
  });
  const { view } = page;
  paintBackground(window, view, options.background);
  restrictPage(view, {
    documentUrl: `${PAGES_ORIGIN}/${options.page}`,
    isFrameAddress: (url) => host.schemes.includes(url.slice(0, url.indexOf(":"))),
    onNavigate: (request) => emit("navigate", request),
    onUnloadRefused() {
      // During a reload the question has been settled by `reload` or `restartPage`, so a refusal
      // is not reported a second time.
      if (!reloading) emit("unload-refused");
      return reloading;
    },
  });
  if (resizable) watchEdges(window, view);
  if (options.keysForHangingPage) {
    watchKeysForHangingPage(window, page, options.keysForHangingPage, () => emit("page-hangs"));
  }
  // Before what lets presses wait.
  const closeButton = watchCloseButton(view, () => emit("close-asked"));
  const inputOrder = keepInputOrder(view, page.whenScrolled);
  const incoming = followIncomingFiles(view, (files) => tellPage(view, DRAGGED, files));
  const children = createChildViews(page, context, host, inputOrder.include);
  window.add(children.overlay);
  view.show();
  // Has to be set before `setSize`, which reads it through `limitMinimumSize`.
  let leastSize = options.minimumSize;
  setSize();

  let ready = false;
  let closing = false;
  // Set when the window is destroyed, for `close`, which may still be waiting for the page then.
  let gone = false;
  /** The page has been asked already, or must not be. */
  let reloading = false;
  // This window's own wish. It is kept here because the context holds only one setting for all
  // windows.
  let spellCheck = options.spellCheck ?? false;
  const mirror = followWindowState(window, view, emit);

  followSignals();
  // Last, when every variable and listener that the page's events need is there.
  page.load();

  // Bounds win over the minimum size, and that over 800 by 600. A window of fixed size takes only
  // width and height from them, counted in the page's pixels.
  function setSize(): void {
    const wanted = options.bounds ?? options.minimumSize ?? { width: 800, height: 600 };
    if (resizable) placeHidden(wanted);
    else setContentSize(wanted.width, wanted.height);
  }

  // Serves a new window and one that comes back with its normal bounds. On a screen 1366 wide that
  // starts at 0, a window of 1600 at x 100 becomes 1366 wide and moves to x 0; its y stays if the
  // height fits.
  function placeHidden(wanted: Size & Partial<Rectangle>): void {
    const area = workAreaOf(window, wanted);
    const size = fitInto(area, wanted);
    resizeHidden(window, size);
    limitMinimumSize(area);
    if (wanted.x === undefined || wanted.y === undefined) return;
    // Where it is cut to fit, it fills the screen from end to end.
    window.move(
      size.width < wanted.width ? area.x : wanted.x,
      size.height < wanted.height ? area.y : wanted.y,
    );
  }

  /** A window that can't become as small as its screen can't be maximised there either. */
  function limitMinimumSize(area: Size): void {
    // The fitted size replaces the wanted one, so the limit only ever shrinks: 1000 by 700 on an
    // area 650 high becomes 1000 by 650, and stays so on a larger screen.
    if (!leastSize) return;
    const { width, height } = fitInto(area, leastSize);
    leastSize = { width, height };
    children.overlay.set_size_request(width, height);
  }

  /** Made for its page: where the desktop's text is large, the window is large with it. */
  function setContentSize(pageWidth: number, pageHeight: number): void {
    // With text at 120 dpi the scale is 1.25, so a page of 800 by 600 asks for 1000 by 750.
    const wanted = toWindowPixels({ width: pageWidth, height: pageHeight });
    const size = fitInto(workAreaOf(window), wanted);
    // The limits change before the size does, as the old ones would hold the window at its former
    // size.
    if (!resizable) fixSize(window, size);
    window.resize(size.width, size.height);
    // Gets the new height handed over, because the window may not have taken it yet.
    keepAboveEdge(window, size.height);
  }

  function followSignals(): void {
    // It may have come to a smaller screen.
    window.connect("configure-event", () => {
      limitMinimumSize(workAreaOf(window));
      return false;
    });
    window.connect("notify::is-active", () => {
      // The engine has one spell checker for all windows; it serves the one in use.
      if (window.is_active) context.set_spell_checking_enabled(spellCheck);
    });
    // Returning true keeps GTK from destroying the window. It only reports the wish; `close` is
    // what asks the page and ends the window.
    window.connect("delete-event", () => {
      emit("close-asked");
      return true;
    });
    window.connect("destroy", () => {
      gone = true;
      emit("closed");
    });
    // What comes here the page has left over.
    window.connect_after("key-press-event", (_window, event: Gdk.Event) => {
      // Only a press that belongs to a menu item is taken; for others the handler returns false.
      const item = findPressedItem(parts.getMenu(), event);
      if (item) parts.choose(item);
      return item !== undefined;
    });
    view.connect("leave-notify-event", () => {
      tellPage(view, POINTER_LEFT, null);
      return false;
    });
    view.connect("web-process-terminated", (_view, reason) => {
      // A reason outside the list gives no name and so no event. When the session ends, the
      // engine's process goes down with it, which is reported as a clean exit.
      const name = TERMINATION_REASONS[reason];
      if (name) emit("page-crashed", isSessionOver() ? "clean-exit" : name);
    });
    // The signal comes for both directions; only the turn to unresponsive is passed on.
    view.connect("notify::is-web-process-responsive", () => {
      if (!view.is_web_process_responsive) emit("unresponsive");
    });
  }

  // Reached by a finished load, a failed one of the main frame or the page's own word. Whichever
  // comes first sends the event, the others do nothing.
  function becomeReady(): void {
    if (!ready) emit("ready");
    ready = true;
  }

  // Requests that want an answer return early. The rest are only notices or orders, and all of
  // them get null.
  function answerPage(request: WindowRequest): unknown {
    if (request.kind === "dropped-files") return incoming.takeDropped();
    if (request.kind === "pasted-text") return readClipboard();
    if (request.kind === "pasted-files") return incoming.takePasted();
    if ("key" in request || request.kind === "redraw") return children.answer(request);
    if (request.kind === "ready") becomeReady();
    if (request.kind === "close-place") closeButton.setPlace(request.place);
    // Both keep count of presses on their own, so both have to hear of it.
    if (request.kind === "pressed") {
      closeButton.pressHeard();
      inputOrder.pressHeard();
    }
    if (request.kind === "typed") inputOrder.keyHeard();
    if (request.kind === "move") startMove();
    if (request.kind === "toggle-maximized" && resizable) {
      if (mirror.state.maximized) window.unmaximize();
      else window.maximize();
    }
    return null;
  }

  function startMove(): void {
    // The request comes as a message, and the button may be up by now. A move begun after that
    // would miss the release that ends it.
    if (!isButtonHeld(view)) return;
    // There is no event at hand to take the position from, so the pointer itself is asked.
    const pointer = Gdk.Display.get_default().get_default_seat().get_pointer();
    const [, x, y] = pointer.get_position();
    window.begin_move_drag(Gdk.BUTTON_PRIMARY, x, y, Gdk.CURRENT_TIME);
  }

  return {
    window,
    page,
    get state() {
      return mirror.state;
    },
    async handOver() {
      // Looks every 20 ms whether input still waits. Handing over earlier would leave out what was
      // typed last.
      while (inputOrder.isWaiting()) await new Promise((resolve) => setTimeout(resolve, 20));
      return page.handOver();
    },
    functions: {
      show() {
        // There are no normal bounds before the window has been shown and settled, so the first
        // showing keeps the place from `setSize`.
        const { normalBounds: normal, state } = mirror;
        if (normal && !state.visible) {
          // Window managers place a window anew when it comes back, and forget its normal size.
          if (resizable) placeHidden(normal);
          else window.move(normal.x, normal.y);
          // Has to come before the window is shown, since it watches the window become large and
          // then normal again.
          if (state.maximized || state.fullScreen) moveWhenNormal(window, normal);
        }
        window.show();
      },
      hide: () => window.hide(),
      focus() {
        useActivationToken(window);
        window.present_with_time(currentTime(window));
      },
      minimize: () => window.iconify(),
      restore: () => window.deiconify(),
      maximize: () => window.maximize(),
      unmaximize: () => window.unmaximize(),
      setFullScreen: (on) => (on ? window.fullscreen() : window.unfullscreen()),
      center: () => center(window),
      setContentSize,
      async close() {
        // A second call while the page is still being asked does nothing, so the page isn't asked
        // twice.
        if (closing) return;
        closing = true;
        const answer = await page.askUnload();
        closing = false;
        // The window may have been destroyed during the wait, for instance together with its
        // parent.
        if (gone) return;
        if (answer === "refused") return emit("unload-refused");
        // A page that hangs can't agree, so its process is ended first. After a refusal the window
        // stays, and a later call asks again.
        if (answer === "hangs") view.terminate_web_process();
        window.destroy();
      },
      destroy: () => window.destroy(),
      async reload(force) {
        // With `force` the page isn't asked at all. Otherwise anything but a refusal, a hanging
        // page included, lets the reload go on.
        reloading = force || (await page.askUnload()) !== "refused";
        if (reloading) page.reload();
        else emit("unload-refused");
      },
      restartPage() {
        // Set before the process ends, so that the new load doesn't ask a page that is given up.
        reloading = true;
        view.terminate_web_process();
        page.reload();
      },
      runScript: page.runScript,
      async runEditCommand(command) {
        // `dispatchEvent` returns false once a listener has called `preventDefault`, and the
        // script turns that round. So "true" means that an editor took the command; anything else
        // leaves it to the engine.
        const taken = await page.runScript(offerEditCommand(command));
        if (taken !== "true") view.execute_editing_command(EDIT_COMMANDS[command]);
      },
      setSpellCheck(enabled, languages) {
        // Remembered for the next time the window becomes active, and applied at once as well.
        // Without languages the former ones stay.
        spellCheck = enabled;
        if (languages) setSpellCheckLanguages(context, languages);
        context.set_spell_checking_enabled(enabled);
      },
      setDeveloperTools: (open) =>
        open ? view.get_inspector().show() : view.get_inspector().close(),
      popUpMenu(items, x, y) {
        // The page counts in its own pixels: at a scale of 1.25, 101 and 40 become 127 and 50,
        // rounded up.
        popUpMenu(view, items, toWindowPixels({ x, y }), parts.choose);
      },
      printToPdf: (path) => printToPdf(view, path),
      // Null as long as no process could be told to belong to this view.
      processId: () => webProcessOf(view),
      childPages: children.list,
    },
  };
}

/** An editor in the page knows better than the engine what was written and what is all of it. */
const offerEditCommand = (command: EditCommand) =>
  `!document.dispatchEvent(new CustomEvent("edit-command", { detail: "${command}", cancelable: true }))`;

/**
 * The engine's own names for the commands, used when no editor in the page has taken one.
 */
const EDIT_COMMANDS = {
  undo: "Undo",
  redo: "Redo",
  cut: "Cut",
  copy: "Copy",
  paste: "Paste",
  selectAll: "SelectAll",
};

/** By the engine's numbers; the last one, that we ended it ourselves, is no crash. */
const TERMINATION_REASONS = ["crashed", "exceeded-memory-limit"];

/** The window's own one shows until the page's first frame, the view's behind that page. */
function paintBackground(window: Gtk.Window, view: WebKit.WebView, color: string): void {
  const rules = new Gtk.CssProvider();
  rules.load_from_data(new TextEncoder().encode(`window { background: ${color}; }`));
  window.get_style_context().add_provider(rules, Gtk.STYLE_PROVIDER_PRIORITY_APPLICATION);
  const background = new Gdk.RGBA();
  background.parse(color);
  view.set_background_color(background);
}

/** The X server's own time keeps window managers from taking this for an old request. */
function currentTime(window: Gtk.Window): number {
  // Only X11 has such a time to ask for. On Wayland, or before the window has a surface, the
  // general value has to do.
  const surface = window.get_window();
  return surface instanceof GdkX11.X11Window
    ? GdkX11.x11_get_server_time(surface)
    : Gdk.CURRENT_TIME;
}
