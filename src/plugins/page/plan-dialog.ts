// Asks which of the changes that a plugin proposes may be made. What comes from the plugin or from
// notes is only ever text here.
import { vrelkaAPI } from "../../bridge/page/api";
import { dialogButton, openSmallDialog } from "../../frame/page/dialogs/dialog";
import { element } from "../../frame/page/element";
import { type MessageKey, t } from "../../i18n/page/i18n";
import type {
  DiffSummary,
  PlanActionType,
  PlanDecision,
  PlanDialogItem,
  PlanWarning,
} from "../common/records";
import { createProposalQueue, type LendFocus, type ProposalDialog } from "./proposal-queue";

const ACTION_LABELS: Readonly<Record<PlanActionType, MessageKey>> = {
  append: "app.plugUi.pp.append",
  edit: "app.plugUi.pp.edit",
  replace: "app.plugUi.pp.replace",
  "create-category": "app.plugUi.pp.createCategory",
  move: "app.plugUi.pp.move",
  delete: "app.plugUi.pp.delete",
  rename: "app.plugUi.pp.rename",
  pin: "app.plugUi.pp.pin",
  unpin: "app.plugUi.pp.unpin",
  archive: "app.plugUi.pp.archive",
  unarchive: "app.plugUi.pp.unarchive",
  "save-template": "app.plugUi.pp.saveTemplate",
};

interface Row {
  item: PlanDialogItem;
  box: HTMLInputElement;
  /** Its note, or the one whose new name it follows, holds changes that are not on disk. */
  isDirty: boolean;
  /** Says so. */
  dirtyWarning: HTMLElement;
}

/** Takes the plans of all plugins and answers each one. Called once. */
export function wirePluginPlan({
  isOpenDirty,
  lendFocus,
}: {
  isOpenDirty(relPath: string): boolean;
  lendFocus: LendFocus;
}): void {
  const { pluginsApi } = vrelkaAPI;
  const queue = createProposalQueue({
    lendFocus,
    show: showPluginPlanDialog,
    reply: pluginsApi.confirmPlanResult,
  });
  pluginsApi.onConfirmPlan(({ planId, pluginId, pluginName, ...plan }) =>
    queue.add(planId, { pluginName: pluginName || pluginId, ...plan, isOpenDirty }),
  );
  pluginsApi.onConfirmPlanCancel(({ planId }) => queue.withdraw(planId));
}

export function showPluginPlanDialog({
  pluginName,
  items,
  canUndo,
  isOpenDirty,
}: {
  pluginName: string;
  items: readonly PlanDialogItem[];
  canUndo: boolean;
  isOpenDirty(relPath: string): boolean;
}): ProposalDialog<PlanDecision> {
  const rows = items.map((item): Row => {
    const box = element("input", { type: "checkbox" });
    box.checked = item.defaultChecked ?? true;
    const warning = { class: "plan-item-warning", hidden: true };
    return {
      item,
      box,
      isDirty: false,
      dirtyWarning: element("p", warning, t("app.plugUi.pp.dirty")),
    };
  });
  /** Answers whether there are new ones. */
  const blockDirtyRows = () => {
    const dirty = rows.filter(({ isDirty, item: { path, linksOf = [] } }) => {
      const renames = items.filter(({ index }) => linksOf.includes(index));
      const hasTitles = linksOf.length === 0 || renames.some((rename) => !isOpenDirty(rename.path));
      return !isDirty && (isOpenDirty(path) || !hasTitles);
    });
    for (const row of dirty) {
      Object.assign(row.box, { checked: false, disabled: true });
      row.isDirty = true;
      row.dirtyWarning.hidden = false;
    }
    return dirty.length > 0;
  };
  const list = element(
    "div",
    { class: "dialog-body plan-items" },
    ...rows.map((row) => describeRow(row, items.length === 1)),
  );
  const discard = dialogButton("discard", t("app.plugUi.pp.discard"));
  const toggle = dialogButton("toggle", "");
  const approve = dialogButton("ok", "", "primary");
  const description =
    items.length === 1
      ? t("app.plugUi.pp.descOne", { name: pluginName })
      : t("app.plugUi.pp.descMany", { name: pluginName, count: items.length });

  const refreshButtons = () => {
    const open = rows.filter(({ box }) => !box.disabled);
    const count = approvedIndices(rows).length;
    const areAllTicked = count === open.length;
    approve.disabled = count === 0;
    approve.textContent =
      count === 0 ? t("app.plugUi.pp.tickAbove") : t("app.plugUi.pp.approveSelected", { count });
    // A single row is better unticked at its own box.
    toggle.hidden = open.length === 0 || (areAllTicked && open.length === 1);
    toggle.textContent = t(areAllTicked ? "app.plugUi.pp.clearSelection" : "app.plugUi.pp.tickAll");
  };
  const followRenames = () => {
    for (const rename of rows.filter(({ item }) => item.type === "rename")) {
      followRename(rename, rows);
    }
  };

  const { dialog, answer, answered } = openSmallDialog<PlanDecision>({
    content: [
      element("div", { class: "prompt-title" }, t("app.plugUi.pp.title")),
      element("p", { class: "dialog-message" }, description),
      ...(canUndo
        ? []
        : [element("p", { class: "plan-item-warning" }, t("app.plugUi.pp.cannotUndo"))]),
      list,
      element("div", { class: "prompt-actions" }, discard, toggle, approve),
    ],
    dismissed: { approved: [] },
    // The sheets of design packs end here.
    className: "plugin-plan-overlay",
    surfaceClass: "plan-dialog",
    initialFocus: discard,
    primaryAction: approve,
    isKept: true,
    isUnasked: true,
  });
  blockDirtyRows();
  refreshButtons();
  // It may have waited for a pause in what the user was writing. A button that is drawn anew while it is
  // pressed gets no click.
  dialog.addEventListener("focusin", () => blockDirtyRows() && refreshButtons());
  list.addEventListener("change", ({ target }) => {
    const row = rows.find(({ box }) => box === target);
    if (row?.item.type === "rename") followRename(row, rows);
    refreshButtons();
  });
  toggle.addEventListener("click", () => {
    const open = rows.filter(({ box }) => !box.disabled);
    const ticksAll = open.some(({ box }) => !box.checked);
    for (const { box } of open) box.checked = ticksAll;
    followRenames();
    refreshButtons();
  });
  discard.addEventListener("click", () => answer({ approved: [] }));
  approve.addEventListener("click", () => answer({ approved: approvedIndices(rows) }));
  return { close: () => answer({ approved: [] }), result: answered };
}

function approvedIndices(rows: readonly Row[]): number[] {
  return rows.filter(({ box }) => box.checked && !box.disabled).map(({ item }) => item.index);
}

/** Links can't lead to names that no note gets. */
function followRename(rename: Row, rows: readonly Row[]): void {
  for (const { item, box, isDirty } of rows) {
    if (!item.linksOf?.includes(rename.item.index) || isDirty) continue;
    const isNeeded = rows.some(
      (row) => item.linksOf?.includes(row.item.index) && row.box.checked && !row.box.disabled,
    );
    box.checked = isNeeded && (box.checked || rename.box.checked);
    box.disabled = !isNeeded;
  }
}

function describeRow({ item, box, dirtyWarning }: Row, isOnlyOne: boolean): HTMLElement {
  const { title, path, summary, diff, command, warnings } = item;
  const name = element("span", { class: "plan-item-name" }, element("b", {}, title || path));
  if (title) name.append(element("span", { class: "plan-item-path" }, path));
  const label = element(
    "label",
    { class: "plan-item-head" },
    box,
    name,
    element("span", { class: "plan-item-action" }, actionLabel(item)),
  );
  const notes = warnings.map(warningText).filter((text) => text !== "");
  return element(
    "div",
    { class: "plan-item" },
    label,
    element("p", {}, command ? summary : `${summary} · ${describeCounts(diff)}`),
    ...notes.map((text) => element("p", { class: "plan-item-warning" }, text)),
    dirtyWarning,
    ...(diff ? [describeLines(diff, isOnlyOne)] : []),
  );
}

function actionLabel({ type, linksOf }: PlanDialogItem): string {
  return t(linksOf ? "app.plugUi.pp.linkUpdate" : ACTION_LABELS[type]);
}

function describeCounts(diff: DiffSummary | null): string {
  const { removedCount: removed = 0, addedCount: added = 0 } = diff ?? {};
  return t("app.plugUi.pp.counts", { removed, added });
}

function warningText(warning: PlanWarning): string {
  if (warning === "almost-all") return t("app.plugUi.pp.almostAll");
  return `⚠️ ${warning.message}`;
}

function describeLines({ removed, added, truncated }: DiffSummary, open: boolean): HTMLElement {
  const lines = element(
    "pre",
    {},
    ...removed.map((line) => element("del", {}, `− ${line}\n`)),
    ...added.map((line) => element("ins", {}, `+ ${line}\n`)),
    truncated ? t("app.plugUi.pp.truncated") : "",
  );
  const summary = element("summary", {}, t("app.plugUi.pp.showLines"));
  return element("details", { class: "plan-item-lines", open }, summary, lines);
}
