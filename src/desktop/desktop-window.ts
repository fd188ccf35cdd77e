// The back end's side of a window: a mirror of its state, its events and its calls.
import type { DesktopWindow, Rectangle, WindowEvents, WindowOptions, WindowState } from "./desktop";
import type { MenuClicks } from "./menu-clicks";
import type { Pipe, Reply } from "./pipe";
import { createUsageMeter, createUsageMeters } from "./process-usage";
import { type HostFacts, type HostWindowFunctions, NEW_WINDOW } from "./protocol";

export interface HostedWindow {
  readonly window: DesktopWindow;
  readonly options: WindowOptions;
  /** Takes what the host reports of this window, or asks for its page. */
  receive(name: string, args: unknown[], bytes: Uint8Array): Reply | Promise<Reply>;
  /** The host is gone, and the window with it. */
  lose(): void;
}

interface Parts {
  id: number;
  options: WindowOptions;
  pipe: Pipe;
  menus: MenuClicks;
  facts: HostFacts;
}

/**
 * Parameters typed `never[]` let listeners of different signatures share one map; `emit` casts
 * them back before it calls them.
 */
type Listener = (...args: never[]) => void;

export function createDesktopWindow({ id, options, pipe, menus, facts }: Parts): HostedWindow {
  const listeners = new Map<string, Set<Listener>>();
  const measureUsage = createUsageMeter();
  // Both meters live as long as the window, because processor use is counted since the last call.
  const measureChildren = createUsageMeters();
  let destroyed = false;
  let answerMessage: Parameters<DesktopWindow["onMessage"]>[0] | undefined;
  // Holds until the host first reports "bounds". Without `options.bounds`, a minimum size of 400
  // by 300 gives { x: 0, y: 0, width: 400, height: 300 }.
  let bounds: Rectangle = { x: 0, y: 0, ...options.bounds, ...sizeOf(options) };
  let state: WindowState = NEW_WINDOW;

  function tell<K extends keyof HostWindowFunctions>(
    name: K,
    ...args: Parameters<HostWindowFunctions[K]>
  ): void {
    // Orders to a window that has ended are dropped silently, so callers needn't check `destroyed`
    // first.
    if (!destroyed) pipe.tell(id, name, args);
  }

  async function ask<K extends keyof HostWindowFunctions>(
    name: K,
    ...args: Parameters<HostWindowFunctions[K]>
  ): Promise<Awaited<ReturnType<HostWindowFunctions[K]>>> {
    // A question can't be dropped like an order, since its caller waits for an answer: the promise
    // rejects instead.
    if (destroyed) throw new Error("The window is closed.");
    return (await pipe.ask(id, name, args)).value as never;
  }

  function emit<K extends keyof WindowEvents>(event: K, ...args: Parameters<WindowEvents[K]>) {
    // Goes through a copy, so a listener that adds or removes listeners doesn't change the current
    // round.
    for (const listener of [...(listeners.get(event) ?? [])]) {
      (listener as (...args: unknown[]) => void)(...args);
    }
  }

  // Serves both `close()` and the host's "close-asked". Listeners run synchronously, so `prevent`
  // counts only when called before they return; after an `await` it comes too late.
  function askToClose(): void {
    if (destroyed) return;
    let prevented = false;
    emit("close-request", {
      prevent() {
        prevented = true;
      },
    });
    if (!prevented) tell("close");
  }

  // Reached by the host's "closed" and by `lose`, possibly both, but "closed" is emitted once. The
  // flag is set first, so listeners already see `destroyed` as true.
  function end(): void {
    if (destroyed) return;
    destroyed = true;
    emit("closed");
  }

  const window: DesktopWindow = {
    id,
    get destroyed() {
      return destroyed;
    },
    get state() {
      return state;
    },
    get bounds() {
      return bounds;
    },
    on(event, listener) {
      // A set keeps a listener that is added twice only once, and either returned function then
      // removes it.
      const set = listeners.get(event) ?? new Set();
      listeners.set(event, set.add(listener));
      return () => void set.delete(listener);
    },
    show: () => tell("show"),
    hide: () => tell("hide"),
    focus: () => tell("focus"),
    minimize: () => tell("minimize"),
    restore: () => tell("restore"),
    maximize: () => tell("maximize"),
    unmaximize: () => tell("unmaximize"),
    setFullScreen: (on) => tell("setFullScreen", on),
    center: () => tell("center"),
    setContentSize: (width, height) => tell("setContentSize", width, height),
    close: askToClose,
    // Only sends the order: `destroyed` stays false until the host reports "closed" or is lost.
    destroy: () => tell("destroy"),
    reload: ({ force = false } = {}) => tell("reload", force),
    restartPage: () => tell("restartPage"),
    onMessage(handler) {
      answerMessage = handler;
    },
    post(text) {
      if (!destroyed) pipe.tell(id, "post", [], Buffer.from(text));
    },
    async runScript(source) {
      const result = await ask("runScript", source);
      // The host answers with JSON text, or with null where there is no result.
      return result === null ? undefined : JSON.parse(result);
    },
    runEditCommand: (command) => tell("runEditCommand", command),
    setSpellCheck: (enabled, languages) => tell("setSpellCheck", enabled, languages),
    spellCheckLanguages: () => facts.spellCheckLanguages,
    setDeveloperTools: (open) => tell("setDeveloperTools", open),
    popUpMenu: (items, x, y) => tell("popUpMenu", menus.describe("popup", items), x, y),
    printToPdf: (path) => ask("printToPdf", path),
    async processUsage() {
      const pid = await ask("processId");
      return pid === null ? undefined : measureUsage(pid);
    },
    async childPages() {
      const pages = await ask("childPages");
      // Pages without a known process are not measured: processes 7, null and 8 become [7, 8].
      // Those pages still appear below, with zeros.
      const pids = pages.flatMap(({ process }) => (process === null ? [] : [process]));
      const usages = await measureChildren(pids);
      return pages.map(({ address, process }) => {
        const usage = process === null ? undefined : usages.get(process);
        if (process === null || !usage) return { address, memory: 0, cpu: 0 };
        return { address, process, memory: usage.privateMemory, cpu: usage.cpu };
      });
    },
  };

  return {
    window,
    options,
    async receive(name, args, bytes) {
      if (name === "message") {
        if (!answerMessage) throw new Error("Nobody answers this page.");
        // The bytes may be a part of a larger buffer; without offset and length the text would
        // take in its neighbours.
        const text = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length).toString();
        return { bytes: Buffer.from(await answerMessage(text, { mainFrame: true })) };
      }
      // State and bounds are stored before the event goes out, so a listener that reads them from
      // the window gets the new values.
      if (name === "state") state = args[0] as WindowState;
      if (name === "bounds") bounds = args[0] as Rectangle;
      if (name === "close-asked") askToClose();
      else if (name === "closed") end();
      else emit(name as keyof WindowEvents, ...(args as []));
      return {};
    },
    lose: end,
  };
}

function sizeOf({ bounds, minimumSize }: WindowOptions): { width: number; height: number } {
  // Later spreads win: the wanted bounds go before the minimum size, and that before zero.
  return { width: 0, height: 0, ...minimumSize, ...bounds };
}
