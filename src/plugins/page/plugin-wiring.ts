// Connects the plugins of the main window with the page around them: its look, its language, the open
// note and its keys.
import { saveNow } from "../../editor/page/editor";
import { offerCommands } from "../../frame/page/commands";
import { openPalette } from "../../frame/page/palette-commands";
import { currentOnSaved, currentOnSaveError } from "../../frame/page/save-hooks";
import { els } from "../../frame/page/state";
import { getDateLocale, getLanguage, getPluginUiTexts, t } from "../../i18n/page/i18n";
import { wireApprovals } from "./plugin-approvals";
import { followPluginEvents } from "./plugin-events";
import { commandsOfPlugins, panelNoteTitle, pluginDisplayName } from "./plugin-lists";
import type { PluginHost, PluginParts } from "./plugin-parts";

const LOOK_EVENTS = [
  "vrelka-wiki:theme-changed",
  "vrelka-wiki:design-changed",
  "vrelka-wiki:pack-design-changed",
  "vrelka-wiki:accent-changed",
];

/** Called once, when the page loads. */
export function wirePlugins(parts: PluginParts): void {
  parts.setHostTextResolver((key) => t<string>(`app.plugUi.host.${key}`));
  parts.setPluginUiTextResolver((key, parameters) => t<string>(`app.plugUi.${key}`, parameters));
  const host = parts.getPluginHost();
  showPanelsInDrawer(host, parts);
  host.setKeyHandler((key) => (key === "escape" ? host.closePanel() : openPalette()));

  const pushPanelTheme = () => host.setTheme(parts.collectPanelTheme());
  pushPanelTheme();
  for (const event of LOOK_EVENTS) document.addEventListener(event, pushPanelTheme);

  host.setLanguageProvider((_language, pluginId) => ({
    locale: getDateLocale(),
    texts: getPluginUiTexts(pluginId),
  }));
  const pushPluginLanguage = () => host.setLanguage(getLanguage(), { force: true });
  pushPluginLanguage();
  document.addEventListener("vrelka-wiki:language-changed", () => {
    pushPluginLanguage();
    void parts.relabelPluginUi();
  });

  // Plugins read what the user sees.
  parts.registerBeforeReadHook(() => saveNow(currentOnSaved, currentOnSaveError));
  parts.registerHostProvider("notes.getCurrent", parts.currentNoteSnapshot);
  els.titlebarPluginsBtn.addEventListener("click", (event) => {
    event.stopPropagation();
    void parts.openPluginsMenu(els.titlebarPluginsBtn);
  });
  offerCommands(() => commandsOfPlugins(parts));
  void parts.refreshPluginUi();
  host.setFrameLabeler(({ kind, id, title }) =>
    kind === "panel"
      ? t("app.plugUi.ppn.framePanel", { title })
      : t("app.plugUi.ppn.frameBackground", { name: pluginDisplayName(id) }),
  );
  followPluginEvents(host, parts);
  wireApprovals(parts);
}

function showPanelsInDrawer(host: PluginHost, { createPanelDrawer }: PluginParts): void {
  const drawer = createPanelDrawer({ onClose: () => host.closePanel() });
  host.setPanelContainer({
    attach: (frame) => drawer.attach(frame),
    show(info, frame) {
      const pluginName = pluginDisplayName(info.pluginId);
      drawer.show({ ...info, pluginName, currentNoteTitle: panelNoteTitle }, frame);
    },
    hide: () => drawer.hide(),
  });
}
