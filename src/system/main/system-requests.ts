// The pages' requests for updates, diagnostic reports and the start at log-in.

import { messageOf } from "../../basics/common/errors";
import {
  type AnswersOf,
  type AnswersTo,
  anyValue,
  fromAnyWindow,
  fromMainWindow,
} from "../../bridge/main/registry";
import { writeAppState } from "../../wiki/main/app-state";
import { getAutoStartSettings, setAutoStartSettings } from "./autostart";
import { type Diagnostics, recordRendererError } from "./diagnostic-hooks";
import { buildManualDiagnosticsRuntime, type RuntimeSources } from "./diagnostics-runtime";
import { fetchReleaseNotes } from "./release-notes-remote";
import { getUpdateSettings, type Updates } from "./update-lifecycle";

/** The only keys of the application state that a page may write through here. */
const UPDATE_SETTINGS: ReadonlySet<unknown> = new Set([
  "updateCheckOnStart",
  "updateAutoDownload",
  "updateConfirmBeforeDownload",
]);

/**
 * Updates is the full set of actions, not just the status record, since the requests below start
 * checks, downloads and the installation.
 */
export interface SystemParts {
  diagnostics: Diagnostics;
  updates: Updates;
  runtimeSources: RuntimeSources;
}

/**
 * The two partial tables have no key in common with the start settings or each other, so the order
 * of the spreads doesn't matter.
 */
export function systemRequests(parts: SystemParts): AnswersOf<"system"> {
  return {
    ...diagnosticRequests(parts),
    ...updateRequests(parts.updates),
    "app:getAutoStartSettings": fromMainWindow([], () => getAutoStartSettings()),
    "app:setAutoStartSettings": fromMainWindow([anyValue], (settings) =>
      setAutoStartSettings(settings),
    ),
  };
}

/**
 * Takes the service out once, while the runtime for a manual report is gathered anew at each
 * request and awaited before the report is created.
 */
function diagnosticRequests({
  diagnostics,
  runtimeSources,
}: SystemParts): AnswersTo<`diagnostics:${string}`> {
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

/**
 * Several handlers are passed as bare functions, which works because the functions of
 * createUpdates use its closure and not this. Release notes are fetched only if an updater is
 * there and the check at start is on; otherwise the answer is null and no request goes out.
 */
function updateRequests(updates: Updates) {
  return {
    "app:checkForUpdate": fromMainWindow([], async () => {
      // A failed check rejects, but the page is meant to get a status and not an exception. The
      // rejection is logged here, and the cause is already in the status, because a check without
      // the silent option records its failure there.
      await updates.runUpdateCheck().catch((error) => {
        console.error("[Vrelka Wiki] Update-Check fehlgeschlagen:", messageOf(error));
      });
      // Taken after the check has settled, so it holds the outcome. If a download was running, the
      // check did nothing and this shows its progress.
      return updates.getUpdateStatusSnapshot();
    }),
    "app:downloadUpdate": fromMainWindow([], updates.startUpdateDownload),
    "app:installUpdateAndRestart": fromMainWindow([], updates.installUpdateAndRestart),
    // Who wants no look for updates wants no other request either.
    "app:getReleaseNotes": fromMainWindow([anyValue], (version) =>
      updates.getUpdateStatusSnapshot().updaterAvailable && getUpdateSettings().checkOnStart
        ? fetchReleaseNotes(String(version))
        : null,
    ),
    "app:getUpdateStatus": fromAnyWindow([], updates.getUpdateStatusSnapshot),
    "app:getUpdateSettings": fromMainWindow([], getUpdateSettings),
    "app:setUpdateSetting": fromMainWindow([anyValue, anyValue], (key, value) => {
      // Tests the key before the value is stored under it, so a page can't reach other entries of
      // the application state. Strings such as "false" are refused as well, since
      // getUpdateSettings compares strictly with true and false.
      if (!UPDATE_SETTINGS.has(key) || typeof value !== "boolean") return { saved: false };
      writeAppState({ [String(key)]: value });
      // Is reached only if writeAppState has not thrown; a failure to write becomes a rejected
      // request, not a false "saved".
      return { saved: true };
    }),
  } satisfies Partial<AnswersOf<"system">>;
}
