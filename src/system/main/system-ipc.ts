// The pages' requests for updates, diagnostic reports and the start at log-in.
import type { RequestRegistry } from "../../bridge/main/registry";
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

interface SystemParts {
  registry: RequestRegistry;
  diagnostics: Diagnostics;
  updates: UpdateStatusRecord;
  runtimeSources: RuntimeSources;
}

export function registerSystemIpc(parts: SystemParts): void {
  const { registry, updates } = parts;
  registerDiagnosticRequests(parts);

  registry.handle("app:getAutoStartSettings", () => getAutoStartSettings());
  registry.handle("app:setAutoStartSettings", (_event, settings) => setAutoStartSettings(settings));

  registry.handle("app:getUpdateStatus", () => updates.getUpdateStatusSnapshot());
  registry.handle("app:getUpdateSettings", () => getUpdateSettings());
  registry.handle("app:setUpdateSetting", (_event, key, value) => {
    if (!UPDATE_SETTINGS.has(key) || typeof value !== "boolean") return { saved: false };
    writeAppState({ [String(key)]: value });
    return { saved: true };
  });
  registerRequestsWithoutUpdater(registry, updates);
}

function registerDiagnosticRequests({ registry, diagnostics, runtimeSources }: SystemParts): void {
  const { service } = diagnostics;
  registry.handle("diagnostics:getSummary", () => service.getSummary());
  registry.handle("diagnostics:listReports", () => service.listReports());
  registry.handle("diagnostics:getReport", (_event, id) => service.getReport(id));
  registry.handle("diagnostics:markNotified", (_event, id) => service.markNotified(id));
  registry.handle("diagnostics:createManual", async () =>
    service.createManual({ runtime: await buildManualDiagnosticsRuntime(runtimeSources) }),
  );
  registry.handle("diagnostics:reportRendererError", (_event, payload) =>
    recordRendererError(diagnostics, payload),
  );
}

/** What the requests answer in a run that has no updater. */
function registerRequestsWithoutUpdater(
  registry: RequestRegistry,
  updates: UpdateStatusRecord,
): void {
  const refuse = (): UpdateStart => ({
    started: false,
    reason: "updater-unavailable",
    error: tMain("err.update.unavailable"),
  });
  registry.handle("app:checkForUpdate", () => {
    const status = updates.setUpdateStatus({ phase: "unavailable" });
    console.error("[Vrelka Wiki] Update-Check fehlgeschlagen:", status.errorMessage);
    return status;
  });
  registry.handle("app:downloadUpdate", refuse);
  registry.handle("app:installUpdateAndRestart", refuse);
  registry.handle("app:getReleaseNotes", () => null);
}

function getUpdateSettings(): UpdateSettings {
  const state = readAppState();
  return {
    checkOnStart: state.updateCheckOnStart !== false,
    autoDownload: state.updateAutoDownload !== false,
    confirmBeforeDownload: state.updateConfirmBeforeDownload === true,
    lastCheckAt: readLastCheck(),
  };
}
