// Sends the answers to the back end, which makes the wiki and closes this window.

import { showConfirmDialog, showMessageDialog } from "../../frame/page/dialogs/dialog";
import { applyI18n, getLanguage, t } from "../../i18n/page/i18n";
import { WIKI_SETTINGS } from "../../wiki/common/settings";
import type { WizardFinishPayload } from "../common/channels";
import { appLockAnswers, findAppLockFault, showAppLockError } from "./app-lock-fields";
import { button, field, state, wizardApi } from "./page-state";
import { showStep } from "./steps";
import { chosenInterval } from "./sync-options";
import { currentSyncCombo, syncComboMatchesTested } from "./sync-step";

/**
 * Checks the answers, collects them from the state and the fields, and sends them in one request.
 * A password fault comes first, then the question about an untested connection, and only then are
 * the buttons locked. If the request fails, they are given back and a dialog shows why; if it
 * succeeds, they stay locked. The page does not ask for the editor values, so the standard ones go
 * along.
 */
const { tabSize, autoSave } = WIKI_SETTINGS.editor.standard;

export async function finish({ skipSync }: { skipSync: boolean }): Promise<void> {
  const fault = findAppLockFault();
  if (fault) {
    // The step must show before the error does, because showAppLockError focuses a field that
    // belongs to it.
    if (state.step !== 2) showStep(2);
    showAppLockError(fault);
    return;
  }
  const withSync = !skipSync && currentSyncCombo().url !== "";
  // The dialog opens only for a sync that is wanted and whose data differs from what was tested.
  // Declining it changes nothing.
  if (withSync && !syncComboMatchesTested() && !(await confirmUntested())) return;
  if (state.projectPath === null) return;
  const giveBack = showCreating();
  try {
    await wizardApi.finishWizard(collectAnswers(state.projectPath, skipSync, withSync));
  } catch (error) {
    // Given back before the dialog, so that the user can try again as soon as it closes.
    giveBack();
    const message = (error as Error).message;
    await showMessageDialog({ title: t("wizard.js.createFailed"), message });
  }
}

function confirmUntested(): Promise<boolean> {
  return showConfirmDialog({
    title: t("wizard.js.notConfirmedTitle"),
    message: t("wizard.js.notConfirmedMessage"),
    confirmLabel: t("wizard.js.finishAnyway"),
  });
}

/** Answers the function that makes both buttons usable again. */
function showCreating(): () => void {
  const [finishButton, skipButton] = [button("btnFinish"), button("btnSkip")];
  // Keeps the nodes themselves and not their text, so that applyI18n finds the same elements when
  // they return.
  const content = [...finishButton.childNodes];
  // The width is measured and fixed before the label changes, so that the button does not shrink
  // under a shorter text.
  finishButton.style.minWidth = `${finishButton.offsetWidth}px`;
  finishButton.disabled = true;
  skipButton.disabled = true;
  finishButton.replaceChildren(t("wizard.js.creating"));
  return () => {
    finishButton.disabled = false;
    skipButton.disabled = false;
    finishButton.replaceChildren(...content);
    // The language may have changed meanwhile.
    applyI18n(finishButton);
    finishButton.style.minWidth = "";
  };
}

function collectAnswers(
  projectPath: string,
  skipSync: boolean,
  withSync: boolean,
): WizardFinishPayload {
  const { accentKey, customAccentColor, backupPath } = state;
  const { url, username, password, allowSelfSigned } = currentSyncCombo();
  const autoSync = { enabled: field("wizardSyncAuto").checked, intervalMinutes: chosenInterval() };
  // Spread into `sync` only when withSync holds; spreading false adds nothing. After a skip,
  // `sync` is just { enabled: false }, the password is empty and rememberPassword is false.
  const server = { url, username, allowSelfSignedCertificate: allowSelfSigned, autoSync };
  return {
    projectPath,
    editorConfig: { tabSize, autoSave },
    wikiName: field("fWikiName").value.trim(),
    language: getLanguage(),
    accentKey,
    customAccentColor,
    ...appLockAnswers(),
    backupPath,
    sync: { enabled: false, ...(withSync && server) },
    password: skipSync ? "" : password,
    rememberPassword: !skipSync && field("wizardSyncRemember").checked,
  };
}
