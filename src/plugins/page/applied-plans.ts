// What follows in the window when changes that a plugin proposed were carried out or taken back.
import { vrelkaAPI } from "../../bridge/page/api";
import { getOpenRelPath, retargetOpenNote } from "../../editor/page/editor";
import { showMessageDialog } from "../../frame/page/dialogs/dialog";
import {
  entryMutationAffectsOpenNote,
  relocatedOpenNotePath,
} from "../../frame/page/entry-mutation";
import { findNode, getTree } from "../../frame/page/filesystem";
import { noteCountLabel } from "../../frame/page/format";
import { adoptConfig } from "../../frame/page/live-config";
import { changeAroundOpenNote } from "../../frame/page/open-note-batch";
import { refreshAll } from "../../frame/page/refresh";
import { noteRoute, setCurrentRoute, shownNoteRelPath } from "../../frame/page/routes/route";
import { t } from "../../i18n/page/i18n";
import type { ActivityListEntry, PlanAppliedInfo, UndoResult } from "../common/records";
import { showPluginNotice } from "./plugin-notice";

type Changes = PlanAppliedInfo["changed"];

export async function showAppliedPlan(info: PlanAppliedInfo): Promise<void> {
  const { planId, applied, failed, canUndo, changed } = info;
  if (applied + failed === 0) return;
  followOpenNote(changed);
  await adoptStoredConfig();
  void refreshAll();
  const undo = { primaryLabel: t("app.plug.undo"), onPrimary: () => undoPlan(planId, changed) };
  const toast = showPluginNotice(
    describe(info),
    t(failed > 0 ? "app.plug.failedAria" : "app.plug.changedAria"),
    canUndo ? undo : {},
  );
  if (canUndo) toast.dataset.undoToast = "1";
}

/** The folders of a note, joined for reading. */
export function describeLocation(relPath = ""): string {
  const folders = relPath.split(/[/\\]/).filter(Boolean).slice(0, -1);
  return folders.join(" / ") || "Wiki";
}

function describe({ applied, failed, changed, pluginName }: PlanAppliedInfo): string {
  const plugin = pluginName || t("app.plug.pluginWord");
  const [first] = changed;
  const isNote = /\.md$/i.test(first?.relPath ?? "");
  const done =
    applied === 1 && first
      ? t(isNote ? "app.plug.changedOne" : "app.plug.changedCategory", {
          plugin,
          title: first.title,
          where: describeLocation(first.relPath),
        })
      : t("app.plug.changedMany", { plugin, count: noteCountLabel(applied) });
  const missed =
    failed === 1
      ? t("app.plug.failedOne", { plugin })
      : t("app.plug.failedMany", { plugin, count: failed });
  return [applied > 0 && done, failed > 0 && missed].filter(Boolean).join(" ");
}

/** For a line of the log. Answers nothing when the open note could not be saved before. */
export async function undoPluginChange({
  undoId,
  title,
  relPath = "",
}: ActivityListEntry): Promise<UndoResult | null> {
  const undo = () => vrelkaAPI.pluginsApi.undo(undoId ?? "");
  const change = { title, relPath };
  return undoAroundOpenNote([change], undo, (undone) =>
    undone.ok && undone.path ? [{ ...change, oldRelPath: undone.path }] : [],
  );
}

async function undoPlan(planId: string, changed: Changes): Promise<void> {
  const undo = () => vrelkaAPI.pluginsApi.undoPlan(planId);
  const undone = await undoAroundOpenNote(changed, undo, () => changed);
  if (!undone || undone.ok) return;
  await showMessageDialog({
    title: t("app.plug.undoPartialTitle"),
    message: t("app.plug.undoPartial"),
  });
}

async function undoAroundOpenNote<Result>(
  touched: Changes,
  undo: () => Promise<Result>,
  changesOf: (result: Result) => Changes,
): Promise<Result | null> {
  const open = getOpenRelPath();
  const isTouched =
    open !== null && touched.some(({ relPath }) => entryMutationAffectsOpenNote(relPath, open));
  const undone = await changeAroundOpenNote({
    relPaths: isTouched ? [open] : [],
    change: async () => ({ result: await undo(), tree: await getTree() }),
    placeAfter({ result, tree }, relPath) {
      const formerPlaces = changesOf(result).map((change) => formerPlace(change, relPath));
      const places = [relPath, ...formerPlaces];
      return places.find((place) => place !== null && findNode(tree, place)) ?? null;
    },
  });
  if (!undone) return null;
  await adoptStoredConfig();
  await refreshAll();
  return undone.result;
}

function formerPlace({ relPath, oldRelPath }: Changes[number], open: string): string | null {
  const isMoved = oldRelPath !== undefined && entryMutationAffectsOpenNote(relPath, open);
  return isMoved ? relocatedOpenNotePath(open, relPath, oldRelPath) : null;
}

/** The editor goes where the note has gone. */
function followOpenNote(changed: Changes): void {
  for (const { relPath, oldRelPath } of changed) {
    const open = getOpenRelPath();
    if (open === null || !oldRelPath || !entryMutationAffectsOpenNote(oldRelPath, open)) continue;
    const isShown = open === shownNoteRelPath();
    const place = relocatedOpenNotePath(open, oldRelPath, relPath);
    if (retargetOpenNote(open, place) && isShown) {
      setCurrentRoute(noteRoute(place), { replace: true });
    }
  }
}

/** A plan may have stored templates or places, which the page's next save would otherwise undo. */
async function adoptStoredConfig(): Promise<void> {
  const { config } = await vrelkaAPI.getCurrentProject();
  if (config) adoptConfig(config);
}
