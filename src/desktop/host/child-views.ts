// The pages beneath a window's own page, which leaves a clear hole where one is to be seen. So its
// menus, dialogs and notices lie above them.
import cairo from "gi://cairo";
import Gdk from "gi://Gdk?version=3.0";
import Gtk from "gi://Gtk?version=3.0";
import WebKit from "gi://WebKit2?version=4.1";
import type { Box, Insets } from "../page/child-views";
import {
  CHILD_VIEW,
  type ChildViewNotice,
  type ChildViewRequest,
  REDRAWN,
} from "../page/relay-names";
import { join } from "../pipe";
import type { HostOptions } from "../protocol";
import { type ChildView, createChildView } from "./child-view";
import { leaveGarbage } from "./garbage";
import { offer } from "./incoming-files";
import type { HostPage } from "./page";
import { tellPage } from "./relay-world";
import { toWindowPixels } from "./text-scale";
import { webProcessOf } from "./web-process";
import { EDGE } from "./window-edges";

export interface HostChildViews {
  /** Goes into the window in place of the page's view. */
  readonly overlay: Gtk.Overlay;
  answer(request: ChildViewRequest): unknown;
  list(): { address: string; process: number | null }[];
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
  /** Called with every new one. */
  onCreated: (view: Gtk.Widget) => void,
): HostChildViews {
  const children = new Map<string, ChildView>();
  const ground = page.view.get_background_color();
  /** The one that is to be seen. */
  let shown: Place | undefined;
  let drawsApart = false;
  /** By so much, 0 or 1, the page is higher than the window. */
  let excess = 0;
  let isRedrawing = false;
  let settling: ReturnType<typeof setTimeout> | undefined;

  const overlay = new Gtk.Overlay();
  overlay.add_overlay(page.view);
  overlay.set_overlay_pass_through(page.view, true);
  // Tab gets into a view only where the page says so.
  overlay.set_focus_chain([page.view]);
  overlay.connect("get-child-position", (_overlay, view: Gtk.Widget, box: Gdk.Rectangle) => {
    box.y = 0;
    if (view === page.view) {
      box.x = 0;
      box.width = overlay.get_allocated_width();
      box.height = overlay.get_allocated_height() + excess;
      return true;
    }
    if (view !== shown?.child.view) return false;
    // Always the full height: the engine mirrors the area that it draws anew, and would leave out a
    // part of the page above whenever this view changes. The frame inside keeps to the insets.
    box.x = overlay.get_allocated_width() - shown.insets.right - shown.insets.width;
    box.width = shown.insets.width;
    box.height = overlay.get_allocated_height();
    return true;
  });
  overlay.connect("size-allocate", () => {
    isRedrawing = false;
    shareMouse();
  });
  overlay.connect("destroy", closeAll);
  page.view.connect("load-changed", (_view, event) => {
    // Whoever opened them is gone.
    if (event === WebKit.LoadEvent.COMMITTED) closeAll();
  });
  overlay.show();

  const tell = (notice: ChildViewNotice) => tellPage(page.view, CHILD_VIEW, notice);

  function open(key: string, address: string, label: string, awake: boolean): void {
    close(key);
    const child = createChildView({
      context,
      host,
      address,
      awake,
      ground,
      onReport(report, beginnings) {
        if (report.kind === "left") page.view.grab_focus();
        if (report.kind !== "message" || beginnings.length === 0) return tell({ ...report, key });
        const { text, params, size } = report;
        const bytes = join([...beginnings, new TextEncoder().encode(params)]);
        tell({ key, kind: "long-message", text, address: offer({ bytes }), size });
        leaveGarbage(bytes.length);
      },
      onEnded: () => tell({ key, kind: "ended" }),
    });
    onCreated(child.view);
    child.tell({ kind: "label", label });
    overlay.add_overlay(child.view);
    overlay.reorder_overlay(child.view, 0);
    children.set(key, child);
    shareTime();
  }

  function shareTime(): void {
    for (const child of children.values()) child.tell({ kind: "share", pages: children.size });
  }

  function place(child: ChildView, insets: Insets | null, covered: Box[] | "all"): void {
    if (!insets && shown?.child !== child) return;
    // Keys typed from now on are meant for the page.
    if (child.view.has_focus && (!insets || covered === "all")) page.view.grab_focus();
    if (shown && shown.child !== child) shown.child.view.hide();
    shown = insets
      ? {
          child,
          insets: toWindowPixels(insets),
          covered: covered === "all" ? covered : covered.map(toWindowPixels),
        }
      : undefined;
    if (shown) drawApart();
    page.view.set_background_color(shown ? CLEAR : ground);
    child.view.set_visible(insets !== null);
    if (insets) {
      const { top, bottom } = insets;
      child.tell({ kind: "fit", top, bottom, inert: covered === "all" });
    }
    setExcess(shown ? excess : 0);
    shareMouse();
  }

  /**
   * Draws the page on a sheet of its own, which is then laid over the view. Otherwise its clear parts
   * come out black, but for a page that a graphics card draws. It stays so: the page is clear for a
   * moment longer than the view is there.
   */
  function drawApart(): void {
    if (drawsApart) return;
    drawsApart = true;
    overlay.connect("draw", (_overlay, window: cairo.Context) => {
      if (shown) overlay.propagate_draw(shown.child.view, window);
      window.pushGroup();
      overlay.propagate_draw(page.view, window);
      window.popGroupToSource();
      window.paint();
      window.$dispose();
      return true;
    });
  }

  /**
   * The engine lays clear parts over what it has drawn there before, so shadows grow darker each time;
   * for another height it begins anew. Once more when all has settled.
   */
  function redraw(): void {
    beginAnew();
    clearTimeout(settling);
    settling = setTimeout(beginAnew, SETTLE_TIME);
  }

  function beginAnew(): void {
    if (isRedrawing || !shown) return;
    isRedrawing = true;
    setExcess(1 - excess);
  }

  function setExcess(next: number): void {
    if (next !== excess) tellPage(page.view, REDRAWN, null);
    excess = next;
    overlay.queue_resize();
  }

  /** The page gets the mouse everywhere but in the part of the hole that it leaves free. */
  function shareMouse(): void {
    const region = new cairo.Region();
    region.unionRectangle(new Gdk.Rectangle(EVERYWHERE));
    if (shown && shown.covered !== "all") {
      region.subtractRectangle(new Gdk.Rectangle(holeOf(shown.insets)));
      for (const box of shown.covered) region.unionRectangle(new Gdk.Rectangle(box));
    }
    page.view.get_window()?.input_shape_combine_region(region, 0, 0);
  }

  function holeOf(insets: Insets): Box {
    const x = overlay.get_allocated_width() - insets.right - insets.width;
    // At its edges the window is resized, over a view too.
    const right = Math.max(insets.right, EDGE);
    const bottom = Math.max(insets.bottom, EDGE);
    return {
      x,
      y: insets.top,
      width: overlay.get_allocated_width() - right - x,
      height: overlay.get_allocated_height() - bottom - insets.top,
    };
  }

  function close(key: string): void {
    const child = children.get(key);
    if (!child) return;
    place(child, null, []);
    children.delete(key);
    child.close();
    shareTime();
  }

  function closeAll(): void {
    for (const key of [...children.keys()]) close(key);
  }

  return {
    overlay,
    answer(request) {
      if (request.kind === "redraw") return redraw();
      const { kind, key } = request;
      if (kind === "open-view") return open(key, request.address, request.label, request.awake);
      const child = children.get(key);
      // It may have ended while the request was on its way.
      if (!child) return;
      if (kind === "place-view") place(child, request.insets, request.covered);
      if (kind === "label-view") child.tell({ kind: "label", label: request.label });
      if (kind === "post-to-view") {
        child.tell({ kind: "post", text: request.text, isLast: request.isLast });
      }
      if (kind === "close-view") close(key);
      if (kind === "has-focus") return hasFocus(child.view);
      if (kind === "focus-view") {
        child.view.grab_focus();
        child.tell({ kind: "focus", from: request.from });
      }
    },
    list: () =>
      [...children.values()].map(({ view, address }) => ({ address, process: webProcessOf(view) })),
  };
}

/** A dialog that has just closed gives the window its focus back a moment later. */
async function hasFocus(view: Gtk.Widget): Promise<boolean> {
  const end = Date.now() + SETTLE_TIME;
  while (view.is_focus && !view.has_focus && Date.now() < end) {
    await new Promise((resolve) => setTimeout(resolve, 20));
  }
  return view.has_focus;
}

const SETTLE_TIME = 300;

const CLEAR = new Gdk.RGBA({ red: 0, green: 0, blue: 0, alpha: 0 });

/** Larger than any window. */
const EVERYWHERE: Box = { x: 0, y: 0, width: 1 << 15, height: 1 << 15 };
