// What the dialogs about changes and new notes that plugins propose need to know of the page.
import { getOpenRelPath, isDirty } from "../../editor/page/editor";
import { collectSubCategories } from "../../frame/page/categories";
import { showMessageDialog } from "../../frame/page/dialog";
import { refreshAll } from "../../frame/page/refresh";
import { noteRoute } from "../../frame/page/route";
import { navigateTo } from "../../frame/page/router";
import { state } from "../../frame/page/state";
import { t } from "../../i18n/page/i18n";
import { showPluginNotice } from "./plugin-events";
import type { CreatedNote, PluginParts } from "./plugin-parts";

const TARGET_KEY = "vrelka-wiki.pluginNoteTarget";

/** Called once, when the page loads. */
export function wireApprovals(parts: PluginParts): void {
  parts.wirePluginPlan({ isOpenDirty, onApplied: parts.planApplied });
  parts.wirePluginCreate({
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
    onCreated: (note) => showCreatedNote(note, parts.describeLocation(note.relPath)),
  });
}

/** Whether the note, or one in the folder, holds changes that are not on disk yet. */
function isOpenDirty(relPath: string): boolean {
  const open = getOpenRelPath();
  return open !== null && isDirty() && (open === relPath || open.startsWith(`${relPath}/`));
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

function showCreatedNote({ title = "", relPath, pluginName }: CreatedNote, where: string): void {
  void refreshAll();
  const plugin = pluginName || t("app.plug.aPlugin");
  const open = relPath && {
    primaryLabel: t("app.plug.openNote"),
    onPrimary: () => navigateTo(noteRoute(relPath)),
  };
  showPluginNotice(
    t("app.plug.created", { title, where, plugin }),
    t("app.plug.createdAria"),
    open || {},
  );
}
