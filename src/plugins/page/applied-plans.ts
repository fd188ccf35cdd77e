// What follows in the window when changes that a plugin proposed were carried out or taken back.
import { vrelkaAPI } from "../../bridge/page/api";
import { followStoredText } from "../../editor/page/open-text";
import { showMessageDialog } from "../../frame/page/dialogs/dialog";
import { findNode, getTree } from "../../frame/page/filesystem";
import { nameTitles, noteCountLabel } from "../../frame/page/format";
import { adoptStoredConfig } from "../../frame/page/live-config";
import {
  followMovedEntries,
  followMovedFolders,
  placeAfterMove,
} from "../../frame/page/moved-entries";
import { changeBesideOpenNote } from "../../frame/page/open-note-batch";
import { refreshAll } from "../../frame/page/refresh";
import { countLabel, t } from "../../i18n/page/i18n";
import type { ChangedEntry, NotUndone, PlanAppliedInfo, UndoResult } from "../common/records";
import { showPluginNotice } from "./plugin-notice";

/** Completes once the open note is drawn anew. */
export async function showAppliedPlan(info: PlanAppliedInfo): Promise<void> {
  const { planId, applied, failed, canUndo, changed } = info;
  // A plan that neither changed anything nor failed anywhere gets no notice.
  if (applied + failed.length === 0) return;
  // Moved paths are followed first, then text and settings are adopted, and the redraw starts only
  // after both, so it draws the new state.
  followMovedEntries(changed);
  await Promise.all([followStoredText(), adoptStoredConfig()]);
  // Not awaited yet, so the notice doesn't have to wait for the drawing.
  const drawn = refreshAll();
  const undo = { primaryLabel: t("app.plug.undo"), onPrimary: () => undoWholePlan(planId) };
  const toast = showPluginNotice(
    describe(info),
    t(failed.length > 0 ? "app.plug.failedAria" : "app.plug.changedAria"),
    canUndo ? undo : {},
  );
  if (canUndo) toast.dataset.undoToast = "1";
  await drawn;
}

/** The folders of a note, joined for reading. */
export function describeLocation(relPath = ""): string {
  // The last part is the entry itself and is dropped: "A/B/c.md" reads "A / B", while "c.md" has
  // no folder left and gets the fallback.
  const folders = relPath.split(/[/\\]/).filter(Boolean).slice(0, -1);
  return folders.join(" / ") || "Wiki";
}

function describe(info: PlanAppliedInfo): string {
  const { applied, failed, changed, pluginName, isUnrecorded } = info;
  const plugin = pluginName || t("app.plug.pluginWord");
  if (isUnrecorded) return t("app.plug.unrecorded", { plugin });
  const [first] = changed;
  const isNote = /\.md$/i.test(first?.relPath ?? "");
  // One change without an entry in `changed` falls through to the counting form, as there is no
  // title to name.
  const done =
    applied === 1 && first
      ? t(isNote ? "app.plug.changedOne" : "app.plug.changedCategory", {
          plugin,
          title: first.title,
          where: describeLocation(first.relPath),
        })
      : t("app.plug.changedMany", { plugin, count: countEntries(changed) });
  const titles = inOneText(failed);
  const missed =
    failed.length === 1
      ? t("app.plug.failedOne", { plugin, titles })
      : t("app.plug.failedMany", { plugin, titles, count: failed.length });
  // A plan carried out in part gets both sentences.
  return [applied > 0 && done, failed.length > 0 && missed].filter(Boolean).join(" ");
}

/** A note whose text and name have changed is one. */
function countEntries(changed: readonly ChangedEntry[]): string {
  // Two changes to A/x.md count once.
  const entries = [...new Set(changed.map(({ relPath }) => relPath))];
  // A single folder among them turns the count from notes into entries.
  return entries.every((relPath) => /\.md$/i.test(relPath))
    ? noteCountLabel(entries.length)
    : countLabel(entries.length, t("trash.entrySingular"), t("trash.entryPlural"));
}

function inOneText(titles: readonly string[]): string {
  const { shown, more } = nameTitles([...new Set(titles)]);
  return shown + more;
}

/** Without `change` the whole plan. */
export async function undoPluginPlan(
  planId: string,
  change: number | null,
): Promise<{ isWhole: boolean; message: string }> {
  const undone = await changeBesideOpenNote({
    async change() {
      const { pluginsApi } = vrelkaAPI;
      const result = await (change === null
        ? pluginsApi.undoPlan(planId)
        : pluginsApi.undo(planId, change));
      // Done before the tree is fetched, and `moved` is then passed on with it to `placeAfter`.
      followMovedFolders(result.moved);
      return { ...result, tree: await getTree() };
    },
    placeAfter({ moved, tree }, relPath) {
      // Each move starts from the result of the one before, so their order matters: with A to B
      // and then B to C, a note from A ends up in C.
      const place = moved.reduce(placeAfterMove, relPath);
      // Null when the undo left no entry at that place, as for a note that the plan had created.
      return findNode(tree, place) ? place : null;
    },
  });
  await adoptStoredConfig();
  await refreshAll();
  return { isWhole: undone.ok, message: describeUndo(undone) };
}

async function undoWholePlan(planId: string): Promise<void> {
  const undone = await undoPluginPlan(planId, null);
  // Success needs no dialog; only what was left undone is explained.
  if (undone.isWhole) return;
  await showMessageDialog({ title: t("app.plug.undoPartialTitle"), message: undone.message });
}

function describeUndo({ undone, left }: UndoResult): string {
  // With nothing left over, the count tells an undo that did something from one that found nothing
  // to take back.
  if (left.length === 0) return t(undone > 0 ? "app.plug.undoDone" : "app.plug.undoGone");
  // This order decides the order of the lines, whichever entry failed first.
  const reasons = ["changed", "links", "renamed", "failed"] as const;
  const titlesOf = (reason: NotUndone["reason"]) =>
    left.filter((entry) => entry.reason === reason).map(({ title }) => title);
  // One line for each reason that occurs: two entries left as "changed" and one as "failed" give
  // two lines, the first naming both titles.
  return reasons
    .filter((reason) => titlesOf(reason).length > 0)
    .map((reason) => t(`app.plug.undoLeft.${reason}`, { titles: inOneText(titlesOf(reason)) }))
    .join("\n");
}
