// A plugins folder of its own for each test.
import { mkdirSync, mkdtempSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";

/**
 * Writes plugins to a fresh temporary directory: `makePluginsFolder` creates it, and `writePlugin`
 * fills it from this manifest and whatever a test overrides.
 */
export const MANIFEST = { id: "my-plugin", name: "Mein Plugin", version: "1.0.0", apiVersion: 1 };

export function makePluginsFolder(): string {
  return mkdtempSync(join(tmpdir(), "vrelka-plugins-"));
}

export function writePlugin(
  pluginsDir: string,
  manifest: Record<string, unknown> = {},
  files: Record<string, string> = {},
): void {
  const { id, ...others } = { ...MANIFEST, ...manifest };
  // `files` comes last, so a test can replace plugin.json itself, for instance with broken text.
  const all = { "plugin.json": JSON.stringify({ id, ...others }), ...files };
  for (const [name, text] of Object.entries(all)) {
    const path = join(pluginsDir, String(id), name);
    mkdirSync(dirname(path), { recursive: true });
    writeFileSync(path, text);
  }
}
