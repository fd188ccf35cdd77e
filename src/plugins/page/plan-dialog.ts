// Asks which of the changes that a plugin proposes may be made.
import { vrelkaAPI } from "../../bridge/page/api";
import { changeStoredTexts, isDirty } from "../../editor/page/open-text";
import { watchWriting } from "../../frame/page/attention";
import { dialogButton, openSmallDialog } from "../../frame/page/dialogs/dialog";
import { element } from "../../frame/page/element";
import { t } from "../../i18n/page/i18n";
import type { PlanApprovalRequest, PlanDecision, PlanDialogItem } from "../common/records";
import { showAppliedPlan } from "./applied-plans";
import { isOpenDirty, isOpenIn, nameOpenNote, settleOpenText } from "./open-text";
import { drawPlan } from "./plan-rows";
import { createProposalQueue, type LendFocus, type ProposalDialog } from "./proposal-queue";

/**
 * Each plan is queued with two checks that start at its arrival: whether somebody has written
 * since, and whether another plan has been applied. When it is to be shown, askAboutPlan settles
 * the open text first and answers at once if the plan is outdated or nothing can be offered.
 * Otherwise openPlanDialog shows the remaining items and answers with the indexes of the ticked
 * ones. Items left out because of unsaved text are reported with the decision.
 */
const REFUSED: PlanDecision = { approved: [] };
const OUTDATED: PlanDecision = { approved: [], isOutdated: true };

interface Plan extends PlanApprovalRequest {
  /** Since the plan was made. */
  hasWritten(): boolean;
  /** Another plan, which stood before it in line. */
  hasOtherChanged(): boolean;
}

/** Takes the plans of all plugins and answers each one. Called once. */
export function wirePluginPlan(lendFocus: LendFocus): void {
  const { pluginsApi } = vrelkaAPI;
  let applied = Promise.resolve();
  // The promise serves as a version mark, compared by identity. Each applied plan puts a new one
  // in `applied`, so a plan that took its mark before that sees a difference afterwards.
  const watchOthers = () => {
    const before = applied;
    return () => applied !== before;
  };
  pluginsApi.onPlanApplied((info) => {
    applied = showAppliedPlan(info);
  });
  const queue = createProposalQueue({
    lendFocus,
    show: askAboutPlan,
    // `applied` is read only after the confirmation has gone through, so a plan reported in the
    // meantime is also waited for until showAppliedPlan is done.
    async reply(planId, decision) {
      await changeStoredTexts(() => pluginsApi.confirmPlanResult(planId, decision));
      await applied;
    },
  });
  // Both watches must start here. Started when the dialog opens, they would miss what was written
  // or applied while the plan stood in line.
  pluginsApi.onConfirmPlan((request) =>
    queue.add(request.planId, {
      ...request,
      hasWritten: watchWriting(),
      hasOtherChanged: watchOthers(),
    }),
  );
  pluginsApi.onConfirmPlanCancel(({ planId }) => queue.withdraw(planId));
}

async function askAboutPlan(plan: Plan): Promise<ProposalDialog<PlanDecision>> {
  const { items, hasWritten, hasOtherChanged } = plan;
  // Must be read before settleOpenText: once the text is saved it is no longer dirty, and the
  // change would go unnoticed.
  const wasDirty = isDirty();
  await settleOpenText();
  // Determined after the saving, so whatever is dirty now could not be saved.
  const unsaved = items.filter((item) => isUnsaved(item, items));
  const isOpenTextNew = (wasDirty || hasWritten()) && items.some(isOpen);
  // Another applied plan outdates this one in any case. New text in the open note does so only if
  // all of it could be saved; with unsaved items the plan goes on without them.
  if (hasOtherChanged() || (unsaved.length === 0 && isOpenTextNew)) return decided(OUTDATED);
  // If item 1 of the items 0 to 2 is unsaved and the user ticks 0, the answer is approved [0] and
  // unsaved [1].
  const decide = (decision: PlanDecision): PlanDecision =>
    unsaved.length > 0 ? { ...decision, unsaved: unsaved.map(({ index }) => index) } : decision;
  // The items keep their own `index`, so the answer still refers to the whole plan although some
  // rows are missing.
  const offered = items.filter((item) => !unsaved.includes(item));
  if (offered.length === 0) return decided(decide(REFUSED));
  const { close, result } = openPlanDialog(
    { ...plan, items: offered },
    unsaved.length > 0 ? nameOpenNote() : "",
  );
  return {
    close,
    result: result.then(async (decision) => {
      // The dialog itself can end with OUTDATED, through `givenWay`. What was written while it
      // stood open is then settled before the answer goes out.
      if (decision.isOutdated) await settleOpenText();
      return decide(decision);
    }),
  };
}

const isOpen = ({ path }: PlanDialogItem) => isOpenIn(path);

/** Its note holds text that can't be saved. Nor can links follow such a note's new title. */
function isUnsaved({ path, linksOf = [] }: PlanDialogItem, items: readonly PlanDialogItem[]) {
  // Links that follow items 1 and 2 are still offered if only the note of 1 is unsaved, and drop
  // out if both are. The check of the length is needed because `every` is true for an empty list,
  // which would make every item without renames unsaved.
  const renames = items.filter(({ index }) => linksOf.includes(index));
  return isOpenDirty(path) || (renames.length > 0 && renames.every((one) => isOpenDirty(one.path)));
}

const decided = (decision: PlanDecision): ProposalDialog<PlanDecision> => ({
  close() {},
  result: Promise.resolve(decision),
});

/** `unsaved` names the note whose changes are not among the items, if there is one. */
function openPlanDialog(
  { planId, pluginId, pluginName, items, canUndo }: PlanApprovalRequest,
  unsaved: string,
): ProposalDialog<PlanDecision> {
  const plan = drawPlan(items, (index, start) =>
    vrelkaAPI.pluginsApi.moreChanges(planId, index, start),
  );
  const discard = dialogButton("discard", t("app.plugUi.pp.discard"));
  const toggle = dialogButton("toggle", "");
  const approve = dialogButton("ok", "", "primary");
  const name = pluginName || pluginId;
  const description =
    items.length === 1
      ? t("app.plugUi.pp.descOne", { name })
      : t("app.plugUi.pp.descMany", { name, count: items.length });
  const warnings = [
    canUndo ? "" : t("app.plugUi.pp.cannotUndo"),
    unsaved && t("app.plugUi.pp.unsaved", { title: unsaved }),
  ];

  // Boxes that are disabled count neither as approved nor as open. With two of three open rows
  // ticked, the button approves 2 and the toggle offers to tick all; with all three ticked it
  // offers to clear them.
  const refreshButtons = () => {
    const { approved, open } = plan.count();
    const areAllTicked = approved === open;
    approve.disabled = approved === 0;
    approve.textContent =
      approved === 0
        ? t("app.plugUi.pp.tickAbove")
        : t("app.plugUi.pp.approveSelected", { count: approved });
    // A single row is better unticked at its own box.
    toggle.hidden = open === 0 || (areAllTicked && open === 1);
    toggle.textContent = t(areAllTicked ? "app.plugUi.pp.clearSelection" : "app.plugUi.pp.tickAll");
  };
  // The event bubbles up from the boxes. The listener that drawPlan put on the same element was
  // added earlier and so runs first: links have followed their renames by the time the ticks are
  // counted.
  plan.element.addEventListener("change", refreshButtons);
  refreshButtons();

  const { answer, answered } = openSmallDialog<PlanDecision>({
    content: [
      element("div", { class: "prompt-title" }, t("app.plugUi.pp.title")),
      element("p", { class: "dialog-message" }, description),
      ...warnings
        .filter((warning) => warning !== "")
        .map((warning) => element("p", { class: "plan-item-warning" }, warning)),
      plan.element,
      element("div", { class: "prompt-actions" }, discard, toggle, approve),
    ],
    dismissed: REFUSED,
    // The sheets of design packs end here.
    className: "plugin-plan-overlay",
    surfaceClass: "plan-dialog",
    initialFocus: discard,
    primaryAction: approve,
    isKept: true,
    isUnasked: true,
    givenWay: OUTDATED,
  });
  // Boxes that are set by a script fire no change event, so the buttons have to be refreshed here.
  toggle.addEventListener("click", () => {
    plan.toggleAll();
    refreshButtons();
  });
  discard.addEventListener("click", () => answer(REFUSED));
  approve.addEventListener("click", () => answer({ approved: plan.approved() }));
  return { close: () => answer(REFUSED), result: answered };
}
