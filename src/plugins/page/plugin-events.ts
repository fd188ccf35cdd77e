// What the back end and the host report about plugins, and what the window makes of it.
import { vrelkaAPI } from "../../bridge/page/api";
import { features } from "../../frame/page/features";
import { refreshAll } from "../../frame/page/refresh";
import { noteRoute } from "../../frame/page/route";
import { navigateTo } from "../../frame/page/router";
import { state } from "../../frame/page/state";
import {
  showUpdateToast,
  type ToastOptions,
  TRANSIENT_TOAST_VISIBLE_MS,
} from "../../frame/page/toast";
import { t } from "../../i18n/page/i18n";
import { pluginDisplayName } from "./plugin-lists";
import type { PluginHost, PluginParts } from "./plugin-parts";

/** Called once, when the page loads. */
export function followPluginEvents(host: PluginHost, { refreshPluginUi }: PluginParts): void {
  const { pluginsApi } = vrelkaAPI;
  pluginsApi.onChanged(() => {
    void refreshPluginUi();
    // The plugin that brought the shown design may be gone.
    if (features.packs.activePackKey() !== null) {
      void features.packs.syncPackDesign(state.project.config, { force: true });
    }
  });
  pluginsApi.onOpenNote(async ({ relPath }) => {
    if (typeof relPath !== "string") return;
    await refreshAll();
    await navigateTo(noteRoute(relPath));
  });
  host.setUnresponsiveHandler(({ pluginId }) => {
    const name = pluginDisplayName(pluginId);
    showPluginNotice(t("app.plug.unresponsive", { name }), t("app.plug.stoppedAria"));
  });
  pluginsApi.onLimitExceeded(({ pluginId, pluginName, reason }) => {
    if (typeof pluginId !== "string") return;
    host.suspend(pluginId);
    const message = t("app.plug.stopped", {
      name: pluginName || pluginId,
      reason: reasonText(reason),
    });
    showPluginNotice(message, t("app.plug.stoppedAria"));
  });
  pluginsApi.onEmergencyStopped(() => {
    host.stopAll();
    showPluginNotice(t("app.plug.lockedMsg"), t("app.plug.lockedAria"));
  });
}

export function showPluginNotice(
  message: string,
  ariaLabel: string,
  action: Pick<ToastOptions, "primaryLabel" | "onPrimary"> = {},
): void {
  showUpdateToast({
    message,
    ariaMode: "status",
    ariaLabel,
    dismissLabel: t("app.update.close"),
    autoHideMs: TRANSIENT_TOAST_VISIBLE_MS,
    ...action,
  });
}

function reasonText(reason: string): string {
  if (reason === "memory") return t("app.plug.reasonMemory");
  if (reason === "cpu") return t("app.plug.reasonCpu");
  if (reason === "total") return t("app.plug.reasonTotal");
  return t("app.plug.reasonLimit");
}
