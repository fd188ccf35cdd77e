// The tray icon, offered on the session bus as a StatusNotifierItem, the way of today's panels.
import GdkPixbuf from "gi://GdkPixbuf?version=2.0";
import Gio from "gi://Gio";
import GLib from "gi://GLib";
import type { HostMenuItem, HostTrayOptions } from "../protocol";
import { keepActivationToken } from "./activation";
import type { ChooseItem } from "./menu";
import { createMenuService } from "./menu-service";
import { sessionBus } from "./session-bus";
import { waitFor } from "./wait-for";

/**
 * The same string is the bus name that is watched and called, and the interface that holds the
 * registering method.
 */
const WATCHER = "org.kde.StatusNotifierWatcher";
const WATCHER_PATH = "/StatusNotifierWatcher";
const ITEM_PATH = "/StatusNotifierItem";
/**
 * The item's `Menu` property hands this path to panels and the menu service is made with it, so
 * both have to use the same one.
 */
const MENU_PATH = "/StatusNotifierItem/Menu";
/** Pictures as the bus wants them: width, height and the pixels as ARGB bytes. */
const PICTURES = "a(iiay)";

/**
 * Each member is looked up by its name in the wrapped object, so a change here needs one there
 * too. Signals carry no values: a panel reads the property again after one.
 */
const ITEM_INTERFACE = `<node><interface name="org.kde.StatusNotifierItem">
  <property name="Category" type="s" access="read"/>
  <property name="Id" type="s" access="read"/>
  <property name="Title" type="s" access="read"/>
  <property name="Status" type="s" access="read"/>
  <property name="WindowId" type="i" access="read"/>
  <property name="IconName" type="s" access="read"/>
  <property name="IconPixmap" type="${PICTURES}" access="read"/>
  <property name="ToolTip" type="(s${PICTURES}ss)" access="read"/>
  <property name="ItemIsMenu" type="b" access="read"/>
  <property name="Menu" type="o" access="read"/>
  <method name="Activate"><arg type="i"/><arg type="i"/></method>
  <method name="ProvideXdgActivationToken"><arg type="s"/></method>
  <method name="SecondaryActivate"><arg type="i"/><arg type="i"/></method>
  <method name="ContextMenu"><arg type="i"/><arg type="i"/></method>
  <method name="Scroll"><arg type="i"/><arg type="s"/></method>
  <signal name="NewIcon"/>
  <signal name="NewTitle"/>
  <signal name="NewToolTip"/>
</interface></node>`;

/**
 * One entry of `PICTURES`. It is packed by position, so the order has to stay that of the
 * signature.
 */
type Picture = [width: number, height: number, pixels: Uint8Array];

export interface HostTray {
  setIcon(path: string): void;
  setTooltip(text: string): void;
  setMenu(items: HostMenuItem[]): void;
  destroy(): void;
}

/** Resolves to nothing when no panel shows such icons. */
export async function createHostTray(
  { icon, tooltip, menu }: HostTrayOptions,
  activate: () => void,
  choose: ChooseItem,
  onShown: (shown: boolean) => void,
): Promise<HostTray | undefined> {
  // Comes before anything is exported or owned, so that there is nothing to take back when no
  // panel answers.
  const bus = await findTrayHost();
  if (!bus) return undefined;
  // The getters below read these two variables; the setters replace them and then send the
  // signals.
  let pictures = readPictures(icon);
  let text = tooltip;

  const item = Gio.DBusExportedObject.wrapJSObject(ITEM_INTERFACE, {
    Category: "ApplicationStatus",
    Id: "vrelka-wiki",
    Status: "Active",
    WindowId: 0,
    IconName: "",
    ItemIsMenu: false,
    Menu: MENU_PATH,
    // A getter, so that a panel that reads late or again gets the present text and not the first
    // one.
    get Title() {
      return text;
    },
    get IconPixmap() {
      return pictures;
    },
    // In the order of the signature: icon name, pictures, title, description. Only the title is
    // used.
    get ToolTip() {
      return ["", [], text, ""];
    },
    // Panels call it before any of the others.
    ProvideXdgActivationToken: keepActivationToken,
    Activate: activate,
    SecondaryActivate: activate,
    ContextMenu() {},
    Scroll() {},
  });
  // The item and its menu are on the bus before the name is registered, as a panel may read both
  // as soon as it hears of them.
  item.export(bus, ITEM_PATH);
  const menuService = createMenuService(bus, MENU_PATH, choose);
  menuService.setItems(menu);

  // Panels forget the icon when its own name leaves the bus.
  const name = `org.kde.StatusNotifierItem-${GLib.uuid_string_random()}`;
  const ownership = Gio.bus_own_name_on_connection(bus, name, 0, null, null);
  // A panel that starts anew has to be told again.
  const watch = Gio.bus_watch_name(Gio.BusType.SESSION, WATCHER, 0, register, () => onShown(false));
  // Runs whenever the watcher's name appears, at the start as well as later. The icon counts as
  // shown from then on, without waiting for an answer to the call.
  function register(): void {
    onShown(true);
    const values = new GLib.Variant("(s)", [name]);
    const method = "RegisterStatusNotifierItem";
    bus?.call(WATCHER, WATCHER_PATH, WATCHER, method, values, null, 0, -1, null, null);
  }

  return {
    // A picture that can't be read throws before the assignment, so the old one stays and no
    // signal goes out.
    setIcon(path) {
      pictures = readPictures(path);
      item.emit_signal("NewIcon", null);
    },
    // Title and tooltip share one text, so panels have to hear of both.
    setTooltip(next) {
      text = next;
      item.emit_signal("NewTitle", null);
      item.emit_signal("NewToolTip", null);
    },
    setMenu: menuService.setItems,
    // The watch ends first, so that a panel that starts just now can't have a name registered that
    // is about to go.
    destroy() {
      Gio.bus_unwatch_name(watch);
      Gio.bus_unown_name(ownership);
      item.unexport();
      menuService.destroy();
    },
  };
}

async function findTrayHost(): Promise<Gio.DBusConnection | undefined> {
  try {
    const bus = sessionBus();
    const question = new GLib.Variant("(ss)", [WATCHER, "IsStatusNotifierHostRegistered"]);
    const properties = "org.freedesktop.DBus.Properties";
    // Waits a second at most. No bus, no watcher and no answer in time all end in the `catch`, as
    // if there were no panel.
    const answer = await waitFor(
      (callback) =>
        bus.call(WATCHER, WATCHER_PATH, properties, "Get", question, null, 0, 1000, null, callback),
      (result) => bus.call_finish(result),
    );
    return (answer.recursiveUnpack() as [boolean])[0] ? bus : undefined;
  } catch {
    return undefined;
  }
}

/** The picture and, where it lies beside it, the one for dense screens. */
function readPictures(path: string): Picture[] {
  const dense = path.replace(/(\.\w+)$/, "@2x$1");
  return [path, dense]
    .filter((file) => file === path || GLib.file_test(file, GLib.FileTest.EXISTS))
    .map(readPicture);
}

/**
 * Turns the rows of a decoded picture into the bus's bytes without gaps. `add_alpha` makes sure of
 * four bytes for each pixel, which the steps below count on.
 */
function readPicture(path: string): Picture {
  const picture = GdkPixbuf.Pixbuf.new_from_file(path).add_alpha(false, 0, 0, 0);
  const [width, height, rowLength] = [picture.width, picture.height, picture.rowstride];
  const source = picture.get_pixels();
  const pixels = new Uint8Array(width * height * 4);
  for (let row = 0; row < height; row++) {
    for (let column = 0; column < width; column++) {
      // Rows in the source may end in padding, those in the result don't. With a width of 3 and a
      // row length of 16, the last pixel of row 1 is read at 24 and written at 20.
      const from = row * rowLength + column * 4;
      const to = (row * width + column) * 4;
      // Alpha moves from the end to the front: 10, 20, 30, 255 becomes 255, 10, 20, 30.
      pixels[to] = source[from + 3] ?? 0;
      pixels.set(source.subarray(from, from + 3), to + 1);
    }
  }
  return [width, height, pixels];
}
