// The pages beneath a window's own page, which leaves a clear hole where one is to be seen. So its
// menus, dialogs and notices lie above them.
import cairo from "gi://cairo";
import Gdk from "gi://Gdk?version=3.0";
import Gtk from "gi://Gtk?version=3.0";
import type WebKit from "gi://WebKit2?version=4.1";
import type { Box, Insets } from "../page/child-views";
import { CHILD_VIEW, type ChildViewNotice, type ChildViewRequest } from "../page/relay-names";
import type { HostOptions } from "../protocol";
import { type ChildView, createChildView } from "./child-view";
import type { HostPage } from "./page";
import { tellPage } from "./relay-world";
import { webProcessOf } from "./web-process";
import { EDGE } from "./window-edges";

export interface HostChildViews {
  /** Goes into the window in place of the page's view. */
  readonly overlay: Gtk.Overlay;
  answer(request: ChildViewRequest): void;
  list(): { address: string; process: number | null }[];
  closeAll(): void;
}

interface Place {
  child: ChildView;
  insets: Insets;
  covered: Box[] | "all";
}

export function createChildViews(
  page: HostPage,
  context: WebKit.WebContext,
  host: HostOptions,
): HostChildViews {
  const children = new Map<string, ChildView>();
  /** The one that is to be seen. */
  let shown: Place | undefined;

  const overlay = new Gtk.Overlay();
  overlay.add_overlay(page.view);
  overlay.set_overlay_pass_through(page.view, true);
  // Tab gets into a view only where the page says so.
  overlay.set_focus_chain([page.view]);
  overlay.connect("get-child-position", (_overlay, view: Gtk.Widget, box: Gdk.Rectangle) => {
    if (view !== shown?.child.view) return false;
    // Always the full height: the engine mirrors the area that it draws anew, and would leave out a
    // part of the page above whenever this view changes. The frame inside keeps to the insets.
    box.x = overlay.get_allocated_width() - shown.insets.right - shown.insets.width;
    box.y = 0;
    box.width = shown.insets.width;
    box.height = overlay.get_allocated_height();
    return true;
  });
  overlay.connect("size-allocate", shareMouse);
  overlay.show();

  const tell = (notice: ChildViewNotice) => tellPage(page.view, CHILD_VIEW, notice);

  function open(key: string, address: string, label: string, awake: boolean): void {
    close(key);
    const child = createChildView({
      context,
      host,
      address,
      awake,
      onReport(report) {
        if (report.kind === "left") page.view.grab_focus();
        tell({ ...report, key });
      },
      onLoaded: showThrough,
      onEnded: () => tell({ key, kind: "ended" }),
    });
    child.tell({ kind: "label", label });
    overlay.add_overlay(child.view);
    overlay.reorder_overlay(child.view, 0);
    children.set(key, child);
  }

  function place(child: ChildView, insets: Insets | null, covered: Box[] | "all"): void {
    if (!insets && shown?.child !== child) return;
    // Keys typed from now on are meant for the page.
    if (child.view.has_focus && (!insets || covered === "all")) page.view.grab_focus();
    if (shown && shown.child !== child) shown.child.view.hide();
    shown = insets ? { child, insets, covered } : undefined;
    child.view.set_visible(insets !== null);
    if (insets) {
      const { top, bottom } = insets;
      child.tell({ kind: "fit", top, bottom, inert: covered === "all" });
    }
    overlay.queue_resize();
    shareMouse();
    showThrough();
  }

  /** Until the view has drawn itself, the page's own ground fills the hole. */
  function showThrough(): void {
    page.setSeeThrough(shown?.child.loaded ?? false);
  }

  /** The page gets the mouse where it covers the view, and everywhere else. */
  function shareMouse(): void {
    const hole = shown && shown.covered !== "all" ? pressable(shown.insets, shown.covered) : null;
    page.view.get_window()?.input_shape_combine_region(hole, 0, 0);
  }

  function pressable(insets: Insets, covered: Box[]): cairo.Region {
    const width = overlay.get_allocated_width();
    const height = overlay.get_allocated_height();
    const region = new cairo.Region();
    region.unionRectangle(new Gdk.Rectangle({ x: 0, y: 0, width, height }));
    const x = width - insets.right - insets.width;
    // Here the window is resized.
    const right = Math.max(insets.right, EDGE);
    const bottom = Math.max(insets.bottom, EDGE);
    const hole = {
      x,
      y: insets.top,
      width: width - right - x,
      height: height - bottom - insets.top,
    };
    region.subtractRectangle(new Gdk.Rectangle(hole));
    for (const box of covered) region.unionRectangle(new Gdk.Rectangle(box));
    return region;
  }

  function close(key: string): void {
    const child = children.get(key);
    if (!child) return;
    place(child, null, []);
    children.delete(key);
    child.close();
  }

  return {
    overlay,
    answer(request) {
      const { kind, key } = request;
      if (kind === "open-view") return open(key, request.address, request.label, request.awake);
      const child = children.get(key);
      // It may have ended while the request was on its way.
      if (!child) return;
      if (kind === "place-view") place(child, request.insets, request.covered);
      if (kind === "label-view") child.tell({ kind: "label", label: request.label });
      if (kind === "post-to-view") child.tell({ kind: "post", text: request.text });
      if (kind === "close-view") close(key);
      if (kind === "focus-view") {
        child.view.grab_focus();
        child.tell({ kind: "focus", from: request.from });
      }
    },
    list: () =>
      [...children.values()].map(({ view, address }) => ({ address, process: webProcessOf(view) })),
    closeAll: () => [...children.keys()].forEach(close),
  };
}
