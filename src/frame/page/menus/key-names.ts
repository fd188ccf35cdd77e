// Shows key combinations with the names that keys have in the page's language.
import { t } from "../../../i18n/page/i18n";

const SIGNS: Record<string, string> = {
  ArrowUp: "↑",
  ArrowDown: "↓",
  ArrowLeft: "←",
  ArrowRight: "→",
  Escape: "Esc",
};

/** For accelerators of the application menu, such as "CmdOrCtrl+O". */
export function formatAccelerator(accelerator: string): string {
  return accelerator
    .replace(/CmdOrCtrl|CommandOrControl|\b(Ctrl|Control)\b/gi, t("app.titlebarMenu.keyCtrl"))
    .replace(/\bShift\b/gi, t("app.titlebarMenu.keyShift"))
    .replace(/\bAlt\b/gi, "Alt");
}

/** For keys as commands name them: "Mod+[Alt]+K" reads "Strg + K", and "Mod+1|2|3" "Strg + 1–3". */
export function keyNames(keys: string, separator = " + "): string {
  const needed = keys.split("+").filter((key) => !key.startsWith("["));
  return needed.map(keyName).join(separator);
}

function keyName(key: string): string {
  if (key === "Mod") return t("shortcuts.ctrlKey");
  if (key === "Shift") return t("shortcuts.shiftKey");
  const names = key.split("|").map((one) => SIGNS[one] ?? one);
  return names.length > 2 ? `${names[0]}–${names.at(-1)}` : names.join(" / ");
}
