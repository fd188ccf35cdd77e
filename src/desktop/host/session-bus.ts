// The session bus. The toolkit keeps one connection for everybody in this process.
import Gio from "gi://Gio";

/** Held, so that nobody gets another one. */
let bus: Gio.DBusConnection | undefined;

/** Raises an error where there is none. */
export function sessionBus(): Gio.DBusConnection {
  if (bus) return bus;
  bus = Gio.bus_get_sync(Gio.BusType.SESSION, null);
  // At a log-out it can go first, and would take this process along without a word.
  bus.exit_on_close = false;
  return bus;
}

/** The bus ends with the session, and the engine's processes end with the bus. */
export const isSessionOver = (): boolean => bus?.is_closed() ?? false;
