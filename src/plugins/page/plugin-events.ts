// What the back end reports about plugins, and what the window makes of it.
import { vrelkaAPI } from "../../bridge/page/api";
import { syncPackDesign } from "../../frame/page/design-choice";
import { refreshAll } from "../../frame/page/refresh";
import { noteRoute } from "../../frame/page/routes/route";
import { navigateTo } from "../../frame/page/routes/router";
import { t } from "../../i18n/page/i18n";
import type { PluginHost } from "./plugin-host";
import { pluginDisplayName } from "./plugin-lists";
import { showPluginNotice } from "./plugin-notice";

/** Called once, when the page loads. `refresh` answers whether it got the lists. */
export function followPluginEvents(host: PluginHost, refresh: () => Promise<boolean>): void {
  const { pluginsApi } = vrelkaAPI;
  pluginsApi.onChanged(async () => {
    // The plugin that brings the chosen design may be gone, or there again.
    void syncPackDesign({ force: true });
    // What was switched off must not go on because nobody knows of it.
    if (!(await refresh())) host.endAll();
  });
  pluginsApi.onSettingsChanged(async ({ id }) => {
    await refresh();
    if (host.isRunning(id)) await tellSettings(host, id);
  });
  pluginsApi.onStream(({ pluginId, ...event }) => {
    const payload =
      event.type === "error"
        ? { ...event, message: event.message || t("app.plugUi.host.streamError") }
        : event;
    host.send(pluginId, "stream", payload);
  });
  pluginsApi.onOpenNote(async ({ pluginId, relPath }) => {
    if (typeof relPath !== "string" || !host.mayOpenNote(pluginId)) return;
    await refreshAll();
    await navigateTo(noteRoute(relPath));
  });
  pluginsApi.onLimitExceeded(({ pluginId, reason }) => {
    if (typeof pluginId === "string") host.suspend(pluginId, reason);
  });
  pluginsApi.onEmergencyStopped(() => {
    host.stopAll();
    showPluginNotice(t("app.plug.lockedMsg"), t("app.plug.lockedAria"));
  });
}

export function tellUnresponsive({ id }: { id: string }): void {
  const name = pluginDisplayName(id);
  showPluginNotice(t("app.plug.unresponsive", { name }), t("app.plug.stoppedAria"));
}

export function tellSuspended(id: string, reason: string): void {
  const name = pluginDisplayName(id);
  showPluginNotice(t("app.plug.stopped", { name, reason }), t("app.plug.stoppedAria"));
}

/** The plugin's own settings; those that the application has about it are not its business. */
async function tellSettings(host: PluginHost, id: string): Promise<void> {
  try {
    const view = await vrelkaAPI.pluginsApi.getSettings(id);
    const own = view?.schema.filter((field) => !field.host) ?? [];
    if (own.length === 0) return;
    const values = own.map(({ key }) => [key, view?.values[key]]);
    host.send(id, "settings-changed", Object.fromEntries(values));
  } catch (error) {
    console.error("Einstellungen konnten nicht an das Plugin gemeldet werden:", error);
  }
}
