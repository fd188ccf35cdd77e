// Puts packs into the profile of a test before the application starts.
import { cpSync, mkdirSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import type { ApplicationOptions } from "./application";

export interface TestPack {
  sheet: string;
  layout?: string;
}

/** By plugin: the sheet of its one design, named "one", or the folder to copy. */
export function installPacks(packs: Record<string, TestPack | string>): ApplicationOptions {
  // Enabled with a single permission, so a pack can do nothing here that needs another.
  const grant = (permission: string) => ({ enabled: true, granted: [permission] });
  // The id decides: `sprache-fr` may provide a language, `pack-a` a design.
  const plugins = Object.keys(packs).map((id) => [
    id,
    grant(id.startsWith("sprache-") ? "language.provide" : "design.provide"),
  ]);
  return {
    state: { plugins: { designs: { enabled: true, granted: [] }, ...Object.fromEntries(plugins) } },
    prepare(wiki) {
      for (const [id, pack] of Object.entries(packs)) {
        // The profile lies beside the wiki: for `/x/wiki` the pack goes to
        // `/x/config/vrelka-wiki/plugins/<id>`.
        const folder = join(dirname(wiki), "config/vrelka-wiki/plugins", id);
        // A folder brings its own manifest, which is copied unchanged; a TestPack gets one written
        // for it.
        if (typeof pack === "string") cpSync(pack, folder, { recursive: true });
        else writePack(folder, id, pack);
      }
    },
  };
}

function writePack(folder: string, id: string, { sheet, layout }: TestPack): void {
  // Without a layout the value is undefined, and `JSON.stringify` leaves the entry out of the
  // manifest.
  const design = { id: "one", label: id, description: "", css: "sheet.css", layout };
  const manifest = {
    id,
    name: id,
    version: "1.0.0",
    apiVersion: 1,
    permissions: ["design.provide"],
    contributes: { designs: [design] },
  };
  mkdirSync(folder, { recursive: true });
  writeFileSync(join(folder, "plugin.json"), JSON.stringify(manifest));
  writeFileSync(join(folder, "sheet.css"), sheet);
}
