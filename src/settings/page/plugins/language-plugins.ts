// Plugins that bring nothing but languages share one card at the end of the list.
import { escapeHtml } from "../../../basics/common/escape-html";
import { t } from "../../../i18n/page/i18n";
import type { LanguagePackRecord } from "../../../looks/common/packs";
import type { PluginListEntry } from "../../../plugins/common/records";
import { block, controlLine, dangerButton, row, toggle } from "../settings-controls";
import { onClick } from "../settings-wiring";
import { languageName, languageSources, wireLanguageSources } from "./language-sources";
import { uninstall, wireSwitch } from "./plugin-actions";
import { idFor, messageLine, type PluginsData, type PluginsPage } from "./plugins-page";

/**
 * Gathers the plugins that only bring languages into one card, with a row for each language pack
 * and one for each plugin that currently provides none. The card poses as a plugin entry under
 * this id, while its rows carry the switches and uninstall buttons of the real plugins.
 * languageDetails draws them and wireLanguages connects them, by ids that both get from idFor.
 */
export const LANGUAGES_CARD = "language-packs";

/**
 * Either the prefix of the id is enough, or the language permission has to be the only one. A
 * plugin without permissions qualifies by its prefix alone.
 */
export function isLanguagePlugin({ id, permissions }: PluginListEntry): boolean {
  const [only, ...others] = permissions;
  return id.startsWith("sprache-") || (only?.id === "language.provide" && others.length === 0);
}

/**
 * No such plugin is installed: the entry is made up so that the card has the same shape as the
 * others, with the fields that don't apply left empty.
 */
export function languagesCard(): PluginListEntry {
  return {
    id: LANGUAGES_CARD,
    name: t("settingsWin.plugins.groupLanguages"),
    description: t("settingsWin.plugins.onlineNote"),
    status: "enabled",
    isBuiltin: true,
    hasLanguages: true,
    hasDesigns: false,
    background: false,
    version: "",
    author: "",
    license: "",
    repository: "",
    minAppVersion: null,
    maxAppVersion: null,
    dependencies: {},
    capabilities: [],
    permissions: [],
    commands: [],
    panels: [],
    networkHosts: [],
    errors: [],
    warnings: [],
  };
}

/** The languages that are there, whichever plugin brings each, and the plugins that are switched off. */
export function languageDetails({ plugins, languages }: PluginsData): string {
  const languagePlugins = plugins.filter(isLanguagePlugin);
  // Judged by whether any pack comes from the plugin, not by its status. Invalid plugins are left
  // out.
  const isOff = ({ id, status }: PluginListEntry) =>
    status !== "invalid" && !languages.some(({ pluginId }) => pluginId === id);
  const rows = [
    ...languages.map((pack) => {
      // A plugin with two packs gets its controls on the first row only; on both, the same element
      // ids would occur twice.
      const isFirst = languages.find(({ pluginId }) => pluginId === pack.pluginId) === pack;
      // Finds nothing when the pack comes from a plugin that isn't a pure language plugin, and the
      // row then has no controls.
      return packRow(pack, isFirst && languagePlugins.find(({ id }) => id === pack.pluginId));
    }),
    ...languagePlugins.filter(isOff).map(offRow),
  ].join("");
  const none = block(`<p>${escapeHtml(t("settingsWin.plugins.languagesNone"))}</p>`);
  return (rows || none) + languageSources(messageLine("stPluginDetails"));
}

/** A plugin that does more has its switch on its own card. */
function packRow(pack: LanguagePackRecord, plugin: PluginListEntry | false | undefined): string {
  const { entryCount: done, totalCount, coverage, droppedCount: count } = pack;
  // Coverage is a fraction here, so 0.874 shows as 87 percent. A total of 0 is replaced by the
  // number of entries there are, giving 12 of 12 instead of 12 of 0.
  const translated = t("settingsWin.plugins.languageCoverage", {
    done,
    total: totalCount || done,
    percent: Math.round(coverage * 100),
  });
  const dropped = count > 0 ? t("settingsWin.plugins.languageDropped", { count }) : "";
  return row(
    languageName(pack),
    translated + dropped,
    controlLine(plugin ? controlsOf(plugin, pack.label) : ""),
  );
}

function offRow(plugin: PluginListEntry): string {
  // With no pack there is no language to name, so the row goes by the name of the plugin.
  const note = t("settingsWin.plugins.languageOffNote");
  return row(plugin.name, note, controlLine(controlsOf(plugin, plugin.name)));
}

function controlsOf({ id, status, isBuiltin }: PluginListEntry, name: string): string {
  const label = t("settingsWin.plugins.enableAria", { name });
  const remove = dangerButton(idFor("Uninstall", id), t("settingsWin.plugins.uninstallButton"));
  // What is built in can be switched off but not uninstalled.
  return (
    (isBuiltin ? "" : remove) + toggle({ id: idFor("Switch", id), on: status === "enabled", label })
  );
}

export function wireLanguages(page: PluginsPage): void {
  // Covers all language plugins, also those for which no controls were drawn, such as invalid
  // ones.
  for (const plugin of page.data.plugins.filter(isLanguagePlugin)) {
    wireSwitch(page, plugin.id);
    onClick(page.el, idFor("Uninstall", plugin.id), () => uninstall(page, plugin));
  }
  wireLanguageSources(page);
}
