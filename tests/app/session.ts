// A desktop session for one application alone: a display, a session bus, a panel with tray icons and a session
// manager, and the hands that press keys, use the tray and log out.
import { type ChildProcess, execFileSync, spawn } from "node:child_process";
import { once } from "node:events";
import { createInterface } from "node:readline";
import { startBus, startDisplay } from "./display";

export interface Session {
  /** Hand it to the application. */
  environment: Record<string, string>;
  /** Presses real keys, which menu accelerators hear too; for example "ctrl+shift+z". */
  press(...keys: string[]): void;
  /**
   * Counts the items that have registered and whose name is still on the bus; an icon goes when
   * its owner does.
   */
  trayIcons(): Promise<number>;
  /**
   * Submenus are flattened into one list, each parent before its children, and entries without a
   * label are left out. It reads the menu of the first icon, so one must be registered.
   */
  trayMenu(): Promise<TrayEntry[]>;
  chooseInTray(label: string): Promise<void>;
  /** Asks as session managers do at a log-out. Answers after how many milliseconds all agree that it goes on. */
  endSession(): Promise<number>;
  /** Tells the application to end by itself. */
  stopClients(): Promise<unknown>;
  /**
   * Sends each process its signal and returns without waiting for the end.
   */
  stop(): void;
}

export interface TrayEntry {
  /**
   * The number by which the menu itself knows the entry; chooseInTray() sends it back for the
   * click.
   */
  id: number;
  label: string;
  enabled: boolean;
}

export interface SessionOptions {
  /**
   * On unless it is false. Without the panel the bus has neither a tray nor session managers, and
   * the methods that ask it reject with "No panel".
   */
  panel?: boolean;
  /** Width and height of the display, for example "1368x768". */
  screen?: string;
}

/**
 * The display and the bus come first because the panel is started with their addresses. Callers
 * need the returned environment before they can start an application in this session.
 */
export async function startSession({
  panel = true,
  screen,
}: SessionOptions = {}): Promise<Session> {
  const processes: ChildProcess[] = [];
  const environment = {
    DISPLAY: await startDisplay(processes, screen),
    DBUS_SESSION_BUS_ADDRESS: await startBus(processes),
  };
  // The helpers started here need the whole environment, PATH included, while the application is
  // handed only the two variables of the session.
  const env = { ...process.env, ...environment };
  const ask = panel
    ? await startPanel(processes, env)
    : () => Promise.reject(new Error("No panel"));
  const trayMenu = () => ask("menu") as Promise<TrayEntry[]>;
  return {
    environment,
    // Blocks until xdotool has ended and throws if it fails. Several arguments are pressed one
    // after the other, but the application may still be working on them when this returns.
    press: (...keys) => void execFileSync("xdotool", ["key", ...keys], { env }),
    trayIcons: () => ask("icons") as Promise<number>,
    trayMenu,
    // Fetches the menu for each choice, so the id belongs to the menu as it is now. The label must
    // match exactly, and the first match wins.
    async chooseInTray(label) {
      const entry = (await trayMenu()).find((one) => one.label === label);
      if (!entry) throw new Error(`The tray menu has no entry "${label}".`);
      await ask(`click ${entry.id}`);
    },
    endSession: () => ask("end") as Promise<number>,
    stopClients: () => ask("stop"),
    // Goes backwards through the list, so the panel, which was added last, is told to end first.
    stop() {
      for (const child of processes.reverse()) child.kill();
    },
  };
}

/**
 * Commands and answers are single lines, and answers carry no number. A second command sent before
 * the first is answered would take the same line as its answer, so callers must await each one.
 */
async function startPanel(
  processes: ChildProcess[],
  env: NodeJS.ProcessEnv,
): Promise<(command: string) => Promise<unknown>> {
  // Errors of the script go straight to the output of the test run, while stdout stays reserved
  // for answers.
  const panel = spawn("gjs", ["-c", PANEL], { env, stdio: ["pipe", "pipe", "inherit"] });
  processes.push(panel);
  const lines = createInterface(panel.stdout);
  // The first line is "ready", printed once the panel owns the tray's name. Waiting keeps an
  // application from starting before there is a tray, and takes the line away from the first
  // command.
  await once(lines, "line");
  return async (command) => {
    // Listening begins before the command is written, so the answer can't arrive unheard.
    const answer = once(lines, "line");
    panel.stdin.write(`${command}\n`);
    return JSON.parse(String((await answer)[0]));
  };
}

/**
 * A program for gjs, kept as text; a backslash or a dollar sign with a brace in it would be read
 * by TypeScript first. GetState returns the present state and announces state 1 after 300 ms.
 * Until then the second manager refuses clients with an error, so an application must wait for the
 * signal. "end" waits for a client at both managers, has them all agree to QueryEndSession, and
 * measures only the time from EndSession until the last has answered.
 */
const PANEL = `
const { Gio, GLib } = imports.gi;
const bus = Gio.bus_get_sync(Gio.BusType.SESSION, null);
const icons = new Set();
const watcher = "org.kde.StatusNotifierWatcher";
const service = Gio.DBusExportedObject.wrapJSObject(
  '<node><interface name="' + watcher + '">' +
  '<property name="IsStatusNotifierHostRegistered" type="b" access="read"/>' +
  '<method name="RegisterStatusNotifierItem"><arg type="s" direction="in"/></method>' +
  '</interface></node>',
  {
    IsStatusNotifierHostRegistered: true,
    RegisterStatusNotifierItem(name) {
      icons.add(name);
      Gio.bus_watch_name(Gio.BusType.SESSION, name, 0, null, () => icons.delete(name));
    },
  });
service.export(bus, "/StatusNotifierWatcher");
Gio.bus_own_name_on_connection(bus, watcher, 0, () => print("ready"), null);

/** Two kinds of session managers, with a client object for the application. The second has yet to start. */
const clients = [];
let agree = () => {};
let state = 0;
let registered;
const areRegistered = new Promise((resolve) => (registered = resolve));
for (const [name, path, own, client] of [
  ["org.gnome.SessionManager", "/org/gnome/SessionManager", "org.gnome.SessionManager",
    "org.gnome.SessionManager.ClientPrivate"],
  ["org.xfce.SessionManager", "/org/xfce/SessionManager", "org.xfce.Session.Manager",
    "org.xfce.Session.Client"],
]) {
  const manager = Gio.DBusExportedObject.wrapJSObject(
    '<node><interface name="' + own + '"><method name="RegisterClient">' +
    '<arg type="s" direction="in"/><arg type="s" direction="in"/><arg type="o" direction="out"/>' +
    '</method><method name="GetState"><arg type="u" direction="out"/></method>' +
    '<signal name="StateChanged"><arg type="u"/><arg type="u"/></signal></interface></node>',
    {
      GetState() {
        setTimeout(() => manager.emit_signal("StateChanged", new GLib.Variant("(uu)", [0, state = 1])), 300);
        return state;
      },
      RegisterClient() {
        if (own.includes("xfce") && state === 0) throw new Error("It would crash.");
        const one = Gio.DBusExportedObject.wrapJSObject(
          '<node><interface name="' + client + '"><method name="EndSessionResponse">' +
          '<arg type="b" direction="in"/><arg type="s" direction="in"/></method>' +
          '<signal name="QueryEndSession"><arg type="u"/></signal>' +
          '<signal name="EndSession"><arg type="u"/></signal><signal name="Stop"/></interface></node>',
          { EndSessionResponse: (isOk) => isOk && agree() });
        one.export(bus, path + "/Client1");
        if (clients.push(one) === 2) registered();
        return path + "/Client1";
      },
    });
  manager.export(bus, path);
  Gio.bus_own_name_on_connection(bus, name, 0, null, null);
}
const askClients = (signal) => new Promise((resolve) => {
  let missing = clients.length;
  agree = () => (missing -= 1) || resolve();
  for (const one of clients) one.emit_signal(signal, new GLib.Variant("(u)", [0]));
});

const ask = (method, type, values) => bus.call_sync([...icons][0], "/StatusNotifierItem/Menu",
  "com.canonical.dbusmenu", method, new GLib.Variant(type, values), null, 0, -1, null);
const flatten = ([id, { label, enabled }, children]) =>
  [{ id, label, enabled }, ...children.flatMap(flatten)];
const commands = {
  icons: () => icons.size,
  menu: () => flatten(ask("GetLayout", "(iias)", [0, -1, []]).recursiveUnpack()[1])
    .filter((entry) => entry.label),
  click(id) {
    ask("Event", "(isvu)", [Number(id), "clicked", new GLib.Variant("s", ""), 0]);
    return null;
  },
  stop() {
    for (const one of clients) one.emit_signal("Stop", null);
    return null;
  },
  async end() {
    await areRegistered;
    await askClients("QueryEndSession");
    const start = Date.now();
    await askClients("EndSession");
    return Date.now() - start;
  },
};
const input = new Gio.DataInputStream({ base_stream: new Gio.UnixInputStream({ fd: 0 }) });
const loop = new GLib.MainLoop(null, false);
function next() {
  input.read_line_async(0, null, async (_input, result) => {
    const [line] = input.read_line_finish(result);
    if (line === null) return loop.quit();
    const [name, argument] = new TextDecoder().decode(line).split(" ");
    print(JSON.stringify(await commands[name](argument)));
    next();
  });
}
next();
loop.run();
`;
