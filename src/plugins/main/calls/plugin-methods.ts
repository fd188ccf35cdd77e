// Everything that a plugin can ask the back end to do, with the one right that each of it needs. What
// isn't in this table, a plugin can't do.

import { isRecord } from "../../../basics/common/objects";
import { nameOf } from "../../../basics/common/paths";
import { foldTitle } from "../../../editor/common/wikilink-refs";
import { tMain } from "../../../i18n/main/i18n-main";
import { withoutEnding } from "../../../wiki/common/notes";
import type { OpenProject, SearchDocument } from "../../../wiki/common/records";
import type { SettingValues } from "../../common/records";
import { PLUGIN_API_VERSION } from "../installed/manifest";
import { filterVisible, findByPath, isBlocked, normalizeRules } from "./access-rules";
import { badRequest, createNoteQueries, notFound } from "./note-queries";
import {
  type PluginCallContext,
  PluginGateError,
  type PluginMethod,
  type PluginMethodTable,
} from "./plugin-services";
import type { PluginStorage } from "./plugin-storage";

/**
 * In lower case and with the dot, because `sanitizeSaveName` compares them with a lower-cased
 * ending.
 */
export const ALLOWED_SAVE_EXTENSIONS: readonly string[] = Object.freeze([
  ".txt",
  ".md",
  ".html",
  ".csv",
  ".json",
]);
/**
 * Compared with the string's length, so in UTF-16 code units.
 */
export const MAX_NOTE_BODY_CHARS = 5 * 1024 * 1024;
/**
 * In bytes of UTF-8, where an "ä" counts as two.
 */
export const MAX_SAVE_BYTES = 20 * 1024 * 1024;

export interface FileToSave {
  pluginName: string;
  /**
   * Already cleaned by `sanitizeSaveName`, and ends with `extension`.
   */
  suggestedName: string;
  /** With its dot. */
  extension: string;
  content: string;
}

/**
 * May return a value or a promise, since the gate awaits either.
 */
type Call<Result = unknown> = (context: PluginCallContext, params: unknown) => Result;

export interface PluginNetworkMethods {
  fetch: Call;
  stream: Call;
  cancel: Call;
  cancelAll(pluginId: string): number;
}

/**
 * What is left out changes the table. Without `network`, `storage`, `noteCreator` or `planEngine`
 * their methods don't exist, and the gate answers METHOD_UNKNOWN; without `saveFile` the method
 * stays but answers UNAVAILABLE.
 */
export interface MethodServices {
  getCurrentProject(): OpenProject | null | undefined;
  getAppVersion(): string;
  /** The documents are shared and never changed here. Not needed beside `answerAside`. */
  getSearchDocuments?(projectPath: string): Promise<SearchDocument[]>;
  /**
   * In whatever shape they are stored; `normalizeRules` makes sense of them at each call.
   */
  getAccessRules?(projectPath: string): unknown;
  getPluginSettings?(pluginId: string): SettingValues;
  openNote?(relPath: string, pluginId: string): void;
  /** Answers a method that reads notes where that holds up nobody; without it they are read here. */
  answerAside?(method: string, params: unknown): Promise<unknown>;
  /** The plugin never learns the folder. */
  saveFile?(file: FileToSave): Promise<{ saved: boolean; fileName?: string }>;
  network?: PluginNetworkMethods;
  storage?: PluginStorage;
  noteCreator?: { request: Call };
  planEngine?: { propose: Call };
}

/**
 * Builds the table that the gate looks methods up in. The reading thread builds one too, without
 * `answerAside`, and so answers the questions itself. The services taken out here, and
 * `answerAside` below, are fixed from now on, while the others are looked up at each call.
 */
export function createPluginMethods(services: MethodServices): PluginMethodTable {
  const { network, storage, noteCreator, planEngine } = services;

  function openPath(): string {
    const path = services.getCurrentProject()?.path;
    if (path) return path;
    throw new PluginGateError("NO_PROJECT", tMain("err.plugin.noWiki"));
  }
  /** Rules that can't be read end the call: no note is handed out on a guess. */
  const rulesOf = (path: string) => normalizeRules(services.getAccessRules?.(path));
  const documentsOf = async (path: string) => (await services.getSearchDocuments?.(path)) ?? [];
  // The rules are read after the documents have arrived, so a note hidden while they were loading
  // is already left out. The path is taken once, so that both belong to the same wiki.
  const visibleDocs = async () => {
    const path = openPath();
    return filterVisible(await documentsOf(path), rulesOf(path));
  };
  // The queries get no other way to the notes than `visibleDocs`, so none of them has to think of
  // hidden ones.
  const queries = createNoteQueries(visibleDocs);

  // Returns the note as the page sent it, unsaved changes included, but judges it by the stored
  // one too. Without an open wiki or a service for rules there is nothing to judge by, and the
  // note is returned as it is.
  async function getCurrent(params: unknown) {
    const note = normalizeCurrentNote(params);
    const path = services.getCurrentProject()?.path;
    if (path && services.getAccessRules) {
      // The page knows neither the main category nor what a broken head hides.
      const stored = findByPath(await documentsOf(path), note.path);
      const rules = rulesOf(path);
      // Nor does it know at once where its note lies after a move.
      const isUnknown = !stored && Object.values(rules).some((entries) => entries.length > 0);
      // Both versions count: a tag just typed may hide the note before it is saved, and a stored
      // one may be missing from what the page sent.
      const isHidden =
        isBlocked({ ...note, relPath: note.path }, rules) || isBlocked(stored, rules);
      // With at least one rule, a path that finds no note is refused, since nobody can tell what
      // it would hide. With none, it passes, as for a note not listed yet.
      if (isUnknown || isHidden) {
        throw new PluginGateError("NOTE_BLOCKED", tMain("err.plan.noteBlocked"));
      }
    }
    return note;
  }

  // Finds the note without opening it, so that it can run on the reading thread; the entry
  // "notes.open" at the end of the table does the opening. A path goes before a title, which is
  // tried when the path finds nothing.
  async function findNote(params: unknown) {
    const { path, title } = isRecord(params) ? params : {};
    // Blank text counts as not given. `findByTitle` relies on this, as an empty beginning would
    // fit every title.
    const isGiven = (value: unknown): value is string =>
      typeof value === "string" && value.trim() !== "";
    if (!isGiven(path) && !isGiven(title)) throw badRequest(tMain("err.pl.needPathOrTitle"));
    if ([path, title].some((value) => isGiven(value) && value.length > 500)) {
      throw badRequest(tMain("err.pl.badPathOrTitle"));
    }
    const documents = await visibleDocs();
    const found =
      (isGiven(path) && findByPath(documents, path.trim())) ||
      (isGiven(title) && findByTitle(documents, title));
    // Hidden notes were taken out before the search, so they end here like missing ones.
    if (!found) throw notFound();
    return { ok: true, relPath: found.relPath, title: found.title };
  }

  // All checks come before `saveFile`, so the user isn't asked about a file that would then be
  // refused. The plugin's name comes from the gate's context and not from the parameters, so a
  // plugin can't pose as another.
  async function save({ pluginName }: PluginCallContext, params: unknown) {
    if (!services.saveFile) {
      throw new PluginGateError("UNAVAILABLE", tMain("err.pl.saveUnavailable"));
    }
    if (!isRecord(params)) throw badRequest(tMain("err.plugin.badRequest"));
    const { name, extension } = sanitizeSaveName(params.suggestedName);
    const { content } = params;
    if (typeof content !== "string") throw badRequest(tMain("err.pl.contentText"));
    if (Buffer.byteLength(content) > MAX_SAVE_BYTES) {
      throw new PluginGateError("TOO_LARGE", tMain("err.pl.fileTooLarge"));
    }
    const file = { pluginName, suggestedName: name, extension, content };
    const { saved, fileName } = await services.saveFile(file);
    // Built anew from two fields, so anything else that `saveFile` might return doesn't reach the
    // plugin.
    return saved ? { saved, fileName: String(fileName) } : { saved: false };
  }

  // Keeps its place in the plugin's queue until the answer is there, whereas the gate frees the
  // place of a patient one as soon as its handler has returned a promise.
  const method = (permission: string | null, handler: Call): PluginMethod => ({
    permission,
    handler,
  });
  /** For what waits for the user or for a server. */
  const patient = (permission: string, handler: Call): PluginMethod => ({
    permission,
    handler,
    isPatient: true,
  });
  // The keys serve twice: as the methods' names in the table and as what `answerAside` is asked
  // for. A question added here gets the right "notes.read" and goes aside without further work.
  const questions: Record<string, (params: unknown) => unknown> = {
    "notes.getCurrent": getCurrent,
    "notes.search": queries.search,
    "notes.read": queries.read,
    "notes.open": findNote,
    "notes.getBacklinks": queries.getBacklinks,
    "notes.getBrokenLinks": queries.getBrokenLinks,
    "notes.suggestLinkTargets": queries.suggestLinkTargets,
    "notes.getTasks": queries.getTasks,
    "notes.list": queries.list,
  };
  // Without a service of that name the question is answered on the spot from the list above.
  const { answerAside = (name: string, params: unknown) => questions[name]?.(params) } = services;
  const noteMethods = Object.keys(questions).map((name) => [
    name,
    method("notes.read", (_context, params) => answerAside(name, params)),
  ]);

  // Later entries win. "notes.open" must therefore stay below the spread of `noteMethods`, whose
  // entry of the same name would find the note but not open it.
  return {
    ...(network && {
      "network.fetch": patient("network", network.fetch),
      "network.stream": patient("network", network.stream),
      "network.cancel": method("network", network.cancel),
      "network.cancelAll": method("network", ({ pluginId }) => ({
        cancelled: network.cancelAll(pluginId),
      })),
    }),
    ...(storage && {
      "storage.get": method("storage", storage.get),
      "storage.set": method("storage", storage.set),
      "storage.remove": method("storage", storage.remove),
    }),
    ...(noteCreator && { "notes.create": patient("notes.create", noteCreator.request) }),
    ...(planEngine && { "plan.propose": patient("notes.update", planEngine.propose) }),
    "app.getInfo": method(null, ({ pluginId }) => ({
      appVersion: services.getAppVersion(),
      apiVersion: PLUGIN_API_VERSION,
      pluginId,
    })),
    "settings.get": method(
      "ui.settings",
      ({ pluginId }) => services.getPluginSettings?.(pluginId) ?? {},
    ),
    "files.save": patient("files.save", save),
    ...Object.fromEntries(noteMethods),
    "notes.open": method("notes.read", async ({ pluginId }, params) => {
      // A refusal is thrown here, before anything opens. The path handed on is that of the note
      // found, not the text the plugin sent.
      const found = (await answerAside("notes.open", params)) as { relPath: string };
      services.openNote?.(found.relPath, pluginId);
      return found;
    }),
  };
}

/**
 * Path, title and category are empty when the page left them out.
 */
export interface CurrentNote {
  path: string;
  title: string;
  category: string;
  tags: string[];
  body: string;
}

/** The host puts the editor's note in place of whatever the plugin sent. */
export function normalizeCurrentNote(params: unknown): CurrentNote {
  const note = isRecord(params) ? params.note : undefined;
  if (!isRecord(note)) throw new PluginGateError("NO_NOTE", tMain("err.plan.noNoteOpen"));
  const { body } = note;
  if (typeof body !== "string" || body.length > MAX_NOTE_BODY_CHARS) {
    throw new PluginGateError("TOO_LARGE", tMain("err.pl.noteTooLarge"));
  }
  // Too many tags refuse the note, while a single unfit one is merely dropped below: ["a", 5]
  // becomes ["a"].
  const tags: unknown[] = Array.isArray(note.tags) ? note.tags : [];
  if (tags.length > 100) throw badRequest(tMain("err.pl.tooManyTags"));
  const path = textField(note.path, 2000, tMain("err.pl.fieldPath"));
  const title = textField(note.title, 500, tMain("err.pl.fieldTitle"));
  const category = textField(note.category, 200, tMain("err.pl.fieldCategory"));
  const isTag = (tag: unknown): tag is string => typeof tag === "string" && tag.length <= 100;
  // Lists the fields one by one, so whatever else the page sent along is left behind.
  return { path, title, category, tags: tags.filter(isTag), body };
}

/** Only the last part of the name, without what a file system refuses. */
export function sanitizeSaveName(value: unknown): { name: string; extension: string } {
  const bad = () => badRequest(tMain("err.pl.badFileName"));
  // The limit applies to the whole text, folders included, before it is cut.
  if (typeof value !== "string" || value.trim() === "" || value.length > 150) throw bad();
  // Both kinds of slash separate, whatever the platform: "../../etc/x.txt" gives "x.txt". Spaces
  // go before the leading dots, or " .hidden.md" would keep its dot.
  const name = (value.split(/[\\/]/).at(-1) ?? "")
    // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is replaced
    .replace(/[\x00-\x1f:*?"<>|]/g, "_")
    .trim()
    .replace(/^\.+/, "");
  // As leading dots are gone by now, ".md" has become "md", has no ending and is refused.
  const dot = name.lastIndexOf(".");
  const extension = dot === -1 ? "" : name.slice(dot).toLowerCase();
  if (!ALLOWED_SAVE_EXTENSIONS.includes(extension)) {
    throw badRequest(
      tMain("err.pl.allowedExtensions", { list: ALLOWED_SAVE_EXTENSIONS.join(", ") }),
    );
  }
  // Trimmed again, because removing dots can bare a space: ". .txt" becomes " .txt", whose stem is
  // empty.
  const stem = name.slice(0, dot).trim();
  if (!stem) throw bad();
  // The ending is the lower-cased one, so "Bericht.TXT" becomes "Bericht.txt".
  return { name: stem + extension, extension };
}

/**
 * A missing field becomes empty text, but null is refused like any other wrong type. Text that is
 * too long is refused and not cut.
 */
function textField(value: unknown, max: number, label: string): string {
  if (value === undefined) return "";
  if (typeof value === "string" && value.length <= max) return value;
  throw badRequest(tMain("err.pl.fieldInvalid", { label }));
}

/** The first words of a title are enough. */
function findByTitle(documents: SearchDocument[], title: string): SearchDocument | undefined {
  const wanted = foldTitle(title);
  // A note goes by its title and by its file name, which may differ.
  const namesOf = ({ title: own, relPath }: SearchDocument) => [
    foldTitle(own),
    foldTitle(withoutEnding(nameOf(relPath))),
  ];
  // The whole list is searched for an exact name first. A note named "Ros" thus wins over a
  // "Rosen" that stands before it. Of several that merely begin so, the first in the list is
  // taken.
  return (
    documents.find((document) => namesOf(document).includes(wanted)) ??
    documents.find((document) => namesOf(document).some((name) => name.startsWith(wanted)))
  );
}
