// The list of conflicts in the sync dialog, where the user decides each one.
import { vrelkaAPI } from "../../bridge/page/api";
import { dialogButton } from "../../frame/page/dialog";
import { element } from "../../frame/page/element";
import { readableIpcErrorMessage } from "../../frame/page/entry-mutation";
import { formatBytes, formatDateTime } from "../../frame/page/format";
import { refreshAll } from "../../frame/page/refresh";
import { t } from "../../i18n/page/i18n";
import type { ConflictResolution, SyncConflict, SyncCredentials } from "../common/records";

export function renderConflicts(
  list: HTMLElement,
  conflicts: readonly SyncConflict[],
  currentCredentials: () => SyncCredentials,
): void {
  list.replaceChildren(...conflicts.map((conflict) => conflictRow(conflict, currentCredentials)));
  list.hidden = conflicts.length === 0;
}

function conflictRow(
  conflict: SyncConflict,
  currentCredentials: () => SyncCredentials,
): HTMLElement {
  const { relPath, projectPath, reason, localExists, remoteExists } = conflict;
  const reasonLine = element("p", { class: "sync-conflict-reason", role: "status" }, reason);
  const choices: [ConflictResolution, string][] = [
    ["keep-local", t("app.sy.keepMine")],
    ["keep-remote", t("app.sy.keepCloud")],
  ];
  if (localExists && remoteExists) choices.push(["keep-both", t("app.sy.keepBoth")]);
  const buttons = choices.map(([resolution, label]) => {
    const button = dialogButton(resolution, label);
    button.addEventListener("click", () => void resolve(resolution));
    return button;
  });
  const row = element(
    "div",
    { class: "sync-card sync-conflict", "data-rel-path": relPath },
    element("strong", {}, relPath),
    reasonLine,
    ...versionLines(conflict),
    element("div", { class: "sync-conflict-choices" }, ...buttons),
  );

  async function resolve(resolution: ConflictResolution): Promise<void> {
    for (const button of buttons) button.disabled = true;
    try {
      const request = { ...currentCredentials(), relPath, projectPath, resolution };
      const answer = await vrelkaAPI.syncApi.resolveConflict(request);
      if ("error" in answer) throw new Error(answer.error || t("app.sy.lastFailed", { error: "" }));
    } catch (error) {
      reasonLine.textContent = readableIpcErrorMessage(error);
      for (const button of buttons) button.disabled = false;
      return;
    }
    row.classList.add("is-resolved");
    reasonLine.textContent = t("app.sy.resolved");
    await refreshAll();
  }

  return row;
}

function versionLines(conflict: SyncConflict): HTMLElement[] {
  const { localExists, localMtime, localSize, remoteExists, remoteLastmod, remoteSize } = conflict;
  const line = (label: string, time: string | null, size: number | null) =>
    element(
      "div",
      { class: "sync-row-note" },
      `${label} ${formatDateTime(time)} · ${formatBytes(size)}`,
    );
  return [
    ...(localExists ? [line(t("app.sy.yourVersion"), localMtime, localSize)] : []),
    ...(remoteExists ? [line(t("app.sy.cloudVersion"), remoteLastmod, remoteSize)] : []),
  ];
}
