// Designs from packs: those that are installed, and those that the catalogue offers.
import { type AnswersOf, anyValue, fromMainWindow } from "../../bridge/main/registry";
import type { AddressHandler } from "../../desktop/desktop";
import { createCatalogue, DESIGNS, type DesignCatalogEntry } from "./catalogue";
import {
  codeOf,
  createDesignService,
  PICTURES_SEGMENT,
  pictureAddress,
  refuse,
} from "./design-service";
import { setDesignTrial } from "./design-trial";
import type { PackDownloads, PackPlugins } from "./pack-download";

const MASTER_PLUGIN_ID = "designs";

export function connectDesigns(
  getPlugins: () => PackPlugins,
  { once, installedState, downloadPack }: PackDownloads,
  address: string,
) {
  // The plugins are fetched through `getPlugins` at each call instead of being kept, so the
  // service sees their current state, including whether the master plugin is enabled.
  const designs = createDesignService({
    getDesignPlugins: () => getPlugins().listDesignPlugins(),
    isMasterEnabled: () => getPlugins().getPlugin(MASTER_PLUGIN_ID)?.status === "enabled",
  });
  // With an empty address this is the empty string and not a catalogue. The requests that need one
  // test for that and answer "no-catalogue".
  const catalogue =
    address &&
    createCatalogue<DesignCatalogEntry>(DESIGNS, address, (raw, folder) =>
      getPlugins().validateManifest(raw, folder),
    );
  // The index as last fetched by "designs:listAvailable". Downloads, catalogue pictures and their
  // addresses look entries up here, so pictures of an offer are known only after that list has
  // been asked for.
  let offered: DesignCatalogEntry[] = [];

  async function downloadDesign(pluginId: string) {
    if (!catalogue) return refuse("no-catalogue");
    // The entry from the fetched list is preferred, so the download is the one that was offered.
    // The index is fetched only when the list does not know the pack, and that fetch does not fill
    // `offered`.
    let entry = offered.find((candidate) => candidate.pluginId === pluginId);
    try {
      entry ??= (await catalogue.fetchIndex()).find((other) => other.pluginId === pluginId);
    } catch (error) {
      return refuse(codeOf(error));
    }
    if (!entry) return refuse("unknown-design");
    const result = await downloadPack(entry, DESIGNS, catalogue);
    return result.ok ? { ...result, pluginId } : result;
  }

  /** Pictures travel by address: as texts in an answer they would hold up the window. */
  const servePicture: AddressHandler = async ({ path }) => {
    // The leading slash gives an empty first part, and the segment follows it: "/segment/pack/0"
    // yields the key "pack" and the picture "0".
    const [, , key = "", which = ""] = path.split("/");
    try {
      const entry = offered.find(({ pluginId }) => pluginId === key);
      const isThumb = which === "thumb";
      // A key with a colon, such as "pack:one", names an installed design, while catalogue entries
      // go by the plugin id alone. Without a matching offer the picture is looked up among the
      // installed ones.
      const picture =
        entry && catalogue && !key.includes(":")
          ? await catalogue.fetchImage(
              isThumb ? entry.thumb : entry.previews[Number(which)],
              isThumb,
            )
          : designs.readPicture(key, which);
      return { status: 200, contentType: picture.type, body: picture.bytes };
    } catch {
      // An unknown key, a number out of range and a failed download all end here, so the page gets
      // a plain 404 and no exception leaves the handler.
      return { status: 404, contentType: "text/plain", body: "" };
    }
  };

  const requests = () =>
    ({
      "designs:list": fromMainWindow([], () => ({
        ok: true as const,
        ...designs.list(),
      })),
      "designs:getCss": fromMainWindow([anyValue], (key) =>
        typeof key === "string" ? designs.getCss(key) : refuse("invalid"),
      ),
      "designs:setTrial": fromMainWindow([anyValue], (key) =>
        setDesignTrial(typeof key === "string" ? key : null),
      ),
      "designs:getImage": fromMainWindow([anyValue, anyValue], (key, index) =>
        typeof key === "string" && Number.isInteger(index)
          ? designs.getImage(key, index as number)
          : refuse("invalid"),
      ),
      "designs:listAvailable": fromMainWindow([], async () => {
        if (!catalogue) return refuse("no-catalogue");
        try {
          // Assigned only once the fetch has succeeded; after a failure the former list stays in
          // use.
          offered = await catalogue.fetchIndex();
        } catch (error) {
          return refuse(codeOf(error));
        }
        // File path, digest and picture paths stay in the main process. The page learns how many
        // previews there are and asks for them by number.
        return {
          ok: true as const,
          designs: offered.map(({ previews, thumb, ...entry }) => ({
            pluginId: entry.pluginId,
            label: entry.label,
            description: entry.description,
            version: entry.version,
            size: entry.size,
            previewCount: previews.length,
            hasThumb: thumb !== null,
            ...installedState(entry.pluginId),
          })),
        };
      }),
      "designs:catalogImage": fromMainWindow([anyValue, anyValue], (pluginId, which) => {
        // Any integer passes here, even -1 or 99; the lookup in `previews` then finds nothing and
        // the answer is "unknown-image".
        const isPicture = which === "thumb" || Number.isInteger(which);
        if (typeof pluginId !== "string" || !isPicture) return refuse("invalid");
        const entry = offered.find((candidate) => candidate.pluginId === pluginId);
        if (!entry) return refuse("unknown-design");
        const picture = which as "thumb" | number;
        const path = picture === "thumb" ? entry.thumb : entry.previews[picture];
        if (!path) return refuse("unknown-image");
        // Nothing is downloaded yet: the answer is only an address, and servePicture fetches the
        // bytes when that address is loaded.
        return { ok: true as const, image: pictureAddress(pluginId, picture, entry.version) };
      }),
      "designs:download": fromMainWindow([anyValue], (pluginId) =>
        typeof pluginId === "string"
          ? once(`design ${pluginId}`, () => downloadDesign(pluginId))
          : refuse("invalid"),
      ),
    }) satisfies Partial<AnswersOf<"looks">>;

  return { segments: { [PICTURES_SEGMENT]: servePicture }, requests };
}
