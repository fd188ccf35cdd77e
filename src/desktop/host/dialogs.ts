// Native file dialogs and message boxes.
import GLib from "gi://GLib";
import Gtk from "gi://Gtk?version=3.0";
import type { FileDialogOptions, MessageOptions } from "../desktop";

type FileKind = "folder" | "open" | "save";
type Filters = NonNullable<FileDialogOptions["filters"]>;

/** Nothing else holds these: the next collection of garbage would close them under the user's eyes. */
const openChoosers = new Set<object>();

const ACTIONS = {
  folder: Gtk.FileChooserAction.SELECT_FOLDER,
  open: Gtk.FileChooserAction.OPEN,
  save: Gtk.FileChooserAction.SAVE,
};

/**
 * Settles with null for every response but ACCEPT. Folders and files to open come back as chosen;
 * a path to save may gain an ending first, and then the same dialog can be shown a second time
 * before the promise settles.
 */
export function chooseFile(
  kind: FileKind,
  options: Omit<FileDialogOptions, "parent">,
  parent: Gtk.Window | null,
): Promise<string | null> {
  const { title, confirmLabel, defaultPath, filters = [] } = options;
  const chooser = Gtk.FileChooserNative.new(
    title,
    parent,
    ACTIONS[kind],
    confirmLabel ?? null,
    null,
  );
  chooser.set_modal(true);
  chooser.set_do_overwrite_confirmation(true);
  for (const filter of filters) chooser.add_filter(createFilter(filter));
  // Without a folder it would begin in the one from which the application was started.
  if (kind === "save") chooser.set_current_folder(documentsFolder());
  // Comes after the documents folder so that a path with a folder of its own replaces it, while a
  // bare name such as "notes.txt" keeps it.
  if (defaultPath) setStart(chooser, kind, defaultPath);

  return new Promise((resolve) => {
    chooser.connect("response", (_chooser, response: number) => {
      const path = response === Gtk.ResponseType.ACCEPT ? chooser.get_filename() : null;
      const named = path && kind === "save" ? addExtension(path, filters) : path;
      // With a filter for "png", a typed "plan" becomes "plan.png". If that exists, the dialog
      // returns with the full name in it; accepted again, the name already fits, so `named` equals
      // `path` and this branch is passed over.
      if (named && named !== path && GLib.file_test(named, GLib.FileTest.EXISTS)) {
        // The dialog has only asked about the name without its ending.
        chooser.set_current_name(GLib.path_get_basename(named));
        // Not within its own signal, where the dialog is still about to close.
        setTimeout(() => chooser.show());
        return;
      }
      // Let go only here, at the final answer: a chooser that is shown again must stay held.
      openChoosers.delete(chooser);
      chooser.destroy();
      resolve(named);
    });
    openChoosers.add(chooser);
    chooser.show();
  });
}

export function showMessage(
  options: Omit<MessageOptions, "parent">,
  parent: Gtk.Window | null,
): Promise<number> {
  const { kind = "info", buttons, defaultId = 0, cancelId = 0 } = options;
  const dialog = new Gtk.MessageDialog({
    title: options.title,
    text: options.message,
    secondary_text: options.detail ?? "",
    message_type: MESSAGE_TYPES[kind],
    transient_for: parent,
    modal: true,
    window_position: parent ? Gtk.WindowPosition.CENTER_ON_PARENT : Gtk.WindowPosition.CENTER,
  });
  // The index of a button is its response id, so `defaultId` and `cancelId` count from 0 in the
  // order of `buttons`.
  for (const [index, label] of buttons.entries()) dialog.add_button(label, index);
  dialog.set_default_response(defaultId);
  return new Promise((resolve) => {
    dialog.connect("response", (_dialog, response: number) => {
      dialog.destroy();
      // GTK's own responses, such as closing the window with Escape, are negative and count as
      // `cancelId`.
      resolve(response >= 0 ? response : cancelId);
    });
    dialog.present();
  });
}

const MESSAGE_TYPES = {
  info: Gtk.MessageType.INFO,
  warning: Gtk.MessageType.WARNING,
  error: Gtk.MessageType.ERROR,
  question: Gtk.MessageType.QUESTION,
};

function createFilter({ name, extensions }: Filters[number]): Gtk.FileFilter {
  const filter = Gtk.FileFilter.new();
  filter.set_name(name);
  for (const extension of extensions) {
    // Patterns tell capitals from small letters; the ending of a file may have either.
    const letters = extension.replace(/[a-z]/gi, (letter) => {
      return `[${letter.toLowerCase()}${letter.toUpperCase()}]`;
    });
    // "mp3" gives "*.[mM][pP]3": only letters get a pair.
    filter.add_pattern(extension === "*" ? "*" : `*.${letters}`);
  }
  return filter;
}

const documentsFolder = (): string =>
  GLib.get_user_special_dir(GLib.UserDirectory.DIRECTORY_DOCUMENTS) ?? GLib.get_home_dir();

/**
 * An existing folder is opened as it is, even when saving. Otherwise the last part of the path
 * counts as a file name, which is filled in for "save" alone.
 */
function setStart(chooser: Gtk.FileChooserNative, kind: FileKind, path: string): void {
  if (GLib.file_test(path, GLib.FileTest.IS_DIR)) {
    chooser.set_current_folder(path);
    return;
  }
  if (path.includes("/")) chooser.set_current_folder(GLib.path_get_dirname(path));
  if (kind === "save") chooser.set_current_name(GLib.path_get_basename(path));
}

/**
 * The first extension of all filters is the one added, whichever filter the user has picked. With
 * "png" and "jpg", "a.JPG" stays, and "a.txt" becomes "a.txt.png". A "*" anywhere, or no
 * extensions at all, leaves the path alone.
 */
function addExtension(path: string, filters: Filters): string {
  const extensions = filters.flatMap((filter) => filter.extensions);
  const [first] = extensions;
  const lower = path.toLowerCase();
  const fits = extensions.some((one) => one === "*" || lower.endsWith(`.${one.toLowerCase()}`));
  return first && !fits ? `${path}.${first}` : path;
}
