// Values on their way between page and back end. JSON loses absent values, byte buffers and numbers
// that are not finite; each of them travels as a record with the key "$", and so does a record that
// has that key itself.

type Plain = null | boolean | number | string | Plain[] | { [key: string]: Plain };

export interface BytesCodec {
  /** Puts a buffer where the other side finds it and answers its name, or the bytes as base64. */
  write(bytes: Uint8Array): Plain;
  read(written: Plain): Uint8Array;
}

export function encode(value: unknown, bytes: BytesCodec): Plain {
  if (value === null || typeof value === "boolean" || typeof value === "string") return value;
  if (typeof value === "number") {
    return Number.isFinite(value) ? value : { $: "number", value: String(value) };
  }
  if (value === undefined) return { $: "absent" };
  if (Array.isArray(value)) return encodeItems(value, bytes);
  if (value instanceof ArrayBuffer)
    return { $: "bytes", value: bytes.write(new Uint8Array(value)) };
  if (ArrayBuffer.isView(value)) {
    const view = new Uint8Array(value.buffer, value.byteOffset, value.byteLength);
    return { $: "bytes", value: bytes.write(view) };
  }
  if (value instanceof Date) return value.toJSON();
  if (typeof value === "object") {
    const record = encodeMembers(value as Record<string, unknown>, bytes);
    return Object.hasOwn(value, "$") ? { $: "record", value: record } : record;
  }
  throw new TypeError(`A ${typeof value} cannot leave its process.`);
}

/** Most values hold nothing special and travel as they are: copying a large wiki's tree takes longer. */
function encodeItems(items: unknown[], bytes: BytesCodec): Plain[] {
  let copy: Plain[] | undefined;
  // Not forEach, which leaves out what was never set.
  for (let index = 0; index < items.length; index += 1) {
    const item = encode(items[index], bytes);
    if (item !== items[index]) copy ??= items.slice(0, index) as Plain[];
    copy?.push(item);
  }
  return copy ?? (items as Plain[]);
}

function encodeMembers(record: Record<string, unknown>, bytes: BytesCodec): Plain {
  let copy: { [key: string]: Plain } | undefined;
  for (const key of Object.keys(record)) {
    const value = record[key];
    // JSON leaves it out.
    if (value === undefined) continue;
    const item = encode(value, bytes);
    if (item === value) continue;
    copy ??= Object.assign(Object.create(null), record) as { [key: string]: Plain };
    copy[key] = item;
  }
  return copy ?? (record as { [key: string]: Plain });
}

/** Most messages hold nothing special and are ready as they are parsed. */
export function decodeText(text: string, bytes: BytesCodec): unknown {
  const value = JSON.parse(text) as Plain;
  return text.includes('"$"') ? decode(value, bytes) : value;
}

export function decode(value: Plain, bytes: BytesCodec): unknown {
  if (value === null || typeof value !== "object") return value;
  if (Array.isArray(value)) return value.map((item) => decode(item, bytes));
  if (typeof value.$ === "string") {
    const inner = value.value ?? null;
    if (value.$ === "absent") return undefined;
    if (value.$ === "number") return Number(inner);
    if (value.$ === "bytes") return bytes.read(inner);
    return decodeRecord(inner as { [key: string]: Plain }, bytes);
  }
  return decodeRecord(value, bytes);
}

function decodeRecord(record: { [key: string]: Plain }, bytes: BytesCodec): unknown {
  const result: Record<string, unknown> = {};
  for (const [key, item] of Object.entries(record)) {
    // A plain assignment to "__proto__" would replace the prototype instead of setting the key.
    if (key === "__proto__") {
      Object.defineProperty(result, key, {
        value: decode(item, bytes),
        enumerable: true,
        configurable: true,
        writable: true,
      });
    } else {
      result[key] = decode(item, bytes);
    }
  }
  return result;
}

export type { Plain };
