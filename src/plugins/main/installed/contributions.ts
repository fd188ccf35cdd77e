// What a plugin brings along for the interface, as its description lists it: commands, panels, languages and
// designs. An entry with a fault is left out, and the fault named.
import { isRecord, ownValue } from "../../../basics/common/objects";
import { tMain } from "../../../i18n/main/i18n-main";
import { PLUGIN_ID_PATTERN } from "../../common/plugin-id";
import type {
  CommandContribution,
  CommandPlace,
  DesignContribution,
  DesignLayout,
  LanguageContribution,
  PanelContribution,
} from "../../common/records";
import { shownName, shownText } from "../../common/shown-text";

const MAX_COMMANDS = 10;
const MAX_PANELS = 5;
const MAX_LANGUAGES = 5;
const MAX_DESIGNS = 5;
const MAX_DESIGN_PREVIEWS = 12;
/**
 * Two to 32 characters, so "calm" passes while "c" and "Calm" don't.
 */
const DESIGN_ID = /^[a-z][a-z0-9-]{1,31}$/;
/**
 * "fr" and "pt-BR" pass; "FR" doesn't, since the first part must be in small letters.
 */
const LANGUAGE_CODE = /^[a-z]{2,3}(?:-[A-Za-z0-9]{2,8})?$/;
/**
 * Allows one part more than a language code, as in "zh-Hant-TW", so whatever is a valid code is a
 * valid locale too.
 */
const LOCALE = /^[a-z]{2,3}(?:-[A-Za-z0-9]{2,8}){0,2}$/;
/**
 * The group catches the last ending, which isFile compares with those allowed: "a.min.css" gives
 * "css". The first character can be neither a slash nor a dot, which rules out absolute paths.
 * Endings in capitals don't match.
 */
const FILE = /^[A-Za-z0-9][A-Za-z0-9._/-]{0,98}\.([a-z]+)$/;
const IMAGE_ENDINGS = ["png", "jpg", "jpeg", "webp"];
const IMAGE_LIST = ".png, .jpg, .webp";
const COMMAND_PLACES: readonly CommandPlace[] = Object.freeze([
  "export",
  "menu",
  "palette",
  "editor-toolbar",
]);
const DESIGN_LAYOUTS: readonly DesignLayout[] = Object.freeze([
  "sidebar-left",
  "sidebar-right",
  "sidebar-top",
  "sidebar-hidden",
]);
/** Both are built into the application. */
const RESERVED_LANGUAGE_CODES: readonly string[] = Object.freeze(["de", "en"]);

type RawRecord = Record<string, unknown>;

/**
 * `errors` belongs to the caller and is added to in place. The readers return just the accepted
 * entries, so a caller must look at both.
 */
interface Section {
  contributes: unknown;
  permissions: string[];
  errors: string[];
}

export function readCommands(section: Section): CommandContribution[] {
  return readSection(section, {
    name: "commands",
    max: MAX_COMMANDS,
    badList: tMain("err.pl.mfCommands", { max: MAX_COMMANDS }),
    permission: "ui.command",
    missingPermission: tMain("err.pl.mfCommandsPermission"),
    label: (index) => tMain("err.pl.mfCommandLabel", { n: index + 1 }),
    read(entry, label, taken) {
      // `name` is split off here so that it doesn't end up in the accepted entry.
      const { name, ...base } = readTitled(entry, label, taken);
      // Leaving the field out means the menu, but an empty list is refused.
      const where = entry.where === undefined ? ["menu"] : entry.where;
      const isPlace = (place: unknown) => COMMAND_PLACES.includes(place as CommandPlace);
      if (!Array.isArray(where) || where.length === 0 || !where.every(isPlace)) {
        return refuse(
          tMain("err.pl.mfBadWhere", { label: name, places: COMMAND_PLACES.join(", ") }),
        );
      }
      // The set drops repeated places and keeps the order of their first mention: palette, menu,
      // palette becomes palette, menu.
      return { ...base, where: [...new Set<CommandPlace>(where)] };
    },
  });
}

export function readPanels(section: Section): PanelContribution[] {
  return readSection(section, {
    name: "panels",
    max: MAX_PANELS,
    badList: tMain("err.pl.mfPanels", { max: MAX_PANELS }),
    permission: "ui.panel",
    missingPermission: tMain("err.pl.mfPanelsPermission"),
    label: (index) => tMain("err.pl.mfPanelLabel", { n: index + 1 }),
    read(entry, label, taken) {
      const { name, ...base } = readTitled(entry, label, taken);
      const page = entry.page === undefined ? "panel.html" : entry.page;
      // isFile already refuses ".." and doubled slashes. The check of the parts goes further and
      // refuses hidden folders and files, such as "a/.b/c.html".
      if (
        !isFile(page, ["html"]) ||
        page.split("/").some((part) => !part || part.startsWith("."))
      ) {
        return refuse(tMain("err.pl.mfBadPage", { label: name }));
      }
      return { ...base, page };
    },
  });
}

/** What commands and panels have in common. `name` is for messages. */
function readTitled(entry: RawRecord, label: string, taken: Set<string>) {
  // The identifier has to be read first, because the messages of the later checks name it.
  const id = readId(
    entry.id,
    PLUGIN_ID_PATTERN,
    label,
    taken,
    tMain("err.pl.mfBadEntryId", { label }),
  );
  const name = `${label} (${id})`;
  const title = readLabel(entry.title, 60, tMain("err.pl.mfBadTitle", { label: name }));
  return { name, id, title, description: readDescription(entry, name) };
}

export function readLanguages(section: Section): LanguageContribution[] {
  return readSection(section, {
    name: "languages",
    max: MAX_LANGUAGES,
    badList: tMain("err.pl.mfLanguages", { max: MAX_LANGUAGES }),
    permission: "language.provide",
    missingPermission: tMain("err.pl.mfLanguagesPermission"),
    label: (index) => `contributes.languages[${index}]`,
    read(entry, label, taken) {
      const { code } = entry;
      if (!matches(code, LANGUAGE_CODE)) return refuse(tMain("err.pl.mfBadCode", { label }));
      // Compared as a whole, and after the pattern has ruled out capitals, so "DE" is refused one
      // line earlier.
      if (RESERVED_LANGUAGE_CODES.includes(code)) {
        return refuse(tMain("err.pl.mfReservedCode", { label }));
      }
      if (taken.has(code)) return refuse(tMain("err.pl.mfDuplicateCode", { label, code }));
      // Noted before the remaining checks, so a second entry with this code is a duplicate even if
      // this one is refused further down.
      taken.add(code);
      const name = { label: `${label} (${code})` };
      const ownName = readLabel(
        shownName(entry.label),
        40,
        tMain("err.pl.mfBadLanguageLabel", name),
      );
      // The limit counts UTF-16 units before trimming. A flag emoji made of two regional letters
      // takes four of the eight.
      const flag = entry.flag === undefined ? "" : entry.flag;
      if (typeof flag !== "string" || flag.length > 8) {
        return refuse(tMain("err.pl.mfBadFlag", name));
      }
      const locale = entry.locale === undefined ? code : entry.locale;
      if (!matches(locale, LOCALE)) return refuse(tMain("err.pl.mfBadLocale", name));
      // Null stands for a field left out. A null written in the description is refused, because it
      // is not undefined and doesn't match the pattern. That is also why the cast below holds.
      const spellcheck = entry.spellcheck === undefined ? null : entry.spellcheck;
      if (entry.spellcheck !== undefined && !matches(spellcheck, LOCALE)) {
        return refuse(tMain("err.pl.mfBadSpellcheck", name));
      }
      return {
        code,
        label: ownName,
        flag: flag.trim(),
        locale,
        spellcheck: spellcheck as string | null,
        files: readLanguageFiles(entry.files, name),
      };
    },
  });
}

/**
 * One unknown key or bad file name refuses the whole language, not just that file. "main" and
 * "plugins" may be missing, "app" may not.
 */
function readLanguageFiles(files: unknown, name: { label: string }): LanguageContribution["files"] {
  if (!isRecord(files)) return refuse(tMain("err.pl.mfFilesMissing", name));
  const accepted: Record<string, string> = {};
  for (const [key, file] of Object.entries(files)) {
    if (!["app", "main", "plugins"].includes(key)) {
      return refuse(tMain("err.pl.mfUnknownFileKind", { ...name, key }));
    }
    if (!isFile(file, ["json"])) return refuse(tMain("err.pl.mfBadFileName", { ...name, key }));
    accepted[key] = file;
  }
  // Taking `app` out and testing it lets the result have it as a required field, which the loosely
  // typed record can't promise.
  const { app, ...others } = accepted;
  return app ? { app, ...others } : refuse(tMain("err.pl.mfAppFileMissing", name));
}

export function readDesigns(section: Section): DesignContribution[] {
  return readSection(section, {
    name: "designs",
    max: MAX_DESIGNS,
    badList: tMain("err.pl.mfDesigns", { max: MAX_DESIGNS }),
    permission: "design.provide",
    missingPermission: tMain("err.pl.mfDesignsPermission"),
    label: (index) => `contributes.designs[${index}]`,
    read(entry, label, taken) {
      const id = readId(
        entry.id,
        DESIGN_ID,
        label,
        taken,
        tMain("err.pl.mfBadDesignId", { label }),
      );
      const name = { label: `${label} (${id})` };
      // Ends in refuse and so doesn't return; the `return` before its calls lets the compiler
      // narrow the types of the checked values.
      const badFile = (key: string, ext: string) =>
        refuse(tMain("err.pl.mfBadDesignFile", { ...name, key, ext }));
      const ownName = readLabel(shownName(entry.label), 40, tMain("err.pl.mfBadDesignLabel", name));
      const description = readDescription(entry, name.label);
      const layout = entry.layout === undefined ? "sidebar-left" : entry.layout;
      if (!DESIGN_LAYOUTS.includes(layout as DesignLayout)) {
        return refuse(
          tMain("err.pl.mfBadDesignLayout", { ...name, layouts: DESIGN_LAYOUTS.join(", ") }),
        );
      }
      // The default applies to a missing field alone. A null for the previews is no list and is
      // refused below.
      const { css, thumb, previews = [] } = entry;
      // Tested apart from the file name, so that a missing style sheet gets a message of its own.
      if (css === undefined) return refuse(tMain("err.pl.mfDesignFileMissing", name));
      if (!isFile(css, ["css"])) return badFile("css", ".css");
      const isImage = (file: unknown): file is string => isFile(file, IMAGE_ENDINGS);
      if (thumb !== undefined && !isImage(thumb)) return badFile("thumb", IMAGE_LIST);
      if (!Array.isArray(previews) || previews.length > MAX_DESIGN_PREVIEWS) {
        return refuse(tMain("err.pl.mfDesignPreviews", { ...name, max: MAX_DESIGN_PREVIEWS }));
      }
      if (!previews.every(isImage)) return badFile("previews", IMAGE_LIST);
      return {
        id,
        label: ownName,
        description,
        layout: layout as DesignLayout,
        css,
        thumb: thumb ?? previews[0] ?? null,
        previews,
      };
    },
  });
}

/** An identifier counts as taken also when its entry fails a later check. */
function readId(
  id: unknown,
  pattern: RegExp,
  label: string,
  taken: Set<string>,
  message: string,
): string {
  // A malformed identifier is refused before it can be noted as taken.
  if (!matches(id, pattern)) return refuse(message);
  if (taken.has(id)) return refuse(tMain("err.pl.mfDuplicateId", { label, id }));
  taken.add(id);
  return id;
}

/**
 * The length is measured on what shownText returns, not on the raw value, and a text with nothing
 * left is refused.
 */
function readLabel(value: unknown, max: number, message: string): string {
  const text = shownText(value);
  return text && text.length <= max ? text : refuse(message);
}

/**
 * Unlike a label, a description may be missing or empty, and its length is measured before
 * cleaning: 200 characters pass, 201 are refused, even if cleaning would shorten them.
 */
function readDescription({ description }: RawRecord, label: string): string {
  if (description === undefined) return "";
  return typeof description === "string" && description.length <= 200
    ? shownText(description)
    : refuse(tMain("err.pl.mfBadEntryDescription", { label }));
}

/**
 * The patterns passed in must not carry the g flag, or `test` would remember its position from one
 * call to the next.
 */
function matches(value: unknown, pattern: RegExp): value is string {
  return typeof value === "string" && pattern.test(value);
}

/** A file below the plugin's folder, with one of the endings. */
function isFile(value: unknown, endings: readonly string[]): value is string {
  // A value that FILE doesn't match yields "", which is in none of the lists of endings. FILE by
  // itself lets "a/../b.css" through, hence the look at the parts; "a..b.css" stays allowed.
  return (
    typeof value === "string" &&
    endings.includes(FILE.exec(value)?.[1] ?? "") &&
    !value.includes("//") &&
    !value.split("/").includes("..")
  );
}

/** Raised by the checks of one entry, which is then left out. */
class EntryError extends Error {}

/**
 * The return type `never` lets a call stand where a value is expected, and makes the compiler
 * treat the code after it as unreachable.
 */
function refuse(message: string): never {
  throw new EntryError(message);
}

/**
 * The frame around all four kinds of entry. A list that is malformed or too long is dropped as a
 * whole, whereas a faulty entry costs just itself. The readers signal a fault by throwing through
 * refuse; the loop turns that into a message and goes on.
 */
function readSection<Entry>(
  { contributes, permissions, errors }: Section,
  rules: {
    name: string;
    max: number;
    badList: string;
    permission: string;
    missingPermission: string;
    label(index: number): string;
    /** Entries before this one have taken the identifiers in `taken`. */
    read(entry: RawRecord, label: string, taken: Set<string>): Entry;
  },
): Entry[] {
  const entries = ownValue(contributes, rules.name);
  // A section left out is no fault, so nothing is reported.
  if (entries === undefined) return [];
  if (!Array.isArray(entries) || entries.length > rules.max) {
    errors.push(rules.badList);
    return [];
  }
  // Shared by the entries of one section, so a command and a panel may have the same identifier.
  const taken = new Set<string>();
  const accepted: Entry[] = [];
  for (const [index, entry] of entries.entries()) {
    const label = rules.label(index);
    try {
      if (!isRecord(entry)) refuse(tMain("err.pl.mfNotObject", { label }));
      accepted.push(rules.read(entry, label, taken));
    } catch (error) {
      // Anything but a refusal is a fault in the program and must not pass for one in the plugin's
      // description.
      if (!(error instanceof EntryError)) throw error;
      errors.push(error.message);
    }
  }
  // Reported once for the section, and not when every entry was refused, since those already have
  // their messages. The entries are returned all the same; the added error is what tells the
  // caller.
  if (accepted.length > 0 && !permissions.includes(rules.permission)) {
    errors.push(rules.missingPermission);
  }
  return accepted;
}
