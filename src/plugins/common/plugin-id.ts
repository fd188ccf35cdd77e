// How plugins, their commands and their panels may be called.

export const PLUGIN_ID_PATTERN = /^[a-z][a-z0-9-]{1,47}$/;

export function isValidPluginId(value: unknown): value is string {
  return typeof value === "string" && PLUGIN_ID_PATTERN.test(value);
}
