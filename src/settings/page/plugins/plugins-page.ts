// What the parts of the plugins section share: what the back end told of the plugins, what the user
// has opened, and the one message that is shown.
import type { LanguagePackRecord } from "../../../looks/common/packs";
import type {
  ActivityEntry,
  PluginAccessOverview,
  PluginListEntry,
  PluginResourceReport,
  PluginSettingsView,
} from "../../../plugins/common/records";
import { feedbackLine } from "../settings-controls";
import type { SectionContext, SectionLifecycle } from "../settings-section";
import { setFeedback } from "../settings-wiring";

/** Outlives drawings and the closing of the window, so that the section opens as it was left. */
export const pluginsView = {
  filter: "all" as "all" | "active" | "inactive",
  search: "",
  /** The plugin whose details are shown. */
  openId: "",
  isAdvancedOpen: false,
  isLogShown: false,
  isWholeLogShown: false,
};

export interface PluginsData {
  plugins: PluginListEntry[];
  /** Each has a card. */
  listed: PluginListEntry[];
  /** Of the plugin whose details are shown. */
  settings: PluginSettingsView | null;
  /** Those of packs, while their card is open. */
  languages: readonly LanguagePackRecord[];
  access: PluginAccessOverview;
  resources: PluginResourceReport;
  activity: { enabled: boolean; log: ActivityEntry[] };
}

export interface PluginsPage extends SectionLifecycle {
  el: HTMLElement;
  context: SectionContext;
  data: PluginsData;
}

/** The places for messages, each beside what they are about. */
export type MessagePlace = "stPlugins" | "stPluginDetails" | "stPluginWrite" | "stPluginAccess";

let message: { place: MessagePlace; text: string; isError: boolean } | null = null;

export function messageLine(place: MessagePlace): string {
  const own = message?.place === place ? message : null;
  return feedbackLine(`${place}Feedback`, own?.text, own?.isError);
}

/** Takes the place of the message before, wherever that stood. A drawing that follows shows it too. */
export function say(el: ParentNode, place: MessagePlace, text = "", isError = false): void {
  if (message) setFeedback(el, `${message.place}Feedback`);
  message = text ? { place, text, isError } : null;
  setFeedback(el, `${place}Feedback`, text, isError);
}

export function forgetMessage(): void {
  message = null;
}

/** For a control that belongs to one plugin. A broken plugin's identifier can hold any sign. */
export const idFor = (what: string, pluginId: string): string =>
  `stPlugin${what}-${encodeURIComponent(pluginId)}`;

/** What a request answers, or nothing when it failed. */
export async function attempt<Answer>(request: Promise<Answer>): Promise<Answer | null> {
  try {
    return await request;
  } catch (error) {
    console.error("[Vrelka Wiki] Anfrage der Plugin-Einstellungen scheiterte:", error);
    return null;
  }
}
