// Puts a plugin's new files in place of its old ones, so that at every moment either the old or the new
// ones lie there whole. Work folders lie beside the plugins; a dot hides them from every listing.
import { existsSync, readdirSync, renameSync, rmSync } from "node:fs";
import { join } from "node:path";
import { messageOf } from "../../../basics/common/errors";
import { makeFolder } from "../../../basics/main/make-folder";

const LEFTOVER = /^\.([a-z][a-z0-9-]{1,47})\.(old|upgrade)-\d+$/;

/** Fills a hidden folder with the new files. Nothing of it stays when that fails. */
export async function stagePlugin(
  pluginsDir: string,
  id: string,
  fill: (folder: string) => void | Promise<void>,
): Promise<string> {
  const folder = makeStagingFolder(pluginsDir, id);
  try {
    await fill(folder);
  } catch (error) {
    rmSync(folder, { recursive: true, force: true });
    throw error;
  }
  return folder;
}

export function makeStagingFolder(pluginsDir: string, id: string): string {
  const folder = join(pluginsDir, `.${id}.upgrade-${process.pid}`);
  rmSync(folder, { recursive: true, force: true });
  makeFolder(folder);
  return folder;
}

/** Whatever fails, the old files are back in their place and the staged ones are gone. */
export function replacePlugin(pluginsDir: string, id: string, staged: string): void {
  const plugin = join(pluginsDir, id);
  const old = join(pluginsDir, `.${id}.old-${process.pid}`);
  rmSync(old, { recursive: true, force: true });
  try {
    if (existsSync(plugin)) renameSync(plugin, old);
    renameSync(staged, plugin);
  } catch (error) {
    if (!existsSync(plugin) && existsSync(old)) renameSync(old, plugin);
    rmSync(staged, { recursive: true, force: true });
    throw error;
  }
  rmSync(old, { recursive: true, force: true });
}

/** A process that ended in between has left the old files set aside and the new ones half copied. */
export function mendInterruptedReplacements(pluginsDir: string): void {
  const leftovers = listFolders(pluginsDir)
    .map((name) => LEFTOVER.exec(name))
    .filter((match) => match !== null);
  for (const [name, id = "", kind] of leftovers) {
    const [leftover, plugin] = [join(pluginsDir, name), join(pluginsDir, id)];
    try {
      if (kind === "old" && !existsSync(plugin)) renameSync(leftover, plugin);
      else rmSync(leftover, { recursive: true, force: true });
    } catch (error) {
      const reason = messageOf(error);
      console.warn(`[Vrelka Wiki] Arbeitsordner ${name} nicht aufgeräumt:`, reason);
    }
  }
}

export function listFolders(folder: string): string[] {
  try {
    return readdirSync(folder, { withFileTypes: true })
      .filter((entry) => entry.isDirectory())
      .map((entry) => entry.name);
  } catch {
    return [];
  }
}
