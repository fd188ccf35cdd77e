// Files that the user drops on a page, and a picture pasted into it. The engine keeps both from the
// page; the host offers them below an address that works once, and only after the drop or the paste.
// What is too long for a message to the page comes to it in the same way.
import Gdk from "gi://Gdk?version=3.0";
import Gio from "gi://Gio";
import GLib from "gi://GLib";
import Gtk from "gi://Gtk?version=3.0";
import type WebKit from "gi://WebKit2?version=4.1";
import type { FileFacts, OfferedFile } from "../page/relay-names";
import { getClipboard, readCopiedFiles } from "./clipboard";
import { leaveGarbage } from "./garbage";

/** First path segment of the offered files. */
export const OFFERS = "~files";

/** A page holds a dropped file in its memory as a whole. */
const LARGEST = 256 << 20;

type Offer = { path: string } | { bytes: Uint8Array };

const offers = new Map<string, Offer>();

export function takeOffer(id: string): Offer | undefined {
  const offer = offers.get(id);
  offers.delete(id);
  return offer;
}

export interface IncomingFiles {
  takeDropped(): OfferedFile[];
  takePasted(): Promise<OfferedFile[]>;
}

/** `onDragged` hears which files the pointer carries over the page; none for any other drag. */
export function followIncomingFiles(
  view: WebKit.WebView,
  onDragged: (files: FileFacts[]) => void,
): IncomingFiles {
  let drag: unknown;
  let dragged: DraggedFile[] = [];
  let dropped: DraggedFile[] = [];

  view.connect(
    "drag-data-received",
    (_view, context: Gdk.DragContext, _x, _y, data: Gtk.SelectionData) => {
      // A page could name any file, also one that it may not read.
      const isOwn = Gtk.drag_get_source_widget(context) !== null;
      const files = isOwn ? [] : (data.get_uris() ?? []).flatMap(readFacts);
      if (context === drag && files.length === 0) return;
      drag = context;
      dragged = files;
      onDragged(files.map(({ name, type }) => ({ name, type })));
    },
  );
  view.connect("drag-drop", () => {
    dropped = dragged;
    return false;
  });

  return {
    takeDropped() {
      const files = dropped;
      dropped = [];
      return files.map(offerFile);
    },
    async takePasted() {
      const bytes = await readPicture();
      if (!bytes) return (await readCopiedFiles()).flatMap(readFacts).map(offerFile);
      return [{ name: "image.png", type: "image/png", address: offer({ bytes }) }];
    },
  };
}

interface DraggedFile extends FileFacts {
  path: string;
}

const offerFile = ({ name, type, path }: DraggedFile): OfferedFile => ({
  name,
  type,
  address: offer({ path }),
});

/** Answers the address. */
export function offer(file: Offer): string {
  const id = GLib.uuid_string_random();
  offers.set(id, file);
  return `/${OFFERS}/${id}`;
}

function readFacts(uri: string): DraggedFile[] {
  const file = Gio.File.new_for_uri(uri);
  const path = file.get_path();
  if (!path) return [];
  const attributes = "standard::type,standard::size,standard::display-name,standard::content-type";
  try {
    const info = file.query_info(attributes, 0, null);
    const fits = info.get_file_type() === Gio.FileType.REGULAR && info.get_size() <= LARGEST;
    const type = Gio.content_type_get_mime_type(info.get_content_type() ?? "") ?? "";
    return fits ? [{ path, name: info.get_display_name(), type }] : [];
  } catch {
    // Gone since, or not readable for us.
    return [];
  }
}

async function readPicture(): Promise<Uint8Array | undefined> {
  const bytes = await new Promise<Uint8Array | null>((resolve) => {
    const png = Gdk.Atom.intern("image/png", false);
    getClipboard().request_contents(png, (_clipboard, data) => {
      const picture = data.get_data();
      resolve(picture);
      leaveGarbage(picture?.length ?? 0);
    });
  });
  return bytes?.length ? bytes : undefined;
}
