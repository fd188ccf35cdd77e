// The texts of a plugin's description in the language of the interface. Each may be written once, or
// by language, and a language pack may translate it under its dotted path ("commands.open.title").
import { isRecord, ownValue } from "../../../basics/common/objects";

type RawRecord = Record<string, unknown>;
type VisitText = (path: string, value: unknown) => unknown;

/** Anything but a record of languages comes back as it is. */
export function resolveLocalizedText(value: unknown, language: string): unknown {
  if (!isRecord(value)) return value;
  for (const name of [language, "de", "en", ...Object.keys(value)]) {
    const text = ownValue(value, name);
    if (isText(text)) return text;
  }
  return value;
}

/** A copy in which every display text is one text. Pack texts never replace German or English. */
export function localizeManifest(
  manifest: unknown,
  language: string,
  packTexts: Readonly<Record<string, string>> | null,
): unknown {
  const translations = language === "de" || language === "en" ? null : packTexts;
  return mapManifestTexts(manifest, (path, value) => {
    const translated = ownValue(translations, path);
    return isText(translated) ? translated : resolveLocalizedText(value, language);
  });
}

/** The German texts by their path, for translators. */
export function flattenManifestTexts(manifest: unknown): Record<string, string> {
  const texts: [string, string][] = [];
  mapManifestTexts(manifest, (path, value) => {
    const text = resolveLocalizedText(value, "de");
    if (isText(text)) texts.push([path, text]);
    return value;
  });
  return Object.fromEntries(texts);
}

function mapManifestTexts(manifest: unknown, visit: VisitText): unknown {
  if (!isRecord(manifest)) return manifest;
  const copy = mapTexts(manifest, "", ["name", "description"], visit);
  if (!isRecord(manifest.contributes)) return copy;
  const contributes = { ...manifest.contributes };
  for (const section of ["commands", "panels"]) {
    mapSection(contributes, section, (entry) =>
      mapTexts(entry, `${section}.${nameOf(entry.id)}.`, ["title", "description"], visit),
    );
  }
  mapSection(contributes, "settings", (entry) => {
    const path = `settings.${nameOf(entry.key)}.`;
    const setting = mapTexts(entry, path, ["label", "description"], visit);
    mapSection(setting, "options", (option) => {
      const label = visit(`${path}options.${nameOf(option.value)}`, option.label);
      return label === undefined ? option : { ...option, label };
    });
    return setting;
  });
  return { ...copy, contributes };
}

function mapTexts(record: RawRecord, path: string, names: string[], visit: VisitText): RawRecord {
  const copy = { ...record };
  for (const name of names) {
    const text = visit(path + name, record[name]);
    if (text !== undefined) copy[name] = text;
  }
  return copy;
}

function mapSection(owner: RawRecord, name: string, map: (entry: RawRecord) => RawRecord): void {
  const entries = ownValue(owner, name);
  if (Array.isArray(entries)) {
    owner[name] = entries.map((entry: unknown) => (isRecord(entry) ? map(entry) : entry));
  }
}

/** Not everything in a foreign file can be turned into a text. */
function nameOf(value: unknown): string {
  return typeof value === "string" ? value : "";
}

function isText(value: unknown): value is string {
  return typeof value === "string" && value.trim() !== "";
}
