// Small data that a plugin keeps for itself, such as the model it used last. It lies with the
// installation, never in a wiki, and no plugin sees another one's.

import { isRecord, ownValue, withOwnValue } from "../../../basics/common/objects";
import { tMain } from "../../../i18n/main/i18n-main";
import { type PluginCallContext, PluginGateError } from "./plugin-services";

const KEY_PATTERN = /^[a-z][A-Za-z0-9]{0,39}$/;
const MAX_KEYS = 50;
const MAX_BYTES = 256 * 1024;
/** The file indents each level by two blanks, so that lists in lists take many times their own length. */
const MAX_WRITTEN_BYTES = 2 * 1024 * 1024;
/** Of a plugin's record in the file. */
const RECORD_LEVEL = 2;

export interface PluginStorage {
  get(context: PluginCallContext): Record<string, unknown>;
  set(context: PluginCallContext, params: unknown): Promise<{ ok: true }>;
  remove(context: PluginCallContext, params: unknown): Promise<{ ok: true }>;
}

export function createPluginStorage({
  read,
  write,
}: {
  read(): unknown;
  write(store: Record<string, unknown>): void;
}): PluginStorage {
  /** Without a pause, so two quick changes can't overwrite each other. */
  async function change(
    { pluginId }: PluginCallContext,
    makeRecord: (own: Record<string, unknown>) => Record<string, unknown>,
  ): Promise<{ ok: true }> {
    const stored = read();
    const store = isRecord(stored) ? stored : {};
    write(withOwnValue(store, pluginId, makeRecord(ownRecord(store, pluginId))));
    return { ok: true };
  }

  return {
    get: ({ pluginId }) => structuredClone(ownRecord(read(), pluginId)),
    set: (context, params) =>
      change(context, (own) => {
        const key = checkKey(params);
        const value = ownValue(params, "value");
        if (value === undefined) {
          throw new PluginGateError("BAD_REQUEST", tMain("err.pl.stoNotJson"));
        }
        const record = withOwnValue(own, key, value);
        if (Object.keys(record).length > MAX_KEYS) {
          throw new PluginGateError("TOO_LARGE", tMain("err.pl.stoTooMany", { max: MAX_KEYS }));
        }
        const json = JSON.stringify(record);
        if (Buffer.byteLength(json) > MAX_BYTES || writtenLength(json) > MAX_WRITTEN_BYTES) {
          throw new PluginGateError("TOO_LARGE", tMain("err.pl.stoFull"));
        }
        return record;
      }),
    remove: (context, params) =>
      change(context, (own) => withOwnValue(own, checkKey(params), undefined)),
  };
}

/** In the file, without writing it there: that alone could fill the memory. */
function writtenLength(json: string): number {
  let length = Buffer.byteLength(json);
  let level = RECORD_LEVEL;
  let isText = false;
  for (let at = 0; at < json.length; at += 1) {
    const sign = json[at];
    if (sign === '"') isText = !isText;
    if (isText) {
      if (sign === "\\") at += 1;
    } else if (sign === ":") {
      length += 1;
    } else if (sign === ",") {
      length += 1 + 2 * level;
    } else if (sign === "[" || sign === "{") {
      level += 1;
      length += 1 + 2 * level;
    } else if (sign === "]" || sign === "}") {
      level -= 1;
      // An empty one stays on its line.
      const isEmpty = json[at - 1] === "[" || json[at - 1] === "{";
      length += isEmpty ? -3 - 2 * level : 1 + 2 * level;
    }
  }
  return length;
}

function ownRecord(store: unknown, pluginId: string): Record<string, unknown> {
  const own = ownValue(store, pluginId);
  return isRecord(own) ? own : {};
}

function checkKey(params: unknown): string {
  if (!isRecord(params)) throw new PluginGateError("BAD_REQUEST", tMain("err.plugin.badRequest"));
  const { key } = params;
  if (typeof key === "string" && KEY_PATTERN.test(key)) return key;
  throw new PluginGateError("BAD_REQUEST", tMain("err.pl.stoBadKey"));
}
