// Offers a menu on the session bus, where the panel that shows the tray icon draws it.
import Gio from "gi://Gio";
import GLib from "gi://GLib";
import type { HostMenuItem } from "../protocol";
import type { ChooseItem } from "./menu";

/**
 * GJS packs what the methods below return by these signatures: with one `out` argument a method
 * returns the value itself, with several an array of them. A change here needs the same change
 * there.
 */
const MENU_INTERFACE = `<node><interface name="com.canonical.dbusmenu">
  <property name="Version" type="u" access="read"/>
  <property name="Status" type="s" access="read"/>
  <property name="TextDirection" type="s" access="read"/>
  <property name="IconThemePath" type="as" access="read"/>
  <method name="GetLayout">
    <arg type="i" direction="in"/><arg type="i" direction="in"/><arg type="as" direction="in"/>
    <arg type="u" direction="out"/><arg type="(ia{sv}av)" direction="out"/>
  </method>
  <method name="GetGroupProperties">
    <arg type="ai" direction="in"/><arg type="as" direction="in"/>
    <arg type="a(ia{sv})" direction="out"/>
  </method>
  <method name="GetProperty">
    <arg type="i" direction="in"/><arg type="s" direction="in"/><arg type="v" direction="out"/>
  </method>
  <method name="Event">
    <arg type="i" direction="in"/><arg type="s" direction="in"/>
    <arg type="v" direction="in"/><arg type="u" direction="in"/>
  </method>
  <method name="EventGroup">
    <arg type="a(isvu)" direction="in"/><arg type="ai" direction="out"/>
  </method>
  <method name="AboutToShow">
    <arg type="i" direction="in"/><arg type="b" direction="out"/>
  </method>
  <method name="AboutToShowGroup">
    <arg type="ai" direction="in"/><arg type="ai" direction="out"/><arg type="ai" direction="out"/>
  </method>
  <signal name="LayoutUpdated"><arg type="u"/><arg type="i"/></signal>
</interface></node>`;

const ROOT = 0;

interface Entry {
  id: number;
  item: Partial<HostMenuItem>;
  children: Entry[];
}

type Properties = Record<string, GLib.Variant>;
/**
 * The children are packed already, because `av` takes nothing but variants.
 */
type Layout = [id: number, properties: Properties, children: GLib.Variant[]];

export interface MenuService {
  setItems(items: HostMenuItem[]): void;
  destroy(): void;
}

export function createMenuService(
  bus: Gio.DBusConnection,
  path: string,
  choose: ChooseItem,
): MenuService {
  /** Ids are never used again, so a click in a menu that is still open can't hit a later item. */
  const entries = new Map<number, Entry>();
  let lastId = ROOT;
  let revision = 0;

  // A child takes its id before its own submenu is walked. For A with the submenu B, and C behind
  // A, the first call of `setItems` gives 1, 2 and 3, and the next one goes on at 4.
  function enter(id: number, item: Partial<HostMenuItem>): Entry {
    const children = (item.submenu ?? []).map((child) => enter(++lastId, child));
    const entry = { id, item, children };
    entries.set(id, entry);
    return entry;
  }

  function layoutOf({ id, item, children }: Entry, depth: number): Layout {
    // A depth of 1 gives the direct children without theirs. A depth of -1 counts down to -2 and
    // further and never meets 0, so it gives the whole tree.
    const shown = depth === 0 ? [] : children;
    const layouts = shown.map((child) => {
      return new GLib.Variant("(ia{sv}av)", layoutOf(child, depth - 1));
    });
    return [id, describe(item), layouts];
  }

  function click(id: number, event: string): void {
    const item = entries.get(id)?.item;
    // Other events, such as hovering, must not choose anything. An id from before the last
    // `setItems` finds no entry, and the root has no key, so both do nothing.
    if (event === "clicked" && item?.key) choose(item as HostMenuItem);
  }

  const service = Gio.DBusExportedObject.wrapJSObject(MENU_INTERFACE, {
    Version: 3,
    Status: "normal",
    TextDirection: "ltr",
    IconThemePath: [],
    GetLayout(id: number, depth: number) {
      // An unknown id, or the root before the first `setItems`, gets an empty entry instead of an
      // error.
      const entry = entries.get(id) ?? { id, item: {}, children: [] };
      return [revision, layoutOf(entry, depth)];
    },
    GetGroupProperties(ids: number[]) {
      // An empty list asks for every entry, the root included.
      const wanted = ids.length > 0 ? ids : [...entries.keys()];
      return wanted.map((id) => [id, describe(entries.get(id)?.item ?? {})]);
    },
    GetProperty(id: number, name: string) {
      // The reply needs some variant, for example for "toggle-state" of an item that is no radio
      // entry.
      return describe(entries.get(id)?.item ?? {})[name] ?? new GLib.Variant("s", "");
    },
    Event: (id: number, event: string) => click(id, event),
    EventGroup(events: [number, string][]) {
      for (const [id, event] of events) click(id, event);
      return [];
    },
    // Nothing is built on opening: `setItems` has already announced the current layout.
    AboutToShow: () => false,
    AboutToShowGroup: () => [[], []],
  });
  service.export(bus, path);

  return {
    setItems(items) {
      // The entries are complete before the signal goes out, as the panel may ask for the layout
      // in return. The revision goes up first, so both carry the same number. The root as parent
      // says that the whole tree has changed.
      entries.clear();
      enter(ROOT, { submenu: items });
      service.emit_signal("LayoutUpdated", new GLib.Variant("(ui)", [++revision, ROOT]));
    },
    destroy: () => service.unexport(),
  };
}

function describe({ type, label, enabled, checked, submenu }: Partial<HostMenuItem>): Properties {
  if (type === "separator") return { type: new GLib.Variant("s", "separator") };
  const properties: Properties = {
    // A single underscore would mark the next letter as the item's key.
    label: new GLib.Variant("s", (label ?? "").replaceAll("_", "__")),
    enabled: new GLib.Variant("b", enabled !== false),
  };
  // An empty submenu counts too, since an empty array is truthy.
  if (submenu) properties["children-display"] = new GLib.Variant("s", "submenu");
  if (type === "radio") {
    properties["toggle-type"] = new GLib.Variant("s", "radio");
    properties["toggle-state"] = new GLib.Variant("i", checked ? 1 : 0);
  }
  return properties;
}
