// The language that a page chooses for the application; the application state remembers it.
import { messageOf } from "../../basics/common/errors";
import type { LanguageAnswer } from "../common/channels";
import { getMainLanguage, isSupportedLanguage, setMainLanguage } from "./i18n-main";

/**
 * chooseLanguage destructures both functions, so they are called without their object as this.
 */
interface ApplicationState {
  readAppState(): { language?: unknown };
  writeAppState(partial: { language: string }): unknown;
}

export function chooseLanguage(
  language: unknown,
  { readAppState, writeAppState }: ApplicationState,
): LanguageAnswer {
  if (!isSupportedLanguage(language)) return { ok: false, language: getMainLanguage() };
  // Takes effect before saving, so when reading or writing the state throws, the error is logged
  // and the answer is still ok with the new language.
  setMainLanguage(language);
  try {
    // Choosing the stored language again costs no write.
    if (readAppState().language !== language) writeAppState({ language });
  } catch (error) {
    console.error("[Vrelka Wiki] Sprache konnte nicht gespeichert werden:", messageOf(error));
  }
  return { ok: true, language: getMainLanguage() };
}
