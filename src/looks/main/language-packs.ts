// Reads the dictionaries of language packs. Each text is checked against the German one that it
// translates; one that fails is left out, so a pack can break no page and bring no script into one.
import { lstatSync, readFileSync, type Stats } from "node:fs";
import { join, resolve, sep } from "node:path";
import { isStrictPlainObject } from "../../basics/common/objects";
import type { LanguageContribution } from "../../plugins/common/records";
import type { LanguagePackRecord } from "../common/packs";

export const MAX_FILE_BYTES = 2 * 1024 * 1024;
export const MAX_ENTRIES = 5000;
export const MAX_TEXT_LENGTH = 4000;
const FILE_KINDS = ["app", "main", "plugins"] as const;
const PLURAL_SUFFIX = /\.(?:zero|one|two|few|many|other)$/;
const TAG = /<\/?[a-z][a-z0-9-]*\s*\/?>/gi;
// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is refused
const CONTROL = /[\x00-\x08\x0b\x0c\x0e-\x1f\x7f]/;

type Texts = Record<string, string>;
/** The texts that the application ships, by kind, each as one flat list. */
export type GermanReferences = Record<(typeof FILE_KINDS)[number], Texts>;

export interface DictionaryCheck {
  entries: Texts;
  dropped: { key: string; reason: string }[];
  total: number;
  accepted: number;
  /** Without plural forms. */
  acceptedBase: number;
  coverage: number;
}

/** A tree of texts as one list, the parts of each key joined by ".". */
export function flattenDictionary(node: unknown, prefix = ""): Texts {
  if (!isStrictPlainObject(node)) return {};
  const entries = Object.entries(node).flatMap(([name, value]): [string, string][] =>
    typeof value === "string"
      ? [[prefix + name, value]]
      : Object.entries(flattenDictionary(value, `${prefix}${name}.`)),
  );
  return Object.fromEntries(entries);
}

export function validateLanguagePack(entries: unknown, reference: Texts): DictionaryCheck {
  const total = Object.keys(reference).length;
  const accepted: [string, string][] = [];
  const dropped: DictionaryCheck["dropped"] = [];
  let acceptedBase = 0;
  const keys = isStrictPlainObject(entries) ? Object.keys(entries) : undefined;
  if (!keys) dropped.push({ key: "", reason: "not-an-object" });
  else if (keys.length > MAX_ENTRIES) dropped.push({ key: "", reason: "too-many-entries" });
  else {
    for (const [key, text] of Object.entries(entries as Record<string, unknown>)) {
      const isBase = Object.hasOwn(reference, key);
      const baseKey = isBase ? key : key.replace(PLURAL_SUFFIX, "");
      const german = Object.hasOwn(reference, baseKey) ? reference[baseKey] : undefined;
      const reason = findFault(text, german, isBase);
      if (reason) {
        dropped.push({ key, reason });
      } else {
        accepted.push([key, text as string]);
        if (isBase) acceptedBase += 1;
      }
    }
  }
  return {
    entries: Object.fromEntries(accepted),
    dropped,
    total,
    accepted: accepted.length,
    acceptedBase,
    coverage: total === 0 ? 0 : Math.min(1, acceptedBase / total),
  };
}

function findFault(text: unknown, german: string | undefined, isBase: boolean): string | undefined {
  if (german === undefined) return "unknown-key";
  if (typeof text !== "string") return "not-text";
  if (text.trim() === "" || text.length > MAX_TEXT_LENGTH) return "bad-length";
  if (CONTROL.test(text)) return "control-characters";
  const [own, wanted] = [placeholdersOf(text), placeholdersOf(german)];
  // A plural form may say "one" instead of the number.
  const isFilled = isBase
    ? own.join() === wanted.join()
    : own.every((placeholder) => wanted.includes(placeholder));
  if (!isFilled) return "placeholders";
  return tagsAllowed(text, german) ? undefined : "html";
}

export function placeholdersOf(text: string): string[] {
  return (text.match(/\{\w+\}/g) ?? []).sort();
}

export function tagsOf(text: string): string[] {
  return (text.match(TAG) ?? []).map((tag) => tag.toLowerCase().replace(/\s/g, ""));
}

/** Only the plain tags of the German text, each at most as often as there. */
function tagsAllowed(text: string, german: string): boolean {
  const [rest, germanRest] = [text.replace(TAG, ""), german.replace(TAG, "")];
  if (/<[a-z/!?]/i.test(rest)) return false;
  if (/[<>]/.test(rest) && !/[<>]/.test(germanRest)) return false;
  const left = tagsOf(german);
  return tagsOf(text).every((tag) => {
    const place = left.indexOf(tag);
    if (place !== -1) left.splice(place, 1);
    return place !== -1;
  });
}

export type LoadedLanguage = { ok: false; error: string } | { ok: true; pack: LanguagePackRecord };

/** Never raises. One file that can't be read and nothing of the language is used. */
export function loadLanguagePack(
  { pluginId, dir }: { pluginId: string; dir: string },
  language: LanguageContribution,
  references: GermanReferences,
): LoadedLanguage {
  const checks = new Map<string, DictionaryCheck>();
  try {
    for (const kind of FILE_KINDS) {
      const file = language.files[kind];
      if (file) checks.set(kind, validateLanguagePack(readPackFile(dir, file), references[kind]));
    }
  } catch (error) {
    const { code, message } = error as NodeJS.ErrnoException;
    return { ok: false, error: code === "ENOENT" ? "missing-file" : message || "unreadable" };
  }
  const app = checks.get("app");
  if (!app) return { ok: false, error: "no-app-dictionary" };
  const { code, label, flag, spellcheck } = language;
  const all = [...checks.values()];
  const entryCount = all.reduce((sum, { acceptedBase }) => sum + acceptedBase, 0);
  const totalCount = FILE_KINDS.reduce(
    (sum, kind) => sum + Object.keys(references[kind]).length,
    0,
  );
  return {
    ok: true,
    pack: {
      pluginId,
      code,
      label,
      flag,
      locale: usableLocale(language),
      spellcheck,
      coverage: totalCount === 0 ? 0 : Math.min(1, entryCount / totalCount),
      droppedCount: all.reduce((sum, { dropped }) => sum + dropped.length, 0),
      entryCount,
      totalCount,
      appEntries: app.entries,
      mainEntries: checks.get("main")?.entries ?? {},
      pluginEntries: checks.get("plugins")?.entries ?? {},
    },
  };
}

/** A tag of the right form can still be none, and every date written with it would raise an error. */
function usableLocale({ locale, code }: LanguageContribution): string {
  const isKnown = (tag: string) => {
    try {
      return Intl.getCanonicalLocales(tag).length > 0;
    } catch {
      return false;
    }
  };
  return [locale, code].find(isKnown) ?? "de-DE";
}

/** The parsed object; the message of an error says why there is none. */
export function readPackFile(pluginDir: string, relativePath: string): unknown {
  const root = resolve(pluginDir);
  const path = resolve(root, relativePath);
  if (!path.startsWith(root + sep)) throw new Error("outside-plugin-folder");
  let status: Stats | undefined;
  let walked = root;
  for (const segment of path.slice(root.length + 1).split(sep)) {
    walked = join(walked, segment);
    status = lstatSync(walked);
    if (status.isSymbolicLink()) throw new Error("symlink");
  }
  if (!status?.isFile()) throw new Error("not-a-file");
  if (status.size > MAX_FILE_BYTES) throw new Error("too-large");
  const value: unknown = JSON.parse(readFileSync(path, "utf8"));
  if (!isStrictPlainObject(value)) throw new Error("not-an-object");
  return value;
}
