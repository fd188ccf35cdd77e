// The language of the set-up window. Changing it keeps everything that was entered and found.
import type { PageLanguagePack } from "../../i18n/common/language-pack";
import {
  applyI18n,
  getLanguage,
  getSupportedLanguages,
  initI18n,
  registerLanguagePacks,
  setLanguage,
  t,
} from "../../i18n/page/i18n";
import { translateCustomSwatch } from "./accent";
import { labelAppLockShow } from "./app-lock-fields";
import { renderFolder } from "./folder-step";
import { byId, onClick, wizardApi } from "./page-state";
import { translateShownKeys } from "./page-texts";
import { renderStep } from "./steps";
import { translateSyncOptions } from "./sync-options";
import { renderFooterVersion } from "./update-hint";

export async function startLanguage(): Promise<void> {
  // Both requests run side by side and have a fallback of their own, so if one fails, the answer
  // of the other is still used and the page starts nevertheless.
  const [packs, language] = await Promise.all([
    wizardApi.i18n.getPacks().catch(() => []),
    wizardApi.i18n.getLanguage().catch(() => null),
  ]);
  registerLanguagePacks(packs as PageLanguagePack[]);
  initI18n(language);
}

export function wireLanguageButton(): void {
  onClick("wzLang", () => {
    const codes = getSupportedLanguages().map(({ code }) => code);
    // Goes round in a circle: with two languages and the second one active, (1 + 1) % 2 gives 0,
    // the first. A language that isn't in the list has index -1 and also leads to the first.
    setLanguage(codes[(codes.indexOf(getLanguage()) + 1) % codes.length]);
    tellBackEnd();
    applyWizardLanguage();
  });
}

/** Its dialogs and messages speak the same language. */
export function tellBackEnd(): void {
  wizardApi.i18n.setLanguage(getLanguage()).catch(() => {});
}

/**
 * Expects the new language to be set already, because the texts are looked up here. Texts that
 * depend on the page's state are drawn again by their own modules, so a new one of that kind needs
 * its call here.
 */
export function applyWizardLanguage(): void {
  document.title = t("wizard.ui.title");
  applyI18n();
  byId("wzLang").textContent = getLanguage().toUpperCase();
  translateCustomSwatch();
  translateShownKeys();
  renderFolder();
  labelAppLockShow();
  renderFooterVersion();
  translateSyncOptions();
  renderStep();
}
