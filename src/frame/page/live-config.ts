// The settings of the open wiki, as the page follows them. Every configuration that the back end
// answers comes in through `adoptConfig`, and whoever shows a setting hears of its changes.
import { vrelkaAPI } from "../../bridge/page/api";
import { t } from "../../i18n/page/i18n";
import type { ProjectConfig } from "../../wiki/common/records";
import { readSetting, type SettingKey, type SettingValues } from "../../wiki/common/settings";
import { showNotice } from "./dialogs/toast";
import { setProjectConfig, state } from "./state";

type Show<Key extends SettingKey> = (settings: Pick<SettingValues, Key>) => void;

const followers: (() => void)[] = [];
/** Of `followSettings`: each shows the stored settings once more. */
const shows: (() => void)[] = [];

export function wikiSetting<Key extends SettingKey>(key: Key): SettingValues[Key] {
  return readSetting(state.project.config, key);
}

export function adoptConfig(config: ProjectConfig): void {
  if (!state.project.path) return;
  setProjectConfig(config);
  for (const follower of followers) follower();
}

/** For changes that the page hasn't asked for. Its next save would otherwise undo them. */
export async function adoptStoredConfig(): Promise<void> {
  const { config } = await vrelkaAPI.getCurrentProject();
  if (config) adoptConfig(config);
}

/** For what the settings window offers, and the frame too. Says so when it can't be saved. */
export async function updateWikiSettings(patch: Partial<SettingValues>): Promise<void> {
  try {
    adoptConfig(await vrelkaAPI.settings.update(patch));
  } catch (error) {
    console.error("[Vrelka Wiki] Einstellung wurde nicht gespeichert:", error);
    showNotice(t("settingsWin.saveFailed"));
  }
}

/** Shows the settings now, and again whenever one of them has changed, wherever that happened. */
export function followSettings<Key extends SettingKey>(
  keys: readonly Key[],
  show: Show<Key>,
): void {
  onSettingsChange(keys, show);
  const showStored = () => show(settingsOf(keys));
  shows.push(showStored);
  showStored();
}

/** After a choice that the page shows already could not be saved. */
export function showStoredSettings(): void {
  for (const show of shows) show();
}

/** A save of something else says nothing: it must not disturb what the user is just changing. */
export function onSettingsChange<Key extends SettingKey>(
  keys: readonly Key[],
  show: Show<Key>,
): void {
  let shown = JSON.stringify(settingsOf(keys));
  followers.push(() => {
    const settings = settingsOf(keys);
    const text = JSON.stringify(settings);
    if (text === shown) return;
    shown = text;
    show(settings);
  });
}

/** For what must also be tried again when nothing of its own has changed. */
export function onEverySave(check: () => void): void {
  followers.push(check);
}

function settingsOf<Key extends SettingKey>(keys: readonly Key[]): Pick<SettingValues, Key> {
  const entries = keys.map((key) => [key, wikiSetting(key)]);
  return Object.fromEntries(entries) as Pick<SettingValues, Key>;
}
