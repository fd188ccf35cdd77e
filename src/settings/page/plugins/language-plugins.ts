// Plugins that bring nothing but languages share one card at the end of the list.
import { t } from "../../../i18n/page/i18n";
import type { PluginListEntry } from "../../../plugins/common/records";
import { block, dangerButton, inlineGroup, row, toggle } from "../settings-controls";
import { onClick } from "../settings-wiring";
import { uninstall, wireSwitch } from "./plugin-actions";
import { idFor, messageLine, type PluginsData, type PluginsPage } from "./plugins-page";

export const LANGUAGES_CARD = "language-packs";

export function isLanguagePlugin({ id, permissions }: PluginListEntry): boolean {
  const [only, ...others] = permissions;
  return id.startsWith("sprache-") || (only?.id === "language.provide" && others.length === 0);
}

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

export function languageDetails({ plugins }: PluginsData): string {
  const rows = plugins.filter(isLanguagePlugin).map(languageRow).join("");
  const none = block(`<p>${t("settingsWin.plugins.languagesNone")}</p>`);
  return (rows || none) + block(messageLine("stPluginDetails"));
}

function languageRow({ id, name, status, isBuiltin }: PluginListEntry): string {
  const isOn = status === "enabled";
  const label = t("settingsWin.plugins.enableAria", { name });
  const remove = dangerButton(idFor("Uninstall", id), t("settingsWin.plugins.uninstallButton"));
  return row(
    name,
    isOn ? "" : t("settingsWin.plugins.languageOffNote"),
    inlineGroup(
      (isBuiltin ? "" : remove) +
        (status === "invalid" ? "" : toggle({ id: idFor("Switch", id), on: isOn, label })),
    ),
  );
}

export function wireLanguages(page: PluginsPage): void {
  for (const plugin of page.data.plugins.filter(isLanguagePlugin)) {
    wireSwitch(page, plugin.id);
    onClick(page.el, idFor("Uninstall", plugin.id), () => uninstall(page, plugin));
  }
}
