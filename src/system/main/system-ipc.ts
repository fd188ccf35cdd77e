// The pages' requests for updates, diagnostic reports and the start at log-in.
import {
  type AnswersOf,
  type AnswersTo,
  anyValue,
  fromAnyWindow,
  fromMainWindow,
} from "../../bridge/main/registry";
import { tMain } from "../../i18n/main/i18n-main";
import { readAppState, writeAppState } from "../../wiki/main/app-state";
import type { UpdateSettings, UpdateStart } from "../common/update-status";
import { getAutoStartSettings, setAutoStartSettings } from "./autostart";
import { type Diagnostics, recordRendererError } from "./diagnostic-hooks";
import { buildManualDiagnosticsRuntime, type RuntimeSources } from "./diagnostics-runtime";
import { readLastCheck, type UpdateStatusRecord } from "./update-status";

/** The only keys of the application state that a page may write through here. */
const UPDATE_SETTINGS: ReadonlySet<unknown> = new Set([
  "updateCheckOnStart",
  "updateAutoDownload",
  "updateConfirmBeforeDownload",
]);

export interface SystemParts {
  diagnostics: Diagnostics;
  updates: UpdateStatusRecord;
  runtimeSources: RuntimeSources;
}

/**
 * Spreads the partial tables into one. The return type makes the compiler demand an answer for
 * each request of the "system" group, so a request dropped from a partial table shows up here.
 */
export function systemRequests(parts: SystemParts): AnswersOf<"system"> {
  const { updates } = parts;
  return {
    ...diagnosticRequests(parts),
    ...requestsWithoutUpdater(updates),
    "app:getAutoStartSettings": fromMainWindow([], () => getAutoStartSettings()),
    "app:setAutoStartSettings": fromMainWindow([anyValue], (settings) =>
      setAutoStartSettings(settings),
    ),
    "app:getUpdateStatus": fromAnyWindow([], () => updates.getUpdateStatusSnapshot()),
    "app:getUpdateSettings": fromMainWindow([], getUpdateSettings),
    "app:setUpdateSetting": fromMainWindow([anyValue, anyValue], (key, value) => {
      // The set compares without converting, so a list holding "updateAutoDownload" is refused
      // although String() would turn it into that very key. "lastProjectPath" with true fails on
      // the key, "updateAutoDownload" with "no" fails on the value, and neither reaches the file.
      if (!UPDATE_SETTINGS.has(key) || typeof value !== "boolean") return { saved: false };
      // The key has passed the set, so String() changes nothing and only satisfies the type. One
      // key is handed over for each request.
      writeAppState({ [String(key)]: value });
      return { saved: true };
    }),
  };
}

function diagnosticRequests({
  diagnostics,
  runtimeSources,
}: SystemParts): AnswersTo<`diagnostics:${string}`> {
  // The methods are called on the service inside arrow functions, which keeps their this and
  // passes on no more arguments than are named.
  const { service } = diagnostics;
  return {
    "diagnostics:getSummary": fromMainWindow([], () => service.getSummary()),
    "diagnostics:listReports": fromMainWindow([], () => service.listReports()),
    "diagnostics:getReport": fromMainWindow([anyValue], (id) => service.getReport(id)),
    "diagnostics:markNotified": fromMainWindow([anyValue], (id) => service.markNotified(id)),
    "diagnostics:createManual": fromMainWindow([], async () =>
      service.createManual({ runtime: await buildManualDiagnosticsRuntime(runtimeSources) }),
    ),
    "diagnostics:reportRendererError": fromMainWindow([anyValue], (payload) =>
      recordRendererError(diagnostics, payload),
    ),
  };
}

/** What the requests answer in a run that has no updater. */
function requestsWithoutUpdater(updates: UpdateStatusRecord) {
  // Builds the refusal at each request rather than once, so its text follows a change of language.
  const refuse = (): UpdateStart => ({
    started: false,
    reason: "updater-unavailable",
    error: tMain("err.update.unavailable"),
  });
  // With satisfies, the compiler checks names and answers yet keeps the exact keys, which
  // systemRequests needs to prove that its table is complete.
  return {
    "app:checkForUpdate": fromMainWindow([], () => {
      // The returned status carries the error message that the next line logs, and the page gets
      // the same object as its answer.
      const status = updates.setUpdateStatus({ phase: "unavailable" });
      console.error("[Vrelka Wiki] Update-Check fehlgeschlagen:", status.errorMessage);
      return status;
    }),
    "app:downloadUpdate": fromMainWindow([], refuse),
    "app:installUpdateAndRestart": fromMainWindow([], refuse),
    "app:getReleaseNotes": fromMainWindow([], () => null),
  } satisfies Partial<AnswersOf<"system">>;
}

/**
 * A missing preference takes its default through the comparison: without updateAutoDownload,
 * undefined !== false gives true; without updateConfirmBeforeDownload, undefined === true gives
 * false. The state is read at each call, so a preference just saved is seen.
 */
function getUpdateSettings(): UpdateSettings {
  const state = readAppState();
  return {
    checkOnStart: state.updateCheckOnStart !== false,
    autoDownload: state.updateAutoDownload !== false,
    confirmBeforeDownload: state.updateConfirmBeforeDownload === true,
    lastCheckAt: readLastCheck(),
  };
}
