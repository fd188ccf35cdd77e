// What plugins propose and what becomes of it. The dialogs that ask the user are connected here.
import { vrelkaAPI } from "../../bridge/page/api";
import { changeStoredTexts, getOpenRelPath } from "../../editor/page/open-text";
import { collectSubCategories } from "../../frame/page/categories";
import { showMessageDialog } from "../../frame/page/dialogs/dialog";
import { refreshAll } from "../../frame/page/refresh";
import { noteRoute } from "../../frame/page/routes/route";
import { navigateTo } from "../../frame/page/routes/router";
import { state } from "../../frame/page/state";
import { t } from "../../i18n/page/i18n";
import { describeLocation } from "./applied-plans";
import { wirePluginCreate } from "./note-proposal-dialog";
import { isOpenDirty } from "./open-text";
import { wirePluginPlan } from "./plan-dialog";
import { showPluginNotice } from "./plugin-notice";
import type { LendFocus } from "./proposal-queue";

/**
 * Holds the path of the category chosen last, such as "A/B".
 */
const TARGET_KEY = "vrelka-wiki.pluginNoteTarget";

/** Called once, when the page loads. */
export function wireApprovals(lendFocus: LendFocus): void {
  const { pluginsApi } = vrelkaAPI;
  wirePluginPlan(lendFocus);
  // With this answer the user isn't asked, and the notes change at once.
  pluginsApi.onQueryOpenDirty(({ planId, paths }) => {
    // Saving waits until the reply has settled, so what is typed meanwhile can't mix with what the
    // plan writes. The check belongs inside the callback, where it is made together with the
    // reply. One unsaved path is enough for true.
    void changeStoredTexts(() => pluginsApi.replyOpenDirty(planId, paths.some(isOpenDirty)));
  });
  wirePluginCreate({
    lendFocus,
    // Read anew at each call, since the tree may have changed after the page loaded.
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
    // An empty name counts as missing too, hence `||` and not `??`.
    const plugin = pluginName || t("app.plug.aPlugin");
    showPluginNotice(t("app.plug.createFailed", { title, plugin }), t("app.plug.failedAria"));
  });
}

/**
 * "A/C/Tee.md" gives "A/C". With no open note, or one directly in a main category such as
 * "A/Tee.md", the third part is missing and the result is null. Paths may come with either kind of
 * slash.
 */
function openSubCategory(): string | null {
  const [main, sub, note] = getOpenRelPath()?.split(/[/\\]/) ?? [];
  return note === undefined ? null : `${main}/${sub}`;
}

// Without local storage the choice is forgotten.

function getRememberedTarget(): string | null {
  try {
    // Even reaching for localStorage can throw when the browser blocks it. The caller then sees
    // the same null as before the first choice.
    return localStorage.getItem(TARGET_KEY);
  } catch {
    return null;
  }
}

/**
 * A failure is swallowed because the choice only serves as the next suggestion.
 */
function rememberTarget(relPath: string): void {
  try {
    localStorage.setItem(TARGET_KEY, relPath);
  } catch {}
}

function showCreatedNote(note: { title: string; relPath: string; pluginName: string }): void {
  const { title, relPath, pluginName } = note;
  // Not awaited, so the notice appears without waiting for the lists.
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
