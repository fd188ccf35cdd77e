// The window host: shows windows and offers what only the desktop can do. The back end starts it and
// tells it everything; it ends with the back end.
import GLib from "gi://GLib";
import Gtk from "gi://Gtk?version=3.0";
import WebKit from "gi://WebKit2?version=4.1";
import { exit, programArgs, version } from "system";
import type { MenuRole } from "../desktop";
import { type Call, createPipe, type Reply } from "../pipe";
import {
  type HostEvents,
  type HostFunctions,
  type HostMenuItem,
  type HostOptions,
  type HostWindowFunctions,
  NO_DISPLAY,
} from "../protocol";
import { keepActivationToken } from "./activation";
import { serveAddresses } from "./addresses";
import { connectBackEnd } from "./back-end";
import {
  keepClipboard,
  keepPagesFromCopyingFiles,
  readClipboard,
  writeClipboard,
} from "./clipboard";
import { followDarkMode } from "./dark-mode";
import { chooseFile, showMessage } from "./dialogs";
import { getSecretKey, hasSecretService } from "./keychain";
import { openAddress } from "./open-address";
import { followScreens, readScreens } from "./screens";
import { followSessionEnd } from "./session-end";
import { listDictionaries } from "./spelling";
import { createHostTray, type HostTray } from "./tray";
import { createWebContext } from "./web-context";
import { createHostWindow, type HostWindow } from "./window";

GLib.set_prgname("vrelka-wiki");
GLib.set_application_name("Vrelka-Wiki");
if (!Gtk.init_check(null)[0]) exit(NO_DISPLAY);

const loop = new GLib.MainLoop(null, false);
const windows = new Map<number, HostWindow>();
const host: HostOptions = { ...JSON.parse(programArgs[0] ?? ""), segments: [], schemes: [] };
let engine: WebKit.WebContext | undefined;
let menu: HostMenuItem[] = [];
let tray: HostTray | undefined;

const write = connectBackEnd(
  (chunk) => pipe.read(chunk),
  () => loop.quit(),
);
const pipe = createPipe({ write, handle, onError: (error) => logError(error as Error) });

const functions: HostFunctions = {
  answerAddresses(addresses) {
    Object.assign(host, addresses);
    serveAddresses(getEngine(), host, (view, request, body) => {
      const id = [...windows].find(([, window]) => window.page.view === view)?.[0] ?? 0;
      return pipe.ask(id, "address", [request], body);
    });
  },
  createWindow(id, options) {
    const window = createHostWindow({
      options,
      host,
      context: getEngine(),
      parent: windows.get(options.parent ?? 0)?.window,
      getMenu: () => menu,
      choose: (item) => choose(item, id),
      async answerMessage(text) {
        return (await pipe.ask(id, "message", [], text)).bytes ?? new Uint8Array();
      },
      emit(event, ...args) {
        if (event === "closed") windows.delete(id);
        pipe.tell(id, event, args);
      },
    });
    windows.set(id, window);
  },
  setMenu(items) {
    menu = items;
  },
  async createTray(options) {
    tray?.destroy();
    tray = await createHostTray(
      options,
      () => emit("tray-activated"),
      (item) => choose(item),
      (shown) => emit("tray-shown", shown),
    );
    return tray !== undefined;
  },
  setTrayIcon: (path) => tray?.setIcon(path),
  setTrayTooltip: (text) => tray?.setTooltip(text),
  setTrayMenu: (items) => tray?.setMenu(items),
  destroyTray() {
    tray?.destroy();
    tray = undefined;
  },
  chooseFile: (kind, options, parent) => chooseFile(kind, options, visibleWindow(parent)),
  async showMessage(options, parent) {
    await coloursKnown;
    return showMessage(options, visibleWindow(parent));
  },
  openAddress,
  keepActivationToken,
  readClipboard,
  writeClipboard,
  hasSecretService,
  secretKey: getSecretKey,
  quit() {
    keepClipboard();
    loop.quit();
  },
};

function followDesktop(): void {
  keepPagesFromCopyingFiles();
  followScreens((screens) => emit("screens", screens));
  followSessionEnd({
    handOver: () => Promise.all(Array.from(windows.values(), (window) => window.handOver())),
    end: () => emit("session-over"),
  });
}

/** Loading it holds up this thread for about 0.2 s. */
function getEngine(): WebKit.WebContext {
  if (engine) return engine;
  // Without a card each step of a fade draws the whole window: pages are told to leave them out.
  if (!host.usesGraphicsCard) Gtk.Settings.get_default().gtk_enable_animations = false;
  engine = createWebContext(host, () => [...windows.values()][0]?.page.view);
  return engine;
}

function emit<K extends keyof HostEvents>(event: K, ...args: Parameters<HostEvents[K]>): void {
  pipe.tell(0, event, args);
}

/** A dialog over a hidden window would stay hidden itself. */
function visibleWindow(id: number | undefined): Gtk.Window | null {
  const window = windows.get(id ?? 0)?.window;
  return window?.get_visible() ? window : null;
}

/** Commands of the desktop's own run on the window that the menu or the key belongs to. */
function choose(item: HostMenuItem, id?: number): void {
  const window = windows.get(id ?? 0);
  if (!item.role) emit("menu-chosen", item.key);
  else if (window) runRole(window, item.role);
}

function runRole({ functions: window, state }: HostWindow, role: MenuRole): void {
  if (role === "reload") void window.reload(false);
  else if (role === "toggleDevTools") window.setDeveloperTools(!state.developerTools);
  else if (role === "toggleFullScreen") window.setFullScreen(!state.fullScreen);
  else window.runEditCommand(role);
}

function readVersions() {
  const gtk = [Gtk.get_major_version(), Gtk.get_minor_version(), Gtk.get_micro_version()];
  // Its functions would load the engine.
  const engine = [WebKit.MAJOR_VERSION, WebKit.MINOR_VERSION, WebKit.MICRO_VERSION];
  return {
    shell: `GTK ${gtk.join(".")}`,
    engine: `WebKitGTK ${engine.join(".")}`,
    runtime: `GJS ${[version / 10000, (version / 100) % 100, version % 100].map(Math.floor).join(".")}`,
  };
}

async function handle({ target, name, arguments: args }: Call, bytes: Uint8Array): Promise<Reply> {
  if (target === 0) return { value: await call(functions, name, args) };
  const window = windows.get(target);
  // It may have closed while the call was on its way.
  if (!window) return {};
  // The only one whose text comes as bytes.
  if (name !== "post") return { value: await call(window.functions, name, args) };
  window.page.post(bytes);
  return {};
}

function call(owner: HostFunctions | HostWindowFunctions, name: string, args: unknown[]): unknown {
  const found = Object.getOwnPropertyDescriptor(owner, name)?.value;
  if (!found) throw new Error(`The host has no function ${name}.`);
  return found(...args);
}

// It goes out first: the back end describes its first window while this thread is busy with the engine.
emit("ready", {
  versions: readVersions(),
  screens: readScreens(),
  spellCheckLanguages: listDictionaries(),
});
setTimeout(getEngine);
// Once that window's page loads, for which the engine starts a process of its own.
const coloursKnown = new Promise<void>((resolve) => {
  GLib.idle_add(GLib.PRIORITY_DEFAULT_IDLE, () => {
    resolve(followDarkMode((dark) => emit("prefers-dark", dark)));
    followDesktop();
    return GLib.SOURCE_REMOVE;
  });
});

loop.run();
// The process of a page that hangs would outlive this one.
for (const { window } of [...windows.values()]) window.destroy();
exit(0);
