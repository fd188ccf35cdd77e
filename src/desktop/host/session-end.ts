// Has the desktop's session manager wait at a log-out until the pages have handed over what is unsaved.
import Gio from "gi://Gio";
import GLib from "gi://GLib";
import { sessionBus } from "./session-bus";
import { waitFor } from "./wait-for";

interface Manager {
  name: string;
  path: string;
  interface: string;
  /** The interface of the object that stands for this program there. */
  client: string;
  /** It crashes, and takes the whole session along, where a program registers before it has started. */
  mayBeStarting?: true;
}

const MANAGERS: Manager[] = [
  {
    name: "org.gnome.SessionManager",
    path: "/org/gnome/SessionManager",
    interface: "org.gnome.SessionManager",
    client: "org.gnome.SessionManager.ClientPrivate",
  },
  {
    name: "org.xfce.SessionManager",
    path: "/org/xfce/SessionManager",
    interface: "org.xfce.Session.Manager",
    client: "org.xfce.Session.Client",
    mayBeStarting: true,
  },
];

const STARTING = 0;
/** No log-out waits any longer, whatever a page does. */
const LONGEST_WAIT = 2000;

interface Listener {
  /** Completes when the pages have handed over what is unsaved. */
  handOver(): Promise<unknown>;
  /** The session manager wants the application to end by itself. */
  end(): void;
}

export function followSessionEnd(listener: Listener): void {
  const startId = GLib.getenv("DESKTOP_AUTOSTART_ID") ?? "";
  // Programs that are opened from here would take it for theirs.
  GLib.unsetenv("DESKTOP_AUTOSTART_ID");
  for (const manager of MANAGERS) {
    // Most desktops have one of them, or none.
    register(manager, startId)
      .then((client) => follow(manager, client, listener))
      .catch(() => {});
  }
}

/** Answers the path of the object that stands for this program. */
async function register(manager: Manager, startId: string): Promise<string> {
  if (manager.mayBeStarting) await whenStarted(manager);
  const values = new GLib.Variant("(ss)", ["vrelka-wiki", startId]);
  const [client] = (await ask(manager, "RegisterClient", values)) as [string];
  return client;
}

async function whenStarted(manager: Manager): Promise<void> {
  const { name, path } = manager;
  const started = new Promise<void>((resolve) => {
    const signal = "StateChanged";
    const bus = sessionBus();
    bus.signal_subscribe(name, manager.interface, signal, path, null, 0, () => resolve());
  });
  const [state] = (await ask(manager, "GetState", null)) as [number];
  if (state === STARTING) await started;
}

function follow({ name, client }: Manager, path: string, { handOver, end }: Listener): void {
  const bus = sessionBus();
  const agree = () => {
    const values = new GLib.Variant("(bs)", [true, ""]);
    bus.call(name, path, client, "EndSessionResponse", values, null, 0, -1, null, null);
  };
  // What was handed over is only kept, so nothing need be done when the user stays after all.
  const orders: Record<string, () => void> = {
    QueryEndSession: agree,
    EndSession: () => void Promise.race([handOver(), tooLate()]).finally(agree),
    Stop: end,
  };
  type Order = Parameters<typeof bus.signal_subscribe>[6];
  const obey: Order = (_bus, _sender, _path, _interface, signal) => orders[signal]?.();
  bus.signal_subscribe(name, client, null, path, null, 0, obey);
}

function ask(manager: Manager, method: string, values: GLib.Variant | null): Promise<unknown> {
  const { name, path } = manager;
  const { NO_AUTO_START } = Gio.DBusCallFlags;
  const bus = sessionBus();
  return waitFor(
    (done) =>
      bus.call(name, path, manager.interface, method, values, null, NO_AUTO_START, -1, null, done),
    (result) => bus.call_finish(result).recursiveUnpack(),
  );
}

const tooLate = (): Promise<void> =>
  new Promise((resolve) => {
    setTimeout(resolve, LONGEST_WAIT);
  });
