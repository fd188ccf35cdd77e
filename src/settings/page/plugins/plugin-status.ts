// Whether a plugin runs and what it uses, in words.
import { features } from "../../../frame/page/features";
import { type MessageKey, t } from "../../../i18n/page/i18n";
import type {
  PluginListEntry,
  PluginResourceReport,
  PluginResources,
  PluginStatus,
} from "../../../plugins/common/records";

export const STATUS_WORDS: Readonly<Record<PluginStatus, MessageKey>> = {
  enabled: "settingsWin.plugins.status.enabled",
  disabled: "settingsWin.plugins.status.disabled",
  "needs-approval": "settingsWin.plugins.status.needsApproval",
  invalid: "settingsWin.plugins.status.invalid",
  incompatible: "settingsWin.plugins.status.incompatible",
};

/** In a word, and what it uses while it runs. */
export function statusOf({ id, status }: PluginListEntry, resources: PluginResourceReport): string {
  const usage = usageOf(id, resources);
  const runs = features.pluginRuns.getRunning();
  const isRunning = Boolean(usage) || runs.some((run) => run.id === id);
  if (status !== "enabled" || !isRunning) return t(STATUS_WORDS[status]);
  const memory = usage?.measurable ? ` · ${usage.memoryMB} MB` : "";
  return t("settingsWin.plugins.status.activeRunning", { memory });
}

/** A plugin can bear the name of what every record has, such as "constructor". */
export const usageOf = (id: string, { plugins }: PluginResourceReport) =>
  Object.hasOwn(plugins, id) ? plugins[id] : undefined;

export function resourceText(usage: PluginResources | undefined): string {
  if (!usage) return t("settingsWin.plugins.notRunning");
  if (!usage.measurable) return t("settingsWin.plugins.runningNoMeasure");
  return t("settingsWin.plugins.running", { mb: usage.memoryMB, cpu: usage.cpu });
}
