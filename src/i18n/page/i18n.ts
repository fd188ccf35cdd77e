// Translates the texts of a page, and holds the page's language.
import {
  groupPluginTexts,
  NO_PLUGIN_TEXTS,
  type PageLanguagePack,
  type PluginTexts,
  textEntries,
} from "../common/language-pack";
import de from "../common/locales/de";
import en from "../common/locales/en";
import {
  type CheckedKey,
  fillPlaceholders,
  findMessage,
  type KeyOf,
  type MessageParameters,
  type MessageTable,
} from "../common/messages";

export type MessageKey = KeyOf<typeof de>;

export interface Language {
  code: string;
  label: string;
  flag: string;
  isPack?: true;
}

declare global {
  interface DocumentEventMap {
    /** After every choice of a language, and when the texts of the current pack changed. */
    "vrelka-wiki:language-changed": CustomEvent<{ language: string }>;
  }
}

export const DICTIONARIES = { de, en };
const TABLES = new Map<string, MessageTable>(Object.entries(DICTIONARIES));
const DEFAULT_LANGUAGE = "de";
const SUPPORTED: readonly Language[] = [
  { code: "de", label: "Deutsch", flag: "🇩🇪" },
  { code: "en", label: "English", flag: "🇬🇧" },
];
const STORAGE_KEY = "vk-language";

interface RegisteredLanguagePack {
  flat: Map<string, string>;
  label: string;
  flag: string;
  locale: string | undefined;
  pluginUi: Map<string, PluginTexts>;
}

let currentLanguage = DEFAULT_LANGUAGE;
let packs = new Map<string, RegisteredLanguagePack>();

/**
 * The text in the current language, else in German, else the key itself. It may come from a
 * downloaded language pack: escape it before it enters markup.
 */
export function t<Key extends string>(
  key: CheckedKey<Key, MessageKey>,
  parameters?: MessageParameters,
): string {
  const count = parameters?.count;
  if (typeof count === "number") return tp(key, count, parameters);
  const text = resolveKey(key);
  return text === undefined ? key : fillPlaceholders(text, parameters);
}

/** Like `t`, with the plural form for `count` where a language pack has one. */
export function tp(key: string, count: number, parameters?: MessageParameters): string {
  for (const candidate of [`${key}.${pluralCategory(count)}`, `${key}.other`, key]) {
    const text = resolveKey(candidate);
    if (text !== undefined) return fillPlaceholders(text, { ...parameters, count });
  }
  return key;
}

/** The lines of a text that marks its line breaks with `<br>`. Escape each before joining them. */
export function tLines<Key extends string>(key: CheckedKey<Key, MessageKey>): string[] {
  return t<string>(key).split("<br>");
}

/** Number and word, for example "3 Notizen". */
export function countLabel(
  count: number | string,
  singular: string,
  plural: string,
  language = currentLanguage,
): string {
  return `${count} ${pluralWord(count, singular, plural, language)}`;
}

export function pluralWord(
  count: number | string,
  singular: string,
  plural: string,
  language = currentLanguage,
): string {
  const amount = Number(count);
  const zeroIsSingular = /^fr(-|$)/i.test(language);
  return amount === 1 || (amount === 0 && zeroIsSingular) ? singular : plural;
}

export function getLanguage(): string {
  return currentLanguage;
}

/** Locale for dates, numbers and plural forms. */
export function getDateLocale(): string {
  const pack = packs.get(currentLanguage);
  if (pack) return pack.locale ?? currentLanguage;
  return currentLanguage === "en" ? "en-GB" : "de-DE";
}

export function getSupportedLanguages(): Language[] {
  const installed = [...packs].map(
    ([code, { label, flag }]): Language => ({ code, label, flag, isPack: true }),
  );
  return [...SUPPORTED.map((language) => ({ ...language })), ...installed];
}

/** Call `registerLanguagePacks` first, so that the language of a pack is known. */
export function initI18n(preferred?: unknown): string {
  return setLanguage(isSupported(preferred) ? preferred : readStoredLanguage());
}

/** An unknown language gives German. Listeners are told every time, also without a change. */
export function setLanguage(language: unknown): string {
  currentLanguage = isSupported(language) ? language : DEFAULT_LANGUAGE;
  if (typeof document !== "undefined") {
    document.documentElement.lang = currentLanguage;
    applyI18n();
  }
  storeLanguage(currentLanguage);
  announceLanguage();
  return currentLanguage;
}

/** Replaces all packs. `removedActive` tells that German took over from a pack that is gone. */
export function registerLanguagePacks(list: readonly PageLanguagePack[]): {
  removedActive: boolean;
} {
  packs = new Map();
  for (const pack of Array.isArray(list) ? list : []) {
    if (typeof pack?.code !== "string" || TABLES.has(pack.code)) continue;
    packs.set(pack.code, {
      flat: textEntries(pack.appEntries),
      label: pack.label || pack.code,
      flag: pack.flag || "",
      locale: typeof pack.locale === "string" ? pack.locale : undefined,
      pluginUi: groupPluginTexts(pack.pluginEntries, "ui"),
    });
  }
  if (!isSupported(currentLanguage)) {
    setLanguage(DEFAULT_LANGUAGE);
    return { removedActive: true };
  }
  if (packs.has(currentLanguage) && typeof document !== "undefined") {
    applyI18n();
    announceLanguage();
  }
  return { removedActive: false };
}

/** What the current language pack says in place of a plugin's own interface texts. */
export function getPluginUiTexts(pluginId: string): PluginTexts {
  return packs.get(currentLanguage)?.pluginUi.get(pluginId) ?? NO_PLUGIN_TEXTS;
}

/** Fills the elements below `root` that name their texts in `data-i18n` attributes. */
export function applyI18n(root: ParentNode = document): void {
  fillMarked(root, "data-i18n", (element, text) => {
    element.textContent = text;
  });
  fillMarked(root, "data-i18n-title", (element, text) => element.setAttribute("title", text));
  fillMarked(root, "data-i18n-aria", (element, text) => element.setAttribute("aria-label", text));
  fillMarked(root, "data-i18n-placeholder", (element, text) =>
    element.setAttribute("placeholder", text),
  );
}

function fillMarked(
  root: ParentNode,
  attribute: string,
  fill: (element: Element, text: string) => void,
): void {
  for (const element of root.querySelectorAll(`[${attribute}]`)) {
    fill(element, t(element.getAttribute(attribute) ?? ""));
  }
}

function resolveKey(key: string): string | undefined {
  return (
    packs.get(currentLanguage)?.flat.get(key) ??
    findMessage(TABLES.get(currentLanguage), key) ??
    findMessage(de, key)
  );
}

function pluralCategory(count: number): string {
  // German and English need no rules, and loading them takes as long as drawing a page.
  if (!packs.has(currentLanguage)) return count === 1 ? "one" : "other";
  try {
    return new Intl.PluralRules(getDateLocale()).select(count);
  } catch {
    return count === 1 ? "one" : "other";
  }
}

function isSupported(language: unknown): language is string {
  return typeof language === "string" && (TABLES.has(language) || packs.has(language));
}

function announceLanguage(): void {
  if (typeof document === "undefined") return;
  document.dispatchEvent(
    new CustomEvent("vrelka-wiki:language-changed", { detail: { language: currentLanguage } }),
  );
}

// Without local storage the choice lasts as long as the page.

function readStoredLanguage(): string | null {
  try {
    return localStorage.getItem(STORAGE_KEY);
  } catch {
    return null;
  }
}

function storeLanguage(language: string): void {
  try {
    localStorage.setItem(STORAGE_KEY, language);
  } catch {}
}
