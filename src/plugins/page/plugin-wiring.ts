// Connects the plugins of the main window with the page around them: its look, its language, the open
// note and its keys.
import { vrelkaAPI } from "../../bridge/page/api";
import type { ChildViews, JsonText } from "../../desktop/page/child-views";
import { saveNow } from "../../editor/page/open-text";
import type { PluginFeatures } from "../../frame/page/features";
import { openPalette } from "../../frame/page/menus/palette-commands";
import { getDateLocale, getLanguage, getPluginUiTexts, t } from "../../i18n/page/i18n";
import type { PluginInvokeResult } from "../common/records";
import { undoPluginPlan } from "./applied-plans";
import { currentNoteSnapshot } from "./current-note";
import { settleOpenText } from "./open-text";
import { createPanelDrawer, type PanelDrawer } from "./panel-drawer";
import { collectPanelTheme } from "./panel-theme";
import { wireApprovals } from "./plugin-approvals";
import { openPluginPanel, runPluginCommand } from "./plugin-commands";
import { followPluginEvents, tellSuspended, tellUnresponsive } from "./plugin-events";
import { createPluginHost, type PluginHost } from "./plugin-host";
import { findPanel, pluginDisplayName, pluginPanels } from "./plugin-lists";
import { renewPluginOffers } from "./plugin-offers";
import { updateEditorPluginToolbar } from "./toolbar-buttons";
import { mayOfferWriting, offerWriting } from "./write-offer";

const LOOK_EVENTS = [
  "vrelka-wiki:theme-changed",
  "vrelka-wiki:design-changed",
  "vrelka-wiki:pack-design-changed",
  "vrelka-wiki:accent-changed",
];

/** Before all others of notes, the open one is saved: plugins read what the user sees. */
const METHODS_WITHOUT_SAVE = ["notes.getCurrent", "notes.open", "notes.create"];

/** The open note is sent as bytes when it is longer, which takes far less of the window's time. */
const LONGEST_TEXT = 65_536;

let host: PluginHost;
let drawer: PanelDrawer;

export const pluginFeatures: PluginFeatures = {
  refreshPluginUi: async () => void (await refresh()),
  updateEditorPluginToolbar,
  relabelPanel: () => drawer.relabel(),
  undoPluginPlan,
  runPluginCommand: (command) => runPluginCommand(host, command),
  openPluginPanel: (panel) => openPluginPanel(host, panel),
};

/** Called once, when the page loads; `started` completes when the page shows the wiki. */
export function wirePlugins(views: ChildViews, started: Promise<unknown>): PluginHost {
  drawer = createPanelDrawer(views, () => host.closePanel());
  host = createPluginHost({
    views,
    container: drawer,
    started,
    memory: sessionStorage,
    invoke,
    providers: { "notes.getCurrent": currentNoteSnapshot },
    onKey: (key) => void (key === "escape" ? host.closePanel() : openPalette()),
    onEnded: (id) => void vrelkaAPI.pluginsApi.ended(id),
    onUnresponsive: tellUnresponsive,
    onSuspended: tellSuspended,
    getTheme: collectPanelTheme,
    labelOf: ({ id, panelId, title }) =>
      panelId === null
        ? t("app.plugUi.ppn.frameBackground", { name: pluginDisplayName(id) })
        : t("app.plugUi.ppn.framePanel", { title }),
    textsOf: (id) => ({ locale: getDateLocale(), texts: getPluginUiTexts(id) }),
  });

  for (const event of LOOK_EVENTS) document.addEventListener(event, host.renewTheme);
  const pushLanguage = () => host.setLanguage(getLanguage());
  pushLanguage();
  document.addEventListener("vrelka-wiki:language-changed", pushLanguage);

  // After a renaming the view stays.
  window.addEventListener("vrelka:active-note-changed", () => drawer.relabel());
  followPluginEvents(host, refresh);
  wireApprovals(drawer.lendFocus);
  // By then the back end knows the language of its answers.
  void started.finally(refresh);
  return host;
}

async function invoke(id: string, method: string, given: JsonText): Promise<PluginInvokeResult> {
  const answer = await askBackEnd(id, method, given);
  const mayWriteNow = mayOfferWriting(id, answer) && (await offerWriting(id, drawer.lendFocus));
  return mayWriteNow ? askBackEnd(id, method, given) : answer;
}

async function askBackEnd(id: string, method: string, given: JsonText) {
  if (method === "plan.propose") await settleOpenText();
  else if (method.startsWith("notes.") && !METHODS_WITHOUT_SAVE.includes(method)) {
    await saveNow().catch(() => {});
  }
  const isLong = typeof given === "string" && given.length > LONGEST_TEXT;
  return vrelkaAPI.pluginsApi.invoke(id, method, isLong ? new TextEncoder().encode(given) : given);
}

/** Answers whether the back end gave the lists; without them everything stays as it is. */
async function refresh(): Promise<boolean> {
  try {
    host.followList(await renewPluginOffers());
  } catch (error) {
    console.error("Plugin-Anzeige konnte nicht aktualisiert werden:", error);
    return false;
  }
  const open = host.getOpenPanel();
  const panel = open && findPanel(open.pluginId, open.panelId);
  if (open && !panel) host.closePanel();
  updateEditorPluginToolbar();
  host.relabel(new Map(pluginPanels.map((one) => [`${one.pluginId}/${one.id}`, one.title])));
  drawer.relabel(panel?.title);
  return true;
}
