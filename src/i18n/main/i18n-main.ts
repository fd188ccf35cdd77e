// Translates every text that arises in the back end, and holds the back end's language.
import { messageOf } from "../../basics/common/errors";
import {
  groupPluginTexts,
  type MainLanguagePack,
  NO_PLUGIN_TEXTS,
  type PluginTextGroup,
  type PluginTexts,
  textEntries,
} from "../common/language-pack";
import {
  type CheckedKey,
  fillPlaceholders,
  findMessage,
  type KeyOf,
  type MessageParameters,
  type MessageTable,
} from "../common/messages";
import de from "./locales/de";
import en from "./locales/en";

export type MainMessageKey = KeyOf<typeof de>;

export const DICTIONARIES = { de, en };
const TABLES = new Map<string, MessageTable>(Object.entries(DICTIONARIES));
const DEFAULT_LANGUAGE = "de";
const SPELLCHECK_LANGUAGES = new Map([
  ["de", "de"],
  ["en", "en-GB"],
]);

interface InstalledPack {
  entries: Map<string, string>;
  pluginTexts: Record<PluginTextGroup, Map<string, PluginTexts>>;
  spellcheck: string | undefined;
  locale: string | undefined;
}

let currentLanguage = DEFAULT_LANGUAGE;
let packs = new Map<string, InstalledPack>();
const listeners = new Set<(language: string) => void>();

/** The text in the current language, else in German, else the key itself. */
export function tMain<Key extends string>(
  key: CheckedKey<Key, MainMessageKey>,
  parameters?: MessageParameters,
): string {
  const text =
    packs.get(currentLanguage)?.entries.get(key) ??
    findMessage(TABLES.get(currentLanguage), key) ??
    findMessage(de, key);
  return text === undefined ? key : fillPlaceholders(text, parameters);
}

export function getMainLanguage(): string {
  return currentLanguage;
}

/** A language that is neither built in nor installed gives German. */
export function setMainLanguage(language: string): string {
  const next = isSupportedLanguage(language) ? language : DEFAULT_LANGUAGE;
  if (next !== currentLanguage) {
    currentLanguage = next;
    notifyListeners();
  }
  return currentLanguage;
}

/** The listener also runs when the texts of the current language pack changed. */
export function onMainLanguageChange(listener: (language: string) => void): () => void {
  listeners.add(listener);
  return () => {
    listeners.delete(listener);
  };
}

export function isSupportedLanguage(language: unknown): language is string {
  return typeof language === "string" && (TABLES.has(language) || packs.has(language));
}

/** Replaces all installed packs. German takes over when the current language is gone. */
export function setLanguagePacks(list: readonly MainLanguagePack[]): string {
  packs = new Map();
  for (const pack of Array.isArray(list) ? list : []) {
    if (typeof pack?.code !== "string" || TABLES.has(pack.code)) continue;
    packs.set(pack.code, {
      entries: textEntries(pack.entries),
      pluginTexts: {
        manifest: groupPluginTexts(pack.pluginEntries, "manifest"),
        ui: groupPluginTexts(pack.pluginEntries, "ui"),
      },
      spellcheck: typeof pack.spellcheck === "string" ? pack.spellcheck : undefined,
      locale: typeof pack.locale === "string" ? pack.locale : undefined,
    });
  }
  if (!isSupportedLanguage(currentLanguage)) return setMainLanguage(DEFAULT_LANGUAGE);
  if (packs.has(currentLanguage)) notifyListeners();
  return currentLanguage;
}

/** What the current language pack says in place of a plugin's own texts. */
export function getPluginTexts(pluginId: string, group: PluginTextGroup): PluginTexts {
  return packs.get(currentLanguage)?.pluginTexts[group]?.get(pluginId) ?? NO_PLUGIN_TEXTS;
}

export function getSpellcheckLanguage(language = currentLanguage): string {
  const pack = packs.get(language);
  if (pack) return pack.spellcheck || pack.locale || language;
  return SPELLCHECK_LANGUAGES.get(language) ?? DEFAULT_LANGUAGE;
}

/** What another thread needs to say the same as this one. */
export interface SpokenLanguage {
  code: string;
  pack: InstalledPack | undefined;
}

export function describeLanguage(): SpokenLanguage {
  return { code: currentLanguage, pack: packs.get(currentLanguage) };
}

export function speakLanguage({ code, pack }: SpokenLanguage): void {
  packs = new Map(pack && [[code, pack]]);
  currentLanguage = code;
}

function notifyListeners(): void {
  for (const listener of listeners) {
    try {
      listener(currentLanguage);
    } catch (error) {
      console.error("[Vrelka Wiki] Sprachwechsel-Beobachter fehlgeschlagen:", messageOf(error));
    }
  }
}
