// Tests and safe look-ups for records that come from files or from pages. Their keys can be any name
// that a folder can have, "constructor" and "__proto__" included.

export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}

/** A record as JSON or an object literal gives it; no date, map, buffer or other kind of object. */
export function isStrictPlainObject(value: unknown): value is Record<string, unknown> {
  if (!isRecord(value)) return false;
  const prototype = Object.getPrototypeOf(value);
  return prototype === null || prototype === Object.prototype;
}

export function ownValue(record: unknown, key: string): unknown {
  return isRecord(record) && Object.hasOwn(record, key) ? record[key] : undefined;
}

/** A copy of the record in which one key has a new value, or is gone when the value is absent. */
export function withOwnValue(
  record: Record<string, unknown>,
  key: string,
  value: unknown,
): Record<string, unknown> {
  const entries = new Map(Object.entries(record));
  if (value === undefined) entries.delete(key);
  else entries.set(key, value);
  return Object.fromEntries(entries);
}

/** A copy of the record in which a value stands under another key, and whatever stood there is gone. */
export function withRenamedKey(
  record: Record<string, unknown>,
  key: string,
  newKey: string,
): Record<string, unknown> {
  return withOwnValue(withOwnValue(record, key, undefined), newKey, ownValue(record, key));
}

export function groupBy<Item, Key>(
  items: readonly Item[],
  keyOf: (item: Item) => Key,
): Map<Key, Item[]> {
  const groups = new Map<Key, Item[]>();
  for (const item of items) {
    const key = keyOf(item);
    const group = groups.get(key);
    if (group) group.push(item);
    else groups.set(key, [item]);
  }
  return groups;
}
