// Checks and merges what a page wants to change in the open wiki's configuration.

import { isRecord } from "../../basics/common/objects";
import { tMain } from "../../i18n/main/i18n-main";
import { settingsWrittenBy } from "../../wiki/common/settings";

/** The sections answer for their values; whoever reads one gets the standard in place of nonsense. */
const WRITABLE = settingsWrittenBy("settings");

const MAX_PATCH_BYTES = 262_144;
const MAX_DEPTH = 8;
const UNSAFE_KEYS = new Set(["__proto__", "constructor", "prototype"]);

export function requireSettingsPatch(patch: unknown): Record<string, unknown> {
  if (!isRecord(patch)) throw invalid();
  if (Object.hasOwn(patch, "appLock")) {
    const error = new Error(tMain("err.setting.appLockOnly"));
    throw Object.assign(error, { code: "APP_LOCK_REQUEST_INVALID" });
  }
  const text: string | undefined = JSON.stringify(patch);
  if (text === undefined || Buffer.byteLength(text) > MAX_PATCH_BYTES) throw invalid();
  if (!Object.keys(patch).every((key) => WRITABLE.has(key))) throw invalid();
  return patch;
}

/** Objects merge into objects; everything else, lists and null included, replaces what was there. */
export function deepMerge(
  target: Record<string, unknown>,
  patch: unknown,
  depth = 0,
): Record<string, unknown> {
  if (depth > MAX_DEPTH) throw invalid();
  if (!isRecord(patch)) return target;
  for (const [key, value] of Object.entries(patch)) {
    if (UNSAFE_KEYS.has(key)) continue;
    const present = target[key];
    target[key] = isRecord(value)
      ? deepMerge(isRecord(present) ? present : {}, value, depth + 1)
      : value;
  }
  return target;
}

function invalid(): Error {
  return new Error(tMain("err.setting.invalid"));
}
