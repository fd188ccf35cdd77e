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
  },
];

/** No log-out waits any longer, whatever a page does. */
const LONGEST_WAIT = 2000;

/** `end` is called where the session manager wants the application to end by itself. */
export function followSessionEnd(handOver: () => Promise<unknown>, end: () => void): void {
  const startId = GLib.getenv("DESKTOP_AUTOSTART_ID") ?? "";
  // Programs that are opened from here would take it for theirs.
  GLib.unsetenv("DESKTOP_AUTOSTART_ID");
  for (const manager of MANAGERS) {
    // Most desktops have one of them, or none.
    register(manager, startId, handOver, end).catch(() => {});
  }
}

async function register(
  manager: Manager,
  startId: string,
  handOver: () => Promise<unknown>,
  end: () => void,
): Promise<void> {
  const bus = sessionBus();
  const { name, path } = manager;
  const values = new GLib.Variant("(ss)", ["vrelka-wiki", startId]);
  const { NO_AUTO_START } = Gio.DBusCallFlags;
  const answer = await waitFor(
    (callback) =>
      bus.call(
        name,
        path,
        manager.interface,
        "RegisterClient",
        values,
        null,
        NO_AUTO_START,
        -1,
        null,
        callback,
      ),
    (result) => bus.call_finish(result),
  );
  const [client] = answer.recursiveUnpack() as [string];
  const agree = () => {
    const agreed = new GLib.Variant("(bs)", [true, ""]);
    const method = "EndSessionResponse";
    bus.call(name, client, manager.client, method, agreed, null, 0, -1, null, null);
  };
  // What was handed over is only kept, so nothing need be done when the user stays after all.
  const orders: Record<string, () => void> = {
    QueryEndSession: agree,
    EndSession: () => void Promise.race([handOver(), tooLate()]).finally(agree),
    Stop: end,
  };
  bus.signal_subscribe(
    name,
    manager.client,
    null,
    client,
    null,
    0,
    (_bus, _sender, _path, _interface, signal) => orders[signal]?.(),
  );
}

const tooLate = (): Promise<void> =>
  new Promise((resolve) => {
    setTimeout(resolve, LONGEST_WAIT);
  });
