// Chooses the spell checker's language among those that have a dictionary.

import { messageOf } from "../../basics/common/errors";
import { getMainLanguage, getSpellcheckLanguage } from "../../i18n/main/i18n-main";
import { readSetting } from "../../wiki/common/settings";
import { liveWindow, type Shell } from "./shell";

/** The best available language for a code, or nothing when none fits. */
export function matchSpellCheckLanguage(code: unknown, available: string[]): string | undefined {
  const wanted = typeof code === "string" && code.trim() ? code.trim() : "de";
  if (available.length === 0) return wanted;
  const lower = wanted.toLowerCase();
  const base = lower.split(/[-_]/)[0] ?? lower;
  return (
    available.find((language) => language.toLowerCase() === lower) ??
    available.find((language) => {
      const candidate = language.toLowerCase();
      return (
        candidate === base || candidate.startsWith(`${base}-`) || candidate.startsWith(`${base}_`)
      );
    })
  );
}

/** Applies the language of the application and the open wiki's setting to the main window. */
export function applySpellCheck(shell: Shell): void {
  const window = liveWindow(shell.mainWindow);
  if (!window) return;
  try {
    const code = getSpellcheckLanguage(getMainLanguage());
    const language = matchSpellCheckLanguage(code, window.spellCheckLanguages());
    window.setSpellCheck(isSpellCheckWanted(shell), language ? [language] : undefined);
  } catch (error) {
    console.warn("[Vrelka Wiki] Rechtschreibsprache nicht unterstützt:", messageOf(error));
  }
}

function isSpellCheckWanted(shell: Shell): boolean {
  return readSetting(shell.currentProject.config, "editor").spellcheck;
}
