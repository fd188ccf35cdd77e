// Whether the system asks for dark colours: the desktop portal knows, else the name of the theme.
import type Gio from "gi://Gio";
import GLib from "gi://GLib";
import Gtk from "gi://Gtk?version=3.0";
import { sessionBus } from "./session-bus";
import { waitFor } from "./wait-for";

const PORTAL = "org.freedesktop.portal.Desktop";
const PATH = "/org/freedesktop/portal/desktop";
const SETTINGS = "org.freedesktop.portal.Settings";
const APPEARANCE = "org.freedesktop.appearance";
const DARK = 1;
const LIGHT = 2;
/** A portal that has yet to start must not hold up a question. */
const PORTAL_TIME = 300;

/**
 * Light until told otherwise. Completes when the portal has answered: what is shown before may change
 * its colours before the user's eyes.
 */
export async function followDarkMode(onChange: (dark: boolean) => void): Promise<void> {
  const settings = Gtk.Settings.get_default();
  const preferred = settings.gtk_application_prefer_dark_theme;
  let scheme = 0;
  let dark = false;

  function update(): void {
    const before = dark;
    const byTheme = preferred || /dark/i.test(settings.gtk_theme_name ?? "");
    dark = scheme === DARK || (scheme !== LIGHT && byTheme);
    // Native dialogs and the pages' own media queries follow this setting.
    settings.gtk_application_prefer_dark_theme = dark;
    if (dark !== before) onChange(dark);
  }

  update();
  settings.connect("notify::gtk-theme-name", update);
  await followPortal((value) => {
    scheme = value;
    update();
  });
}

async function followPortal(onScheme: (scheme: number) => void): Promise<void> {
  let bus: Gio.DBusConnection;
  try {
    bus = sessionBus();
  } catch {
    return;
  }
  bus.signal_subscribe(
    PORTAL,
    SETTINGS,
    "SettingChanged",
    PATH,
    APPEARANCE,
    0,
    (_bus, _sender, _path, _interface, _signal, values) => {
      const [, key, value] = values.recursiveUnpack() as [string, string, number];
      if (key === "color-scheme") onScheme(value);
    },
  );
  const reading = waitFor(
    (callback) =>
      bus.call(
        PORTAL,
        PATH,
        SETTINGS,
        "Read",
        new GLib.Variant("(ss)", [APPEARANCE, "color-scheme"]),
        null,
        0,
        -1,
        null,
        callback,
      ),
    (result) => onScheme((bus.call_finish(result).recursiveUnpack() as [number])[0]),
  ).catch(() => {});
  const tooLate = new Promise<void>((resolve) => {
    setTimeout(resolve, PORTAL_TIME);
  });
  await Promise.race([reading, tooLate]);
}
