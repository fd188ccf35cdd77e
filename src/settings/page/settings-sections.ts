// The sections of the settings window in the order of their tabs. A further section is one more row.
import type { MessageKey } from "../../i18n/page/i18n";
import { renderAppearanceSection } from "./appearance-section";
import { renderBackupSection } from "./backup-section";
import { renderEditorSection } from "./editor-section";
import { renderGeneralSection } from "./general-section";
import { renderPluginsSection } from "./plugins/plugins-section";
import { renderSecuritySection } from "./security-section";
import { SECTION_ICONS } from "./settings-icons";
import type { RenderSection } from "./settings-section";
import { renderSyncSection } from "./sync-section";
import { renderUpdatesSection } from "./updates-section";
import { renderWebClipperSection } from "./web-clipper-section";

export interface SettingsSection {
  /**
   * Unique among the sections: it becomes part of the tab's element id, and `findJumpTargets`
   * leaves out the active section by it.
   */
  id: string;
  /**
   * A key and not a text: the tabs translate it each time they are shown, so a change of language
   * reaches them.
   */
  label: MessageKey;
  /**
   * Markup that `buildTabs` puts into the tab as it is.
   */
  icon: string;
  render: RenderSection;
  /** Those of its cards that the chips lead to; a card is found by this heading. */
  subtopics: readonly MessageKey[];
  /** Words that lead a search in another section here, in lower case. */
  keywords: readonly string[];
}

/** The first one is always there. */
export type SettingsSections = readonly [SettingsSection, ...SettingsSection[]];

/**
 * The order counts beyond the tabs: `findJumpTargets` filters this list, so its results keep the
 * same order. The keywords mix German and English, whatever language is set. "general" has none
 * and is therefore never offered as a jump target. The calls of `words` run while the module
 * loads, which works because function declarations are hoisted.
 */
export const SETTINGS_SECTIONS: SettingsSections = [
  {
    id: "general",
    label: "settings.tabs.general",
    icon: SECTION_ICONS.general,
    render: renderGeneralSection,
    subtopics: [
      "settingsWin.general.groupWiki",
      "settingsWin.general.groupStartup",
      "settingsWin.general.groupBehaviour",
    ],
    keywords: [],
  },
  {
    id: "appearance",
    label: "settings.tabs.appearance",
    icon: SECTION_ICONS.appearance,
    render: renderAppearanceSection,
    subtopics: ["settingsWin.appearance.groupModeDesign", "settingsWin.appearance.groupColour"],
    keywords: words(
      "darstellung theme dunkel hell farbe design appearance dark light colour color",
    ),
  },
  {
    id: "editor",
    label: "settings.tabs.editor",
    icon: SECTION_ICONS.editor,
    render: renderEditorSection,
    subtopics: ["settingsWin.editor.groupWriting", "settingsWin.editor.groupView"],
    keywords: words("schrift autosave tab editor font spellcheck"),
  },
  {
    id: "backup",
    label: "settings.tabs.backup",
    icon: SECTION_ICONS.backup,
    render: renderBackupSection,
    subtopics: [
      "settingsWin.backup.groupLocation",
      "settingsWin.backup.groupScope",
      "settingsWin.backup.groupRestore",
    ],
    keywords: words("backup sicherung wiederherstellen restore"),
  },
  {
    id: "sync",
    label: "settings.tabs.sync",
    icon: SECTION_ICONS.sync,
    render: renderSyncSection,
    subtopics: ["settingsWin.sync.groupOverview", "settingsWin.sync.groupSchedule"],
    keywords: words("sync synchronisation synchronisieren webdav nextcloud cloud"),
  },
  {
    id: "updates",
    label: "settings.tabs.updates",
    icon: SECTION_ICONS.updates,
    render: renderUpdatesSection,
    subtopics: ["settings.tabs.updates", "settingsWin.updates.groupBehaviour"],
    keywords: words("update aktualisierung version upgrade"),
  },
  {
    id: "webclipper",
    label: "settings.tabs.webclipper",
    icon: SECTION_ICONS.webclipper,
    render: renderWebClipperSection,
    subtopics: [
      "settingsWin.clipper.groupConnection",
      "settingsWin.clipper.groupMode",
      "settingsWin.clipper.groupExtension",
    ],
    keywords: words("clipper browser firefox brave clip"),
  },
  {
    id: "plugins",
    label: "settings.tabs.plugins",
    icon: SECTION_ICONS.plugins,
    render: renderPluginsSection,
    subtopics: ["settingsWin.plugins.groupInstalled", "settingsWin.plugins.advanced"],
    keywords: words("plugin ki chat ollama ai"),
  },
  {
    id: "security",
    label: "settings.tabs.security",
    icon: SECTION_ICONS.security,
    render: renderSecuritySection,
    subtopics: ["settingsWin.security.groupAccess", "settingsWin.security.groupPrivacy"],
    keywords: words("passwort sperre sperren sicherheit pin password lock security"),
  },
];

/** Other sections that have to do with a search; a keyword may hold the needle or lie in it. */
export function findJumpTargets(
  sections: readonly SettingsSection[],
  needle: string,
  activeId: string,
): SettingsSection[] {
  // A single letter lies in too many keywords to point anywhere. Two letters are enough, so that
  // keywords such as "ki" and "ai" can be found.
  if (needle.length < 2) return [];
  // Both directions are needed: "passw" lies in the keyword "passwort", while the longer search
  // "passwort vergessen" holds it. In the second direction a short keyword matches inside other
  // words too, as "pin" does in "spinner", so choose short ones with care. The needle has to come
  // in lower case, as `applySearchFilter` passes it, because nothing is converted here.
  return sections.filter(
    ({ id, keywords }) =>
      id !== activeId && keywords.some((word) => word.includes(needle) || needle.includes(word)),
  );
}

/**
 * Splits at each single blank, so keep exactly one between two words. A double blank would give an
 * empty keyword, which lies in every needle and would offer the section for every search.
 */
function words(text: string): string[] {
  return text.split(" ");
}
