export interface I18nRequests {
  "i18n:getLanguage": () => string;
  "i18n:setLanguage": (language: string) => LanguageAnswer;
}

export interface LanguageAnswer {
  /** False when the language is neither built in nor installed; nothing has changed then. */
  ok: boolean;
  language: string;
}
