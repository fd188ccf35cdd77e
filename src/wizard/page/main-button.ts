// Enter presses the button that leads on, wherever the focus is not on a control with a use for it.
import { isComposing } from "../../frame/page/focus";
import { button, state, TOTAL_STEPS } from "./page-state";
import { ACCESS_FIELDS, currentSyncCombo, syncComboMatchesTested } from "./sync-step";

/**
 * Turns Enter anywhere in the document into a click on one button, picked by mainButton from the
 * step and the folder. Controls matched here keep their own Enter. A disabled button ignores
 * click(), so this opens no way around a locked step.
 */
const OWN_ENTER = "button, select, a, [role=link], .prompt-overlay";

export function pressMainButtonByEnter(): void {
  document.addEventListener("keydown", (event) => {
    const { target, key, repeat, defaultPrevented } = event;
    if (key !== "Enter" || repeat || defaultPrevented || isComposing(event)) return;
    if (event.ctrlKey || event.altKey || event.metaKey || event.shiftKey) return;
    if (!(target instanceof Element) || target.closest(OWN_ENTER)) return;
    // The test above covers only a focus inside a dialog; this one covers an open dialog while the
    // focus is elsewhere.
    if (document.querySelector(".prompt-overlay")) return;
    event.preventDefault();
    button(mainButton(target.id)).click();
  });
}

function mainButton(focused: string): string {
  const { step, projectPath, alreadyConfigured } = state;
  if (step === 1 && !projectPath) return "btnSelectFolder";
  if (step === 1 && alreadyConfigured) return "btnOpenExisting";
  if (step < TOTAL_STEPS) return "btnNext";
  // While untested access data is being typed, Enter tests the connection first.
  const isTyping = ACCESS_FIELDS.includes(focused) && currentSyncCombo().url !== "";
  return isTyping && !syncComboMatchesTested() ? "btnConnect" : "btnFinish";
}
