// The window host: shows windows and offers what only the desktop can do. The back end starts it and
// tells it everything; it ends with the back end.
import GLib from "gi://GLib";
import Gtk from "gi://Gtk?version=3.0";
import { exit } from "system";
import type { AddressRequest } from "../desktop";
import { type Call, createPipe, type Reply } from "../pipe";
import {
  type HostFacts,
  type HostFunctions,
  type HostOptions,
  type HostWindowFunctions,
  NO_DISPLAY,
} from "../protocol";
import { serveAddresses } from "./addresses";
import { connectBackEnd } from "./back-end";
import { createWebContext } from "./web-context";
import { createHostWindow, type HostWindow } from "./window";

if (!Gtk.init_check(null)[0]) exit(NO_DISPLAY);

const loop = new GLib.MainLoop(null, false);
const windows = new Map<number, HostWindow>();
let context: ReturnType<typeof createWebContext>;
let hostOptions: HostOptions;

const write = connectBackEnd(
  (chunk) => pipe.read(chunk),
  () => loop.quit(),
);
const pipe = createPipe({ write, handle, onError: (error) => logError(error as Error) });

const functions: HostFunctions = {
  start(options) {
    hostOptions = options;
    context = createWebContext(options, () => [...windows.values()][0]?.page.view);
    serveAddresses(
      context,
      options,
      (view, request: Omit<AddressRequest, "window" | "body">, body) => {
        const id = [...windows].find(([, window]) => window.page.view === view)?.[0] ?? 0;
        return pipe.ask(id, "address", [request], body);
      },
    );
    return facts();
  },
  createWindow(id, options) {
    const window = createHostWindow({
      options,
      host: hostOptions,
      context,
      parent: windows.get(options.parent ?? 0)?.window,
      answerMessage: async (text) =>
        (await pipe.ask(id, "message", [], text)).bytes ?? new Uint8Array(),
      emit(event, ...args) {
        if (event === "closed") windows.delete(id);
        pipe.tell(id, event, args);
      },
    });
    windows.set(id, window);
  },
  quit: () => loop.quit(),
} as HostFunctions;

function facts(): HostFacts {
  return {
    versions: { shell: "", engine: "", runtime: "" },
    prefersDark: false,
    screens: [],
    spellCheckLanguages: [],
  };
}

async function handle({ target, name, arguments: args }: Call, bytes: Uint8Array): Promise<Reply> {
  if (target === 0) return { value: await call(functions, name, args) };
  const window = windows.get(target);
  // It may have closed while the call was on its way.
  if (!window) return {};
  if (name === "post") window.page.post(bytes);
  return { value: await call(window.functions as HostWindowFunctions, name, args) };
}

function call(owner: HostFunctions | HostWindowFunctions, name: string, args: unknown[]): unknown {
  const found = Object.getOwnPropertyDescriptor(owner, name)?.value;
  if (!found) throw new Error(`The host has no function ${name}.`);
  return found(...args);
}

loop.run();
exit(0);
