// Joins designs and languages from packs to the plugins that bring them, to the catalogues and to the
// main window.
import {
  type AnswersOf,
  anyValue,
  fromAnyWindow,
  fromMainWindow,
} from "../../bridge/main/registry";
import { sendEvent } from "../../bridge/main/window-bridge";
import type { AddressHandler } from "../../desktop/desktop";
import {
  getMainLanguage,
  setLanguagePacks,
  setMainLanguage,
  tMain,
} from "../../i18n/main/i18n-main";
import type {
  PluginInstallResult,
  PluginManifest,
  PluginStatus,
  SwitchResult,
} from "../../plugins/common/records";
import { liveWindow, type Shell } from "../../shell/main/shell";
import { readAppState } from "../../wiki/main/app-state";
import type { PackRefusal } from "../common/packs";
import {
  createCatalogue,
  DESIGNS,
  type DesignCatalogEntry,
  isPurePack,
  LANGUAGES,
  type LanguageCatalogEntry,
} from "./catalogue";
import {
  codeOf,
  createDesignService,
  type DesignPlugin,
  PICTURES_SEGMENT,
  pictureAddress,
  refuse,
} from "./design-service";
import {
  createLanguageService,
  type LanguagePlugin,
  loadGermanReferences,
  writeTemplate,
} from "./language-service";

const MASTER_PLUGIN_ID = "designs";

/** Packs are plugins; this is all that their side needs of the plugin system. */
export interface PackPlugins {
  listLanguagePlugins(): LanguagePlugin[];
  listDesignPlugins(): DesignPlugin[];
  getPlugin(
    id: string,
  ): { plugin: { manifest: PluginManifest | null }; status: PluginStatus } | null;
  hasFolder(id: string): boolean;
  setEnabled(id: string, enabled: boolean): Promise<SwitchResult>;
  isDefaultPlugin(id: string): boolean;
  isNewerVersion(candidate: string, installed: string): boolean;
  validateManifest(
    raw: unknown,
    folder: string,
  ): { manifest: PluginManifest | null; errors: string[] };
  /** Replaces an older pack without a question and leaves it as it was, on or off. */
  installPack(bytes: Uint8Array): Promise<PluginInstallResult>;
  notifyChanged(id: string): void;
  defaultPluginsDir: string;
  flattenManifestTexts(manifest: unknown): Record<string, string>;
}

/** Build settings; without an address there is nothing to download. */
export interface CatalogueAddresses {
  designs: string;
  languages: string;
}

export interface Packs {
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
  const loadReferences = () => {
    const { defaultPluginsDir, flattenManifestTexts } = getPlugins();
    return loadGermanReferences(defaultPluginsDir, flattenManifestTexts);
  };
  const designs = createDesignService({
    getDesignPlugins: () => getPlugins().listDesignPlugins(),
    isMasterEnabled: () => getPlugins().getPlugin(MASTER_PLUGIN_ID)?.status === "enabled",
  });
  const languages = createLanguageService({
    getLanguagePlugins: () => getPlugins().listLanguagePlugins(),
    applyMainPacks: setLanguagePacks,
    loadReferences,
  });
  const validate: PackPlugins["validateManifest"] = (raw, folder) =>
    getPlugins().validateManifest(raw, folder);
  const designCatalogue =
    addresses.designs && createCatalogue<DesignCatalogEntry>(DESIGNS, addresses.designs, validate);
  const languageCatalogue =
    addresses.languages &&
    createCatalogue<LanguageCatalogEntry>(LANGUAGES, addresses.languages, validate);
  let listedDesigns: DesignCatalogEntry[] = [];
  const running = new Map<string, Promise<unknown>>();

  async function refreshLanguages(): Promise<void> {
    sendEvent(getShell().mainWindow, "i18n:packs-changed", await languages.refresh());
  }

  /** Without packs there is nothing to wait for. */
  async function readFirst(): Promise<void> {
    await languages.refresh();
    const { language } = readAppState();
    // A language from a pack can only be chosen now that the pack is known.
    if (typeof language === "string" && language !== getMainLanguage()) setMainLanguage(language);
  }

  /** A double click downloads once and asks once. */
  function once<Result>(key: string, work: () => Promise<Result>): Promise<Result> {
    const known = running.get(key) as Promise<Result> | undefined;
    if (known) return known;
    const started = work().finally(() => running.delete(key));
    running.set(key, started);
    return started;
  }

  const installedState = (pluginId: string) => {
    const info = getPlugins().getPlugin(pluginId);
    return {
      installedVersion: info?.plugin.manifest?.version ?? null,
      enabled: info?.status === "enabled",
    };
  };

  type Entry = { pluginId: string; version: string; label: string };

  async function downloadPack<PackEntry extends Entry>(
    entry: PackEntry,
    kind: Parameters<typeof isPurePack>[0],
    catalogue: {
      download(
        entry: PackEntry,
        install: PackPlugins["installPack"],
      ): Promise<PluginInstallResult | { ok: false; error: string; detail: string }>;
    },
  ): Promise<{ ok: true; label: string; enabled: boolean } | PackRefusal> {
    const plugins = getPlugins();
    const { pluginId, version, label } = entry;
    // Neither the application's own plugins nor anybody else's are overwritten by a pack.
    if (plugins.isDefaultPlugin(pluginId)) return refuse("conflict");
    const installed = plugins.getPlugin(pluginId)?.plugin.manifest;
    if (installed && plugins.isNewerVersion(installed.version, version)) return refuse("downgrade");
    if (plugins.hasFolder(pluginId) && !(installed && isPurePack(kind, installed))) {
      return refuse("conflict");
    }
    const result = await catalogue.download(entry, plugins.installPack);
    if (!result.ok) {
      const message = "message" in result ? result.message : "detail" in result && result.detail;
      return {
        ...refuse("error" in result ? result.error : "failed"),
        ...(message && { message }),
      };
    }
    plugins.notifyChanged(pluginId);
    let enabled = plugins.getPlugin(pluginId)?.status === "enabled";
    if (!enabled) {
      const answer = await plugins.setEnabled(pluginId, true);
      enabled = answer.ok && answer.status === "enabled";
      plugins.notifyChanged(pluginId);
    }
    return { ok: true, label, enabled };
  }

  async function downloadLanguage(code: string) {
    if (!languageCatalogue) return refuse("no-catalogue");
    let entry: LanguageCatalogEntry | undefined;
    try {
      entry = (await languageCatalogue.fetchIndex()).find((candidate) => candidate.code === code);
    } catch (error) {
      return refuse(codeOf(error));
    }
    if (!entry) return refuse("unknown-language");
    const result = await downloadPack(entry, LANGUAGES, languageCatalogue);
    if (result.ok) await refreshLanguages();
    return result.ok ? { ...result, code } : result;
  }

  async function downloadDesign(pluginId: string) {
    if (!designCatalogue) return refuse("no-catalogue");
    let entry = listedDesigns.find((candidate) => candidate.pluginId === pluginId);
    try {
      entry ??= (await designCatalogue.fetchIndex()).find((other) => other.pluginId === pluginId);
    } catch (error) {
      return refuse(codeOf(error));
    }
    if (!entry) return refuse("unknown-design");
    const result = await downloadPack(entry, DESIGNS, designCatalogue);
    return result.ok ? { ...result, pluginId } : result;
  }

  async function exportTemplate() {
    const { desktop, mainWindow } = getShell();
    const parent = liveWindow(mainWindow);
    const folder = await desktop.chooseFolder({
      ...(parent && { parent }),
      title: tMain("err.language.templateTitle"),
      confirmLabel: tMain("err.language.templateButton"),
    });
    if (!folder) return refuse("canceled");
    try {
      return writeTemplate(folder, loadReferences());
    } catch {
      return refuse("failed");
    }
  }

  /** Pictures travel by address: as texts in an answer they would hold up the window. */
  const servePicture: AddressHandler = async ({ path }) => {
    const [, , key = "", which = ""] = path.split("/");
    try {
      const offered = listedDesigns.find(({ pluginId }) => pluginId === key);
      const isThumb = which === "thumb";
      const picture =
        offered && designCatalogue && !key.includes(":")
          ? await designCatalogue.fetchImage(
              isThumb ? offered.thumb : offered.previews[Number(which)],
              isThumb,
            )
          : designs.readPicture(key, which);
      return { status: 200, contentType: picture.type, body: picture.bytes };
    } catch {
      return { status: 404, contentType: "text/plain", body: "" };
    }
  };

  return {
    segments: { [PICTURES_SEGMENT]: servePicture },
    refreshLanguages,
    requests() {
      const ready = readFirst().catch((error) =>
        console.error("[Vrelka Wiki] Sprachpakete konnten nicht gelesen werden:", error),
      );
      return {
        "i18n:getPacks": fromAnyWindow([], async () => {
          await ready;
          return languages.getSnapshot();
        }),
        "i18n:exportTemplate": fromMainWindow([], exportTemplate),
        "i18n:listAvailable": fromMainWindow([], async () => {
          if (!languageCatalogue) return refuse("no-catalogue");
          try {
            const entries = await languageCatalogue.fetchIndex();
            return {
              ok: true as const,
              languages: entries.map(({ code, label, flag, version, coverage, pluginId }) => ({
                code,
                label,
                flag,
                version,
                coverage,
                ...installedState(pluginId),
              })),
            };
          } catch (error) {
            return refuse(codeOf(error));
          }
        }),
        "i18n:download": fromMainWindow([anyValue], (code) =>
          typeof code === "string"
            ? once(`language ${code}`, () => downloadLanguage(code))
            : refuse("not-allowed"),
        ),

        "designs:list": fromMainWindow([], () => ({
          ok: true as const,
          ...designs.list(),
        })),
        "designs:getCss": fromMainWindow([anyValue], (key) =>
          typeof key === "string" ? designs.getCss(key) : refuse("invalid"),
        ),
        "designs:getImage": fromMainWindow([anyValue, anyValue], (key, index) =>
          typeof key === "string" && Number.isInteger(index)
            ? designs.getImage(key, index as number)
            : refuse("invalid"),
        ),
        "designs:listAvailable": fromMainWindow([], async () => {
          if (!designCatalogue) return refuse("no-catalogue");
          try {
            listedDesigns = await designCatalogue.fetchIndex();
          } catch (error) {
            return refuse(codeOf(error));
          }
          return {
            ok: true as const,
            designs: listedDesigns.map(({ previews, thumb, ...entry }) => ({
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
          const isPicture = which === "thumb" || Number.isInteger(which);
          if (typeof pluginId !== "string" || !isPicture) return refuse("invalid");
          const entry = listedDesigns.find((candidate) => candidate.pluginId === pluginId);
          if (!entry) return refuse("unknown-design");
          const picture = which as "thumb" | number;
          const path = picture === "thumb" ? entry.thumb : entry.previews[picture];
          if (!path) return refuse("unknown-image");
          return { ok: true as const, image: pictureAddress(pluginId, picture, entry.version) };
        }),
        "designs:download": fromMainWindow([anyValue], (pluginId) =>
          typeof pluginId === "string"
            ? once(`design ${pluginId}`, () => downloadDesign(pluginId))
            : refuse("invalid"),
        ),
      };
    },
  };
}
