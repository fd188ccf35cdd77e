// Switching a plugin on and off, and removing it.
import { vrelkaAPI } from "../../../bridge/page/api";
import { showConfirmDialog } from "../../../frame/page/dialogs/dialog";
import { features } from "../../../frame/page/features";
import { t } from "../../../i18n/page/i18n";
import type { PluginListEntry } from "../../../plugins/common/records";
import { onClick } from "../settings-wiring";
import { attempt, idFor, type MessagePlace, type PluginsPage, say } from "./plugins-page";

/** The switch for all designs from packs. */
const DESIGNS_PLUGIN = "designs";

/**
 * The wanted state is worked out from the control at the moment of the click, and the closing
 * redraw then shows what the back end really holds.
 */
export function wireSwitch(page: PluginsPage, id: string): void {
  const { el, context } = page;
  onClick(el, idFor("Switch", id), async (control) => {
    // Set before the first wait, so that a second click can't send another request while this one
    // is pending.
    control.disabled = true;
    const enabled = control.getAttribute("aria-checked") !== "true";
    try {
      // The back end asks the user what the plugin may do.
      const { ok } = await vrelkaAPI.pluginsApi.setEnabled(id, enabled);
      // A refusal comes as ok being false, without an exception and so without a notice. The wait
      // keeps the redraw behind the second switching too.
      if (ok && enabled) await offerDesigns(page, id);
    } catch (error) {
      console.error("[Vrelka Wiki] Plugin wurde nicht umgeschaltet:", error);
      context.showNotice(t("settingsWin.plugins.toggleFailed"));
    }
    await context.redraw();
  });
}

/** Without that plugin nothing would come of a pack that was switched on. */
async function offerDesigns({ context, data }: PluginsPage, id: string): Promise<void> {
  // Both are looked up in the data of the last drawing, and either is undefined when the list
  // lacks it.
  const [pack, designs] = [id, DESIGNS_PLUGIN].map((one) =>
    data.plugins.find((plugin) => plugin.id === one),
  );
  // Goes on only for a pack with designs while the designs plugin is listed, is another plugin and
  // is off. Switching on "nacht" then also sends "designs".
  if (!pack?.hasDesigns || !designs || designs === pack || designs.status === "enabled") return;
  const { ok } = await vrelkaAPI.pluginsApi.setEnabled(DESIGNS_PLUGIN, true);
  const names = { name: pack.name, designs: designs.name };
  if (!ok) context.showNotice(t("settingsWin.plugins.designsOff", names));
}

/**
 * Nothing is stopped or removed before the user confirms. The plugin is stopped first, so that it
 * no longer runs when its folder goes.
 */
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
  features.pluginRuns.stop(id);
  const removed = await attempt(vrelkaAPI.pluginsApi.uninstall(id));
  // Success is told at the list, since the plugin's card goes with it, and failure inside the card
  // that stays. A failed request gives null and so the general text.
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
