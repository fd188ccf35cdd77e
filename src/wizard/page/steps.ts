// The three steps: which one shows, the bar that counts them, and the ways between them.
import { showConfirmDialog } from "../../frame/page/dialogs/dialog";
import { element } from "../../frame/page/element";
import { t } from "../../i18n/page/i18n";
import { button, byId, state, TOTAL_STEPS, wizardApi } from "./page-state";

/**
 * Moves between the steps and redraws the page from state.step. showStep sets the number and
 * renderStep derives everything else from it: the visible section, the bar, the buttons and the
 * focus. The list holds one key for each step, so its length has to match TOTAL_STEPS.
 */
const STAGE_KEYS = ["wizard.js.stage1", "wizard.js.stage2", "wizard.js.stage3"] as const;

/** Nothing takes the focus while the page is still being drawn for the first time. */
let lastFocusedStep = 0;

export function renderStep(): void {
  const { step } = state;
  for (const section of document.querySelectorAll<HTMLElement>(".wz-step")) {
    section.classList.toggle("active", section.dataset.step === String(step));
  }
  renderStepbar();
  // The section is already active here, which focusHeading needs to find its heading. Drawing the
  // same step again leaves the focus where it is.
  if (lastFocusedStep !== 0 && lastFocusedStep !== step) focusHeading();
  lastFocusedStep = step;
  showOnly("btnBack", step > 1);
  showOnly("btnNext", step < TOTAL_STEPS);
  showOnly("btnFinish", step === TOTAL_STEPS);
  showOnly("btnSkip", step === TOTAL_STEPS);
  showOnly("wizardUpdateHintText", step === 2);
  updateNextEnabled();
}

export function updateNextEnabled(): void {
  // A folder that already holds a wiki is opened by its own button, so the way through the steps
  // stays shut for it.
  const isUsable = state.projectPath !== null && !state.alreadyConfigured;
  button("btnNext").disabled = state.step === 1 && !isUsable;
  showOnly("footHint", button("btnNext").disabled);
}

export async function goNext(): Promise<void> {
  if (state.step === TOTAL_STEPS) return;
  if (state.step === 1 && state.folderNonEmpty && !state.folderConfirmed) {
    // The answer is kept, so coming back to step 1 does not ask again until another folder is
    // chosen.
    state.folderConfirmed = await showConfirmDialog({
      title: t("wizard.js.nonEmptyTitle"),
      message: t("wizard.js.nonEmptyMessage"),
      confirmLabel: t("wizard.js.continue"),
    });
    if (!state.folderConfirmed) return;
  }
  showStep(state.step + 1);
}

export function goBack(): void {
  if (state.step > 1) showStep(state.step - 1);
}

export function showStep(step: number): void {
  state.step = step;
  renderStep();
}

export async function cancelSetup(): Promise<void> {
  const confirmed = await showConfirmDialog({
    title: t("wizard.js.cancelTitle"),
    message: t("wizard.js.cancelMessage"),
    confirmLabel: t("wizard.js.cancelConfirm"),
    danger: true,
  });
  if (confirmed) await wizardApi.wizardClose();
}

function renderStepbar(): void {
  const bar = byId("wzSteps");
  bar.setAttribute("role", "list");
  bar.setAttribute("aria-label", t("wizard.ui.stepsAria"));
  bar.replaceChildren(
    ...STAGE_KEYS.flatMap((key, index) => {
      // Negative is behind, zero is here, positive is ahead. On step 2 the three stages get -1, 0
      // and 1: done, current and upcoming.
      const place = index + 1 - state.step;
      const look = place < 0 ? "done" : place === 0 ? "current" : "upcoming";
      const stage = element(
        "div",
        { class: `wz-stage ${look}`, role: "listitem", "aria-current": place === 0 && "step" },
        element("span", { class: "wz-stage-dot", "aria-hidden": "true" }),
        element("span", { class: "wz-stage-label" }, t(key)),
      );
      // The line leads to the next stage, so the last stage has none.
      if (index < TOTAL_STEPS - 1) stage.append(element("span", { class: "wz-stage-line" }));
      return stage;
    }),
  );
  byId("wzCounter").setAttribute("aria-live", "polite");
  byId("wzCounter").textContent = `${state.step} / ${TOTAL_STEPS}`;
}

function focusHeading(): void {
  byId("wzContent").scrollTop = 0;
  const heading = document.querySelector<HTMLElement>(".wz-step.active h2");
  if (!heading) return;
  // A heading takes no focus by itself; -1 allows it from script without adding a stop for the Tab
  // key.
  heading.tabIndex = -1;
  // The content was just scrolled to its top, and focusing must not move it again.
  heading.focus({ preventScroll: true });
}

function showOnly(id: string, visible: boolean): void {
  byId(id).classList.toggle("is-hidden", !visible);
}
