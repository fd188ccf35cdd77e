// Shows key combinations with the names that keys have in the page's language.
import { t } from "../../i18n/page/i18n";

/** For accelerators of the application menu, such as "CmdOrCtrl+O". */
export function formatAccelerator(accelerator: string): string {
  return accelerator
    .replace(/CmdOrCtrl|CommandOrControl|\b(Ctrl|Control)\b/gi, t("app.titlebarMenu.keyCtrl"))
    .replace(/\bShift\b/gi, t("app.titlebarMenu.keyShift"))
    .replace(/\bAlt\b/gi, "Alt");
}

/** The page writes its combinations with the German names, such as "Strg + Umschalt + P". */
export function localizeKeyCombo(keys: string): string {
  return keys
    .replaceAll("Strg", t("shortcuts.ctrlKey"))
    .replaceAll("Umschalt", t("shortcuts.shiftKey"));
}
