// What protects the user from every plugin: limits, the switch for writing, the log of what plugins
// changed, and what they never see.

import { escapeHtml } from "../../../basics/common/escape-html";
import { vrelkaAPI } from "../../../bridge/page/api";
import { features } from "../../../frame/page/features";
import { t } from "../../../i18n/page/i18n";
import { onSelectChange } from "../select-list";
import { button2, dangerButton, group, row, select, toggleWithWord } from "../settings-controls";
import { find, onClick } from "../settings-wiring";
import { activityLog, wireActivityLog } from "./activity-log";
import { blockList, wireBlockList } from "./block-list";
import {
  attempt,
  messageLine,
  type PluginsData,
  type PluginsPage,
  pluginsView,
  say,
} from "./plugins-page";

/**
 * Builds the collapsible block with the limits, the write switch and the block list, and connects
 * its controls. The markup comes from the loaded data alone; `wireSafety` must run once it is in
 * the page, because it finds the controls by id. Stopping plugins and changing write access end in
 * a redraw, which loads the state again, so the controls show what is stored. Choosing a memory
 * limit just sends the value. Whether the block is open is kept in `pluginsView` and survives each
 * redraw.
 */
export function safetyGroup(data: PluginsData): string {
  const title = escapeHtml(t("settingsWin.plugins.advanced"));
  return `<details class="vks-group vks-plugins-safety" id="stPluginAdvancedDetails" data-acc-mark="${title}"${pluginsView.isAdvancedOpen ? " open" : ""}>
    <summary class="vks-group-head">${title}<small>${escapeHtml(t("settingsWin.plugins.advancedHint"))}</small></summary>
    ${group(t("settingsWin.plugins.groupLimits"), limitRows(data))}
    ${group(t("settingsWin.plugins.groupWrite"), writeRows(data))}
    ${group(t("settingsWin.plugins.groupBlocked"), blockList(data.access))}
  </details>`;
}

/**
 * The span for the total stays empty here. `showFigures` fills it right after drawing and again
 * with each new report, without touching the rest of the row.
 */
function limitRows({ resources }: PluginsData): string {
  const { limits, memoryChoices } = resources;
  const memory = select({
    id: "stPluginsMemory",
    value: limits.memoryMB,
    options: memoryChoices.map((value) => ({ value, label: `${value} MB` })),
  });
  return (
    row(
      t("settingsWin.plugins.inUse"),
      t("settingsWin.plugins.inUseNote"),
      '<span class="vks-state-word" id="stPluginsTotal"></span>',
    ) +
    row(t("settingsWin.plugins.memLimit"), t("settingsWin.plugins.memLimitNote"), memory) +
    row(
      t("settingsWin.plugins.brakeRun"),
      t("settingsWin.plugins.brakeRunNote"),
      button2("stPluginsStopAll", t("settingsWin.plugins.stopAll")),
    )
  );
}

/**
 * The position of the switch and the word beside it come from the same flag, so they can't
 * disagree.
 */
function writeRows({ activity }: PluginsData): string {
  const { enabled, log } = activity;
  const label = t("settingsWin.plugins.writeLabel");
  const write = toggleWithWord({
    id: "stPluginsWrite",
    on: enabled,
    label,
    word: t(enabled ? "settingsWin.plugins.on" : "settingsWin.plugins.off"),
  });
  return (
    row(label, t("settingsWin.plugins.writeNote"), write) +
    row(
      t("settingsWin.plugins.brakeWrite"),
      t("settingsWin.plugins.brakeWriteNote"),
      dangerButton("stPluginsEmergency", t("settingsWin.plugins.blockWrite")),
    ) +
    activityLog(log) +
    messageLine("stPluginWrite")
  );
}

/**
 * Runs once for each drawing. The handlers sit on elements that the next drawing replaces, so they
 * need no detaching through `whenOver`.
 */
export function wireSafety(page: PluginsPage): void {
  const { el, context, data } = page;
  const { pluginsApi } = vrelkaAPI;
  const details = find<HTMLDetailsElement>(el, "stPluginAdvancedDetails");
  details?.addEventListener("toggle", () => {
    // A redraw creates a new details element, which would be shut again if its state weren't
    // remembered here.
    pluginsView.isAdvancedOpen = details.open;
  });
  // Option values arrive as strings, hence the conversion. The list has already put the chosen
  // label into its field, so no redraw is needed.
  onSelectChange(el, "stPluginsMemory", (megabytes) =>
    attempt(pluginsApi.setLimits(Number(megabytes))),
  );
  onClick(el, "stPluginsStopAll", async () => {
    features.pluginRuns.stopAll();
    await context.redraw();
  });
  // It turns with the stored state, not before.
  onClick(el, "stPluginsWrite", async () => {
    // Sends the opposite of the state this page was drawn with: drawn as on, it sends false.
    // `data` isn't updated here, so a second click before the redraw sends the same value again
    // and doesn't switch back.
    await attempt(pluginsApi.setWriteAccess(!data.activity.enabled));
    await context.redraw();
  });
  onClick(el, "stPluginsEmergency", async () => {
    await attempt(pluginsApi.emergencyStop());
    say(el, "stPluginWrite");
    // Loads the activity again, so that the switch and the log show what holds after the stop.
    await context.redraw();
  });
  wireActivityLog(page);
  wireBlockList(page);
}
