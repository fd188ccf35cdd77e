// What a page may pass as an argument of a request. A rule answers the value, now with its type, or
// raises the sentence that says what is wrong with it.

import { isStrictPlainObject } from "../../basics/common/objects";
import type { ArgumentRule } from "../../bridge/main/registry";
import type { TagOperation } from "../common/batch-records";

/**
 * Builds a rule; `label` only goes into the message. Empty text is refused unless `mayBeEmpty` is
 * set, and a NUL character is refused either way.
 */
export function text(label: string, { mayBeEmpty = false } = {}): ArgumentRule<string> {
  return (value) => {
    if (isText(value) && (mayBeEmpty || value !== "")) return value;
    throw new TypeError(`${label} muss ein gültiger Text sein.`);
  };
}

export function wholeNumber(label: string): ArgumentRule<number> {
  return (value) => {
    // Refuses 1.5, NaN, "3" and 2 ** 53, from where on neighbouring integers can no longer be told
    // apart. Negative numbers pass, so a caller that needs a range has to test it.
    if (Number.isSafeInteger(value)) return value as number;
    throw new TypeError(`${label} muss eine ganze Zahl sein.`);
  };
}

export function textList(label: string): ArgumentRule<string[]> {
  return (value) => {
    // An empty list passes, and so do empty texts in it, unlike with `text`.
    if (Array.isArray(value) && value.every(isText)) return value;
    throw new TypeError(`${label} muss eine Liste aus Textwerten sein.`);
  };
}

export function plainRecord(label: string): ArgumentRule<Record<string, unknown>> {
  return (value) => {
    if (isStrictPlainObject(value)) return value;
    throw new TypeError(`${label} muss ein einfaches Objekt sein.`);
  };
}

/** Null counts as absent. */
export function optional<T>(rule: ArgumentRule<T>): ArgumentRule<T | undefined> {
  // Only null and undefined skip the rule; "", 0 and false still have to satisfy it.
  return (value) => (value === undefined || value === null ? undefined : rule(value));
}

export const bytes: ArgumentRule<Uint8Array> = (value) => {
  if (value instanceof ArrayBuffer) return new Uint8Array(value);
  if (ArrayBuffer.isView(value)) {
    // A view may cover just part of its buffer, so offset and length go along: a Uint16Array of 3
    // elements at offset 2 becomes 6 bytes from byte 2. Nothing is copied; the result shares its
    // memory with the argument.
    return new Uint8Array(value.buffer, value.byteOffset, value.byteLength);
  }
  throw new TypeError("data muss Binärdaten enthalten.");
};

/** Snapshots and undo data. Only the path is tested: the operations compare the rest with the notes. */
export function entry<Entry extends object>(
  label: string,
  pathKey: keyof Entry & string,
): ArgumentRule<Entry> {
  const path = text(`${label}.${pathKey}`);
  return (value) => {
    const record = plainRecord(label)(value);
    // The path must be the record's own key; an inherited one doesn't count.
    if (!Object.hasOwn(record, pathKey)) {
      throw new TypeError(`${label} enthält keinen gültigen Notizpfad.`);
    }
    path(record[pathKey]);
    // The object itself is answered, with its other fields untested despite the type.
    return value as Entry;
  };
}

export function entryList<Entry extends object>(
  label: string,
  pathKey: keyof Entry & string,
): ArgumentRule<Entry[]> {
  const rule = entry<Entry>(label, pathKey);
  return (value) => {
    if (!Array.isArray(value)) throw new TypeError(`${label} muss eine Liste sein.`);
    // One bad entry refuses the whole list.
    return value.map(rule);
  };
}

export const tagOperation: ArgumentRule<TagOperation> = (value) => {
  // The answer is built anew from the fields its type needs, so surplus keys are dropped.
  const { type, tag, from, to } = plainRecord("operation")(value);
  if (type === "delete") return { type, tag: text("operation.tag")(tag) };
  if (type !== "rename" && type !== "merge")
    throw new TypeError("operation.type ist nicht zulässig.");
  return { type, from: text("operation.from")(from), to: text("operation.to")(to) };
};

/**
 * Node's file functions raise an error for paths that contain a NUL.
 */
function isText(value: unknown): value is string {
  return typeof value === "string" && !value.includes("\0");
}
