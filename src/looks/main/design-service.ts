// The designs of the enabled packs. Their files are read and checked at every request, so what is
// switched off or broken is gone at once.
import type { DesignContribution } from "../../plugins/common/records";
import {
  DESIGN_KEY_PATTERN,
  type DesignPackRecord,
  type DesignSheet,
  type PackRefusal,
} from "../common/packs";
import { type Picture, readDesignCss, readDesignImage } from "./pack-files";

export interface DesignPlugin {
  pluginId: string;
  name: string;
  version: string;
  dir: string;
  designs: DesignContribution[];
}

/** First segment of the addresses below which the pages find the pictures of packs. */
export const PICTURES_SEGMENT = "pack-pictures";

export function createDesignService({
  getDesignPlugins,
  isMasterEnabled,
}: {
  getDesignPlugins(): DesignPlugin[];
  isMasterEnabled(): boolean;
}) {
  // Every access to a single design goes through here. The pattern is tested before the key is
  // split, and plugins are asked for anew, so a key from a page that is out of date simply finds
  // nothing. "pack:one" looks for the design "one" of the plugin "pack".
  function findDesign(key: unknown) {
    if (typeof key !== "string" || !DESIGN_KEY_PATTERN.test(key) || !isMasterEnabled()) return null;
    const [pluginId, id] = key.split(":");
    const plugin = getDesignPlugins().find((candidate) => candidate.pluginId === pluginId);
    const design = plugin?.designs.find((candidate) => candidate.id === id);
    return plugin && design ? { plugin, design } : null;
  }

  return {
    findDesign,

    list(): { masterEnabled: boolean; designs: DesignPackRecord[] } {
      const masterEnabled = isMasterEnabled();
      // With the master switch off the plugins aren't even asked, and the page still learns why
      // the list is empty.
      const plugins = masterEnabled ? getDesignPlugins() : [];
      const designs = plugins.flatMap(({ pluginId, version, dir, designs: own }) =>
        own.map(({ id, label, description, layout, thumb, previews }): DesignPackRecord => {
          const key = `${pluginId}:${id}`;
          return {
            key,
            pluginId,
            id,
            label,
            description,
            layout,
            version,
            previewCount: previews.length,
            thumb: thumb && isPicture(dir, thumb) ? pictureAddress(key, "thumb", version) : null,
          };
        }),
      );
      return { masterEnabled, designs };
    },

    getCss(key: string): DesignSheet {
      const found = findDesign(key);
      if (!found) return refuse("unknown-design");
      const { label, layout } = found.design;
      // A sheet that can't be read or is refused becomes an answer, not an exception. The code
      // names the kind of failure, and the message goes along as detail.
      try {
        return {
          ok: true,
          key,
          label,
          layout,
          css: readDesignCss(found.plugin.dir, found.design, key),
        };
      } catch (error) {
        return { ...refuse(codeOf(error)), detail: (error as Error).message };
      }
    },

    getImage(key: string, index: number): { ok: true; image: string } | PackRefusal {
      const found = findDesign(key);
      if (!found) return refuse("unknown-design");
      // Valid indexes run from 0 to `previewCount` - 1; any other finds undefined.
      const path = found.design.previews[index];
      if (path === undefined) return refuse("unknown-image");
      try {
        // Read only to see whether it works; the result is dropped. The page gets an address, and
        // `readPicture` reads the file again when that is opened.
        readDesignImage(found.plugin.dir, path);
        return { ok: true, image: pictureAddress(key, index, found.plugin.version) };
      } catch (error) {
        return refuse(codeOf(error));
      }
    },

    /** What an address of `getImage` or `thumb` stands for; raises an error for any other. */
    readPicture(key: string, which: string): Picture {
      const found = findDesign(key);
      // `which` is text from the address: "1" becomes index 1, while a word other than "thumb"
      // becomes NaN, finds no path and raises the error below.
      const path = which === "thumb" ? found?.design.thumb : found?.design.previews[Number(which)];
      if (!found || !path) throw new Error("There is no such picture.");
      return readDesignImage(found.plugin.dir, path);
    },
  };
}

/** The version makes a new address for a new picture. */
export function pictureAddress(key: string, which: "thumb" | number, version: string): string {
  // Key "pack:one", picture 0 and version "1.2.0" give "/pack-pictures/pack%3Aone/0?1.2.0".
  return `/${PICTURES_SEGMENT}/${encodeURIComponent(key)}/${which}?${encodeURIComponent(version)}`;
}

/**
 * Lets `list` leave out a broken thumbnail without losing the whole list.
 */
function isPicture(dir: string, path: string): boolean {
  try {
    readDesignImage(dir, path);
    return true;
  } catch {
    return false;
  }
}

/**
 * Returns the refusal, so callers must pass it on with `return`; nothing is thrown.
 */
export function refuse(error: string): PackRefusal {
  return { ok: false, error };
}

/**
 * Node's file errors carry a text code too, so a missing file comes out as "ENOENT".
 */
export function codeOf(error: unknown): string {
  const code = error instanceof Error && "code" in error ? error.code : undefined;
  return typeof code === "string" ? code : "failed";
}
