// What an installed language pack hands to the two translation engines, and the texts in it that
// belong to plugins.

/** A pack's texts for the back end. */
export interface MainLanguagePack {
  code: string;
  /** Full dotted key to text. */
  entries: Record<string, string>;
  /** Keys are a plugin identifier, ".manifest." or ".ui.", and the plugin's own key. */
  pluginEntries?: Record<string, string>;
  spellcheck?: string;
  locale?: string;
}

/** A pack's texts for the pages. */
export interface PageLanguagePack {
  code: string;
  label?: string;
  flag?: string;
  locale?: string;
  appEntries: Record<string, string>;
  pluginEntries?: Record<string, string>;
}

export type PluginTexts = Readonly<Record<string, string>>;

export type PluginTextGroup = "manifest" | "ui";

export const NO_PLUGIN_TEXTS: PluginTexts = Object.freeze(Object.create(null));

const PLUGIN_KEY = /^([a-z][a-z0-9-]{1,47})\.(manifest|ui)\.(.+)$/;

/** The texts of one group by plugin identifier; entries with other keys are left out. */
export function groupPluginTexts(
  pluginEntries: unknown,
  group: PluginTextGroup,
): Map<string, PluginTexts> {
  const plugins = new Map<string, Record<string, string>>();
  for (const [key, text] of textEntries(pluginEntries)) {
    const [, pluginId, itsGroup, ownKey] = PLUGIN_KEY.exec(key) ?? [];
    if (!pluginId || !ownKey || itsGroup !== group) continue;
    const texts = plugins.get(pluginId) ?? Object.create(null);
    texts[ownKey] = text;
    plugins.set(pluginId, texts);
  }
  return plugins;
}

/** The entries of a record whose values are texts; none when `value` is no record. */
export function textEntries(value: unknown): Map<string, string> {
  const entries = value && typeof value === "object" ? Object.entries(value) : [];
  return new Map(
    entries.filter((entry): entry is [string, string] => typeof entry[1] === "string"),
  );
}
