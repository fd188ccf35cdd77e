// The spell checker. Its dictionaries are known by the files that bring them.
import GLib from "gi://GLib";
import type WebKit from "gi://WebKit2?version=4.1";
import { listNames } from "./files";

const FOLDERS = [
  "/usr/share/hunspell",
  "/usr/share/myspell",
  "/usr/share/myspell/dicts",
  `${GLib.get_user_config_dir()}/enchant/hunspell`,
];

/** Languages in the form "de-DE". */
export function listDictionaries(): string[] {
  const languages = new Set<string>();
  for (const name of FOLDERS.flatMap(listNames)) {
    const language = /^([a-z]{2,3}(_[A-Z]{2})?)\.dic$/.exec(name)?.[1];
    if (language) languages.add(language.replace("_", "-"));
  }
  return [...languages].sort();
}

export function setSpellCheckLanguages(context: WebKit.WebContext, languages: string[]): void {
  context.set_spell_checking_languages(languages.map((language) => language.replace("-", "_")));
}
