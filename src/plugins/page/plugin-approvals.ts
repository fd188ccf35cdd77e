// What plugins propose and what becomes of it. The dialogs that ask the user are connected here.
import { vrelkaAPI } from "../../bridge/page/api";
import { getOpenRelPath, isDirty } from "../../editor/page/editor";
import { collectSubCategories } from "../../frame/page/categories";
import { showMessageDialog } from "../../frame/page/dialog";
import { entryMutationAffectsOpenNote } from "../../frame/page/entry-mutation";
import type { PickerEntry } from "../../frame/page/picker-dialog";
import { refreshAll } from "../../frame/page/refresh";
import { noteRoute } from "../../frame/page/route";
import { navigateTo } from "../../frame/page/router";
import { state } from "../../frame/page/state";
import { t } from "../../i18n/page/i18n";
import { describeLocation, showAppliedPlan } from "./applied-plans";
import { showPluginNotice } from "./plugin-notice";

const TARGET_KEY = "vrelka-wiki.pluginNoteTarget";

export interface ApprovalDialogs {
  /** Takes `onConfirmPlan` and answers each request. */
  wirePluginPlan(page: { isOpenDirty(relPath: string): boolean }): void;
  /** Takes `onConfirmCreate` and answers each request. */
  wirePluginCreate(page: NoteTargets): void;
}

export interface NoteTargets {
  getSubCategories(): PickerEntry[];
  getDefaultTarget(): string | null;
  getRememberedTarget(): string | null;
  rememberTarget(relPath: string): void;
  onNoCategory(): void;
}

/** Without its dialog a proposal is declined: nobody could have approved it. */
const DECLINING: ApprovalDialogs = {
  wirePluginPlan() {
    const { pluginsApi } = vrelkaAPI;
    pluginsApi.onConfirmPlan(
      ({ planId }) => void pluginsApi.confirmPlanResult(planId, { approved: [] }),
    );
  },
  wirePluginCreate() {
    const { pluginsApi } = vrelkaAPI;
    pluginsApi.onConfirmCreate(
      ({ requestId }) => void pluginsApi.confirmCreateResult(requestId, { approved: false }),
    );
  },
};

/** Called once, when the page loads. */
export function wireApprovals(dialogs: Partial<ApprovalDialogs>): void {
  const { wirePluginPlan, wirePluginCreate } = { ...DECLINING, ...dialogs };
  const { pluginsApi } = vrelkaAPI;
  wirePluginPlan({ isOpenDirty });
  pluginsApi.onQueryOpenDirty(
    ({ queryId, paths }) => void pluginsApi.replyOpenDirty(queryId, paths.some(isOpenDirty)),
  );
  pluginsApi.onPlanApplied((info) => void showAppliedPlan(info));
  wirePluginCreate({
    getSubCategories: () => collectSubCategories(state.tree),
    getDefaultTarget: openSubCategory,
    getRememberedTarget,
    rememberTarget,
    onNoCategory() {
      void showMessageDialog({
        title: t("app.plug.needSubTitle"),
        message: t("app.plug.needSub"),
      });
    },
  });
  pluginsApi.onNotesChanged(showCreatedNote);
  pluginsApi.onCreateFailed(({ title, pluginName }) => {
    const plugin = pluginName || t("app.plug.aPlugin");
    showPluginNotice(t("app.plug.createFailed", { title, plugin }), t("app.plug.failedAria"));
  });
}

/** Whether the note, or one in the folder, holds changes that are not on disk yet. */
function isOpenDirty(relPath: string): boolean {
  return isDirty() && entryMutationAffectsOpenNote(relPath, getOpenRelPath());
}

function openSubCategory(): string | null {
  const [main, sub, note] = getOpenRelPath()?.split(/[/\\]/) ?? [];
  return note === undefined ? null : `${main}/${sub}`;
}

// Without local storage the choice is forgotten.

function getRememberedTarget(): string | null {
  try {
    return localStorage.getItem(TARGET_KEY);
  } catch {
    return null;
  }
}

function rememberTarget(relPath: string): void {
  try {
    localStorage.setItem(TARGET_KEY, relPath);
  } catch {}
}

function showCreatedNote(note: { title: string; relPath: string; pluginName: string }): void {
  const { title, relPath, pluginName } = note;
  void refreshAll();
  const plugin = pluginName || t("app.plug.aPlugin");
  showPluginNotice(
    t("app.plug.created", { title, where: describeLocation(relPath), plugin }),
    t("app.plug.createdAria"),
    {
      primaryLabel: t("app.plug.openNote"),
      onPrimary: () => navigateTo(noteRoute(relPath)),
    },
  );
}
