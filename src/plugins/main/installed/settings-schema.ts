// The settings that a plugin declares, and which values the user may give them.

import { isRecord, ownValue } from "../../../basics/common/objects";
import { tMain } from "../../../i18n/main/i18n-main";
import type { PluginSettingField, SettingValue, SettingValues } from "../../common/records";
import { shownText } from "../../common/shown-text";

/**
 * A longer list is refused as a whole, not cut down to the first 20.
 */
export const MAX_SETTINGS = 20;
export const MAX_OPTIONS = 20;
/**
 * Named in the error for an unknown type. A new type also needs a branch in normalizeField and a
 * case in coerceValue.
 */
export const SETTING_TYPES = Object.freeze(["toggle", "text", "select", "number"]);

const MAX_TEXT_LENGTH = 500;
/**
 * Applies when the plugin names no maxLength; the 500 above is the most it may ask for.
 */
const DEFAULT_TEXT_MAX_LENGTH = 200;
/** Switches of the application, which no plugin may offer under a label of its own. */
const RESERVED_KEYS = ["keepRunning", "quickTaskEdits"];
/**
 * One to 40 characters, starting with a small letter. Without underscores, a name like __proto__
 * cannot become a key.
 */
const KEY = /^[a-z][A-Za-z0-9]{0,39}$/;
const OPTION_VALUE = /^[A-Za-z0-9][A-Za-z0-9._-]{0,59}$/;
// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is refused
const REFUSED_CHARACTERS = /[\x00-\x08\x0a-\x1f\x7f]/;

/**
 * The error is a translated message, ready to be shown or put inside a longer one.
 */
type Coerced = { ok: true; value: SettingValue } | { ok: false; error: string };

/** Every message that is added makes the whole description invalid. */
export function validateSettingsSchema(
  contributes: unknown,
  permissions: readonly string[],
  errors: string[],
): PluginSettingField[] {
  // A missing list is fine and means no settings, while null is not undefined and is reported as a
  // bad list.
  const entries = ownValue(contributes, "settings");
  if (entries === undefined) return [];
  if (!Array.isArray(entries) || entries.length > MAX_SETTINGS) {
    errors.push(tMain("err.pl.setBadList", { max: MAX_SETTINGS }));
    return [];
  }
  const fields: PluginSettingField[] = [];
  // Every entry is examined even after a bad one, so the author of a plugin sees one message for
  // each faulty entry. Numbers in the messages start at 1.
  entries.forEach((entry: unknown, index) => {
    const n = index + 1;
    const field = normalizeField(entry, tMain("err.pl.setLabel", { n }), errors);
    if (!field) return;
    const { key } = field;
    // The application's switches are stored in the same object as the plugin's values, so a
    // declared field with such a key would read and write them.
    if (RESERVED_KEYS.includes(key)) errors.push(tMain("err.pl.setReservedKey", { n, key }));
    else if (fields.some((other) => other.key === key)) {
      errors.push(tMain("err.pl.setDuplicate", { n, key }));
    } else fields.push(field);
  });
  // Looks only at fields that passed; if none did, the messages already added are enough.
  if (fields.length > 0 && !permissions.includes("ui.settings")) {
    errors.push(tMain("err.pl.setNeedsPermission"));
  }
  // May be just part of the list when errors were added, so the caller has to look at errors
  // before using it.
  return fields;
}

/**
 * Checks but converts nothing: the text "5" is no number here. Undefined is refused for every
 * type, which is how resolveValues and setSetting recognise a value that was never stored.
 */
export function coerceValue(field: PluginSettingField, value: unknown): Coerced {
  switch (field.type) {
    case "toggle":
      return typeof value === "boolean" ? accept(value) : refuse(tMain("err.pl.setExpectSwitch"));
    case "text":
      if (typeof value !== "string") return refuse(tMain("err.pl.setExpectText"));
      if (value.length > field.maxLength) {
        return refuse(tMain("err.pl.setTextTooLong", { max: field.maxLength }));
      }
      // A tab is allowed, while line breaks and the other control characters in the pattern are
      // refused.
      return REFUSED_CHARACTERS.test(value)
        ? refuse(tMain("err.pl.setTextBadChars"))
        : accept(value);
    case "select":
      return typeof value === "string" && field.options.some((option) => option.value === value)
        ? accept(value)
        : refuse(tMain("err.pl.setNotInChoice"));
    case "number": {
      if (!isFiniteNumber(value)) return refuse(tMain("err.pl.setExpectNumber"));
      const { min, max, step } = field;
      if (value < min || value > max) return refuse(tMain("err.pl.setNumberRange", { min, max }));
      // 0.3 is not exactly three steps of 0.1.
      const steps = (value - min) / step;
      // Steps count from min, not from zero: with min 1 and step 2, 3 fits, but 4 is one and a
      // half steps away. With min 0 and step 0.1, 0.3 gives about 2.9999999999999996 steps, which
      // the tolerance lets through, while 0.25 gives 2.5 and is refused.
      return Math.abs(steps - Math.round(steps)) <= 1e-9
        ? accept(value)
        : refuse(tMain("err.pl.setNumberStep", { step }));
    }
    default:
      return refuse(tMain("err.pl.setUnknownType"));
  }
}

/** One value for each field: the stored one as long as it still fits, else the default. */
export function resolveValues(
  fields: readonly PluginSettingField[],
  stored: unknown,
): SettingValues {
  return Object.fromEntries(
    fields.map((field) => {
      // A misfit is replaced only in the answer, and the store stays as it is. A stored size of 12
      // with a maximum of 9 and no declared default reads as the minimum.
      const value = coerceValue(field, ownValue(stored, field.key));
      return [field.key, value.ok ? value.value : field.default];
    }),
  );
}

/**
 * Returns undefined exactly when it has added a message, and stops at the first problem of an
 * entry. The field is put together from known properties, so extra ones in the manifest do not get
 * through.
 */
function normalizeField(
  entry: unknown,
  label: string,
  errors: string[],
): PluginSettingField | undefined {
  const fail = (message: string) => {
    errors.push(message);
    return undefined;
  };
  if (!isRecord(entry)) return fail(tMain("err.pl.setNotObject", { label }));
  const { key } = entry;
  if (typeof key !== "string" || !KEY.test(key)) return fail(tMain("err.pl.setBadKey", { label }));
  const name = `${label} (${key})`;
  const text = shownText(entry.label);
  if (!isLabel(text)) return fail(tMain("err.pl.setBadLabel", { name }));
  const description = entry.description === undefined ? "" : entry.description;
  // The length is measured on the raw text, whereas the label above is measured after shownText.
  if (typeof description !== "string" || description.length > 200) {
    return fail(tMain("err.pl.setBadDescription", { name }));
  }
  const base = { key, label: text, description: shownText(description) };

  // Each branch sets a default of its own, so every field has one even if the plugin names none:
  // false, empty text, the first option or the minimum.
  let field: PluginSettingField;
  if (entry.type === "toggle") {
    field = { ...base, type: "toggle", default: false };
  } else if (entry.type === "text") {
    // Only a missing maxLength gets the default. Null reaches the check below and is refused.
    const maxLength = entry.maxLength === undefined ? DEFAULT_TEXT_MAX_LENGTH : entry.maxLength;
    if (!isWholeNumber(maxLength) || maxLength < 1 || maxLength > MAX_TEXT_LENGTH) {
      return fail(tMain("err.pl.setBadMaxLength", { name, max: MAX_TEXT_LENGTH }));
    }
    field = { ...base, type: "text", maxLength, default: "" };
  } else if (entry.type === "select") {
    const { options } = entry;
    if (!Array.isArray(options) || options.length < 1 || options.length > MAX_OPTIONS) {
      return fail(tMain("err.pl.setBadOptions", { name, max: MAX_OPTIONS }));
    }
    const cleaned = cleanOptions(options);
    const first = cleaned?.[0];
    if (!cleaned || !first) return fail(tMain("err.pl.setBadOption", { name }));
    field = { ...base, type: "select", options: cleaned, default: first.value };
  } else if (entry.type === "number") {
    const { min, max } = entry;
    // Equal limits are allowed and leave a single possible value.
    if (!isFiniteNumber(min) || !isFiniteNumber(max) || min > max) {
      return fail(tMain("err.pl.setBadMinMax", { name }));
    }
    const step = entry.step === undefined ? 1 : entry.step;
    // A step of zero would make coerceValue divide by zero.
    if (!isFiniteNumber(step) || step <= 0) return fail(tMain("err.pl.setBadStep", { name }));
    field = { ...base, type: "number", min, max, step, default: min };
  } else {
    return fail(tMain("err.pl.setBadType", { name, types: SETTING_TYPES.join(", ") }));
  }

  if (entry.default === undefined) return field;
  // The plugin's default must pass the same check as a user's value: with min 1 and max 9, a
  // default of 12 makes the entry fail.
  const value = coerceValue(field, entry.default);
  if (!value.ok) return fail(tMain("err.pl.setBadDefault", { name, error: value.error }));
  // The value has just been found to be of the field's type.
  return { ...field, default: value.value } as PluginSettingField;
}

/**
 * All or nothing: one bad option gives undefined, and the whole setting is then refused.
 */
function cleanOptions(options: unknown[]): { value: string; label: string }[] | undefined {
  const cleaned: { value: string; label: string }[] = [];
  for (const option of options) {
    const { value, label } = isRecord(option) ? option : {};
    if (typeof value !== "string" || !OPTION_VALUE.test(value)) return undefined;
    // The value is what gets stored and compared, so two options sharing one could not be told
    // apart.
    if (cleaned.some((other) => other.value === value)) return undefined;
    const text = shownText(label);
    if (!isLabel(text)) return undefined;
    cleaned.push({ value, label: text });
  }
  return cleaned;
}

const accept = (value: SettingValue): Coerced => ({ ok: true, value });
const refuse = (error: string): Coerced => ({ ok: false, error });
const isLabel = (text: string) => text.length >= 1 && text.length <= 60;
/**
 * Number.isFinite does not convert, so numeric texts fail along with NaN and the infinities.
 */
const isFiniteNumber = (value: unknown): value is number => Number.isFinite(value);
const isWholeNumber = (value: unknown): value is number => Number.isInteger(value);
