// Offers the window host to the back end as a `Desktop`.
import type { ChildProcess } from "node:child_process";
import type { Socket } from "node:net";
import { createInterface } from "node:readline";
import type { Readable } from "node:stream";
import { setImmediate as nextTurn } from "node:timers/promises";
import type { AddressRequest, Desktop, DesktopAddresses, Rectangle, Tray } from "./desktop";
import { createDesktopWindow, type HostedWindow } from "./desktop-window";
import { createDialogs } from "./dialogs";
import type { HostProcess } from "./host-process";
import { createMenuClicks } from "./menu-clicks";
import { createPipe, type Pipe, type Reply } from "./pipe";
import type { Host, HostFacts } from "./protocol";
import { createSecretStore } from "./secret-store";

/** Fails with the code DESKTOP_PACKAGES_MISSING or DESKTOP_NO_DISPLAY where that is the reason. */
export async function startDesktop(
  { options, child, errors, end }: HostProcess,
  addresses: DesktopAddresses,
): Promise<Desktop> {
  // Without a child there is nothing to talk to, and `end` brings the reason to throw.
  if (!child) throw await end;
  // Whoever waits for this hears of the end only after the host's last messages were read.
  const ended = end.then(async (end) => {
    await readRest(child.stdio[3] as Socket);
    return end;
  });
  const windows = new Map<number, HostedWindow>();
  const menus = createMenuClicks();
  const lostListeners: (() => void)[] = [];
  const darkListeners: ((dark: boolean) => void)[] = [];
  let screens: Rectangle[] = [];
  let prefersDark = false;
  let trayActivated = () => {};
  let sessionOver = () => {};
  let trayShown = true;
  let shuttingDown = false;
  // Numbers start at 1, because target 0 means the host itself.
  let lastWindowId = 0;
  let hostIsReady = (_facts: HostFacts) => {};

  const pipe = connect(child, async (call, bytes) => {
    const { target, name, arguments: args } = call;
    // Comes before the look at `target`: a request for an address may carry a window's number but
    // isn't an event of that window.
    if (name === "address") return answerAddress(args[0] as HostAddressRequest, target, bytes);
    // A window that has already left the map gets an empty reply instead of an error.
    if (target) return (await windows.get(target)?.receive(name, args, bytes)) ?? {};
    if (name === "ready") hostIsReady(args[0] as HostFacts);
    if (name === "screens") screens = args[0] as Rectangle[];
    if (name === "menu-chosen") menus.choose(args[0] as string);
    if (name === "tray-activated") trayActivated();
    if (name === "session-over") sessionOver();
    if (name === "tray-shown") trayShown = args[0] as boolean;
    if (name === "prefers-dark") {
      prefersDark = args[0] as boolean;
      for (const listener of darkListeners) listener(prefersDark);
    }
    return {};
  });
  readConsole(errors, (line) => {
    // The engine doesn't say which window wrote it.
    const window = [...windows.values()].find((one) => one.options.developerTools);
    // The first window created with developer tools gets the line; if there is none, it is
    // dropped.
    window?.receive("console", [line.message, line.source, line.line], new Uint8Array());
  });
  const host: Host = {
    tell: (name, ...args) => pipe.tell(0, name, args),
    ask: async (name, ...args) => (await pipe.ask(0, name, args)).value as never,
  };

  async function answerAddress(
    request: HostAddressRequest,
    window: number,
    body: Uint8Array,
  ): Promise<Reply> {
    const { segments, schemes } = addresses;
    // "/files/a.png" splits into "", "files" and "a.png", so the second part is the segment.
    const segment = request.path.split("/")[1] ?? "";
    // The application's own scheme is divided by segments; any other has one handler for all its
    // addresses.
    const handler = request.scheme === "vrelka" ? segments[segment] : schemes[request.scheme];
    if (!handler) return { value: { status: 404, contentType: "text/plain" } };
    const response = await handler({ ...request, body, window: windows.get(window)?.window });
    const { body: answer, ...head } = response;
    // The body travels as bytes beside the rest of the response.
    return { value: head, bytes: typeof answer === "string" ? Buffer.from(answer) : answer };
  }

  // A host that ends before it is ready makes the start fail with the reason for its end.
  const facts = await Promise.race([
    new Promise<HostFacts>((resolve) => {
      // Set in the same turn in which the pipe was connected, so "ready" can't arrive before it.
      hostIsReady = resolve;
    }),
    ended.then((end) => Promise.reject(end)),
  ]);
  host.tell("answerAddresses", {
    segments: Object.keys(addresses.segments),
    schemes: Object.keys(addresses.schemes),
  });
  screens = facts.screens;
  void ended.then((end) => {
    pipe.end(end);
    for (const window of [...windows.values()]) window.lose();
    windows.clear();
    // An end that `shutDown` asked for is no loss, so the listeners aren't called then.
    if (!shuttingDown) for (const listener of lostListeners) listener();
  });

  return {
    versions: facts.versions,
    usesGraphicsCard: options.usesGraphicsCard,
    // A getter, since the value changes after this object is made; a plain property would keep the
    // first one.
    get prefersDark() {
      return prefersDark;
    },
    onPrefersDarkChange: (listener) => void darkListeners.push(listener),
    screens: () => screens,
    ...createDialogs(host, options.automation),
    clipboard: {
      readText: () => host.ask("readClipboard"),
      writeText: (text) => host.ask("writeClipboard", text),
    },
    secrets: createSecretStore(host),
    createWindow(windowOptions) {
      const id = ++lastWindowId;
      const window = createDesktopWindow({ id, options: windowOptions, pipe, menus, facts });
      // Registered before the host hears of the window, so that its first events already find it.
      windows.set(id, window);
      window.window.on("closed", () => windows.delete(id));
      const { parent, ...rest } = windowOptions;
      // The parent is an object of this process; only its number can go to the host.
      host.tell("createWindow", id, parent ? { ...rest, parent: parent.id } : rest);
      return window.window;
    },
    windows: () => [...windows.values()].map(({ window }) => window),
    setMenu: (items) => host.tell("setMenu", menus.describe("menu", items)),
    async createTray({ menu, onActivate, ...rest }) {
      // Set before the host is asked, so that an early activation reaches the new listener.
      trayActivated = onActivate;
      const description = { ...rest, menu: menus.describe("tray", menu) };
      return (await host.ask("createTray", description)) ? createTray() : undefined;
    },
    openExternal: (url) => host.ask("openAddress", url),
    openPath: (path) => host.ask("openAddress", path),
    keepActivationToken: (token) => host.tell("keepActivationToken", token),
    async shutDown() {
      // Must be set before the host can end, or its end would be reported as a loss.
      shuttingDown = true;
      host.tell("quit");
      // A host that doesn't quit within three seconds is killed, so `ended` is reached either way.
      const timer = setTimeout(() => child.kill("SIGKILL"), SHUT_DOWN_TIME);
      await ended;
      clearTimeout(timer);
    },
    onSessionOver(listener) {
      // Holds one listener: a later one replaces it, unlike those of `onLost`, which add up.
      sessionOver = listener;
    },
    onLost: (listener) => void lostListeners.push(listener),
  };

  function createTray(): Tray {
    let destroyed = false;
    return {
      get destroyed() {
        return destroyed;
      },
      get shown() {
        // Counts as shown until the host says otherwise, and no longer once destroyed.
        return !destroyed && trayShown;
      },
      setIcon: (path) => host.tell("setTrayIcon", path),
      setTooltip: (text) => host.tell("setTrayTooltip", text),
      setMenu: (items) => host.tell("setTrayMenu", menus.describe("tray", items)),
      destroy() {
        destroyed = true;
        host.tell("destroyTray");
      },
    };
  }
}

type HostAddressRequest = Omit<AddressRequest, "window" | "body">;

const SHUT_DOWN_TIME = 3000;

function connect(child: ChildProcess, handle: Parameters<typeof createPipe>[0]["handle"]): Pipe {
  // The host's messages come on descriptor 3 and ours leave on 4; the standard streams stay free
  // for other output.
  const [input, output] = child.stdio.slice(3) as [Socket, Socket];
  const pipe = createPipe({
    write(...chunks) {
      // Holds the chunks of one message back until all are there, so they can leave in one go.
      output.cork();
      for (const chunk of chunks) output.write(chunk);
      output.uncork();
    },
    handle,
    onError: (error) => console.error(error),
  });
  input.on("data", pipe.read);
  // The end of the process tells the rest.
  for (const stream of [input, output]) stream.on("error", () => {});
  return pipe;
}

interface ConsoleLine {
  message: string;
  source: string;
  line: number;
}

/** The engine writes what pages log to its error stream, among its own messages. */
function readConsole(errors: Readable | undefined, onLine: (line: ConsoleLine) => void): void {
  if (!errors) return;
  createInterface(errors).on("line", (text) => {
    const [, source, line, message] = CONSOLE_LINE.exec(text) ?? [];
    if (message !== undefined) onLine({ message, source: source ?? "", line: Number(line ?? 0) });
    else process.stderr.write(`${text}\n`);
  });
}

const CONSOLE_LINE = /^(?:(\S+):(\d+):\d+: )?CONSOLE ([A-Z ]+ .*)$/;

/**
 * What the host has sent before its end still counts, however late this process comes to read it. The pipe
 * itself doesn't tell: pages that outlive the host hold it open.
 */
async function readRest(input: Socket): Promise<void> {
  // Starting at -1 forces a first pass even when nothing was read yet. If 500 bytes then arrive, 0
  // differs from 500 and another pass follows; it ends after a pass that brought nothing new.
  for (let before = -1; input.bytesRead !== before; ) {
    before = input.bytesRead;
    // Between the two, whatever has arrived is read.
    await nextTurn();
    await nextTurn();
  }
}
