// The texts of the frame that depend on its state, in the page's current language.
import { getLanguage } from "../../i18n/page/i18n";
import { features } from "./features";
import { updateAppBranding } from "./live-config";
import { els } from "./state";

export function updateDynamicI18nTexts(): void {
  els.titlebarLangCode.textContent = getLanguage().slice(0, 2).toUpperCase();
  updateAppBranding();
  features.navigation.updateBurgerButtonLabel();
  features.navigation.renderNavTree();
}
