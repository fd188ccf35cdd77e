// What plugins changed in the wiki. Each change can be looked at and, as long as nothing else has
// changed there, taken back.
import { escapeHtml } from "../../../basics/common/escape-html";
import { features } from "../../../frame/page/features";
import { countLabel, t } from "../../../i18n/page/i18n";
import type { ActivityListEntry } from "../../../plugins/common/records";
import { block, inlineGroup, row, textAction } from "../settings-controls";
import { formatDateTime } from "../settings-texts";
import { onClick } from "../settings-wiring";
import { attempt, type PluginsPage, pluginsView, say } from "./plugins-page";

const PREVIEW_LINES = 5;

/** The latest change comes first. */
export function activityLog(log: readonly ActivityListEntry[]): string {
  if (log.length === 0) {
    return block(`<p>${escapeHtml(t("settingsWin.plugins.noChanges"))}</p>`);
  }
  const { isLogShown, isWholeLogShown } = pluginsView;
  const changes = countLabel(
    log.length,
    t("settingsWin.plugins.changeOne"),
    t("settingsWin.plugins.changeMany"),
  );
  const show = t(isLogShown ? "settingsWin.plugins.hide" : "settingsWin.plugins.show");
  const head = row(
    t("settingsWin.plugins.logTitle", { count: changes }),
    "",
    textAction("stPluginsLogShow", show),
  );
  if (!isLogShown) return head;
  const lines = log.slice(0, isWholeLogShown ? log.length : PREVIEW_LINES);
  const length = isWholeLogShown
    ? t("settingsWin.plugins.logLast", { count: PREVIEW_LINES })
    : t("settingsWin.plugins.logAll", { count: log.length });
  const more = log.length > PREVIEW_LINES ? block(textAction("stPluginsLogAll", length)) : "";
  return `${head}<div class="vks-plugins-log">${lines.map(logLine).join("")}</div>${more}`;
}

function logLine(entry: ActivityListEntry, place: number): string {
  const { relPath, action, undoId } = entry;
  const open = t("settingsWin.plugins.logOpen");
  const undo = t("settingsWin.plugins.logUndo");
  return row(
    describe(entry),
    "",
    inlineGroup(
      (relPath && action !== "undo" ? textAction(`stPluginsLogOpen-${place}`, open) : "") +
        (undoId === null ? "" : textAction(`stPluginsLogUndo-${place}`, undo)),
    ),
  );
}

function describe({ at, pluginName, action, title, relPath = "" }: ActivityListEntry): string {
  const key = `settingsWin.plugins.action.${action.replace(/\W/g, "_")}`;
  const what = t<string>(key);
  const folders = relPath.split(/[/\\]/).filter(Boolean).slice(0, -1).join(" / ");
  return t("settingsWin.plugins.logLine", {
    when: formatDateTime(at) ?? "",
    plugin: pluginName,
    what: what === key ? action : what,
    title,
    where: folders && t("settingsWin.plugins.logIn", { where: folders }),
  });
}

export function wireActivityLog({ el, context, data }: PluginsPage): void {
  onClick(el, "stPluginsLogShow", async () => {
    pluginsView.isLogShown = !pluginsView.isLogShown;
    if (!pluginsView.isLogShown) pluginsView.isWholeLogShown = false;
    await context.redraw();
  });
  onClick(el, "stPluginsLogAll", async () => {
    pluginsView.isWholeLogShown = !pluginsView.isWholeLogShown;
    await context.redraw();
  });
  for (const [place, entry] of data.activity.log.entries()) {
    onClick(el, `stPluginsLogOpen-${place}`, () => {
      context.closeWindow({ immediate: true, restoreFocus: false });
      return context.onOpenNote(entry.relPath ?? "");
    });
    onClick(el, `stPluginsLogUndo-${place}`, async () => {
      const undone = await attempt(features.plugins.undoPluginChange(entry));
      if (undone?.ok) {
        say(el, "stPluginWrite", t("settingsWin.plugins.undoDone"));
        await context.redraw();
      } else {
        say(el, "stPluginWrite", t("settingsWin.plugins.undoRefused"), true);
      }
    });
  }
}
