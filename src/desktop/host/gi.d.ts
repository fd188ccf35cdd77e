// The few classes of the platform that the host uses, as far as it uses them.
// biome-ignore-all lint/suspicious/noMisleadingInstantiator: this is what the platform calls them.

declare function logError(error: Error, message?: string): void;

declare module "system" {
  export function exit(code: number): never;
  export const versionString: string;
}

declare module "gi://GObject" {
  namespace GObject {
    class Object {
      // biome-ignore lint/suspicious/noExplicitAny: each signal hands over its own arguments.
      connect(signal: string, handler: (...args: any[]) => unknown): number;
      // biome-ignore lint/suspicious/noExplicitAny: each signal hands over its own arguments.
      connect_after(signal: string, handler: (...args: any[]) => unknown): number;
    }
  }
  export default GObject;
}

declare module "gi://GLib" {
  namespace GLib {
    const PRIORITY_DEFAULT: number;
    class Bytes {
      constructor(bytes: Uint8Array);
      get_size(): number;
      toArray(): Uint8Array;
      new_from_bytes(offset: number, length: number): Bytes;
    }
    class Error extends globalThis.Error {
      constructor(domain: unknown, code: number, message: string);
      code: number;
      matches(domain: unknown, code: number): boolean;
    }
    class MainContext {
      static default(): MainContext;
      iteration(mayBlock: boolean): boolean;
    }
    class MainLoop {
      constructor(context: null, running: boolean);
      run(): void;
      quit(): void;
    }
    class Uri {
      static parse(uri: string, flags: number): Uri;
      get_scheme(): string;
      get_host(): string | null;
      get_path(): string;
      get_query(): string | null;
    }
    const UriFlags: { ENCODED: number };
    class Variant {
      constructor(signature: string, value: unknown);
    }
    function file_get_contents(path: string): [boolean, Uint8Array];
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
    type Callback = (source: unknown, result: AsyncResult) => void;
    class InputStream extends GObject.Object {
      read_bytes_async(count: number, priority: number, cancellable: null, done: Callback): void;
      read_bytes_finish(result: AsyncResult): GLib.Bytes;
    }
    class OutputStream extends GObject.Object {
      write_bytes_async(
        bytes: GLib.Bytes,
        priority: number,
        cancellable: null,
        done: Callback,
      ): void;
      write_bytes_finish(result: AsyncResult): number;
    }
    class UnixInputStream extends InputStream {
      constructor(properties: { fd: number; close_fd: boolean });
    }
    class UnixOutputStream extends OutputStream {
      constructor(properties: { fd: number; close_fd: boolean });
    }
    class MemoryInputStream extends InputStream {
      static new_from_bytes(bytes: GLib.Bytes): MemoryInputStream;
    }
    class FileInputStream extends InputStream {
      query_info(attributes: string, cancellable: null): { get_size(): number };
    }
    class File {
      static new_for_path(path: string): File;
      read_async(priority: number, cancellable: null, done: Callback): void;
      read_finish(result: AsyncResult): FileInputStream;
    }
    const IOErrorEnum: { NOT_FOUND: number };
  }
  export default Gio;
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
      static new_string_from_bytes(context: unknown, text: GLib.Bytes): Value;
      get_context(): unknown;
      to_boolean(): boolean;
      to_json(indent: number): string | null;
      to_string(): string;
      to_string_as_bytes(): GLib.Bytes;
    }
  }
  export default JavaScriptCore;
}

declare module "gi://Gdk?version=3.0" {
  import type GObject from "gi://GObject";

  namespace Gdk {
    const BUTTON_PRIMARY: number;
    const CURRENT_TIME: number;
    interface Rectangle {
      x: number;
      y: number;
      width: number;
      height: number;
    }
    class RGBA {
      parse(color: string): boolean;
    }
    class Cursor {
      static new_from_name(display: Display, name: string): Cursor;
    }
    class Display extends GObject.Object {
      static get_default(): Display;
      get_default_seat(): {
        get_pointer(): { get_position(): [screen: unknown, x: number, y: number] };
      };
      get_monitor_at_window(window: Window): Monitor;
    }
    class Monitor extends GObject.Object {
      get_workarea(): Rectangle;
    }
    class Window extends GObject.Object {
      get_state(): number;
      get_cursor(): Cursor | null;
      set_cursor(cursor: Cursor | null): void;
      get_display(): Display;
    }
    interface Event {
      get_coords(): [found: boolean, x: number, y: number];
      get_root_coords(): [found: boolean, x: number, y: number];
      get_button(): [found: boolean, button: number];
      get_time(): number;
    }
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
    class X11Window extends Gdk.Window {}
    function x11_get_server_time(window: X11Window): number;
  }
  export default GdkX11;
}

declare module "gi://Gtk?version=3.0" {
  import type Gdk from "gi://Gdk?version=3.0";
  import type GObject from "gi://GObject";

  namespace Gtk {
    function init_check(argv: null): [boolean, ...unknown[]];
    class Widget extends GObject.Object {
      show(): void;
      hide(): void;
      destroy(): void;
      get_visible(): boolean;
      get_window(): Gdk.Window | null;
      get_allocated_width(): number;
      get_allocated_height(): number;
      set_size_request(width: number, height: number): void;
    }
    class Window extends Widget {
      constructor(properties: { title: string; decorated: boolean; resizable: boolean });
      readonly is_active: boolean;
      add(child: Widget): void;
      set_icon_from_file(path: string): void;
      set_skip_taskbar_hint(skip: boolean): void;
      set_transient_for(parent: Window): void;
      set_modal(modal: boolean): void;
      set_destroy_with_parent(follow: boolean): void;
      set_default_size(width: number, height: number): void;
      set_position(position: number): void;
      get_position(): [x: number, y: number];
      get_size(): [width: number, height: number];
      move(x: number, y: number): void;
      resize(width: number, height: number): void;
      present_with_time(time: number): void;
      iconify(): void;
      deiconify(): void;
      maximize(): void;
      unmaximize(): void;
      fullscreen(): void;
      unfullscreen(): void;
      begin_move_drag(button: number, x: number, y: number, time: number): void;
      begin_resize_drag(edge: number, button: number, x: number, y: number, time: number): void;
    }
    const WindowPosition: { CENTER: number };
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
    }
    class SecurityManager {
      register_uri_scheme_as_secure(scheme: string): void;
      register_uri_scheme_as_cors_enabled(scheme: string): void;
    }
    class WebContext extends GObject.Object {
      static new_with_website_data_manager(manager: WebsiteDataManager): WebContext;
      get_security_manager(): SecurityManager;
      register_uri_scheme(scheme: string, answer: (request: URISchemeRequest) => void): void;
      set_automation_allowed(allowed: boolean): void;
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
      register_script_message_handler_with_reply(name: string, world: string): boolean;
    }
    class Settings {
      constructor(properties: Record<string, boolean>);
    }
    class WebInspector extends GObject.Object {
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
      reload_bypass_cache(): void;
      set_background_color(color: Gdk.RGBA): void;
      get_inspector(): WebInspector;
      execute_editing_command(command: string): void;
      evaluate_javascript(
        source: string,
        length: number,
        world: string | null,
        sourceUri: null,
        cancellable: null,
        done: Gio.Callback,
      ): void;
      evaluate_javascript_finish(result: Gio.AsyncResult): JavaScriptCore.Value;
      call_async_javascript_function(
        body: string,
        length: number,
        values: GLib.Variant,
        world: string,
        sourceUri: null,
        cancellable: null,
        done: Gio.Callback | null,
      ): void;
    }
    const LoadEvent: { FINISHED: number };
    const NetworkError: { CANCELLED: number };
    const PolicyError: { FRAME_LOAD_INTERRUPTED_BY_POLICY_CHANGE: number };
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
