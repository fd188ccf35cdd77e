// Switching a plugin on and off, and removing it.
import { vrelkaAPI } from "../../../bridge/page/api";
import { showConfirmDialog } from "../../../frame/page/dialogs/dialog";
import { features } from "../../../frame/page/features";
import { t } from "../../../i18n/page/i18n";
import type { PluginListEntry } from "../../../plugins/common/records";
import { onClick } from "../settings-wiring";
import { attempt, idFor, type MessagePlace, type PluginsPage, say } from "./plugins-page";

export function wireSwitch({ el, context }: PluginsPage, id: string): void {
  onClick(el, idFor("Switch", id), async (control) => {
    control.disabled = true;
    const enabled = control.getAttribute("aria-checked") !== "true";
    try {
      // The back end asks the user what the plugin may do.
      await vrelkaAPI.pluginsApi.setEnabled(id, enabled);
    } catch (error) {
      console.error("[Vrelka Wiki] Plugin wurde nicht umgeschaltet:", error);
      context.showNotice(t("settingsWin.plugins.toggleFailed"));
    }
    await context.redraw();
  });
}

export async function uninstall(
  { el, context }: PluginsPage,
  plugin: PluginListEntry,
): Promise<void> {
  const { id, name } = plugin;
  const isConfirmed = await showConfirmDialog({
    title: t("settingsWin.plugins.uninstallTitle"),
    message: t("settingsWin.plugins.uninstallMessage", { name }),
    confirmLabel: t("settingsWin.plugins.uninstallConfirm"),
    cancelLabel: t("settingsWin.cancel"),
    danger: true,
  });
  if (!isConfirmed) return;
  features.plugins.getPluginHost().stop(id);
  const removed = await attempt(vrelkaAPI.pluginsApi.uninstall(id));
  if (removed?.ok) say(el, "stPlugins", t("settingsWin.plugins.uninstalledNotice", { name }));
  else
    say(el, "stPluginDetails", removed?.message || t("settingsWin.plugins.uninstallFailed"), true);
  await context.redraw();
}

/** With the plugins in it. */
export async function openFolder(el: ParentNode, place: MessagePlace): Promise<void> {
  const opened = await attempt(vrelkaAPI.pluginsApi.openFolder());
  say(el, place, opened?.ok ? "" : t("settingsWin.plugins.folderOpenFailed"), true);
}
