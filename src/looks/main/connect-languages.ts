// Languages from packs: those that are installed, and those that the catalogue offers.
import {
  type AnswersOf,
  anyValue,
  fromAnyWindow,
  fromMainWindow,
} from "../../bridge/main/registry";
import { sendEvent } from "../../bridge/main/window-bridge";
import {
  getMainLanguage,
  setLanguagePacks,
  setMainLanguage,
  tMain,
} from "../../i18n/main/i18n-main";
import { liveWindow, type Shell } from "../../shell/main/shell";
import { readAppState } from "../../wiki/main/app-state";
import { createCatalogue, LANGUAGES, type LanguageCatalogEntry } from "./catalogue";
import { codeOf, refuse } from "./design-service";
import { createLanguageService, loadGermanReferences, writeTemplate } from "./language-service";
import type { PackDownloads, PackPlugins } from "./pack-download";

/**
 * Nothing is read while this wires things up. The shell and the plugins are asked for inside the
 * closures, so each use finds their present state. The service applies packs to the main process,
 * and the catalogue only serves listing and downloading.
 */
export function connectLanguages(
  getShell: () => Shell,
  getPlugins: () => PackPlugins,
  { once, installedState, downloadPack }: PackDownloads,
  address: string,
) {
  const loadReferences = () => {
    const { defaultPluginsDir, flattenManifestTexts } = getPlugins();
    return loadGermanReferences(defaultPluginsDir, flattenManifestTexts);
  };
  const languages = createLanguageService({
    getLanguagePlugins: () => getPlugins().listLanguagePlugins(),
    applyMainPacks: setLanguagePacks,
    loadReferences,
  });
  // Without an address this stays falsy, and both listing and downloading answer "no-catalogue"
  // before they touch the network.
  const catalogue =
    address &&
    createCatalogue<LanguageCatalogEntry>(LANGUAGES, address, (raw, folder) =>
      getPlugins().validateManifest(raw, folder),
    );

  // The event carries the result of the refresh itself, so the window is told only after the packs
  // have been read again. If the refresh fails, no event is sent and the error goes to the caller.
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

  // The page sends only a code. What gets downloaded is the catalogue's own entry for it, looked
  // up in an index that is requested at each call.
  async function downloadLanguage(code: string) {
    if (!catalogue) return refuse("no-catalogue");
    let entry: LanguageCatalogEntry | undefined;
    try {
      entry = (await catalogue.fetchIndex()).find((candidate) => candidate.code === code);
    } catch (error) {
      // An error with a text code keeps that code as the reason, and one without becomes "failed".
      return refuse(codeOf(error));
    }
    if (!entry) return refuse("unknown-language");
    const result = await downloadPack(entry, LANGUAGES, catalogue);
    // The refresh is awaited before the answer, so the window has been sent the new packs by the
    // time it learns that the download succeeded.
    if (result.ok) await refreshLanguages();
    return result.ok ? { ...result, code } : result;
  }

  async function exportTemplate() {
    const { desktop, mainWindow } = getShell();
    // Without a live window nothing is spread into the options, and the dialog is asked for
    // without a parent.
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

  function requests() {
    // Reading starts once, when the handlers are built, and "i18n:getPacks" waits for it. As the
    // failure is caught here, `ready` still resolves, and the page gets a snapshot instead of an
    // error.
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
        if (!catalogue) return refuse("no-catalogue");
        try {
          // The plugin's ID only serves to look up the installed state, whose fields are spread
          // last and would replace listed ones of the same name.
          const entries = await catalogue.fetchIndex();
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
    } satisfies Partial<AnswersOf<"looks">>;
  }

  return { refreshLanguages, requests };
}
