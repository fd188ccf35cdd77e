// What plugins changed in the wiki, plan by plan. Each can be looked at and, as long as nothing else has
// changed there, taken back: whole, or one change of it.
import { escapeHtml } from "../../../basics/common/escape-html";
import { features } from "../../../frame/page/features";
import { countLabel, t } from "../../../i18n/page/i18n";
import type { ActivityEntry, ActivityLine } from "../../../plugins/common/records";
import { block, inlineGroup, row, textAction } from "../settings-controls";
import { formatDateTime } from "../settings-texts";
import { onClick, whileBusy } from "../settings-wiring";
import { attempt, type PluginsPage, pluginsView, say } from "./plugins-page";

/**
 * Turns the log into rows with buttons and connects those buttons to opening a note or undoing a
 * change. Drawing and wiring meet only through element ids: a plan with one change uses the plan's
 * id alone, while the changes of a longer plan add their index to it. Both sides have to build
 * these ids alike, or a button does nothing. What is folded out is kept in pluginsView, so it
 * outlasts the redraw that follows each click.
 */
const PREVIEW_PLANS = 5;

/** The latest comes first. */
export function activityLog(log: readonly ActivityEntry[]): string {
  if (log.length === 0) {
    return block(`<p>${escapeHtml(t("settingsWin.plugins.noChanges"))}</p>`);
  }
  // The title counts changes and not plans, over the whole log even when it is folded: plans with
  // 3 and 1 changes give 4.
  const { isLogShown, isWholeLogShown } = pluginsView;
  const show = t(isLogShown ? "settingsWin.plugins.hide" : "settingsWin.plugins.show");
  const head = row(
    t("settingsWin.plugins.logTitle", {
      count: countChanges(log.flatMap(({ lines }) => lines).length),
    }),
    "",
    textAction("stPluginsLogShow", show),
  );
  if (!isLogShown) return head;
  // With 8 plans the first 5 are drawn and the button offers all 8; once they are shown, it offers
  // the last 5 again. With 5 or fewer there is no such button.
  const plans = log.slice(0, isWholeLogShown ? log.length : PREVIEW_PLANS);
  const length = isWholeLogShown
    ? t("settingsWin.plugins.logLast", { count: PREVIEW_PLANS })
    : t("settingsWin.plugins.logAll", { count: log.length });
  const more = log.length > PREVIEW_PLANS ? block(textAction("stPluginsLogAll", length)) : "";
  return `${head}<div class="vks-plugins-log">${plans.map(describePlan).join("")}</div>${more}`;
}

const countChanges = (count: number): string =>
  countLabel(count, t("settingsWin.plugins.changeOne"), t("settingsWin.plugins.changeMany"));

function describePlan({ id, at, pluginName: plugin, canUndo, lines }: ActivityEntry): string {
  const when = formatDateTime(at) ?? "";
  const [only] = lines;
  // A single change shares its row with the plan, so its undo button carries the plan's id and
  // takes back the plan as a whole.
  if (lines.length === 1 && only) {
    const text = t("settingsWin.plugins.logLine", { when, plugin, what: describeChange(only) });
    return row(text, "", buttons(id, only, canUndo));
  }
  const text = t("settingsWin.plugins.logLine", {
    when,
    plugin,
    what: countChanges(lines.length),
  });
  // The id takes the index recorded in the line, not its place in this array, because undoing
  // passes that same index on. Whether a change can be undone is its own matter, apart from the
  // plan's canUndo.
  const changes = lines.map((line) =>
    row(describeChange(line), "", buttons(`${id}-${line.index}`, line, line.canUndo)),
  );
  return `${row(text, "", buttons(id, null, canUndo))}
    <div class="vks-plugins-log-plan">${changes.join("")}</div>`;
}

/**
 * A null line stands for the heading of a plan with several changes, which has no one note to
 * open. Lines without a path and those whose action is "undo" get no open button either.
 */
function buttons(id: string, line: ActivityLine | null, canUndo: boolean): string {
  const open = t("settingsWin.plugins.logOpen");
  const undo = t("settingsWin.plugins.logUndo");
  return inlineGroup(
    (line?.relPath && line.action !== "undo" ? textAction(`stPluginsLogOpen-${id}`, open) : "") +
      (canUndo ? textAction(`stPluginsLogUndo-${id}`, undo) : ""),
  );
}

function describeChange({ action, title, newTitle, task, relPath }: ActivityLine): string {
  // Characters that aren't letters, digits or underscores become underscores to form the key, so
  // "a.b-c" looks up "a_b_c".
  const key = `settingsWin.plugins.action.${action.replace(/\W/g, "_")}`;
  const text = t<string>(key);
  // A task takes precedence over the action's text. Getting the key itself back counts as having
  // no text for it, and then the raw action is shown.
  const what = task ? t("settingsWin.plugins.taskChanged", { task }) : text === key ? action : text;
  // The last part is the note itself and is dropped: "A/B/Note.md" gives "A / B". A note at the
  // top level gives an empty text, and then the place is left out.
  const folders = relPath.split(/[/\\]/).filter(Boolean).slice(0, -1).join(" / ");
  const where = folders && t("settingsWin.plugins.logIn", { where: folders });
  return newTitle === undefined
    ? t("settingsWin.plugins.logChange", { what, title, where })
    : t("settingsWin.plugins.logRename", { what, title, newTitle, where });
}

export function wireActivityLog({ el, context, data }: PluginsPage): void {
  onClick(el, "stPluginsLogShow", async () => {
    pluginsView.isLogShown = !pluginsView.isLogShown;
    // Folding the log also drops the full view, so it opens with the short list next time.
    if (!pluginsView.isLogShown) pluginsView.isWholeLogShown = false;
    await context.redraw();
  });
  onClick(el, "stPluginsLogAll", async () => {
    pluginsView.isWholeLogShown = !pluginsView.isWholeLogShown;
    await context.redraw();
  });
  // A null change means the whole plan. The id has to match the one that buttons() was given.
  const wireUndo = (planId: string, change: number | null) =>
    onClick(
      el,
      `stPluginsLogUndo-${planId}${change === null ? "" : `-${change}`}`,
      async (button) => {
        const undo = () => attempt(features.plugins.undoPluginPlan(planId, change));
        const undone = await whileBusy(button, null, undo);
        // Without a result the log stays as drawn, and nothing is announced here.
        if (!undone) return;
        say(el, "stPluginWrite", undone.message, !undone.isWhole);
        await context.redraw();
      },
    );
  const wireOpen = (id: string, relPath: string) =>
    onClick(el, `stPluginsLogOpen-${id}`, () => {
      context.closeWindow({ immediate: true, restoreFocus: false });
      return context.onOpenNote(relPath);
    });
  // Goes through the whole log, though folded plans and changes that can't be undone have no
  // buttons; onClick is thus also called with ids that aren't in the page.
  for (const { id, lines } of data.activity.log) {
    wireUndo(id, null);
    for (const { index, relPath } of lines) {
      // For a plan with one change the open button has the plan's id without an index, as
      // describePlan draws it.
      wireOpen(lines.length === 1 ? id : `${id}-${index}`, relPath);
      wireUndo(id, index);
    }
  }
}
