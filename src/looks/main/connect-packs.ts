// Joins designs and languages from packs to the plugins that bring them, to the catalogues and to the
// main window.
import type { AnswersOf } from "../../bridge/main/registry";
import type { AddressHandler } from "../../desktop/desktop";
import type { Shell, ShellServices } from "../../shell/main/shell";
import { connectDesigns } from "./connect-designs";
import { connectLanguages } from "./connect-languages";
import { leaveDesign } from "./design-trial";
import { createPackDownloads, type PackPlugins } from "./pack-download";

/** Build settings; without an address there is nothing to download. */
export interface CatalogueAddresses {
  designs: string;
  languages: string;
}

export interface Packs {
  services: Pick<ShellServices, "leaveDesign">;
  segments: Record<string, AddressHandler>;
  requests(): AnswersOf<"looks">;
  /** After every change of plugins: their languages may have come or gone. */
  refreshLanguages(): Promise<void>;
}

export function connectPacks(
  getShell: () => Shell,
  getPlugins: () => PackPlugins,
  addresses: CatalogueAddresses,
): Packs {
  const downloads = createPackDownloads(getPlugins);
  const languages = connectLanguages(getShell, getPlugins, downloads, addresses.languages);
  const designs = connectDesigns(getPlugins, downloads, addresses.designs);
  return {
    services: { leaveDesign: () => leaveDesign(getShell().currentProject.config) },
    segments: designs.segments,
    refreshLanguages: languages.refreshLanguages,
    requests: () => ({ ...languages.requests(), ...designs.requests() }),
  };
}
