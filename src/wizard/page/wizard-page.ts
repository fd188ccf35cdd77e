// Starts the page of the set-up window.
import { type ApplyAccent, buildSwatches } from "./accent";
import { wireAppLockFields } from "./app-lock-fields";
import { loadDefaultBackupPath, wireBackupChoice } from "./backup-choice";
import { finish } from "./finish";
import { takeInitialFolder, wireFolderStep } from "./folder-step";
import { pressMainButtonByEnter } from "./main-button";
import { byId, onClick, state, wizardApi } from "./page-state";
import { showKey } from "./page-texts";
import { cancelSetup, goBack, goNext } from "./steps";
import { askForKeychain, wireSyncOptions } from "./sync-options";
import { showNotTested, wireSyncStep } from "./sync-step";
import { followUpdates, type UpdateSource } from "./update-hint";
import { followContentHeight } from "./window-height";
import {
  applyWizardLanguage,
  startLanguage,
  tellBackEnd,
  wireLanguageButton,
} from "./wizard-language";

export interface WizardParts extends UpdateSource {
  applyAccent: ApplyAccent;
}

/**
 * `updates` is a new object with the remaining own properties of the argument. Methods that an
 * instance merely inherits from its class would be missing from it.
 */
export async function startWizard({ applyAccent, ...updates }: WizardParts): Promise<void> {
  // Before anything can fail: the window has no other buttons than these.
  onClick("wzMin", () => wizardApi.wizardMinimize());
  onClick("wzClose", () => wizardApi.wizardClose());
  // Everything below waits for this, since the parts built next show texts. It doesn't fail when
  // the back end does, because both of its requests have a fallback.
  await startLanguage();

  buildSwatches(applyAccent);
  wireFolderStep();
  wireAppLockFields();
  wireBackupChoice();
  wireSyncStep();
  wireSyncOptions();
  wireLanguageButton();
  wireFooter();
  pressMainButtonByEnter();
  markDefaults();
  applyWizardLanguage();
  // Comes after the texts are in place, so that the first height asked for already fits them.
  followContentHeight();
  // The language in use may differ from what the back end has, for instance when asking for it
  // failed.
  tellBackEnd();

  // These three run on their own, so a slow answer to one holds up neither the others nor the
  // initial folder. Their results change the page whenever they come.
  void followUpdates(updates);
  void askForKeychain();
  void loadDefaultBackupPath();
  await takeInitialFolder();
}

function wireFooter(): void {
  onClick("btnNext", goNext);
  onClick("btnBack", goBack);
  onClick("btnCancel", cancelSetup);
  onClick("btnFinish", () => finish({ skipSync: false }));
  onClick("btnSkip", () => finish({ skipSync: true }));
}

/** Texts that stand until the back end has answered. */
function markDefaults(): void {
  for (const value of document.querySelectorAll<HTMLElement>(".wz-check-value")) {
    showKey(value, "wizard.ui.s1.notChecked");
  }
  // A path that is already known is not covered by the loading text.
  if (state.backupPath === null) showKey(byId("backupPathLabel"), "wizard.ui.s2.loading");
  showNotTested();
}
