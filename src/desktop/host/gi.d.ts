// The few classes of the platform that the host uses, as far as it uses them.
// biome-ignore-all lint/suspicious/noMisleadingInstantiator: this is what the platform calls them.
// biome-ignore-all lint/suspicious/noShadowRestrictedNames: this is what the platform calls them.
// biome-ignore-all lint/complexity/noStaticOnlyClass: only their static members are used.

declare function logError(error: Error, message?: string): void;

declare module "system" {
  // As the type is never, the compiler takes whatever follows a call for unreachable. The process
  // ends right there, so callbacks that still wait in the main loop are not run.
  export function exit(code: number): never;
  // Runs to its end before it returns, and no callback is answered meanwhile. That is why
  // leaveGarbage counts up to a threshold first instead of calling it for every copy.
  export function gc(): void;
  /** What follows the script on the command line. */
  export const programArgs: string[];
  /** For example 17402 for 1.74.2. */
  export const version: number;
}

/**
 * Types of other libraries are imported inside the block. An import at the top level would turn
 * the whole file into a module, and the blocks would then extend modules instead of declaring
 * them.
 */
declare module "gi://cairo" {
  import type Gdk from "gi://Gdk?version=3.0";

  namespace cairo {
    class Context {
      /**
       * Sends the drawing that follows to a picture of its own. It needs a popGroupToSource later
       * on the same context, or the drawing never reaches the window.
       */
      pushGroup(): void;
      /**
       * Ends what pushGroup began and makes the picture the source. Nothing is visible yet: paint
       * has to follow.
       */
      popGroupToSource(): void;
      paint(): void;
      /** Needed at the end of every signal that hands one over. */
      $dispose(): void;
    }
    // Begins empty, so the order of calls counts. Adding x 0 to 100 and then taking away 40 to 60
    // leaves two pieces; taking away first changes nothing, and the hole would be missing.
    class Region {
      unionRectangle(rectangle: Gdk.Rectangle): void;
      subtractRectangle(rectangle: Gdk.Rectangle): void;
    }
  }
  // GJS hands over a library as the default export. A namespace serves as both value and type, so
  // one import is enough for calls and for annotations.
  export default cairo;
}

declare module "gi://GObject" {
  namespace GObject {
    // Inside this namespace the name hides JavaScript's own Object. Classes below extend it where
    // signals are connected to them.
    class Object {
      // biome-ignore lint/suspicious/noExplicitAny: each signal hands over its own arguments.
      connect(signal: string, handler: (...args: any[]) => unknown): number;
      /**
       * Takes the number that connect or connect_after returned, on the same object: numbers of
       * another object mean nothing here.
       */
      disconnect(handler: number): void;
      // biome-ignore lint/suspicious/noExplicitAny: each signal hands over its own arguments.
      connect_after(signal: string, handler: (...args: any[]) => unknown): number;
    }
  }
  export default GObject;
}

declare module "gi://GLib" {
  namespace GLib {
    // The lower number goes first: this one is 0 and the idle one 200, so idle work waits while
    // sources of this priority are ready.
    const PRIORITY_DEFAULT: number;
    const PRIORITY_DEFAULT_IDLE: number;
    // It is false. A callback that returns it is done; one that returns true is called again.
    const SOURCE_REMOVE: boolean;
    // Calls the work from the main loop, again and again until it returns SOURCE_REMOVE. The
    // result is the number of the source, not of a signal handler.
    function idle_add(priority: number, work: () => boolean): number;
    /**
     * What takes one takes an array too. It has no other methods here: GJS 1.74 never frees bytes on
     * which one of the platform's own was called.
     */
    interface Bytes {
      toArray(): Uint8Array;
    }
    // The base has to be written with globalThis, since plain Error would mean this very class
    // within the namespace.
    class Error extends globalThis.Error {
      constructor(domain: unknown, code: number, message: string);
      code: number;
      /**
       * Compares the domain as well as the code, because domains number their errors
       * independently. Gio.IOErrorEnum goes in as the domain and its NOT_FOUND as the code.
       */
      matches(domain: unknown, code: number): boolean;
    }
    class MainContext {
      static default(): MainContext;
      /**
       * With true it sleeps until a source is ready; with false it returns at once if none is. The
       * result tells whether something was dispatched.
       */
      iteration(mayBlock: boolean): boolean;
    }
    class MainLoop {
      constructor(context: null, running: boolean);
      /**
       * Blocks its caller until quit is called, which therefore has to happen in a callback that
       * the loop itself runs.
       */
      run(): void;
      quit(): void;
    }
    class Uri {
      /**
       * Throws for text that is no absolute URI, so input from elsewhere needs a try around it.
       */
      static parse(uri: string, flags: number): Uri;
      get_scheme(): string;
      get_host(): string | null;
      get_path(): string;
      /**
       * Null without a question mark, but an empty string when nothing follows one: "a:/b" gives
       * null and "a:/b?" gives "".
       */
      get_query(): string | null;
    }
    // Leaves percent escapes as they are. "a:/b%2Fc" keeps the path "/b%2Fc"; without the flag it
    // would become "/b/c", and the escaped slash could no longer be told from a real one.
    const UriFlags: { ENCODED: number };
    class Variant {
      /** Its content is never freed. */
      constructor(signature: string, value: unknown);
      static parse(type: null, text: string, limit: null, end: null): Variant;
      /**
       * Unpacks nested variants too, so the types are lost: "('a', <1>)" becomes ["a", 1]. 64-bit
       * integers become numbers and lose precision beyond 2 ** 53.
       */
      recursiveUnpack(): unknown;
    }
    // Bits for file_test. Several of them together ask whether one of the tests holds, not whether
    // they all do.
    const FileTest: { EXISTS: number; IS_DIR: number };
    const UserDirectory: { DIRECTORY_DOCUMENTS: number };
    // Gives back the text itself when the domain has no translation of it, so the result can be
    // shown in either case.
    function dgettext(domain: string, text: string): string;
    // GJS throws when the file can't be read, so the boolean says nothing new. The bytes come
    // second, which is why readText takes index 1, and readText throws in the same cases.
    function file_get_contents(path: string): [boolean, Uint8Array];
    function file_test(path: string, test: number): boolean;
    function filename_to_uri(path: string, host: null): string;
    function get_home_dir(): string;
    function get_user_config_dir(): string;
    // Null when the user has no such folder set up, so callers need another folder to fall back
    // on.
    function get_user_special_dir(directory: number): string | null;
    // Null for a variable that isn't set, an empty string for one that is set to nothing.
    function getenv(name: string): string | null;
    function path_get_basename(path: string): string;
    // Works on the text alone and doesn't look at the disk: "/a/b" gives "/a", and a name without
    // a slash gives ".".
    function path_get_dirname(path: string): string;
    function uuid_string_random(): string;
    function set_application_name(name: string): void;
    // GDK derives the window class from this name when it starts, so it has to be set before
    // Gtk.init_check. The application name is the one meant for people to read.
    function set_prgname(name: string): void;
    function unsetenv(name: string): void;
  }
  export default GLib;
}

declare module "gi://Gio" {
  import type GLib from "gi://GLib";
  import type GObject from "gi://GObject";

  namespace Gio {
    interface AsyncResult {
      get_source_object(): unknown;
    }
    // The matching finish function has to be called in here with the result. Errors of the
    // operation are thrown there, not by the call that began it.
    type Callback = (source: unknown, result: AsyncResult) => void;
    class InputStream extends GObject.Object {
      /**
       * The count is an upper limit, and fewer bytes are no sign of the end. A stream takes one
       * operation at a time: a second one begun before the first has finished fails.
       */
      read_bytes_async(count: number, priority: number, cancellable: null, done: Callback): void;
      /**
       * No bytes at all mean that the stream has ended.
       */
      read_bytes_finish(result: AsyncResult): GLib.Bytes;
    }
    class OutputStream extends GObject.Object {
      write_bytes_async(
        bytes: Uint8Array,
        priority: number,
        cancellable: null,
        done: Callback,
      ): void;
      /**
       * May be less than what was handed over, and the rest is then up to the caller. If 60 of 100
       * bytes were written, the next write begins at index 60.
       */
      write_bytes_finish(result: AsyncResult): number;
    }
    class UnixInputStream extends InputStream {
      /**
       * With close_fd the descriptor belongs to the stream and is closed along with it; without
       * it, whoever opened the descriptor still has to close it.
       */
      constructor(properties: { fd: number; close_fd: boolean });
    }
    class UnixOutputStream extends OutputStream {
      constructor(properties: { fd: number; close_fd: boolean });
    }
    class MemoryInputStream extends InputStream {
      static new_from_bytes(bytes: Uint8Array): MemoryInputStream;
    }
    const SubprocessFlags: { STDOUT_PIPE: number };
    class Subprocess {
      /**
       * The first entry is the program, the others are its arguments. No shell is involved, so
       * spaces and quotes in them need no escaping. Throws if the program can't be started.
       */
      static new(command: string[], flags: number): Subprocess;
      communicate_async(input: null, cancellable: null, done: Callback): void;
      /**
       * Holds the success of the reading, then standard output, then standard error. What wasn't
       * piped is null, so with STDOUT_PIPE alone the third is. A program that fails doesn't make
       * this throw; get_successful tells.
       */
      communicate_finish(result: AsyncResult): [boolean, GLib.Bytes | null, GLib.Bytes | null];
      /**
       * Has an answer only once the process has ended, as it has in the callback of
       * communicate_async.
       */
      get_successful(): boolean;
    }
    class FileInputStream extends InputStream {
      /**
       * Asks the open file rather than its path. The size therefore belongs to the content being
       * read, even if another file has taken the path meanwhile.
       */
      query_info(attributes: string, cancellable: null): { get_size(): number };
    }
    class File {
      /**
       * Touches no disk and accepts paths at which nothing exists. Errors come from the later
       * calls.
       */
      static new_for_path(path: string): File;
      static new_for_uri(uri: string): File;
      get_path(): string | null;
      query_info(attributes: string, flags: number, cancellable: null): FileInfo;
      read_async(priority: number, cancellable: null, done: Callback): void;
      read_finish(result: AsyncResult): FileInputStream;
      /**
       * Throws if the folder can't be opened, and next_file can throw as well, which is why
       * listNames has both in its try. Null ends the list. The names come in no particular order.
       */
      enumerate_children(
        attributes: string,
        flags: number,
        cancellable: null,
      ): { next_file(cancellable: null): { get_name(): string } | null };
    }
    const IOErrorEnum: { NOT_FOUND: number };
    // Holds just the attributes that query_info was asked for, so a new getter here needs its
    // attribute in that call too.
    interface FileInfo {
      get_content_type(): string | null;
      /**
       * Meant for people to read. It may differ from the real name where that isn't valid UTF-8,
       * so no path should be built from it.
       */
      get_display_name(): string;
      get_file_type(): number;
      get_size(): number;
    }
    const FileType: { REGULAR: number };
    function content_type_get_mime_type(type: string): string | null;
    class AppInfo {
      static launch_default_for_uri_async(
        uri: string,
        context: null,
        cancellable: null,
        done: Callback,
      ): void;
      static launch_default_for_uri_finish(result: AsyncResult): boolean;
    }
    const BusType: { SESSION: number };
    // Lets a call to a service that isn't running fail, where the bus would otherwise start it.
    const DBusCallFlags: { NO_AUTO_START: number };
    class DBusConnection {
      /**
       * True for the shared connection of bus_get_sync, and then the whole process ends when the
       * bus goes away. To outlive the bus, it has to be set to false.
       */
      exit_on_close: boolean;
      is_closed(): boolean;
      /**
       * Values have to be a tuple, even a single one: "(s)" and not "s". The timeout counts
       * milliseconds, with -1 for the usual one. Without a callback no one learns of an error.
       */
      call(
        name: string,
        path: string,
        interfaceName: string,
        method: string,
        values: GLib.Variant | null,
        replyType: null,
        flags: number,
        timeout: number,
        cancellable: null,
        done: Callback | null,
      ): void;
      /**
       * Replies are tuples as well. After recursiveUnpack a single string is found at index 0, and
       * an empty reply is an empty array.
       */
      call_finish(result: AsyncResult): GLib.Variant;
      /**
       * Null for the signal or the first argument lets all of them through. The handler gets the
       * arguments of the signal as a tuple.
       */
      signal_subscribe(
        sender: string,
        interfaceName: string,
        signal: string | null,
        path: string,
        firstArgument: string | null,
        flags: number,
        handler: (
          bus: DBusConnection,
          sender: string,
          path: string,
          interfaceName: string,
          signal: string,
          values: GLib.Variant,
        ) => void,
      ): number;
    }
    class DBusExportedObject {
      /**
       * Calls from the bus arrive at the methods of the object that have the names in the XML.
       * Other programs can reach it only after export.
       */
      static wrapJSObject(interfaceXml: string, object: object): DBusExportedObject;
      export(bus: DBusConnection, path: string): void;
      unexport(): void;
      emit_signal(name: string, values: GLib.Variant | null): void;
    }
    function bus_get_sync(type: number, cancellable: null): DBusConnection;
    // One of the two handlers is called soon after this, even if nothing changes, so the present
    // state needs no question of its own.
    function bus_watch_name(
      type: number,
      name: string,
      flags: number,
      appeared: () => void,
      vanished: () => void,
    ): number;
    function bus_unwatch_name(id: number): void;
    function bus_own_name_on_connection(
      bus: DBusConnection,
      name: string,
      flags: number,
      acquired: null,
      lost: null,
    ): number;
    function bus_unown_name(id: number): void;
  }
  export default Gio;
}

declare module "gi://GdkPixbuf?version=2.0" {
  namespace GdkPixbuf {
    class Pixbuf {
      static new_from_file(path: string): Pixbuf;
      /**
       * Looks at the beginning of the file without decoding the picture, so sizes can be checked
       * cheaply before new_from_file. The format is null for what isn't a known picture.
       */
      static get_file_info(path: string): [format: object | null, width: number, height: number];
      readonly width: number;
      readonly height: number;
      /**
       * Bytes from one row to the next, which can be more than the pixels need. Five pixels of 3
       * bytes take 15, but a row may take 16; the third row then begins at byte 32, not 30.
       */
      readonly rowstride: number;
      /**
       * Returns a new picture with 4 bytes per pixel. The color counts only if substitute is true:
       * pixels of that color then become transparent.
       */
      add_alpha(substitute: boolean, red: number, green: number, blue: number): Pixbuf;
      get_pixels(): Uint8Array;
    }
  }
  export default GdkPixbuf;
}

declare module "gi://Secret?version=1" {
  import type Gio from "gi://Gio";

  namespace Secret {
    const COLLECTION_DEFAULT: string;
    const SchemaFlags: { NONE: number };
    const SchemaAttributeType: { STRING: number };
    const ServiceFlags: { OPEN_SESSION: number };
    // Bits to be combined. Without ALL at most one item is found, without LOAD_SECRETS the items
    // come without their secrets, and UNLOCK may ask the user for a password.
    const SearchFlags: { ALL: number; UNLOCK: number; LOAD_SECRETS: number };
    class Schema {
      constructor(name: string, flags: number, attributes: Record<string, number>);
    }
    class Service {
      static get(flags: number, cancellable: null, done: Gio.Callback): void;
      static get_finish(result: Gio.AsyncResult): Service;
      search(
        schema: Schema,
        attributes: Record<string, string>,
        flags: number,
        cancellable: null,
        done: Gio.Callback,
      ): void;
      /**
       * An empty array when nothing matches, which is no error. An item can still come without a
       * secret, hence the null.
       */
      search_finish(result: Gio.AsyncResult): { get_secret(): { get_text(): string } | null }[];
    }
    // Replaces an item that has the same attributes. Those serve to find it again and aren't
    // protected as the password is, so nothing secret belongs in them.
    function password_store(
      schema: Schema,
      attributes: Record<string, string>,
      collection: string,
      label: string,
      password: string,
      cancellable: null,
      done: Gio.Callback,
    ): void;
    function password_store_finish(result: Gio.AsyncResult): boolean;
  }
  export default Secret;
}

declare module "gi://Soup?version=3.0" {
  namespace Soup {
    class MessageHeaders {
      static new(type: number): MessageHeaders;
      replace(name: string, value: string): void;
    }
    const MessageHeadersType: { RESPONSE: number };
  }
  export default Soup;
}

declare module "gi://JavaScriptCore?version=4.1" {
  import type GLib from "gi://GLib";

  namespace JavaScriptCore {
    class Value {
      static new_string(context: unknown, text: string): Value;
      /**
       * Takes UTF-8 and, like to_string_as_bytes, copes with null characters, at which a plain C
       * string would end.
       */
      static new_string_from_bytes(context: unknown, text: Uint8Array): Value;
      get_context(): unknown;
      to_boolean(): boolean;
      to_double(): number;
      /**
       * Null for what JSON can't express, such as undefined. An indent of 0 keeps everything on
       * one line.
       */
      to_json(indent: number): string | null;
      to_string(): string;
      to_string_as_bytes(): GLib.Bytes;
    }
  }
  export default JavaScriptCore;
}

declare module "gi://Gdk?version=3.0" {
  import type cairo from "gi://cairo";
  import type GObject from "gi://GObject";

  namespace Gdk {
    const BUTTON_PRIMARY: number;
    // It is 0 and means that no time is known. Window managers may refuse the focus to a window
    // presented with it, so the time of a real event is better.
    const CURRENT_TIME: number;
    class Rectangle {
      constructor(properties: { x: number; y: number; width: number; height: number });
      x: number;
      y: number;
      width: number;
      height: number;
    }
    class RGBA {
      constructor(properties?: { red: number; green: number; blue: number; alpha: number });
      /**
       * Returns false for text it doesn't understand instead of throwing, so the result has to be
       * looked at.
       */
      parse(color: string): boolean;
    }
    class Atom {
      static intern(name: string, onlyIfExists: boolean): Atom;
    }
    class Cursor {
      static new_from_name(display: Display, name: string): Cursor;
    }
    class Display extends GObject.Object {
      static get_default(): Display;
      get_default_screen(): GObject.Object;
      get_default_seat(): { get_pointer(): Device };
      get_monitor(index: number): Monitor;
      get_monitor_at_point(x: number, y: number): Monitor;
      get_monitor_at_window(window: Window): Monitor;
      get_n_monitors(): number;
    }
    class Screen extends GObject.Object {
      static get_default(): Screen;
      /** Dots per inch; below 0 where nobody set it. */
      get_resolution(): number;
    }
    interface Device {
      get_position(): [screen: unknown, x: number, y: number];
    }
    class Monitor extends GObject.Object {
      /**
       * The part of the monitor that panels and docks leave free. It need not begin at 0, 0, as
       * monitors share one coordinate system.
       */
      get_workarea(): Rectangle;
    }
    class Window extends GObject.Object {
      get_window_type(): number;
      get_state(): number;
      resize(width: number, height: number): void;
      get_cursor(): Cursor | null;
      set_cursor(cursor: Cursor | null): void;
      get_display(): Display;
      get_device_position(device: Device): [window: unknown, x: number, y: number, held: number];
      /**
       * Null makes the whole window take the mouse again. An empty region does the opposite:
       * clicks then go through to what lies behind.
       */
      input_shape_combine_region(region: cairo.Region | null, x: number, y: number): void;
    }
    // A field counts only if its bit from WindowHints is in the mask given to set_geometry_hints.
    class Geometry {
      min_width: number;
      min_height: number;
      max_width: number;
      max_height: number;
    }
    /** `FOREIGN` is one of another program. */
    const WindowType: { FOREIGN: number };
    const WindowHints: { MIN_SIZE: number; MAX_SIZE: number };
    class Event {
      static new(type: number): Event;
      /** What comes next, and stays where it is. */
      static peek(): Event | null;
      set_device(device: Device): void;
      copy(): Event;
      /** Lets it come as if the user did it now. */
      put(): void;
      get_event_type(): number;
      /**
       * Like the other getters that begin with found, it gives false for events that have no such
       * value, and the rest must not be used then.
       */
      get_state(): [found: boolean, state: number];
      get_keyval(): [found: boolean, key: number];
      get_keycode(): [found: boolean, code: number];
      get_coords(): [found: boolean, x: number, y: number];
      /**
       * Counted from the corner of the screen, whereas get_coords counts from the window that got
       * the event.
       */
      get_root_coords(): [found: boolean, x: number, y: number];
      get_button(): [found: boolean, button: number];
      get_time(): number;
    }
    class DragContext extends GObject.Object {
      /** 0 as long as nobody takes what is dragged. */
      get_selected_action(): number;
    }
    function selection_owner_get(selection: Atom): Window | null;
    class Keymap {
      static get_for_display(display: Display): Keymap;
      /**
       * One symbol can lie on several keys or in several layouts, so there can be more than one
       * entry, and none if the layout lacks it.
       */
      get_entries_for_keyval(key: number): [found: boolean, entries: { keycode: number }[]];
    }
    // Gives KEY_VoidSymbol for a name it doesn't know, so a mistyped key shows only by comparing
    // with that.
    function keyval_from_name(name: string): number;
    // With Shift held a letter arrives as its capital, so both sides have to be lowered before
    // they are compared.
    function keyval_to_lower(key: number): number;
    const KEY_VoidSymbol: number;
    // Bits of one number. Other bits, such as that of Num Lock, can be set too, so a state has to
    // be masked before it is compared as a whole.
    const ModifierType: {
      CONTROL_MASK: number;
      SHIFT_MASK: number;
      MOD1_MASK: number;
      SUPER_MASK: number;
      BUTTON1_MASK: number;
    };
    // A double click sends its second BUTTON_PRESS first and DOUBLE_BUTTON_PRESS after it, so code
    // that handles both sees that click twice.
    const EventType: Record<
      | "BUTTON_PRESS"
      | "DOUBLE_BUTTON_PRESS"
      | "TRIPLE_BUTTON_PRESS"
      | "BUTTON_RELEASE"
      | "KEY_PRESS"
      | "KEY_RELEASE"
      | "SCROLL",
      number
    >;
    const Gravity: { NORTH_WEST: number };
    const WindowState: { ICONIFIED: number; MAXIMIZED: number; FULLSCREEN: number };
    const WindowEdge: Record<
      | "NORTH_WEST"
      | "NORTH"
      | "NORTH_EAST"
      | "WEST"
      | "EAST"
      | "SOUTH_WEST"
      | "SOUTH"
      | "SOUTH_EAST",
      number
    >;
  }
  export default Gdk;
}

declare module "gi://GdkX11?version=3.0" {
  import type Gdk from "gi://Gdk?version=3.0";

  namespace GdkX11 {
    // Adds no members; as a class of its own it can be told from other displays with instanceof.
    class X11Display extends Gdk.Display {}
    class X11Window extends Gdk.Window {}
    function x11_get_server_time(window: X11Window): number;
  }
  export default GdkX11;
}

declare module "gi://Gtk?version=3.0" {
  import type cairo from "gi://cairo";
  import type Gdk from "gi://Gdk?version=3.0";
  import type GdkPixbuf from "gi://GdkPixbuf?version=2.0";
  import type GObject from "gi://GObject";

  namespace Gtk {
    // Returns false first when there is no display to connect to, where a plain init would end the
    // process.
    function init_check(argv: null): [boolean, ...unknown[]];
    /** Handles it as if it came from the window system. */
    function main_do_event(event: Gdk.Event): void;
    function drag_cancel(drag: Gdk.DragContext): void;
    /** Null for what comes from another program. */
    function drag_get_source_widget(drag: Gdk.DragContext): Widget | null;
    const STYLE_PROVIDER_PRIORITY_APPLICATION: number;
    class CssProvider {
      load_from_data(rules: Uint8Array): void;
    }
    class Widget extends GObject.Object {
      /**
       * A provider added here reaches this one widget and not its children.
       */
      get_style_context(): { add_provider(provider: CssProvider, priority: number): void };
      show(): void;
      hide(): void;
      destroy(): void;
      get_visible(): boolean;
      set_visible(visible: boolean): void;
      has_tooltip: boolean;
      readonly has_focus: boolean;
      /** In its own window, which need not be the one in use. */
      readonly is_focus: boolean;
      grab_focus(): void;
      /** Handles it as if it came from the window system. */
      event(event: Gdk.Event): boolean;
      queue_resize(): void;
      /**
       * Null until the widget has been realized, which for a window happens when it is first shown
       * at the latest.
       */
      get_window(): Gdk.Window | null;
      get_allocated_width(): number;
      get_allocated_height(): number;
      set_size_request(width: number, height: number): void;
    }
    class Box extends Widget {}
    class Overlay extends Widget {
      add_overlay(widget: Widget): void;
      reorder_overlay(widget: Widget, index: number): void;
      set_overlay_pass_through(widget: Widget, passThrough: boolean): void;
      set_focus_chain(widgets: Widget[]): void;
      propagate_draw(widget: Widget, context: cairo.Context): void;
    }
    class Window extends Widget {
      constructor(properties: { title: string; decorated: boolean });
      readonly is_active: boolean;
      add(child: Widget): void;
      set_titlebar(bar: Widget): void;
      set_icon_list(pictures: GdkPixbuf.Pixbuf[]): void;
      set_skip_taskbar_hint(skip: boolean): void;
      set_transient_for(parent: Window): void;
      set_modal(modal: boolean): void;
      set_destroy_with_parent(follow: boolean): void;
      /**
       * The mask says which fields of the geometry are meant, so a limit left out of it is lifted.
       */
      set_geometry_hints(widget: Widget | null, geometry: Gdk.Geometry, mask: number): void;
      set_position(position: number): void;
      get_position(): [x: number, y: number];
      get_size(): [width: number, height: number];
      move(x: number, y: number): void;
      resize(width: number, height: number): void;
      present_with_time(time: number): void;
      set_startup_id(id: string): void;
      /**
       * A request to the window manager, like maximize and fullscreen. The state changes later or
       * not at all, so get_state right after the call can still show the old one.
       */
      iconify(): void;
      deiconify(): void;
      maximize(): void;
      unmaximize(): void;
      fullscreen(): void;
      unfullscreen(): void;
      /**
       * Hands the pressed button over to the window manager. The window may therefore never see
       * the release that belongs to the press.
       */
      begin_move_drag(button: number, x: number, y: number, time: number): void;
      begin_resize_drag(edge: number, button: number, x: number, y: number, time: number): void;
    }
    const WindowPosition: { CENTER: number; CENTER_ON_PARENT: number };
    const MessageType: { INFO: number; WARNING: number; ERROR: number; QUESTION: number };
    class MessageDialog extends Window {
      constructor(properties: {
        title: string;
        text: string;
        secondary_text: string;
        message_type: number;
        transient_for: Window | null;
        modal: boolean;
        window_position: number;
      });
      add_button(label: string, response: number): void;
      set_default_response(response: number): void;
      present(): void;
    }
    const FileChooserAction: { SELECT_FOLDER: number; OPEN: number; SAVE: number };
    const ResponseType: { ACCEPT: number };
    class FileFilter {
      static new(): FileFilter;
      set_name(name: string): void;
      add_pattern(pattern: string): void;
    }
    // No widget, so no window keeps it alive: whoever shows it has to hold on to it until the
    // answer has come.
    class FileChooserNative extends GObject.Object {
      static new(
        title: string,
        parent: Window | null,
        action: number,
        acceptLabel: string | null,
        cancelLabel: string | null,
      ): FileChooserNative;
      set_modal(modal: boolean): void;
      set_do_overwrite_confirmation(ask: boolean): void;
      add_filter(filter: FileFilter): void;
      set_current_folder(path: string): void;
      /**
       * A suggestion for SAVE, which need not exist yet; for opening files it is of no use.
       */
      set_current_name(name: string): void;
      get_filename(): string | null;
      show(): void;
      destroy(): void;
    }
    class MenuItem extends Widget {
      static new_with_label(label: string): MenuItem;
      get_child(): Widget;
      set_submenu(menu: Menu): void;
      set_sensitive(enabled: boolean): void;
    }
    class SeparatorMenuItem extends MenuItem {}
    class RadioMenuItem extends MenuItem {
      /**
       * Null begins a new group. Further items pass one of its members, and switching one on
       * switches the others off.
       */
      static new_with_label_from_widget(group: RadioMenuItem | null, label: string): RadioMenuItem;
      get_active(): boolean;
      set_active(active: boolean): void;
    }
    class AccelLabel extends Widget {
      set_accel(key: number, modifiers: number): void;
    }
    class Menu extends Widget {
      append(item: MenuItem): void;
      attach_to_widget(widget: Widget, detach: null): void;
      show_all(): void;
      popup_at_rect(
        window: Gdk.Window,
        rectangle: Gdk.Rectangle,
        from: number,
        to: number,
        trigger: Gdk.Event | null,
      ): void;
    }
    class Clipboard extends GObject.Object {
      static get_default(display: Gdk.Display): Clipboard;
      request_contents(
        target: Gdk.Atom,
        done: (clipboard: Clipboard, data: SelectionData) => void,
      ): void;
      request_text(done: (clipboard: Clipboard, text: string | null) => void): void;
      /**
       * The length counts bytes, not characters; -1 takes the whole text.
       */
      set_text(text: string, length: number): void;
      store(): void;
    }
    interface SelectionData {
      get_data(): Uint8Array | null;
      /** Null for anything but files. */
      get_uris(): string[] | null;
    }
    class Settings extends GObject.Object {
      static get_default(): Settings;
      gtk_theme_name: string | null;
      gtk_enable_animations: boolean;
      gtk_application_prefer_dark_theme: boolean;
    }
    class PrintSettings {
      static new(): PrintSettings;
      set(key: string, value: string): void;
      set_printer(name: string): void;
    }
    const Unit: { MM: number };
    class PageSetup {
      static new(): PageSetup;
      set_top_margin(margin: number, unit: number): void;
      set_bottom_margin(margin: number, unit: number): void;
      set_left_margin(margin: number, unit: number): void;
      set_right_margin(margin: number, unit: number): void;
    }
    function get_major_version(): number;
    function get_minor_version(): number;
    function get_micro_version(): number;
  }
  export default Gtk;
}

declare module "gi://WebKit2?version=4.1" {
  import type Gdk from "gi://Gdk?version=3.0";
  import type Gio from "gi://Gio";
  import type GLib from "gi://GLib";
  import type GObject from "gi://GObject";
  import type Gtk from "gi://Gtk?version=3.0";
  import type JavaScriptCore from "gi://JavaScriptCore?version=4.1";
  import type Soup from "gi://Soup?version=3.0";

  namespace WebKit {
    class WebsiteDataManager {
      constructor(properties: { base_data_directory: string; base_cache_directory: string });
      set_network_proxy_settings(mode: number, settings: NetworkProxySettings): void;
    }
    class NetworkProxySettings {
      static new(proxy: string, ignoredHosts: null): NetworkProxySettings;
    }
    const NetworkProxyMode: { CUSTOM: number };
    class SecurityManager {
      register_uri_scheme_as_secure(scheme: string): void;
      /**
       * Lets pages of other origins send requests to the scheme. Their answers still need the
       * usual CORS headers.
       */
      register_uri_scheme_as_cors_enabled(scheme: string): void;
    }
    class MemoryPressureSettings {
      set_poll_interval(seconds: number): void;
    }
    class WebContext extends GObject.Object {
      constructor(properties: {
        memory_pressure_settings: MemoryPressureSettings;
        website_data_manager: WebsiteDataManager;
        process_swap_on_cross_site_navigation_enabled: boolean;
      });
      get_security_manager(): SecurityManager;
      /**
       * Each request has to be finished with a response or an error, later if need be; until then
       * the page keeps waiting.
       */
      register_uri_scheme(scheme: string, answer: (request: URISchemeRequest) => void): void;
      set_automation_allowed(allowed: boolean): void;
      set_spell_checking_enabled(enabled: boolean): void;
      set_spell_checking_languages(languages: string[]): void;
    }
    class URISchemeRequest {
      get_uri(): string;
      get_http_method(): string | null;
      get_http_body(): Gio.InputStream | null;
      get_web_view(): WebView | null;
      finish_with_response(response: URISchemeResponse): void;
      finish_error(error: GLib.Error): void;
    }
    class URISchemeResponse {
      /**
       * The size is in bytes, or -1 when it isn't known beforehand.
       */
      static new(stream: Gio.InputStream, size: number): URISchemeResponse;
      set_http_headers(headers: Soup.MessageHeaders): void;
      set_status(status: number, reason: string | null): void;
      set_content_type(type: string): void;
    }
    class UserScript {
      static new(
        source: string,
        frames: number,
        time: number,
        allowed: string[] | null,
        blocked: string[] | null,
      ): UserScript;
      /**
       * A world shares the document with the page but not its variables, so the scripts of the
       * page can't see or replace what runs there.
       */
      static new_for_world(
        source: string,
        frames: number,
        time: number,
        world: string,
        allowed: string[] | null,
        blocked: string[] | null,
      ): UserScript;
    }
    const UserContentInjectedFrames: { TOP_FRAME: number };
    const UserScriptInjectionTime: { START: number };
    class UserContentManager extends GObject.Object {
      add_script(script: UserScript): void;
      /**
       * Returns false if the name is already taken in that world. Connect to the signal before
       * registering, or an early message may be lost.
       */
      register_script_message_handler_in_world(name: string, world: string): boolean;
      register_script_message_handler_with_reply(name: string, world: string): boolean;
    }
    class Settings {
      constructor(properties: Record<string, boolean>);
      static get_all_features(): FeatureList;
      set_feature_enabled(feature: Feature, enabled: boolean): void;
      hardware_acceleration_policy: number;
    }
    interface Feature {
      get_identifier(): string;
    }
    interface FeatureList {
      get(index: number): Feature;
      get_length(): number;
    }
    const HardwareAccelerationPolicy: { ON_DEMAND: number; ALWAYS: number; NEVER: number };
    class WebResource extends GObject.Object {
      get_uri(): string;
    }
    class WebInspector extends GObject.Object {
      detach(): void;
      show(): void;
      close(): void;
    }
    class WebView extends Gtk.Widget {
      constructor(properties: {
        web_context: WebContext;
        user_content_manager: UserContentManager;
        is_controlled_by_automation: boolean;
        settings: Settings;
      });
      readonly is_web_process_responsive: boolean;
      load_uri(uri: string): void;
      load_html(content: string, baseUri: string | null): void;
      reload_bypass_cache(): void;
      terminate_web_process(): void;
      get_background_color(): Gdk.RGBA;
      set_background_color(color: Gdk.RGBA): void;
      get_inspector(): WebInspector;
      get_main_resource(): WebResource | null;
      execute_editing_command(command: string): void;
      evaluate_javascript(
        source: string,
        length: number,
        world: string | null,
        sourceUri: null,
        cancellable: null,
        done: Gio.Callback,
      ): void;
      /**
       * Throws what the script threw. The callback runs when the web process answers, so a hanging
       * page holds it up, and that delay is what watchKeysForHangingPage measures.
       */
      evaluate_javascript_finish(result: Gio.AsyncResult): JavaScriptCore.Value;
      /**
       * Takes the body of a function, not an expression: without return the result is undefined.
       * If it returns a promise, the callback comes after that has settled. The values become its
       * named arguments.
       */
      call_async_javascript_function(
        body: string,
        length: number,
        values: GLib.Variant | null,
        world: string | null,
        sourceUri: null,
        cancellable: null,
        done: Gio.Callback | null,
      ): void;
      call_async_javascript_function_finish(result: Gio.AsyncResult): JavaScriptCore.Value;
    }
    class PrintOperation extends GObject.Object {
      static new(view: WebView): PrintOperation;
      set_print_settings(settings: Gtk.PrintSettings): void;
      set_page_setup(setup: Gtk.PageSetup): void;
      print(): void;
    }
    const MAJOR_VERSION: number;
    const MINOR_VERSION: number;
    const MICRO_VERSION: number;
    const LoadEvent: { STARTED: number; COMMITTED: number; FINISHED: number };
    const NetworkError: { CANCELLED: number };
    const PolicyError: { FRAME_LOAD_INTERRUPTED_BY_POLICY_CHANGE: number };
    // Either method settles the decision. It can also be settled after the signal, provided the
    // handler returned true and kept the object.
    class PolicyDecision {
      use(): void;
      ignore(): void;
    }
    class NavigationPolicyDecision extends PolicyDecision {
      get_navigation_action(): { get_request(): { get_uri(): string } };
    }
    class ResponsePolicyDecision extends PolicyDecision {
      get_request(): { get_uri(): string };
      is_main_frame_main_resource(): boolean;
      is_mime_type_supported(): boolean;
    }
    const PolicyDecisionType: { NEW_WINDOW_ACTION: number };
    const PermissionState: { DENIED: number };
    const ScriptDialogType: { BEFORE_UNLOAD_CONFIRM: number };
  }
  export default WebKit;
}
