// The pages' requests for the back end's language, which the application state remembers.
import type { I18nRequests } from "../common/channels";
import { getMainLanguage, isSupportedLanguage, setMainLanguage } from "./i18n-main";

interface LanguageRegistry {
  handle<C extends keyof I18nRequests>(
    channel: C,
    handler: (event: unknown, ...args: unknown[]) => ReturnType<I18nRequests[C]>,
  ): void;
}

interface ApplicationState {
  readAppState(): { language?: unknown };
  writeAppState(partial: { language: string }): unknown;
}

export function registerLanguageRequests(
  registry: LanguageRegistry,
  { readAppState, writeAppState }: ApplicationState,
): void {
  registry.handle("i18n:getLanguage", () => getMainLanguage());
  registry.handle("i18n:setLanguage", (_event, language) => {
    if (!isSupportedLanguage(language)) return { ok: false, language: getMainLanguage() };
    setMainLanguage(language);
    try {
      if (readAppState().language !== language) writeAppState({ language });
    } catch (error) {
      console.error(
        "[Vrelka Wiki] Sprache konnte nicht gespeichert werden:",
        error instanceof Error ? error.message : error,
      );
    }
    return { ok: true, language: getMainLanguage() };
  });
}
