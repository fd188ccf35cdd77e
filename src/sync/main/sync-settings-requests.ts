// Answers the pages' requests for the sync settings of the open wiki and for its stored password.

import { isRecord, ownValue, withOwnValue } from "../../basics/common/objects";
import { type AnswersOf, anyValue, inWiki } from "../../bridge/main/registry";
import { tMain } from "../../i18n/main/i18n-main";
import type { SavedConfig } from "../../wiki/common/records";
import { configAdopter, requireProjectConfig, updateProjectConfig } from "../../wiki/main/project";
import { DEFAULT_SYNC_INTERVAL } from "../common/sync-intervals";
import {
  bindingOf,
  type PasswordBinding,
  readCredentialEntry,
  sameBinding,
} from "./password-store";
import type { SyncRequestOptions } from "./sync-requests";
import { setLastAutoSyncStart } from "./sync-status";
import { requireStorableUrl } from "./webdav-client";

const LONGEST_USERNAME = 512;
const LONGEST_PASSWORD = 1024;
/**
 * In minutes, 7 * 24 * 60 = 10080: the longest interval that can be saved.
 */
const ONE_WEEK = 7 * 24 * 60;

export function syncSettingsRequests({ passwords, onProjectConfigLoaded }: SyncRequestOptions) {
  // Each config that goes back to a page passes through this first, after a plain read as well as
  // after a write.
  const adoptConfig = configAdopter(onProjectConfigLoaded);
  // Lays the changes over the sync section that is there, so saving the address keeps autoSync and
  // the other way round. The merge is one level deep: a nested object such as autoSync is replaced
  // whole. A section that is no record gives way to a new one.
  const saveSync = (projectPath: string, changes: Record<string, unknown>): SavedConfig => {
    const config = updateProjectConfig(projectPath, (draft) => {
      draft.sync = { ...(isRecord(draft.sync) ? draft.sync : {}), ...changes };
    });
    return { saved: true, config: adoptConfig(projectPath, config) };
  };

  /** A password never follows to another server, user or certificate setting. */
  function forgetForeignPassword(projectPath: string, binding: PasswordBinding): void {
    const store = passwords.load();
    if (!Object.hasOwn(store, projectPath)) return;
    const entry = readCredentialEntry(store[projectPath]);
    // An entry without a binding is dropped too: nothing shows that it belongs to the new
    // settings.
    if (entry?.binding && sameBinding(entry.binding, binding)) return;
    passwords.save(withOwnValue(store, projectPath, undefined));
  }

  return {
    "sync:getSettings": inWiki([], async (projectPath) => {
      const encryptionAvailable = await passwords.canStoreSecurely();
      // Only now: a keychain that hangs takes a minute, in which settings change.
      const config = requireProjectConfig(projectPath);
      const binding = bindingOf(config);
      const entry = readCredentialEntry(ownValue(passwords.load(), projectPath));
      // An entry without a binding counts as fitting here. It lasts only until the server, user or
      // certificate setting changes, when forgetForeignPassword removes it.
      const fits = entry && (!entry.binding || sameBinding(entry.binding, binding));
      return {
        ...binding,
        hasSavedPassword: encryptionAvailable && Boolean(fits),
        encryptionAvailable,
        config: adoptConfig(projectPath, config),
      };
    }),

    "sync:saveSettings": inWiki([anyValue], (projectPath, settings) => {
      const config = requireProjectConfig(projectPath);
      const wanted = readSettings(settings);
      const { url, username, allowSelfSigned } = wanted;
      const stored = bindingOf(config);
      // The address and user are compared as they stand in the config, not as bindingOf gives
      // them. Where no address is stored yet, undefined differs from "", so even empty settings
      // are written once.
      const isSame =
        ownValue(config.sync, "url") === url &&
        ownValue(config.sync, "username") === username &&
        stored.allowSelfSigned === allowSelfSigned;
      if (isSame) return { saved: true, config: adoptConfig(projectPath, config) } as const;
      const changes = { url, username, allowSelfSignedCertificate: allowSelfSigned };
      const saved = saveSync(projectPath, changes);
      // Compares with the binding read before the save. Coming after it, a save that throws leaves
      // the old settings together with their password.
      if (!sameBinding(stored, wanted)) forgetForeignPassword(projectPath, wanted);
      return saved;
    }),

    "sync:savePassword": inWiki([anyValue], async (projectPath, password) => {
      if (typeof password !== "string" || password.length > LONGEST_PASSWORD) throw invalid();
      // Taken before the wait, so the password is tied to the settings that held when the request
      // came in.
      const binding = bindingOf(requireProjectConfig(projectPath));
      await passwords.savePasswordForProject(projectPath, password, binding);
      return { saved: true } as const;
    }),

    "sync:clearPassword": inWiki([], (projectPath) => {
      passwords.save(withOwnValue(passwords.load(), projectPath, undefined));
      return { cleared: true } as const;
    }),

    "sync:getAutoSyncSettings": inWiki([], (projectPath) => {
      const config = requireProjectConfig(projectPath);
      const autoSync = ownValue(config.sync, "autoSync");
      // A missing interval and a stored 0 both give the default.
      const intervalMinutes = ownValue(autoSync, "intervalMinutes") || DEFAULT_SYNC_INTERVAL;
      return {
        enabled: Boolean(ownValue(autoSync, "enabled")),
        intervalMinutes: intervalMinutes as number,
        config: adoptConfig(projectPath, config),
      };
    }),

    "sync:saveAutoSyncSettings": inWiki([anyValue], (projectPath, settings) => {
      const enabled = Boolean(ownValue(settings, "enabled"));
      const minutes = Number(ownValue(settings, "intervalMinutes"));
      // Rounds first, then limits: 0.4 becomes 0 and then 1, and 20000 becomes 10080. A missing
      // value turns into NaN and gets the default, as does Infinity.
      const intervalMinutes = Number.isFinite(minutes)
        ? Math.min(ONE_WEEK, Math.max(1, Math.round(minutes)))
        : DEFAULT_SYNC_INTERVAL;
      const saved = saveSync(projectPath, { autoSync: { enabled, intervalMinutes } });
      // Makes the next automatic sync due at once, even if only the interval was changed.
      if (enabled) setLastAutoSyncStart(0);
      return saved;
    }),
  } satisfies Partial<AnswersOf<"sync">>;
}

/**
 * Throws before anything is written, so refused settings leave config and password untouched. The
 * address is trimmed; the username is kept with its spaces, since they may belong to it.
 */
function readSettings(settings: unknown): PasswordBinding {
  if (!isRecord(settings)) throw invalid();
  const url = typeof settings.url === "string" ? settings.url.trim() : "";
  const username = typeof settings.username === "string" ? settings.username : "";
  if (username.length > LONGEST_USERNAME) throw invalid();
  // Without an address sync is not set up.
  if (url) requireStorableUrl(url);
  // Only a literal true allows such a certificate; "true" or 1 counts as false.
  return { url, username, allowSelfSigned: settings.allowSelfSigned === true };
}

function invalid(): Error {
  return new Error(tMain("err.setting.invalid"));
}
