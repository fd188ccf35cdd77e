// Holds the languages of all enabled packs, and writes the template for a new one.
import { existsSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { messageOf } from "../../basics/common/errors";
import { makeFolder } from "../../basics/main/make-folder";
import type { MainLanguagePack } from "../../i18n/common/language-pack";
import appTexts from "../../i18n/common/locales/de";
import { DICTIONARIES, tMain } from "../../i18n/main/i18n-main";
import type { LanguageContribution } from "../../plugins/common/records";
import type { LanguagePackRecord } from "../common/packs";
import { flattenDictionary, type GermanReferences, loadLanguagePack } from "./language-packs";

const TEMPLATE_FOLDER = "sprachvorlage";

export interface LanguagePlugin {
  pluginId: string;
  dir: string;
  languages: LanguageContribution[];
}

export interface LanguageService {
  /** Reads everything anew, one reading after the other. */
  refresh(): Promise<LanguagePackRecord[]>;
  /**
   * The result of the last finished refresh, without touching the disk; empty until the first one
   * is through.
   */
  getSnapshot(): LanguagePackRecord[];
}

export function createLanguageService({
  getLanguagePlugins,
  applyMainPacks = () => {},
  loadReferences,
}: {
  /**
   * The order matters: for each language code the first plugin whose pack loads wins.
   */
  getLanguagePlugins(): LanguagePlugin[];
  applyMainPacks?(packs: MainLanguagePack[]): void;
  loadReferences(): GermanReferences;
}): LanguageService {
  let snapshot: LanguagePackRecord[] = [];
  // Loaded when the first pack needs them and then kept for the life of the service, so a refresh
  // without packs never pays for them.
  let references: GermanReferences | undefined;
  // The tail of the queue. Each refresh hangs itself behind it, so two calls never read at the
  // same time and snapshots are replaced in the order of the calls.
  let last: Promise<unknown> = Promise.resolve();

  function readPacks(): LanguagePackRecord[] {
    const packs = new Map<string, LanguagePackRecord>();
    for (const plugin of getLanguagePlugins()) {
      for (const language of plugin.languages) {
        const { code } = language;
        // A code counts as taken only after a successful load, so a broken pack leaves the place
        // open for the next plugin with the same language.
        if (packs.has(code)) continue;
        references ??= loadReferences();
        const loaded = loadLanguagePack(plugin, language, references);
        if (loaded.ok) packs.set(code, loaded.pack);
        else {
          console.warn(
            `[Vrelka Wiki] Sprachpaket "${code}" (${plugin.pluginId}) nicht geladen:`,
            loaded.error,
          );
        }
      }
    }
    return [...packs.values()];
  }

  return {
    getSnapshot: () => snapshot,
    refresh() {
      // The reading starts in a later microtask even when nothing is queued, so getSnapshot()
      // right after the call still gives the former list.
      const turn = last.then(() => {
        try {
          snapshot = readPacks();
        } catch (error) {
          const reason = messageOf(error);
          console.error("[Vrelka Wiki] Sprachpakete konnten nicht gelesen werden:", reason);
          // Failing packs are already dealt with one by one in readPacks, so this covers the rest,
          // such as references that can't be loaded. An empty list then replaces the former
          // languages.
          snapshot = [];
        }
        // Runs after a failure too, so the main process drops its packs together with the
        // snapshot. It stands outside the try: an error raised here rejects the promise of this
        // refresh.
        applyMainPacks(snapshot.map(toMainPack));
        return snapshot;
      });
      // The queue goes on from a promise that can't reject; otherwise one failed refresh would
      // make each later one fail without reading. The caller still gets the rejection through
      // turn.
      last = turn.catch(() => undefined);
      return turn;
    },
  };
}

function toMainPack(pack: LanguagePackRecord): MainLanguagePack {
  const { code, mainEntries, pluginEntries, spellcheck, locale } = pack;
  // With a null spellcheck the property is left out altogether instead of being passed on as null.
  return { code, entries: mainEntries, pluginEntries, locale, ...(spellcheck && { spellcheck }) };
}

/** What translators translate: the very texts that the application ships. */
export function loadGermanReferences(
  defaultPluginsDir: string,
  flattenManifestTexts: (manifest: unknown) => Record<string, string>,
): GermanReferences {
  // All three kinds end up as flat lists with dotted keys, the same form in which a pack's
  // dictionaries are checked.
  return {
    app: flattenDictionary(appTexts),
    main: flattenDictionary(DICTIONARIES.de),
    plugins: loadPluginReferences(defaultPluginsDir, flattenManifestTexts),
  };
}

/**
 * German texts of the default plugins. Those of their pages stand in "i18n.js", which gives one object
 * in the form of JSON a name; it is read as data and never run.
 */
function loadPluginReferences(
  dir: string,
  flattenManifestTexts: (manifest: unknown) => Record<string, string>,
): Record<string, string> {
  const readObject = (path: string): Record<string, unknown> | undefined => {
    try {
      const text = readFileSync(path, "utf8");
      // Takes the span from the first "{" to the last "}", so 'var DICT = {"de":{}};' yields
      // {"de":{}}. Without braces the span is empty, JSON.parse raises an error and the result is
      // undefined. A brace in a comment before or after the object would spoil the span.
      return JSON.parse(text.slice(text.indexOf("{"), text.lastIndexOf("}") + 1));
    } catch {
      return undefined;
    }
  };
  let folders: string[];
  try {
    // Sorted, so the order of the entries doesn't depend on the file system.
    folders = readdirSync(dir).sort();
  } catch {
    // A folder that can't be listed gives no plugin texts, while the app and main references stay
    // usable.
    return {};
  }
  const entries = folders.flatMap((id): [string, string][] => {
    const manifest = readObject(join(dir, id, "plugin.json"));
    // The folder's name must equal the manifest's id, because it becomes the prefix of the keys.
    // Stray files and folders without a readable manifest drop out here as well.
    if (manifest?.id !== id) return [];
    // A plugin without a readable "i18n.js" or without German texts adds nothing here, but its
    // manifest texts still count.
    const own = flattenDictionary(readObject(join(dir, id, "i18n.js"))?.de);
    return [
      ...Object.entries(flattenManifestTexts(manifest)).map(([path, text]): [string, string] => [
        `${id}.manifest.${path}`,
        text,
      ]),
      ...Object.entries(own).map(([key, text]): [string, string] => [`${id}.ui.${key}`, text]),
    ];
  });
  return Object.fromEntries(entries);
}

/**
 * Refuses to touch a folder that is already there, so a translator's work is never overwritten.
 * Errors while writing are not caught and reach the caller.
 */
export function writeTemplate(parentDir: string, references: GermanReferences) {
  const dir = join(parentDir, TEMPLATE_FOLDER);
  if (existsSync(dir)) return { ok: false as const, error: "exists", dir };
  for (const [name, value] of Object.entries(buildTemplateFiles(references))) {
    // The dictionaries lie one level down in "locales", so the parent of each file is made first.
    makeFolder(dirname(join(dir, name)));
    writeFileSync(join(dir, name), `${JSON.stringify(value, null, 2)}\n`);
  }
  const count = (texts: Record<string, string>) => Object.keys(texts).length;
  const { app, main, plugins } = references;
  return {
    ok: true as const,
    dir,
    appCount: count(app),
    mainCount: count(main),
    pluginCount: count(plugins),
  };
}

function buildTemplateFiles(references: GermanReferences): Record<string, unknown> {
  // Compares by code units and not by the rules of a language, so the order is the same on each
  // machine.
  const sorted = (texts: Record<string, string>) =>
    Object.fromEntries(Object.entries(texts).sort(([one], [other]) => (one < other ? -1 : 1)));
  // These paths serve twice, in the manifest and as the names of the files written, so the two
  // can't drift apart.
  const files = {
    app: "locales/app.json",
    main: "locales/main.json",
    plugins: "locales/plugins.json",
  };
  return {
    "plugin.json": {
      id: "sprache-xx",
      name: tMain("err.language.ownName"),
      version: "1.0.0",
      apiVersion: 1,
      description: tMain("err.language.ownDescription"),
      permissions: ["language.provide"],
      contributes: {
        languages: [
          {
            code: "xx",
            label: tMain("err.language.ownLabel"),
            flag: "\u{1F3F3}\uFE0F",
            locale: "xx-XX",
            spellcheck: "xx",
            files,
          },
        ],
      },
    },
    [files.app]: sorted(references.app),
    [files.main]: sorted(references.main),
    [files.plugins]: sorted(references.plugins),
  };
}
