// The parts of a wiki's configuration that the main window owns. Each change answers the whole
// configuration as it was written.

import { isRecord, ownValue, withOwnValue } from "../../basics/common/objects";
import { tMain } from "../../i18n/main/i18n-main";
import type { ProjectConfig } from "../common/records";
import { settingsWrittenBy } from "../common/settings";
import { updateProjectConfig } from "./project";

const WINDOW_SETTINGS = settingsWrittenBy("window");

/** An empty icon removes the one that the category or note had. */
export function setCategoryIcon(projectPath: string, relPath: string, icon: string): ProjectConfig {
  return updateProjectConfig(projectPath, (draft) => {
    draft.categoryIcons = withOwnValue(recordIn(draft.categoryIcons), relPath, icon || undefined);
  });
}

/** `parentRelPath` is the empty text for the top level. */
export function reorderChildren(
  projectPath: string,
  parentRelPath: string,
  orderedNames: string[],
): ProjectConfig {
  return updateProjectConfig(projectPath, (draft) => {
    draft.childOrder = withOwnValue(recordIn(draft.childOrder), parentRelPath, orderedNames);
  });
}

/**
 * Adds a template, changes what `change` names of it, or removes it when there is none. The others
 * stay as they are stored: they may come from a plugin or another device.
 */
export function changeTemplate(
  projectPath: string,
  key: string,
  change?: Record<string, unknown>,
): ProjectConfig {
  return updateProjectConfig(projectPath, (draft) => {
    const stored: unknown[] = Array.isArray(draft.customTemplates) ? draft.customTemplates : [];
    const isMeant = (template: unknown) => ownValue(template, "key") === key;
    const isNew = change && "body" in change && !stored.some(isMeant);
    const changed = stored.flatMap((template) => {
      if (!isMeant(template)) return [template];
      return change ? [{ ...recordIn(template), ...change }] : [];
    });
    draft.customTemplates = isNew ? [...changed, { key, ...change }] : changed;
  });
}

export function setProjectSetting(
  projectPath: string,
  key: unknown,
  value: unknown,
): ProjectConfig {
  if (typeof key !== "string") throw settingError("PROJECT_SETTING_KEY_INVALID", "keyText");
  // A silent refusal would let the page believe that the password protection was saved.
  if (key === "appLock") throw settingError("APP_LOCK_REQUEST_INVALID", "appLockOnly");
  if (!WINDOW_SETTINGS.has(key)) throw settingError("PROJECT_SETTING_KEY_INVALID", "keyInvalid");
  return updateProjectConfig(projectPath, (draft) => {
    draft[key] = value;
  });
}

function recordIn(value: unknown): Record<string, unknown> {
  return isRecord(value) ? value : {};
}

function settingError(code: string, text: "keyText" | "keyInvalid" | "appLockOnly"): Error {
  return Object.assign(new Error(tMain(`err.setting.${text}`)), { code });
}
